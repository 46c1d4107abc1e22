#pragma once
#include "program/common/windows/commands.h"

namespace records {
void addCommands(CommandRegistry& registry);
}
