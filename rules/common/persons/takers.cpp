#include "rules/common/persons/takers.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/studentrows.h"

Condition takersOf(const QString& unit) {
  const QString code = unit.left(kCourseUnitCode);
  if (!GetHocPhanInfo(code).isGeneral) return {};
  return {
      "(isnull(udeHoSoSV.btvh, 0) = 1 or exists (select 1 from udeLopHocPhanCT g where g.mahs = "
      "udeHoSoSV.mahs and g.malopHP like ?))",
      {code + '%'}};
}

Remarks notTaking(const QString& unit, const QStringList& students) {
  const Condition taking = takersOf(unit);
  Remarks others;
  if (!taking.isEmpty())
    for (const sql::Row row : StudentRows(
             students, "select mahs from udeHoSoSV where not " + taking.sql + " and mahs %1", taking.values))
      others.insert(row.text(0).trimmed(), "không học " + GetHocPhanInfo(unit.left(kCourseUnitCode)).name);
  return others;
}
