#include "data/school/sample.h"
#include "system/clock.h"

namespace school {

/// A small school begins with an empty trail, so that people see there what they do themselves.
void addAuditTrail(Sample& sample) {
  if (!sample.isFull()) return;
  constexpr int kRows = 1'000'000, kDays = 5 * 365;
  static const QStringList kActions = {
      "Thời khóa biểu tuần -> Lưu", "Nhập điểm học phần -> Lưu",     "Điểm danh -> Lưu",
      "Hồ sơ học viên -> Tìm kiếm", "Danh sách thi -> In danh sách", "Bảng điểm lớp -> Xem"};
  const QDate today = sys::today();
  Bulk trail(sample.db, "udeGiamSat", "ngay, NoiDung, Nguoidung, maytinh, IP");
  for (int i = 0; i < kRows; ++i) {
    const QDate day = today.addDays(qint64(i) * kDays / kRows - kDays);
    const QTime time(7 + sample.number(11), sample.number(60), sample.number(60));
    const int teacher = sample.number(int(sample.teachers.size()));
    trail.add({day.toString("dd/MM/yyyy ") + time.toString("HH:mm:ss"), sample.oneOf(kActions),
               sample.teachers[teacher].account, QString("PC%1/Ver: 1.0").arg(teacher % 90),
               QString("192.168.1.%1").arg(10 + teacher % 90)});
  }
  trail.finish();
}

}  // namespace school
