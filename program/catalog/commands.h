#pragma once
#include "program/common/commands.h"

namespace catalog {
void addCommands(CommandRegistry& registry);
}
