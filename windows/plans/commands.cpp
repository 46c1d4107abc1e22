#include "windows/plans/commands.h"

#include "rules/plans/planheads.h"
#include "windows/plans/offeredunits.h"
#include "windows/plans/planbuilder.h"
#include "windows/plans/planeditor.h"
#include "windows/plans/progresschart.h"
#include "windows/plans/roomweeks.h"
#include "windows/plans/teacherplans.h"
#include "windows/plans/webcolumns.h"

void plans::addCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = "kh_lap",  // with the rights on the plan editor
                .caption = "Danh mục kế hoạch đào tạo",
                .opens = Opens::Floating,
                .icon = "calendar",
                .window = [](const TreeChoice&) { return new udeListKH_Build; }});
  registry.add({.key = kPlanRights,
                .caption = "Kế hoạch giảng dạy",
                .rights = kAll,
                .icon = "list",
                .window = [](const TreeChoice& node) { return new udeKehoach(node); }});
  registry.add({.key = kUnitListRights,
                .caption = "Kế hoạch đào tạo, lớp học phần",
                .rights = kAll,
                .icon = "users",
                .window = [](const TreeChoice&) { return new udeListKH; }});
  registry.add({.key = "gv",
                .caption = "Kế hoạch giảng viên",
                .rights = Right::Edit | Right::Print,
                .audience = Audience::Teachers,
                .icon = "user",
                .window = [](const TreeChoice&) { return new udeKeHoach_GV; }});
  registry.add({.key = "ql_tiendo",
                .caption = "Tiến độ đào tạo",
                .rights = Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice& node) { return new udeKeHoach_TienDo(node); }});
  registry.add({.key = "ql_phongtuan",
                .caption = "Sử dụng phòng theo tuần",
                .rights = Right::Print,
                .icon = "room",
                .window = [](const TreeChoice&) { return new udeKeHoach_Phong; }});
  registry.add({.key = "ql_view",
                .caption = "Quản lý view web",
                .rights = Right::Edit | Right::Print,
                .icon = "web",
                .window = [](const TreeChoice& node) { return new udeKeHoach_view(node); }});
}
