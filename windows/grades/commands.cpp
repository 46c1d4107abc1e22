#include "windows/grades/commands.h"

#include "windows/grades/formulaeditor.h"

void grades::addCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_diem",
                .caption = "Công thức tính điểm",
                .opens = Opens::Once,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "mark",
                .window = [](const TreeChoice&) { return new udeHocPhanDiem; }});
}
