#pragma once
#include "windows/base/commands.h"

namespace shell {
void addCommands(CommandRegistry& registry);
}
