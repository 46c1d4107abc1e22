#include "rules/common/lookups/terms.h"

#include <algorithm>

#include "rules/common/codes.h"

int GetHocKyLop(const QString& yearAndTerm, const QString& code) {
  const int digit = planTerm(yearAndTerm).toInt();
  if (digit == 0 || cohortOf(code).isEmpty()) return 0;
  const int years = planYear(yearAndTerm).toInt() - cohortYear(code);
  const int term = std::min(digit, 2) + 2 * years;
  return term > 0 && term < 256 ? term : 0;
}

SchoolTerm GetNamHocTuHocKy(int term, const QString& code) {
  const bool first = term % 2 != 0;
  return {QString::number(cohortYear(code) + term / 2 - (first ? 0 : 1)), first ? 1 : 2};
}
