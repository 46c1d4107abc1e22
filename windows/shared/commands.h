#pragma once
#include "program/common/windows/commands.h"

namespace gridservices {

/// Also puts the grid menu behind every right click on a grid.
void addCommands(CommandRegistry& registry);

}  // namespace gridservices
