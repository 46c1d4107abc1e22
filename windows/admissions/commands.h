#pragma once
#include "windows/base/commands.h"

namespace admissions {
void addCommands(CommandRegistry& registry);
}
