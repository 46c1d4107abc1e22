#pragma once
#include "program/grades/averages.h"

// Periods as users choose them for a paper.

namespace grades {

/// "= 3" is term 3, "Năm 2" (or "N02") the second school year, "< 5" the terms before the fifth. A text that
/// ends in no number above 0, the empty one too, is the whole course.
Period periodFromText(const QString& text);

/// The last term that it holds; 0 for the whole course.
int lastTerm(Period period);

/// The conduct mark over just its terms; several are weighed as those of the whole course are.
int GetDiemRenLuyen(const StudentMarks& student, Period period);

}  // namespace grades
