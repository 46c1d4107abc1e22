#pragma once
#include "program/common/windows/commands.h"

namespace online {
void addCommands(CommandRegistry& registry);
}
