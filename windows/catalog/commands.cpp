#include "program/catalog/windows/commands.h"

#include "program/catalog/windows/categorylist.h"
#include "program/catalog/windows/classcommands.h"
#include "program/catalog/windows/courseunitlist.h"
#include "program/catalog/windows/curriculumeditor.h"
#include "program/catalog/windows/majorlist.h"
#include "program/catalog/windows/organisationlist.h"
#include "program/catalog/windows/roomlist.h"
#include "program/common/codes.h"
#include "program/common/lookups/catalogue.h"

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
