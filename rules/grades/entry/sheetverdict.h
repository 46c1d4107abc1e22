#pragma once
#include "rules/common/lookups/absencerules.h"
#include "rules/grades/book/marks.h"

// What a row of a mark sheet comes to: whether the student may sit the exam, and whether the course unit is
// passed, to be retaken or to be studied again.

namespace grades {

/// The mark columns of a sheet, in their order.
class SheetLayout {
 public:
  /// `weight` is the component's (its `Lan`; 0.1, 0.2, 1.1 and 1.2 are halves of exam and assessment). A
  /// computed column names others as "[C7]", by their number in the grid, where the first mark column is
  /// `firstColumn`.
  struct Column {
    double weight = 0;
    QString formula;
  };
  explicit SheetLayout(const QList<Column>& columns, int firstColumn = 5);

  qsizetype size() const { return columns_.size(); }
  /// Place of the column with this weight, -1 when the sheet has none; of several the last.
  int place(double weight) const;
  bool isComputed(int place) const { return columns_[place].computed; }
  /// Places of the columns that a computed one names.
  const QList<int>& operands(int place) const { return columns_[place].operands; }

 private:
  struct Resolved {
    double weight;
    bool computed;
    QList<int> operands;
  };
  QList<Resolved> columns_;
};

/// A student's row as the sheet shows it.
struct SheetRow {
  QStringList cells;    ///< by column of the layout
  SittingMarks stored;  ///< the marks that are saved
  bool exempt = false;
  bool deferred = false;  ///< what stands as the first sitting was with the retakes (deferredexam.h)
  bool whole = false;     ///< the last exam of parts that he has sat has a whole mark (markrow.h)
  double theoryMissed = 0;
  double practiceMissed = 0;
};

/// What the rows of one sheet are judged by.
struct SheetRules {
  AbsenceRules absences;
  bool countAbsences = true;
  double theoryPeriods = 0;
  double practicePeriods = 0;
  PassMarks pass;
  bool examined = true;   ///< or tests alone make the final mark, and nobody waits for a sitting
  bool asStored = false;  ///< the averages aren't rounded before they are judged
  /// Per cent that a course-unit group may miss (0 stands for 70); nothing for a class.
  std::optional<int> groupAllowance;
};
/// `pass` and `asStored` are filled as the way of judging and the transcripts need it.
SheetRules sheetRules(const Regulation& regulation);

enum class ExamCondition : quint8 { None = 0, Eligible = 1, NotEligible = 2, Banned = 3, MustRestudy = 4 };
enum class Outcome : quint8 { None = 0, Retake = 1, Restudy = 2, Passed = 3 };

struct SheetVerdict {
  ExamCondition condition = ExamCondition::None;
  Outcome outcome = Outcome::None;
  QString conditionText;     ///< a reason in place of the condition's usual name
  QString outcomeText;       ///< a reason in place of the outcome's usual name
  bool carriedOver = false;  ///< a final mark brought along: the row is shown in grey
  QList<int> clear;          ///< places whose cells are emptied, since they say nothing yet
  QString tag;               ///< "HL" re-study or "TL" retake because of absences
  int failedComponents = 0;  ///< marks below 5 behind a computed first sitting
};
SheetVerdict GetKetQuaRow(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules);

/// Texts for the two columns: the reason, else the name from the sheet's lists. A pass needs no words.
QString conditionText(const SheetVerdict& verdict, const QStringList& conditions);
QString outcomeText(const SheetVerdict& verdict, const QStringList& outcomes);

/// The outcome of a row whose exam is yet to come.
inline const QString kNotExaminedYet = "Chưa thi lần 1";

}  // namespace grades
