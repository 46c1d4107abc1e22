#pragma once
#include "windows/base/commands.h"

namespace graduation {
void addCommands(CommandRegistry& registry);
}
