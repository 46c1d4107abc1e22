#include "data/school/sample.h"
#include "system/clock.h"

namespace school {

/// A small school begins with an empty trail, so that people see there what they do themselves.
void addAuditTrail(Sample& sample) {
  if (!sample.isFull()) return;
  constexpr int kYears = 5, kRowsAYear = 200'000, kDaysAYear = 365;
  static const QStringList kActions = {
      "Thời khóa biểu tuần -> Lưu", "Nhập điểm học phần -> Lưu",     "Điểm danh -> Lưu",
      "Hồ sơ học viên -> Tìm kiếm", "Danh sách thi -> In danh sách", "Bảng điểm lớp -> Xem"};
  const QDate begins = sys::today().addYears(-kYears);
  Bulk trail(sample.db, "udeGiamSat", "ngay, NoiDung, Nguoidung, maytinh, IP");
  for (int i = 0; i < kRowsAYear; ++i) {
    const QDate day = begins.addDays(qint64(i) * kDaysAYear / kRowsAYear);
    const QTime time(7 + sample.number(11), sample.number(60), sample.number(60));
    const int teacher = sample.number(int(sample.teachers.size()));
    trail.add({day.toString("dd/MM/yyyy ") + time.toString("HH:mm:ss"), sample.oneOf(kActions),
               sample.teachers[teacher].account, QString("PC%1/Ver: 1.0").arg(teacher % 90),
               QString("192.168.1.%1").arg(10 + teacher % 90)});
  }
  trail.finish();
  // The other years are like the first, and copies are made faster.
  const auto year = [&](int number) { return QString("/%1 ").arg(begins.year() + number); };
  for (int later = 1; later < kYears; ++later)
    sample.db.exec(
        "insert into udeGiamSat (ngay, NoiDung, Nguoidung, maytinh, IP) select replace(replace(ngay, ?, ?), "
        "?, ?), NoiDung, Nguoidung, maytinh, IP from udeGiamSat where ID <= ? order by ID",
        {year(1), year(1 + later), year(0), year(later), kRowsAYear});
}

}  // namespace school
