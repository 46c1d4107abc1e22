#pragma once
#include "windows/base/commands.h"

namespace online {
void addCommands(CommandRegistry& registry);
}
