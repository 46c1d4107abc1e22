#pragma once
#include "windows/base/commands.h"

namespace records {
void addCommands(CommandRegistry& registry);
}
