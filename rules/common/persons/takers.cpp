#include "rules/common/persons/takers.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/names.h"
#include "sql/columntexts.h"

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

Remarks besideTakers(const QString& unit, const QStringList& students) {
  Remarks others = notTaking(unit, students);
  if (others.isEmpty()) return {};
  QStringList classes;
  for (const QString& student : others.keys()) classes += student.left(kClassCode);
  classes.removeDuplicates();
  const Condition there = inClasses("mahs", classes);
  const QStringList taking = sql::codesIn(db().query(
      "select distinct left(mahs, 10) from udeHoSoSV where btvh = 1 and " + there.sql, there.values));
  others.removeIf([&](const auto& other) { return !taking.contains(other.key().left(kClassCode)); });
  return others;
}

QHash<QString, QString> codesInPlans(const QString& unit, const QStringList& students) {
  QSet<QString> replaced;  // by major
  for (const sql::Row row :
       db().query("select manganh, mahp from udeNganh_HocPhan where tuChon like ?", {'%' + unit + '%'}))
    replaced += lookupKey(row.text(0)) + lookupKey(row.text(1));
  const QString name = NameMatchKey(GetHocPhanInfo(unit).name);
  QStringList classes;
  for (const QString& student : students) classes += student.left(kClassCode);
  classes.removeDuplicates();
  QHash<QString, QString> codes;
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row : db().query(
             "select Malop, mahp from udeHocBong where lanhb > 0 and Malop in " + some.sql, some.values)) {
      const QString classCode = lookupKey(row.text(0)), planned = lookupKey(row.text(1));
      QString& code = codes[classCode];
      if (planned == lookupKey(unit) || replaced.contains(classCode.left(kMajorCode) + planned))
        code = unit;
      else if (code.isEmpty() && !name.isEmpty() && NameMatchKey(GetHocPhanInfo(planned).name) == name)
        code = row.text(1).trimmed();
    }
  return codes;
}

QHash<QString, QString> lackingInPlan(const QString& unit, const QStringList& students) {
  const QHash<QString, QString> codes = codesInPlans(unit, students);
  QHash<QString, QString> lacking;
  for (const QString& student : students)
    if (const auto code = codes.constFind(lookupKey(student.left(kClassCode)));
        code != codes.cend() && *code != unit)
      lacking.insert(student, *code);
  for (const sql::Row row : StudentRows(
           lacking.keys(),
           "select mahs from (select mahs, malopHP as place from udeLopHocPhanCT where "
           "isnull(Huy, 0) = 0 union all select mahs, mahp from udeHocLai union all select mahs, mahp "
           "from udeMienThi where Loai > 0) t where place like ? and mahs %1",
           {unit + '%'}))
    lacking.remove(row.text(0).trimmed());
  return lacking;
}
