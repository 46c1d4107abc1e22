#pragma once
#include <QString>

#include "rules/common/lookups/regulation.h"

/// What a level and study mode allow students to miss, in per cent of a course unit's periods.
struct AbsenceRules {
  int theory = 20;
  int practice = 0;
  int examBan = 20;    ///< judged by the sum of all absences: no first sitting above this
  int restudy = 0;     ///< the unit must be studied again above this
  bool bySum = false;  ///< whether theory and practice are judged together

  bool operator==(const AbsenceRules&) const = default;
};
AbsenceRules LoadQuyDinhTietVang(const Regulation& regulation);
/// The setting that says whether absences count on the sheet of a class, major or study group.
QString absenceSetting(const QString& owner);

// Only the administrator may. Results that are stored stay as they were decided.

void saveAbsenceRules(const Regulation& regulation, AbsenceRules rules);
void saveAbsenceSetting(const QString& owner, bool counted);
