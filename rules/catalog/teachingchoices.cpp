#include "rules/catalog/teachingchoices.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/requireright.h"
#include "sql/lock.h"

namespace catalog {

ui::ComboItems teachersOf(const QString& faculty) {
  ui::ComboItems items;
  for (const sql::Row staff : db().query("select mahs, HoTen from udeHosoGV where left(mahs, 3) = ? order by "
                                         "tenviet collate Latin1_General_BIN, mahs",
                                         {faculty})) {
    const QString code = staff.text("mahs").trimmed();
    items.append({.text = staff.text("HoTen"), .key = code, .more = {code}});
  }
  return items;
}

QHash<QString, QStringList> teachersOfUnits(const QString& faculty) {
  QHash<QString, QStringList> teachers;
  for (const sql::Row row :
       db().query("select mahs, mahp from UdeHocPhan_GV where left(mahp, 3) = ? order by stt, ID", {faculty}))
    teachers[row.text("mahp").trimmed()] += row.text("mahs").trimmed();
  return teachers;
}

void registerTeacher(const QString& teacher, const QString& courseUnit, bool teaches) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "units of " + teacher);
  requireKeeping(courseUnit.left(kUnitCode));
  db().exec("delete from UdeHocPhan_GV where mahs = ? and mahp = ?", {teacher, courseUnit});
  if (teaches)
    db().exec(
        "insert into UdeHocPhan_GV (mahs, mahp, stt) "
        "select ?, ?, count(*) + 1 from UdeHocPhan_GV where mahs = ?",
        {teacher, courseUnit, teacher});
  transaction.commit();
}

}  // namespace catalog
