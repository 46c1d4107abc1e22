#pragma once
#include "windows/base/commands.h"

namespace grades {
void addCommands(CommandRegistry& registry);
}
