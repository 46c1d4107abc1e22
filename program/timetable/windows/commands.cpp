#include "program/timetable/windows/commands.h"

void timetable::addCommands(CommandRegistry&) {}
