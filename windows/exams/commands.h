#pragma once
#include "windows/base/commands.h"

namespace exams {
void addCommands(CommandRegistry& registry);
}
