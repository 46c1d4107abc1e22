#include "program/catalog/teacherplan.h"

#include "program/common/database.h"

namespace catalog {

QList<TaughtClass> loadTeacherPlan(const QString& teacher, bool finished) {
  QList<TaughtClass> classes;
  const QString sql = R"(
      select p.ID, p.Malop, p.Phonghoc, p.NgayBD, p.NgayKt, p.Giaodiem, p.hoanthanh, p.Ghichu,
             p.mahp, u.TenHP, u.heso,
             (select count(*) from udeHoSoSV s
              where s.mahs like p.Malop + '%' and (s.luu = 0 or s.luu is null)) as students
      from udeTKB p inner join udeHocPhan u on u.mahp = p.mahp
      where p.Tuan is null and len(p.Malop) = 10 and p.MaGV = ? and )";
  const sql::Recordset rows =
      db().query(sql + (finished ? "p.hoanthanh = 1" : "(p.hoanthanh = 0 or p.hoanthanh is null)") +
                     " order by u.TenHP, p.mahp, p.Malop",
                 {teacher});
  for (const sql::Row row : rows) {
    classes.append({.unit = row.text("mahp"),
                    .unitName = row.text("TenHP"),
                    .credits = row.number("heso"),
                    .students = row.integer("students"),
                    .row = recordOf(row, rows)});
    classes.last().row.code = row.text("Malop");
  }
  return classes;
}

void saveTeacherPlan(const QList<Record>& rows) {
  if (rows.isEmpty()) return;
  sql::Params ids;
  for (const Record& row : rows) ids << row.id;
  sql::Recordset stored =
      db().query("select * from udeTKB where ID in (" + sql::placeholders(ids.size()) + ")", ids);
  for (const Record& row : rows)
    if (const int at = stored.find("ID", row.id); at >= 0) writeFields(stored, at, row);
  stored.update();
}

}  // namespace catalog
