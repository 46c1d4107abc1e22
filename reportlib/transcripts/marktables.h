#pragma once
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/kit/tables.h"
#include "reportlib/transcripts/figures.h"

// Columns and rows of marks that several books have in common.

namespace books {

inline int yearOfTerm(int term) { return (term + 1) / 2; }
/// School years that the plan of the student's class reaches over.
int plannedYears(const grades::StudentMarks& marks);
/// "NĂM THỨ 1  (NIÊN KHÓA  2019-2020)"
QString yearTitle(const kit::Student& student, int year);

/// Name, tests, two exam sittings and final mark, by their widths.
QList<kit::Column> unitColumns(int name, int tests, int sitting, int final);
/// For those columns, numbered; `separator` stands between the marks of the tests.
kit::Rows unitRows(const grades::StudentMarks& marks, grades::Period period, const kit::ClassTests& tests,
                   const QString& separator);
/// The average of a period with its rank; empty also where the student has no mark at all.
results::Figure markedFigure(const grades::StudentMarks& marks, grades::Period period);
/// Under them: rank, conduct, discipline and, last, status. Captions alone for a year without marks, or one
/// that is not to be `filled`.
kit::Rows yearResultRows(const grades::StudentMarks& marks, int year, bool filled = true);

/// A course unit's marks for a table with one column for each test.
struct TestedUnit {
  TestedUnit(const grades::StudentMarks& marks, const QString& unit, const kit::ClassTests& classTests);

  /// The marks of the tests `first` to `last`, counted from 1; empty where there is no mark.
  QList<kit::Cell> testCells(int first, int last) const;

  QStringList tests;         ///< up to the last that has a mark
  int given = 0;             ///< how many of them have one
  QList<kit::Cell> results;  ///< two sittings and the final mark
};
/// "L1", "L2" ..., which share a width.
QList<kit::Column> testColumns(int first, int last, int width);

}  // namespace books
