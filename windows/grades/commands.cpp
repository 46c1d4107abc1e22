#include "program/grades/windows/commands.h"

#include "program/grades/windows/formulaeditor.h"

void grades::addCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_diem",
                .caption = "Công thức tính điểm",
                .opens = Opens::Once,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "mark",
                .window = [](const TreeChoice&) { return new udeHocPhanDiem; }});
}
