#include "rules/catalog/teacherplan.h"

#include "rules/common/database.h"

namespace catalog {

sql::Recordset loadTeacherPlan(const QString& teacher, bool finished) {
  const QString sql = R"(
      select *, (select TenHP from udeHocPhan u where u.mahp = udeTKB.mahp) as TenHP,
             (select heso from udeHocPhan u where u.mahp = udeTKB.mahp) as credits,
             (select count(*) from udeHoSoSV s
              where s.mahs between Malop and Malop + 'zz' and (s.luu = 0 or s.luu is null)) as students
      from udeTKB where Tuan is null and len(Malop) = 10 and MaGV = ? and )";
  return db().query(sql + (finished ? "hoanthanh = 1" : "(hoanthanh = 0 or hoanthanh is null)") +
                        " order by (select TenHP from udeHocPhan u where u.mahp = udeTKB.mahp) collate "
                        "Vietnamese_CI_AS, mahp, Malop",
                    {teacher});
}

}  // namespace catalog
