#pragma once
#include "program/common/windows/commands.h"

namespace timetable {
void addCommands(CommandRegistry& registry);
}
