#include "rules/common/persons/takers.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/studentrows.h"

Condition takersOf(const QString& unit) {
  return GetHocPhanInfo(unit.left(kCourseUnitCode)).isGeneral ? Condition{"udeHoSoSV.btvh = 1"} : Condition();
}

Remarks notTaking(const QString& unit, const QStringList& students) {
  const CourseUnit course = GetHocPhanInfo(unit.left(kCourseUnitCode));
  Remarks others;
  if (course.isGeneral)
    for (const sql::Row row :
         StudentRows(students, "select mahs from udeHoSoSV where isnull(btvh, 0) = 0 and mahs %1"))
      others.insert(row.text(0).trimmed(), "không học " + course.name);
  return others;
}
