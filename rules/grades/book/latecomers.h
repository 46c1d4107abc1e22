#pragma once
#include "rules/grades/book/markbook.h"

namespace grades {

/// Fills in `unitsBefore` and `unitsBrought`, as `judgeNewcomers` does, of any students: where one of them
/// has sat an exam that may still be to come for others.
void findUnitsBefore(std::vector<StudentMarks>& students);

/// What the past of those who came from another class means in their new one. To be called with whole
/// classes, while their marks and register are as they were read.
/// - Whoever changes his major comes to a class that has finished units without him. He hasn't failed these:
///   until he sits them they count as deferred, unless he has brought a mark along or the register has
///   another condition.
/// - Whoever comes from an earlier intake has `unitsBefore`.
void judgeNewcomers(std::vector<StudentMarks>& students);

}  // namespace grades
