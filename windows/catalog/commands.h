#pragma once
#include "program/common/windows/commands.h"

namespace catalog {
void addCommands(CommandRegistry& registry);
}
