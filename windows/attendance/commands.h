#pragma once
#include "windows/base/commands.h"

namespace attendance {
void addCommands(CommandRegistry& registry);
}
