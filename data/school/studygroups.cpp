#include <QDate>

#include "data/school/sample.h"

namespace school {

void addStudyGroups(Sample& sample) {
  constexpr int kGroupSize = 35, kNameStart = 40;
  std::ranges::stable_sort(sample.failures, {}, &Failure::unit);

  Bulk groups(sample.db, "udeLopHocPhan",
              "malopHP, tenLop, Nhom, idcode, Mota, MaGV, NgayBD, NgayKt, diadiemhoc, ketthuc, Vang");
  Bulk members(sample.db, "udeLopHocPhanCT", "malopHP, mahs, stt, Huy");
  QHash<QString, QString> names;
  for (const sql::Row row : sample.db.query("select mahp, TenHP from udeHocPhan"))
    names.insert(row.text(0), row.text(1));
  QString unit, group;
  int serial = 0, inGroup = 0;
  for (const Failure& failure : sample.failures) {
    if (failure.unit != unit || inGroup == kGroupSize) {
      serial = failure.unit == unit ? serial + 1 : 1;
      unit = failure.unit;
      inGroup = 0;
      group = unit + QString::number(kSchoolYear % 100) + QString::number(serial).rightJustified(2, '0');
      const Teacher* teacher = &sample.oneOf(sample.teachers);
      while (teacher->faculty != unit.left(3)) teacher = &sample.oneOf(sample.teachers);
      groups.add({group, ("Học lại " + names[unit]).left(kNameStart) + " - nhóm " + QString::number(serial),
                  "N101", QString::number(kSchoolYear) + "111", "", teacher->code, QDate(kSchoolYear, 10, 6),
                  QDate(kSchoolYear, 12, 26), "VT01", false, 70});
    }
    members.add({group, failure.student, ++inGroup, false});
  }
  groups.finish();
  members.finish();
}

}  // namespace school
