#include "program/catalog/commands.h"

#include "program/catalog/classcommands.h"
#include "program/catalog/tkb_phong.h"

void catalog::addCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_phong",
                .caption = "Danh sách phòng học",
                .opens = Opens::Once,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "room",
                .window = [](const TreeChoice&) { return new TKB_Phong; }});
  addClassCommands(registry);
}
