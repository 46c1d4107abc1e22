#pragma once
#include <QDate>

#include "rules/grades/book/markbook.h"

namespace grades {

/// Fills in `unitsBefore` and `unitsBrought`, as `judgeNewcomers` does, of any students: where one of them
/// has sat an exam that may still be to come for others.
void findUnitsBefore(std::vector<StudentMarks>& students);

/// What the past means for those who came to a class later. To be called with whole classes, while their
/// marks and register are as they were read. `typedIn`: the days on which their records were begun.
/// - Nobody has failed a unit unless he was in a class of this major when it finished it, or has tests from a
///   study of it that is over. Until he sits it, it counts as deferred, unless he has brought a mark along or
///   the register has another condition.
/// - Whoever comes from an earlier intake has `unitsBefore`.
void judgeNewcomers(std::vector<StudentMarks>& students, const QHash<QString, QDate>& typedIn);

}  // namespace grades
