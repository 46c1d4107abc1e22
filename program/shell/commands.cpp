#include "program/shell/commands.h"

#include <QApplication>

#include "program/shell/admincommands.h"

void shell::addCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_exit",
                .caption = "Thoát",
                .opens = Opens::Action,
                .icon = "exit",
                .action = [](const TreeChoice&) { QApplication::closeAllWindows(); }});
  addAdminCommands(registry);
}
