#include "windows/cards/commands.h"

#include "windows/cards/staffcarddialog.h"

void cards::addCommands(CommandRegistry& registry) {
  registry.add({.key = "the_gv",  // with the rights on the staff list, which gives it
                .caption = "In thẻ giáo viên",
                .opens = Opens::Floating,
                .icon = "card",
                .window = [](const TreeChoice& choice) { return new intheGV(choice); }});
}
