#pragma once
#include <QDate>

#include "rules/grades/book/markbook.h"

namespace grades {

/// Fills in `unitsBefore` and `unitsBrought`, as `judgeNewcomers` does, of any students: where one of them
/// has sat an exam that may still be to come for others.
void findUnitsBefore(std::vector<StudentMarks>& students);

/// A unit without a mark is a 0 for whoever was in a class of this major when it finished the unit; for
/// anybody else it is deferred until he sits it. To be called with whole classes, while their marks and
/// register are as they were read. `typedIn`: the days on which their records were begun.
void judgeNewcomers(std::vector<StudentMarks>& students, const QHash<QString, QDate>& typedIn);

}  // namespace grades
