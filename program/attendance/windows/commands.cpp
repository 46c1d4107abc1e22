#include "program/attendance/windows/commands.h"

void attendance::addCommands(CommandRegistry&) {}
