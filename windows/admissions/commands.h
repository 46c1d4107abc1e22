#pragma once
#include "program/common/windows/commands.h"

namespace admissions {
void addCommands(CommandRegistry& registry);
}
