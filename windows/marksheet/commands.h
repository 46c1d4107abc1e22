#pragma once
#include "windows/base/commands.h"

namespace marksheet {
void addCommands(CommandRegistry& registry);
}
