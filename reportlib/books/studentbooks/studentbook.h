#pragma once
#include "reportlib/books/form.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/marktables.h"
#include "rules/common/settings.h"
#include "rules/graduation/diplomas.h"

namespace books {

/// Lines of a student's record: a caption and what a column holds, names or stands for.
struct RecordLines {
  const sql::Row& record;

  QString stored(const QString& caption, const char* column) const;
  QString item(const QString& caption, const char* column) const;
  QString place(const QString& caption, const char* column) const;
  /// "Sinh ngày 05 tháng 03 năm 2004"; what is no whole date stands as it was typed.
  QString birth() const;
};

/// What the whole course came to. What can't be told yet, or may not be shown, is empty.
struct CourseResult {
  QString average;  ///< of the course units
  results::Figure graduation;
};

/// What a student's sheets and books have in common.
class StudentBook : public kit::StudentPaper {
 public:
  void read(const QStringList& students) override;
  bool tellsRecognised() const override { return true; }
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const final;

 protected:
  virtual void write(kit::Sheet& sheet, const kit::Student& student) const = 0;

  /// Of its tables and lines: as designed, unless the user's margin leaves less.
  int widthUpTo(int designed) const { return std::min(designed, page.printableWidth() - 150); }
  kit::Table tableOf(const QList<kit::Column>& columns, int width, int headingHeight, int rowHeight,
                     double size) const;

  QImage photoOf(const kit::Student& student) const;
  graduation::Diploma diplomaOf(const kit::Student& student) const { return diplomas_.value(student.code); }
  /// The decision that the student graduated by.
  QString decisionOf(const kit::Student& student) const;
  CourseResult courseResult(const kit::Student& student) const;

  /// The title with the diploma's number in the register book beside it, and the photo.
  void addRecordHead(Form& form, const kit::Student& student, const QString& title) const;
  /// The lines of the vocational forms, from the name to the phone. The photo must have been added.
  enum class Record : quint8 { Plain, WithClass, WithTemporaryAddress };
  static void addPersonalRecord(Form& form, const kit::Student& student, Record kind);

  /// The graduation subjects with their sittings in at least six rows, and under them figures with their
  /// captions.
  kit::Block examTable(const kit::Student& student, const QString& heading, const QString& subjects,
                       bool filled, const QList<std::pair<QString, QString>>& figures, int width) const;
  /// "III. KẾT QUẢ TỐT NGHIỆP" of the vocational forms; one that is not `filled` is left for handwriting.
  kit::Block graduationPart(const kit::Student& student, bool filled, const QString& remark, int width) const;

  kit::ClassTests tests_;
  const bool shaded_ = kit::printOption("inmau") != "1";

 private:
  QString photoFolder_;
  QHash<QString, graduation::Diploma> diplomas_;
  const QString usualDecision_ = GetConfig("SoQD");
};

/// The student's graduation subjects; none when the user may not see their marks.
QList<grades::GraduationComponent> shownSubjects(const kit::Student& student);

/// Pages of half a sheet's width, laid out two to a sheet, each on a new one. A side that has fewer stays
/// empty.
using Leaves = std::deque<kit::Block>;
void addSpreads(kit::Sheet& sheet, Leaves left, Leaves right, int secondLeft);

}  // namespace books
