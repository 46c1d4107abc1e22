#pragma once
#include "program/common/windows/commands.h"

namespace graduation {
void addCommands(CommandRegistry& registry);
}
