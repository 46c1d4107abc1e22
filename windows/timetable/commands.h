#pragma once
#include "windows/base/commands.h"

namespace timetable {
void addCommands(CommandRegistry& registry);
}
