#include "windows/shared/commands.h"

#include "windows/lists/menu/gridmenu.h"
#include "windows/shared/clipboard/clipboardwindow.h"

void shared::addCommands(CommandRegistry& registry) {
  openGridMenu = [](const GridMenuCall& call) { CheckGridMenu(call); };
  runGridMenu = [](const GridMenuCall& call, const QString& key) { RunGridMenu(call, key); };
  registry.add({.key = "cc_clipboard",
                .caption = "Clipboard",
                .opens = Opens::Once,
                .icon = "paste",
                .window = [](const TreeChoice&) { return new udeClipboard; }});
}
