#include <QDate>

#include "data/school/sample.h"
#include "rules/common/codes.h"

namespace school {

void addStudyGroups(Sample& sample) {
  constexpr int kGroupSize = 35;
  std::ranges::stable_sort(sample.failures, {}, &Failure::unit);
  QHash<QString, QString> unitNames;
  for (const sql::Row row : sample.db.query("select mahp, TenHP from udeHocPhan"))
    unitNames.insert(row.text(0), row.text(1));

  Bulk groups(sample.db, "udeLopHocPhan",
              "malopHP, tenLop, Nhom, idcode, Mota, MaGV, NgayBD, NgayKt, diadiemhoc, ketthuc, Vang");
  Bulk members(sample.db, "udeLopHocPhanCT", "malopHP, mahs, stt, Huy");
  QString unit, group;
  int serial = 0, inGroup = 0;
  for (const Failure& failure : sample.failures) {
    if (failure.unit != unit || inGroup == kGroupSize) {
      serial = failure.unit == unit ? serial + 1 : 1;
      unit = failure.unit;
      inGroup = 0;
      group = unit + QString::number(schoolYear() % 100) + QString::number(serial).rightJustified(2, '0');
      const Teacher* teacher = &sample.oneOf(sample.teachers);
      while (teacher->faculty != unit.left(kUnitCode)) teacher = &sample.oneOf(sample.teachers);
      groups.add({group, unitNames[unit].left(40) + " - nhóm " + QString::number(serial), "N101",
                  QString::number(schoolYear()) + "111", "", teacher->code, QDate(schoolYear(), 10, 6),
                  QDate(schoolYear(), 12, 26), "VT01", false, 70});
    }
    members.add({group, failure.student, ++inGroup, false});
  }
  groups.finish();
  members.finish();
}

}  // namespace school
