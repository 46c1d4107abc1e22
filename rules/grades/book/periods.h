#pragma once
#include "rules/grades/results/results.h"
#include "rules/grades/standing/averages.h"

// Periods as users choose them for a paper.

namespace grades {

/// "= 3" is term 3, "Năm 2" (or "N02") the second school year, "< 5" the terms before the fifth. A text that
/// ends in no number above 0, the empty one too, is the whole course.
Period periodFromText(const QString& text);

/// The last term that it holds; 0 for the whole course.
int lastTerm(Period period);
/// The terms from the first one to the last of a period.
inline Period termsSoFar(Period period) { return Period::upTo(lastTerm(period)); }

// Results are made for one term, one school year or the whole course.
ResultKind resultKindOf(Period period);
inline bool isTerm(Period period) { return resultKindOf(period) == ResultKind::Term; }
/// "Học kỳ 1 Năm học 2016 - 2017" or "Năm học 2016 - 2017"; empty for the whole course.
QString periodTitle(Period period, const QString& classCode);

}  // namespace grades
