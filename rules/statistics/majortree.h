#pragma once
#include "rules/common/condition.h"
#include "rules/statistics/summaries.h"

// The rows of the summary statistics.

namespace statistics {

inline constexpr char kStudents[] = "tSL", kGraduates[] = "tTN";

/// Students of one major, level and mode who agree in what was asked about them.
struct Tally {
  QString major;
  int level = 0, mode = 0;
  QStringList values;
  int students = 0;
};
/// `joined` follows the table `udeHoSoSV` in the statement, and `values` are expressions over both. Students
/// whose major isn't in the catalogue are left out.
QList<Tally> tallyStudents(const Condition& where, const QStringList& values, const Condition& joined = {{}});

/// What is counted in a major's row; those of one major, level and mode are added up.
struct MajorCounts {
  QString major;
  int level = 0, mode = 0;
  Counts counts;
};
/// Appends the majors and their headings, which begin at the level `top`.
void addMajorRows(Table& table, const QList<MajorCounts>& majors, Outline outline, int top = 0);

/// Up to and with the number of students.
QList<TableColumn> leadingColumns();

}  // namespace statistics
