#pragma once
#include "windows/base/commands.h"

namespace catalog {
void addCommands(CommandRegistry& registry);
}
