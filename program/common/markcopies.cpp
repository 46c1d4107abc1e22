#include "program/common/markcopies.h"

#include "program/common/database.h"

namespace {
QString markTable(const QString& code) { return db().table("udediem" + code.left(5)); }
}  // namespace

void GetDiemRowId(const QString& oldStudent, const QString& newStudent) {
  const QString columns = "mahp, maheso, diem, diemK, ketqua, lan, viewWeb, _Ngay, _Name";
  db().exec("insert into " + markTable(newStudent) + " (mahs, " + columns + ") select ?, " + columns + " from " +
                markTable(oldStudent) + " where mahs = ?",
            {newStudent, oldStudent});
}

void GetMaHeSo(const QString& newStudent, const QString& oldStudent) {
  const QString newClass = newStudent.left(10), oldClass = oldStudent.left(10);
  db().exec("insert into " + markTable(newStudent) + " (mahs, mahp, maheso, lan) select ?, old.mahp, old.maheso, old.lan from " +
                markTable(oldStudent) + " old where old.mahs = ? and old.lan is not null and len(old.maheso) > 6 "
                "and not exists (select 1 from " + markTable(newStudent) +
                " known where known.mahs = ? and known.mahp = old.mahp and right(known.maheso, 5) = right(old.maheso, 5))",
            {newClass, oldClass, newClass});
}
