#include "program/catalog/teacherplan.h"

#include "program/common/database.h"

namespace catalog {

QList<TaughtClass> loadTeacherPlan(const QString& teacher, bool finished) {
  QList<TaughtClass> classes;
  const sql::Recordset rows = db().query(
      QString("select c.ID, c.Malop, c.MaHocPhan, c.Phonghoc, c.NgayBD, c.NgayKt, c.Giaodiem, c.hoanthanh, "
              "c.Ghichu, m.mahp, u.TenHP, u.heso, "
              "(select count(*) from udeHoSoSV s where s.mahs like c.Malop + '%' and (s.luu = 0 or s.luu is "
              "null)) as students "
              "from udeTKB m inner join udeHocPhan u on u.mahp = m.mahp "
              "inner join udeTKB c on c.MaHocPhan = m.MaHocPhan "
              "where len(m.Malop) = 5 and len(c.Malop) = 10 and c.Tuan is null and c.MaGV = ? and %1 "
              "order by u.TenHP, c.MaHocPhan, c.Malop")
          .arg(finished ? "c.hoanthanh = 1" : "(c.hoanthanh = 0 or c.hoanthanh is null)"),
      {teacher});
  for (const sql::Row row : rows) {
    classes.append({.assignment = row.text("MaHocPhan"),
                    .unit = row.text("mahp"),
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
