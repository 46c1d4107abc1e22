#include "windows/upgrade/commands.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/recomputation.h"
#include "windows/upgrade/markupdate.h"
#include "windows/upgrade/resultupdate.h"
#include "windows/upgrade/timetabledeletion.h"

namespace {

void makeMarkTables(const TreeChoice&) {
  try {
    upgrade::requireMarkRights("cc_bdiem");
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
                .rights = Right::Edit,
                .icon = "list",
                .action = makeMarkTables});
  registry.add({.key = "ql_td",
                .caption = "Cập nhật điểm học tập",
                .opens = Opens::Floating,
                .rights = Right::Edit,
                .icon = "mark",
                .window = [](const TreeChoice& choice) {
                  auto* window = new udeCapNhat(choice);
                  window->DoToolBar("xem");
                  return window;
                }});
  registry.add({.key = "ql_tdonline",
                .caption = "Cập nhật điểm nhập online",
                .opens = Opens::Anew,
                .icon = "mark",
                .window = [](const TreeChoice&) {
                  auto* window = new udeCapNhat({});
                  window->showOnlineEntries();
                  return window;
                }});
  registry.add({.key = "cc_cn",
                .caption = "Cập nhật kết quả xếp loại",
                .opens = Opens::Floating,
                .rights = Right::Edit,
                .icon = "chart",
                .window = [](const TreeChoice& choice) { return new udeUpdate(choice); }});
  registry.add({.key = "cc_xoatkb",
                .caption = "Du lieu TKB",
                .opens = Opens::Floating,
                .needs = Needs::Class,
                .audience = Audience::Admin,
                .icon = "delete",
                .window = [](const TreeChoice& choice) { return new ChiNhanh(choice); }});
}
