#pragma once
#include <QDate>

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/lookups/categories.h"
#include "rules/grades/book/markbook.h"
#include "rules/statistics/table.h"

// What the statistics by class have in common.

namespace statistics {

/// Which classes are meant; what is empty or 0 doesn't narrow them.
struct Intake {
  QString cohort;           ///< two digits
  int level = 0, mode = 0;  ///< weights in the categories "CD" and "HT"

  /// On a column with codes of classes or students.
  Condition of(const QString& column) const;
  /// " - Khóa: 2025 - Cấp đào tạo: Cao đẳng - Hệ: Chính quy", as far as it is narrowed.
  QString caption() const;
};

struct CountedClass {
  QString code, name;
  QString cohortName;
  QDate begins, ends;
  bool ended = false;

  QString major() const { return code.left(kMajorCode); }
  QString cohort() const { return cohortOf(code); }
};
/// The classes within the user's scope that meet a condition on `udeLop`, by their codes.
QList<CountedClass> classesWhere(const Condition& where);
/// The same without groups of applicants, which have no results.
QList<CountedClass> officialClasses(const Condition& where);
/// The official ones that run, by cohort. Cohorts of coming years are there only when they are asked for.
QList<CountedClass> runningClasses(const Intake& intake, const Condition& narrowed = {});
/// Classes of the cohorts that are ticked in the main window.
Condition ofTickedCohorts();

/// Appends a row for each class and the sum after each cohort, which is named in the column "Khoa" and, with
/// `namesSums`, in its sum. Gives the sum of all.
Counts addByCohort(Table& table, const QList<CountedClass>& classes, QColor sumTint, bool namesSums,
                   const std::function<Counts(const QString& classCode)>& countsOf);

/// The number of records that meet a condition on `udeHoSoSV`, by class.
QHash<QString, int> studentsByClass(const Condition& where);
/// The mark tables that the classes' majors have, bracketed, each with its major.
QMap<QString, QString> markTablesOf(const QList<CountedClass>& classes);
/// Goes through the marks of any number of students, major by major, and shows how far it is.
void forEachOf(const QStringList& students, const std::function<void(const grades::StudentMarks&)>& take);

/// The classifications of results, the best first; the weight is the lowest mark.
QList<Category> classificationLabels();
/// The one that a stored name or code stands for; its code is empty when there is none.
Category labelOf(const QList<Category>& labels, const QString& nameOrCode);

}  // namespace statistics
