#pragma once
#include "program/common/windows/commands.h"

namespace plans {
void addCommands(CommandRegistry& registry);
}
