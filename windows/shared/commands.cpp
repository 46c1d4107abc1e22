#include "program/grid/commands.h"

#include "program/grid/clipboardwindow.h"
#include "program/grid/gridmenu.h"

void gridservices::addCommands(CommandRegistry& registry) {
  openGridMenu = [](const GridMenuCall& call) { CheckGridMenu(call); };
  runGridMenu = [](const GridMenuCall& call, const QString& key) { RunGridMenu(call, key); };
  registry.add({.key = "cc_clipboard",
                .caption = "Clipboard",
                .opens = Opens::Once,
                .icon = "paste",
                .window = [](const TreeChoice&) { return new udeClipboard; }});
}
