#pragma once
#include "program/common/windows/commands.h"

namespace statistics {
void addCommands(CommandRegistry& registry);
}
