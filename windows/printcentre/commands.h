#pragma once
#include "windows/base/commands.h"

namespace printcentre {
void addCommands(CommandRegistry& registry);
}
