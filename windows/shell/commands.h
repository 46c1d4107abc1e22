#pragma once
#include "program/common/windows/commands.h"

namespace shell {
void addCommands(CommandRegistry& registry);
}
