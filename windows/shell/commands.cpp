#include "windows/shell/commands.h"

#include <QApplication>

#include "rules/administration/clipboardlist.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "windows/shell/admincommands.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/settings/appearancedialog.h"
#include "windows/shell/settings/optionsdialog.h"
#include "windows/shell/tools/about.h"
#include "windows/shell/tools/colourlegend.h"
#include "windows/shell/tools/helpwindow.h"
#include "windows/shell/tools/noticewindow.h"
#include "windows/shell/tools/recordfinder.h"

namespace {

/// An action on the main window.
auto on(void (udeMain::*action)()) {
  return [action](const TreeChoice&) {
    if (udeMain* window = udeMain::instance()) (window->*action)();
  };
}

/// A window that changes how the main window looks, some of it without being saved.
template <class Window>
QWidget* followed() {
  auto* window = new Window;
  if (udeMain* main = udeMain::instance())
    QObject::connect(window, &QDialog::finished, main, &udeMain::showSchool);
  return window;
}

void sortClip(const TreeChoice&) {
  administration::sortClipboard();
  LoadClip();
}

}  // namespace

void shell::addCommands(CommandRegistry& registry) {
  const auto add = [&](const char* key, const char* caption, const char* icon,
                       std::function<void(const TreeChoice&)> action) {
    registry.add({.key = key,
                  .caption = caption,
                  .opens = Opens::Action,
                  .audience = Audience::Everyone,
                  .icon = icon,
                  .action = action});
  };
  add("sys_exit", "Thoát", "exit", [](const TreeChoice&) { QApplication::closeAllWindows(); });
  add("dong", "Đóng cửa sổ", "close", on(&udeMain::closeCurrentWindow));
  add("cay", "Cây đơn vị", "tree", on(&udeMain::toggleTree));
  add("clip", "Clipboard", "paste", on(&udeMain::toggleClipboard));
  add("clip_dong", "Đóng danh sách Clipboard", "close", on(&udeMain::toggleClipboard));
  add("clip_dotim", "Dò tìm trên cây", "tree", [](const TreeChoice& record) {
    FindTreeNode(record.code);
    if (!isApplicant(record.code) || kindOf(record.code) != CodeKind::Student) return;
    const QString group = record.code.left(kClassCode);
    runCommand("xt_hs",
               {.kind = "lo", .code = group, .name = GetLopHPInfo(group), .students = {record.code}});
  });
  add("clip_sx", "Sắp xếp theo tên", "down", sortClip);
  registry.add({.key = "nh_ds",
                .caption = "Đọc lại danh sách nhóm",
                .opens = Opens::Action,
                .icon = "refresh",
                .action = [](const TreeChoice&) { updateStudyGroups(); }});
  registry.add({.key = "xt_online",
                .caption = "Đăng ký trực tuyến",
                .opens = Opens::Action,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "web",
                .action = on(&udeMain::toggleRegistrations)});

  registry.add({.key = "sys_option",
                .caption = "Tuỳ chọn hệ thống",
                .opens = Opens::Dialog,
                .rights = Right::Edit,
                .icon = "settings",
                .window = [](const TreeChoice&) { return followed<udeOption>(); }});
  registry.add({.key = "sys_gd",
                .caption = "Giao diện",
                .opens = Opens::Dialog,
                .audience = Audience::Everyone,
                .icon = "picture",
                .window = [](const TreeChoice&) { return followed<qelSkin>(); }});
  registry.add({.key = "thongbao",
                .caption = "Thông báo",
                .opens = Opens::Floating,
                .audience = Audience::Everyone,
                .icon = "bell",
                .window = [](const TreeChoice&) { return new frmthongbao; }});
  registry.add({.key = "help_help",
                .caption = "Trợ giúp",
                .opens = Opens::Floating,
                .audience = Audience::Everyone,
                .icon = "help",
                .window = [](const TreeChoice&) { return new HelpWindow; }});
  registry.add({.key = "help_about",
                .caption = "Giới thiệu",
                .opens = Opens::Dialog,
                .audience = Audience::Everyone,
                .icon = "info",
                .window = [](const TreeChoice&) { return new about; }});
  registry.add({.key = "rep_tim", .caption = "Tìm hồ sơ", .icon = "search", .window = [](const TreeChoice&) {
                  return new udeFind;
                }});
  registry.add({.key = "frmGhiChu",
                .caption = "Ghi chú màu",
                .opens = Opens::Floating,
                .audience = Audience::Everyone,
                .icon = "info",
                .window = [](const TreeChoice&) { return new frmGhiChu; }});
  addAdminCommands(registry);
}
