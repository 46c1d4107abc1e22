#include "rules/common/lookups/terms.h"

namespace {
int cohortYear(const QString& code) { return 2000 + code.mid(5, 2).toInt(); }
}  // namespace

int GetHocKyLop(const QString& yearAndTerm, const QString& code) {
  const int digit = yearAndTerm.mid(4, 1).toInt();
  if (digit == 0 || code.size() < 7) return 0;
  const int years = yearAndTerm.left(4).toInt() - cohortYear(code);
  const int term = (digit > 2 ? digit - 1 : digit) + 2 * years;
  return term > 0 && term < 256 ? term : 0;
}

SchoolTerm GetNamHocTuHocKy(int term, const QString& code) {
  const bool first = term % 2 != 0;
  return {QString::number(cohortYear(code) + term / 2 - (first ? 0 : 1)), first ? 1 : 2};
}
