#pragma once
#include "windows/base/commands.h"

namespace cards {
void addCommands(CommandRegistry& registry);
}
