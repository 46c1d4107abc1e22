#include "windows/marksheet/commands.h"

#include "rules/marksheet/supplementary.h"
#include "windows/marksheet/lockplanwindow.h"
#include "windows/marksheet/marksheet.h"
#include "windows/marksheet/supplementarysheet.h"

void marksheet::addCommands(CommandRegistry& registry) {
  registry.add({.key = grades::kMarkSheetCommand,
                .caption = "Cập nhật điểm",
                .opens = Opens::NewEach,
                .needs = Needs::ClassMajorOrGroup,
                .teacherNeeds = Needs::ClassOrGroup,
                .rights = Right::Edit | Right::Print,
                .audience = Audience::Teachers,
                .icon = "mark",
                .window = [](const TreeChoice& choice) { return new udeDiemNhap_QD22(choice); }});
  registry.add({.key = kLockCommand,
                .caption = "Kế hoạch nhập điểm",
                .rights = Right::Edit | Right::Print,
                .icon = "lock",
                .window = [](const TreeChoice& node) { return new udeKeHoach_Diem(node); }});
  registry.add({.key = kSupplementaryCommand,
                .caption = "Bảng điểm BTVH",
                .rights = Right::Edit | Right::Print,
                .icon = "mark",
                .window = [](const TreeChoice&) { return new udeBTVH; }});
}
