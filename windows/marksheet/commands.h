#pragma once
#include "program/common/windows/commands.h"

namespace marksheet {
void addCommands(CommandRegistry& registry);
}
