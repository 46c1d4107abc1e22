#include "program/catalog/teacherplan.h"

#include "program/common/database.h"

namespace catalog {

sql::Recordset loadTeacherPlan(const QString& teacher, bool finished) {
  return db().query(
      QString(
          "select *, (select TenHP from udeHocPhan where udeHocPhan.mahp = udeTKB.mahp) as TenHP from udeTKB "
          "where len(Malop) = 10 and Tuan is null and MaGV = ? and %1 "
          "and MaHocPhan in (select MaHocPhan from udeTKB where len(Malop) = 5) "
          "order by TenHP, MaHocPhan, Malop")
          .arg(finished ? "hoanthanh = 1" : "(hoanthanh = 0 or hoanthanh is null)"),
      {teacher});
}

}  // namespace catalog
