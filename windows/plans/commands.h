#pragma once
#include "windows/base/commands.h"

namespace plans {
void addCommands(CommandRegistry& registry);
}
