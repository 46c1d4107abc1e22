#include "rules/grades/book/periods.h"

#include "rules/common/lookups/terms.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/standing/conduct.h"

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

int GetDiemRenLuyen(const StudentMarks& student, Period period) {
  if (period.isYear()) return GetDiemRenLuyenNam(student, period.number());
  StudentMarks within;
  within.rules = student.rules;
  UnitMarks& terms = within.units["RLHK"] = student.marks("RLHK");
  std::erase_if(terms, [&](const MarkRow& row) { return !period.holds(row.lan); });
  const bool oneTerm = !period.holds(lastTerm(period) - 1);
  return GetDiemRenLuyenHK(within, oneTerm ? period.number() : 0);
}

}  // namespace grades
