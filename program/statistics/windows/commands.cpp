#include "program/statistics/windows/commands.h"

void statistics::addCommands(CommandRegistry&) {}
