#pragma once
#include "windows/base/commands.h"

namespace upgrade {
void addCommands(CommandRegistry& registry);
}
