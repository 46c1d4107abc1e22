#include "program/upgrade/windows/commands.h"

#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/common/session.h"
#include "program/upgrade/windows/timetabledeletion.h"
#include "program/upgrade/marktables.h"
#include "program/upgrade/studentrefresh.h"
#include "program/upgrade/windows/markupdate.h"
#include "program/upgrade/windows/resultupdate.h"
#include "program/upgrade/upgrade.h"

namespace {

void makeMarkTables(const TreeChoice&) {
  try {
    upgrade::TaoBangdiem(db(), iniFile().read("Option", "dvcode").left(1));
    ShowInfoMsg("Đã tạo xong bảng điểm của các ngành.");
  } catch (const std::exception& failure) {
    ShowError(failure, "Không tạo được bảng điểm");
  }
}

}  // namespace

void upgrade::addCommands(CommandRegistry& registry) {
  registry.add({.key = "cc_bdiem",
                .caption = "Tạo bảng điểm",
                .opens = Opens::Action,
                .icon = "list",
                .action = makeMarkTables});
  registry.add({.key = "ql_td",
                .caption = "Cập nhật điểm học tập",
                .opens = Opens::Floating,
                .icon = "mark",
                .window = [](const TreeChoice& choice) { return new udeCapNhat(choice); }});
  registry.add({.key = "ql_tdonline",
                .caption = "Cập nhật điểm nhập online",
                .opens = Opens::Floating,
                .icon = "mark",
                .window = [](const TreeChoice&) {
                  auto* window = new udeCapNhat({});
                  window->showOnlineEntries();
                  return window;
                }});
  registry.add({.key = "cc_cn",
                .caption = "Cập nhật kết quả xếp loại",
                .opens = Opens::Floating,
                .icon = "mark",
                .window = [](const TreeChoice& choice) { return new udeUpdate(choice); }});
  registry.add({.key = "cc_xoatkb",
                .caption = "Du lieu TKB",
                .opens = Opens::Floating,
                .needs = Needs::Class,
                .adminOnly = true,
                .icon = "delete",
                .window = [](const TreeChoice& choice) { return new ChiNhanh(choice); }});
}

void UpdateCSDL() {
  try {
    const upgrade::Result result = upgrade::run(db(), UpgradeWarning);
    if (gIsAdmin && !result.failures.isEmpty())
      ShowInfoMsg("Có " + QString::number(result.failures.size()) +
                  " bước nâng cấp dữ liệu chưa xong, sẽ làm lại ở lần đăng nhập sau. Xem chi tiết ở Giám sát "
                  "tiến trình làm việc.");
  } catch (const std::exception& failure) {
    ShowError(failure, "UpdateCSDL");
  }
}

bool UpgradeWarning() {
  return AskYesNo(
      "Hệ thống tự động phát hiện có NÂNG CẤP DỮ LIỆU.\n"
      "Trước khi nâng cấp cần tạo backup dữ liệu phòng hờ.\n"
      "Nếu không tạo backup, nhà sản xuất không chịu trách nhiệm về việc mất dữ liệu của quý trường.\n"
      "Chắc chắc nâng cấp dữ liệu?");
}

void UpdateHoSoKhoa(const QString& cohortYear) {
  const QStringList broken = upgrade::shortStudentCodes(db());
  if (!broken.isEmpty() &&
      AskYesNo("Có " + QString::number(broken.size()) +
               " hồ sơ có mã ngắn hơn 12 ký tự.\nXóa các hồ sơ này cùng dữ liệu liên quan?"))
    upgrade::removeStudents(db(), broken);
  const QStringList incomplete = upgrade::refreshStudentRecords(db(), cohortYear);
  if (!incomplete.isEmpty())
    ShowErrorMsg("Nganh: " + incomplete.join("\nNganh: ") + "\n Chua cap Nhat: Khoa quan ly/ Ma nganh");
}
