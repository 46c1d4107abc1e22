#pragma once
#include "rules/common/lookups/terms.h"
#include "system/clock.h"

/// The month from which on papers belong to the new school year.
inline constexpr int kFirstMonthOfPapers = 8;

/// The first calendar year of the school year that a day belongs to.
inline int schoolYearOf(QDate day) { return day.year() - (day.month() < kFirstMonthOfPapers); }
/// Of the one that papers are printed for, unless the user chooses another.
inline int runningYear() { return schoolYearOf(sys::today()); }

/// The first day after a class's term and its exams.
inline QDate dayAfterTerm(int term, const QString& code) {
  const SchoolTerm when = GetNamHocTuHocKy(term, code);
  return {when.year.toInt() + 1, when.term == 1 ? 2 : kFirstMonthOfPapers, 1};
}
