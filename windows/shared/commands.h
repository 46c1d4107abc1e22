#pragma once
#include "windows/base/commands.h"

namespace shared {

/// Also puts the grid menu behind every right click on a grid.
void addCommands(CommandRegistry& registry);

}  // namespace shared
