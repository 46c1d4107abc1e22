#include "windows/shared/dataupkeep.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/timetable/lessons.h"
#include "rules/upgrade/studentrefresh.h"
#include "rules/upgrade/upgrade.h"
#include "windows/base/guarded.h"

void UpdateCSDL(const std::function<bool()>& mayConvertMarks) {
  guarded("UpdateCSDL", [&] {
    const upgrade::Result result = upgrade::run(db(), mayConvertMarks);
    if (gIsAdmin && !result.failures.isEmpty())
      ShowInfoMsg("Có " + QString::number(result.failures.size()) +
                  " bước nâng cấp dữ liệu chưa xong, sẽ làm lại ở lần đăng nhập sau. Xem chi tiết ở Giám sát "
                  "tiến trình làm việc.");
  });
  if (gIsAdmin) guarded("GetNgayHoc", timetable::dateLessons);
}

bool UpgradeWarning() {
  return AskYesNo(
      "Hệ thống tự động phát hiện có NÂNG CẤP DỮ LIỆU.\n"
      "Trước khi nâng cấp cần tạo backup dữ liệu phòng hờ.\n"
      "Nếu không tạo backup, nhà sản xuất không chịu trách nhiệm về việc mất dữ liệu của quý trường.\n"
      "Chắc chắn nâng cấp dữ liệu?");
}

void UpdateHoSoKhoa(const QString& cohortYear) {
  const QStringList broken = upgrade::shortStudentCodes(db());
  if (!broken.isEmpty() &&
      AskLoss("Có " + QString::number(broken.size()) +
              " hồ sơ có mã ngắn hơn 12 ký tự.\nXóa các hồ sơ này cùng dữ liệu liên quan?"))
    upgrade::removeStudents(db(), broken);
  const QStringList incomplete = upgrade::refreshStudentRecords(db(), cohortYear);
  if (!incomplete.isEmpty())
    ShowErrorMsg("Nganh: " + incomplete.join("\nNganh: ") + "\n Chua cap Nhat: Khoa quan ly/ Ma nganh");
}
