#pragma once
#include <QRect>

#include "reportlib/core/kit/blocks.h"
#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/kit/tables.h"
#include "rules/common/codes.h"
#include "rules/grades/book/periods.h"

// A student's transcript. All models are one paper: a `Model` tells where things stand and names the function
// that says, as a `Transcript`, what they are. Those functions are put together from unitrows.h and
// figures.h.

namespace results {

/// A paper on what somebody has learned: who has only applied isn't on it as having failed.
class StudiesPaper : public kit::StudentPaper {
 public:
  QString whyLeftOut(const grades::StudentMarks& marks) const override {
    return isApplicant(marks.code) ? "chưa vào lớp" : QString();
  }
};

/// What one student's transcript says.
struct Transcript {
  QString decision;  ///< under the title
  kit::Particulars particulars;
  QString sentence;      ///< after them
  QString sectionTitle;  ///< above the table
  QList<kit::Column> columns;
  kit::Rows units;
  kit::Rows last;          ///< averages and the graduation exam, at the table's end
  QList<kit::Side> years;  ///< in place of both, for `Shape::Years`
  kit::Summary summary;
};

/// The usual line on rewards and discipline, true of students without any.
inline const QString kNothingNoted = QStringLiteral("II. KHEN THƯỞNG, KỶ LUẬT: KHÔNG");

/// What the user asked for, and the settings that decide what a transcript says.
struct Request {
  /// `suffix` ends the names of the model's own settings.
  Request(const QString& HocKy, bool InRL, const QString& suffix);

  grades::Period period;
  bool InRL;  ///< with conduct
  QString title;
  double nameSize;  ///< of the course units' names
  int rowHeight;
  QString SoQD;
  QString noidungkhenky;  ///< the line on rewards and discipline
  QString tengoitruong;
  bool printsRewards;
  bool KoHeSo;            ///< graduation subjects without their weights
  bool koinTongTN;        ///< without the graduation exam's mean
  bool thaykhoahinhthuc;  ///< something else in place of the school years
  bool Incaclanthitn;     ///< both sittings of the graduation exam
  bool inDKmondieukien;   ///< conditional units are marked
};

/// What a transcript tells of a student beside record and marks.
struct Notes {
  QString decision;                ///< that the student graduated by
  QString reward, discipline;      ///< of the whole course, where the office has decided them
  bool isReviewed = false;         ///< the course's result was saved
  QString rewardsOnRecord;         ///< "Giải nhất (Kỳ:3); ..."
  QHash<QString, QString> ofUnit;  ///< for print, from the study-process register
};

/// All that a model's function works from.
struct Case {
  const Request& request;
  const kit::Student& student;
  const Notes& notes;
  const grades::StudentMarks& marks = student.marks;
  const grades::Period period = request.period;

  bool isWholeCourse() const { return period.isWholeCourse(); }
  Level level() const { return marks.regulation().level; }
  StudyMode mode() const { return marks.regulation().mode; }
  bool learnsTrade() const { return ::learnsTrade(student.code); }
  bool isNewRegulation() const { return marks.regulation().isNew; }
};

enum class Shape : quint8 {
  Halves,
  OneColumn,
  Years,  ///< two side by side; the summary stands in a frame, and place and date below it
};

/// Where scanned signatures come from.
enum class Signed : quint8 {
  ByHand,
  SchoolFiles,   ///< M1TC1.gif and M1TC2.gif in the program's folder
  CollegeFiles,  ///< M1CD1.gif and M1CD2.gif
  BySetting,     ///< the signer's, "chuky"/"diem"
};

/// Places are twips from the margins. What needs more room than they give pushes the rest down.
struct Model {
  Transcript (*InKetQua1SV)(const Case&);
  const char* suffix;  ///< of its settings "dsToanKhoa", "TenBCdsToanKhoa" and "fontdsToanKhoa"
  int left = 800, right = 100, bottom = 10;
  int lowered = 0;  ///< beyond the top margin that the user set
  int width = 10440;
  int titleTop = 1170;
  bool subtitled = false;  ///< what follows a "|" in the title is set smaller
  int particularsTop = 2115;
  QList<kit::Tabs> particulars;
  kit::Colon colon = kit::Colon::BeforeValue;
  Shape shape = Shape::Halves;
  int tableLeft = 90, secondLeft = 5310;
  int headingHeight = 495;
  bool sizesAllCells = false;  ///< the size that is set for names holds for the whole table
  QRect background = {};       ///< empty: the school's background picture is not printed
  bool tinted = true;          ///< a background colours the head, printed or not
  kit::Tabs firstFigure = {765, 4725}, secondFigure = {5715, 8460};
  Signed signatures = Signed::ByHand;
  int namesAt = 1750;  ///< below the signers' titles
};

/// Prints each student of a comma list by the model that his own code chooses.
Printout printTranscripts(const QString& VstrCode, const QString& HocKy, bool InRL,
                          const std::function<const Model&(const QString& code)>& modelOf);

// The same as members of the report library: with a choice of models, and with one.
template <const Model& (*modelOf)(const QString&)>
Printout printByChoice(QString VstrCode, QString HocKy, bool InRL) {
  return printTranscripts(VstrCode, HocKy, InRL, modelOf);
}
template <const Model& model>
Printout printBy(QString VstrCode, QString HocKy, bool InRL) {
  return printTranscripts(VstrCode, HocKy, InRL, [](const QString&) -> const Model& { return model; });
}

}  // namespace results
