#pragma once
#include "program/common/windows/commands.h"

namespace upgrade {
void addCommands(CommandRegistry& registry);
}
