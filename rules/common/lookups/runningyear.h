#pragma once
#include "system/clock.h"

/// The month from which on papers belong to the new school year.
inline constexpr int kFirstMonthOfPapers = 8;

/// The first calendar year of the school year that papers are printed for, unless the user chooses another.
inline int runningYear() { return sys::today().year() - (sys::today().month() < kFirstMonthOfPapers); }
