#include "rules/grades/book/periods.h"

#include "rules/common/lookups/terms.h"
#include "rules/common/texts/classtexts.h"

namespace grades {

Period periodFromText(const QString& text) {
  const QString choice = text.trimmed();
  const QString end = choice.mid(1).right(2);
  const int number = end.contains(u'-') ? 0 : (end.isEmpty() || end[0].isDigit() ? end : end.mid(1)).toInt();
  if (choice.startsWith(u'N')) return Period::year(number);
  return choice.startsWith(u'=') ? Period::term(number) : Period::before(number);
}

int lastTerm(Period period) {
  if (period.isYear()) return 2 * period.number();
  return period.holds(period.number()) ? period.number() : period.number() - 1;
}

ResultKind resultKindOf(Period period) {
  return period.isWholeCourse() ? ResultKind::Course : period.isYear() ? ResultKind::Year : ResultKind::Term;
}

QString periodTitle(Period period, const QString& classCode) {
  if (period.isWholeCourse()) return {};
  if (!period.isYear()) return GetHocKyFromMaLop(period.number(), classCode);
  const int year = GetNamHocTuHocKy(2 * period.number() - 1, classCode).year.toInt();
  return QString("Năm học %1 - %2").arg(year).arg(year + 1);
}

}  // namespace grades
