#pragma once
#include "program/common/commands.h"

namespace grades {
void addCommands(CommandRegistry& registry);
}
