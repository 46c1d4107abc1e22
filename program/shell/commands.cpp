#include "program/shell/commands.h"

#include <QApplication>

void shell::addCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_exit",
                .caption = "Thoát",
                .opens = Opens::Action,
                .icon = "exit",
                .action = [](const TreeChoice&) { QApplication::closeAllWindows(); }});
}
