#pragma once
#include "windows/base/commands.h"

namespace statistics {
void addCommands(CommandRegistry& registry);
}
