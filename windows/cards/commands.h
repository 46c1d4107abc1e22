#pragma once
#include "program/common/windows/commands.h"

namespace cards {
void addCommands(CommandRegistry& registry);
}
