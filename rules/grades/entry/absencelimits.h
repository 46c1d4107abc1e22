#pragma once
#include "rules/common/lookups/absencerules.h"

// How much students may miss, for the administrator. Results that are stored follow at once, but for those of
// graduates: they were decided by the limits of their day.

namespace grades {

/// For a level and study mode, under the old regulation or the new one.
void changeAbsenceRules(const Regulation& regulation, const AbsenceRules& rules);
/// Whether absences count at all: for the level and study mode of a class, or in study groups
/// (`absenceSetting`).
void countAbsences(const QString& owner, bool counted);

}  // namespace grades
