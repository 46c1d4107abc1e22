#include "windows/timetable/commands.h"

#include "windows/timetable/clashlist.h"
#include "windows/timetable/lessonlist.h"
#include "windows/timetable/weekchooser.h"

void timetable::addCommands(CommandRegistry& registry) {
  using By = XemTKB_Lop::By;
  for (const auto& [by, icon] : {std::pair(By::Class, "class"), {By::Teacher, "user"}, {By::Room, "room"}})
    registry.add({.key = XemTKB_Lop::keyOf(by),
                  .caption = XemTKB_Lop::captionOf(by),
                  .opens = Opens::Floating,
                  .rights = Right::Print,
                  .icon = icon,
                  .window = [by = by](const TreeChoice&) { return new udeKeHoach_TKB_option(by); }});
  registry.add({.key = "ql_trung",
                .caption = "Kiểm tra lịch trùng",
                .rights = Right::Delete,
                .icon = "warning",
                .window = [](const TreeChoice&) { return new FixTKB; }});
  registry.add({.key = "TK_GV_CT",
                .caption = "Chi tiết giờ giảng theo TKB",
                .icon = "clock",
                .window = [](const TreeChoice& choice) { return new TK_GV_CT(choice); }});
}
