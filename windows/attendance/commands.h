#pragma once
#include "program/common/windows/commands.h"

namespace attendance {
void addCommands(CommandRegistry& registry);
}
