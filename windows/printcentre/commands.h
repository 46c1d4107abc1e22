#pragma once
#include "program/common/windows/commands.h"

namespace printcentre {
void addCommands(CommandRegistry& registry);
}
