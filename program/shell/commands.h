#pragma once
#include "program/common/commands.h"

namespace shell {
void addCommands(CommandRegistry& registry);
}
