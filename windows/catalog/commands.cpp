#include "windows/catalog/commands.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "windows/catalog/categorylist.h"
#include "windows/catalog/classcommands.h"
#include "windows/catalog/courseunitlist.h"
#include "windows/catalog/curriculumeditor.h"
#include "windows/catalog/majorlist.h"
#include "windows/catalog/organisationlist.h"
#include "windows/catalog/roomlist.h"

namespace {

/// A class stands for its major.
TreeChoice majorNode(const TreeChoice& choice) {
  if (choice.kind != "lo") return choice;
  const QString major = choice.code.left(kMajorCode);
  return {"ng", major, GetTenNganh(major)};
}

}  // namespace

void catalog::addCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = "ql_tcdt",
                .caption = "Hệ thống tổ chức",
                .opens = Opens::Once,
                .rights = kAll,
                .icon = "unit",
                .window = [](const TreeChoice&) { return new udeListTochuc; }});
  registry.add({.key = "sys_phong",
                .caption = "Danh sách phòng học",
                .opens = Opens::Once,
                .rights = kAll,
                .icon = "room",
                .window = [](const TreeChoice&) { return new TKB_Phong; }});
  registry.add({.key = "ql_khung",
                .caption = "Danh sách ngành",
                .opens = Opens::Once,
                .needs = Needs::Unit,
                .rights = kAll,
                .icon = "major",
                .window = [](const TreeChoice& unit) { return new udeListNganh(unit); }});
  registry.add({.key = "ql_nganh",
                .caption = "Khung chương trình",
                .opens = Opens::NewEach,
                .needs = Needs::Major,
                .rights = kAll,
                .icon = "calendar",
                .window = [](const TreeChoice& choice) { return new udeNganh(majorNode(choice)); }});
  registry.add({.key = "ql_hocphan",
                .caption = "Danh sách học phần",
                .opens = Opens::NewEach,
                .needs = Needs::Unit,
                .rights = kAll,
                .icon = "list",
                .window = [](const TreeChoice& unit) { return new udeListHocPhan(unit); }});
  registry.add({.key = "ql_tieuthuc",
                .caption = "Danh mục tiêu thức",
                .opens = Opens::Once,
                .rights = kAll,
                .icon = "settings",
                .window = [](const TreeChoice& choice) { return new udeTieuThuc(choice); }});
  addClassCommands(registry);
}
