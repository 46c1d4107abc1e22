#pragma once
#include "program/common/windows/commands.h"

namespace grades {
void addCommands(CommandRegistry& registry);
}
