#pragma once
#include "program/common/windows/commands.h"

namespace exams {
void addCommands(CommandRegistry& registry);
}
