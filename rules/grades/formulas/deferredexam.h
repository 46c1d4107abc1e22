#pragma once
#include "rules/grades/book/markbook.h"

namespace grades {

/// Whose exam was deferred sits it with those who retake theirs, and his mark stands under the second
/// sitting, where that exam's list has it. It is his first all the same: he may still retake it.
///
/// Where such a student has a mark of the second sitting and none of the first, puts it there, with the parts
/// that it is made of. Gives whether he had.
bool countAsFirstSitting(UnitMarks& rows, const FormulaSet& set);

/// Those that somebody has in a unit without an exam.
int testsIn(const UnitMarks& rows, const FormulaSet& set);
/// Whether such a unit goes on for whoever was deferred: he has no mark, or fewer tests than most of his
/// class. A typed mean or final mark stands for all of them.
bool awaitsTests(const UnitMarks& rows, const FormulaSet& set, int testsOfMost);

}  // namespace grades
