#pragma once
#include <functional>

#include "report/report.h"
#include "reportlib/core/kit/sheet.h"
#include "reportlib/core/member.h"
#include "rules/grades/book/markbook.h"
#include "sql/recordset.h"

namespace kit {

/// The student whom a paper is about, with what most papers say at their head.
struct Student {
  Student(const sql::Row& record, const grades::StudentMarks& marks, bool showsGraduation, bool showsResult);

  const sql::Row record;  ///< the whole row of `udeHoSoSV`
  const grades::StudentMarks& marks;
  /// False when the class's graduation marks are locked against the user: then nothing that rests on them may
  /// be printed.
  const bool showsGraduation;
  /// The same for what he graduates with, which some papers tell of whom the school has recognised.
  const bool showsResult;

  QString code;
  QString number;  ///< the code or the student number, as the school has chosen
  QString name, born, birthplace, sex;
  QString major, speciality;  ///< the latter is empty for most
  QString className, years, level, mode;

  /// Calendar years of the n-th school year, "2019-2020".
  QString schoolYear(int year) const;
};

/// A paper of which each student of a list gets one. Its constructor reads the settings; nothing is read for
/// a single student.
class StudentPaper {
 public:
  virtual ~StudentPaper() = default;

  report::PageSetup page;
  QString title;  ///< of the preview window and the exported file

  /// Once before the first sheet, with all who get this paper: for what it needs beyond records and marks.
  virtual void read(const QStringList& students) { Q_UNUSED(students); }
  /// Why somebody shouldn't get this paper, of which a list of several students is printed without him. One
  /// student alone gets it all the same, and a remark tells why he shouldn't.
  virtual QString whyLeftOut(const grades::StudentMarks& marks) const {
    Q_UNUSED(marks);
    return {};
  }
  /// Whether it tells what the school has recognised, also where the marks behind that are locked.
  virtual bool tellsRecognised() const { return false; }
  /// Writes one student's paper. The sheet is new, so nothing of the student before can stay on it.
  virtual void InKetQua1SV(Sheet& sheet, const Student& student) const = 0;
};

/// The papers of a comma list of student codes, in its order, each beginning a page. Empty codes are passed
/// over, those without a record or outside the user's scope named in a remark; whatever fails is thrown.
/// `paperOf` chooses for each student, where a list may need several kinds.
Printout printStudents(const QString& VstrCode,
                       const std::function<StudentPaper&(const QString& code)>& paperOf);
Printout printStudents(const QString& VstrCode, StudentPaper&& paper);

/// A paper that is about no single student: one sheet, of as many pages as are written.
Printout printSheet(const report::PageSetup& page, const QString& title,
                    const std::function<void(Sheet&)>& write);

}  // namespace kit
