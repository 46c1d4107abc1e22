#include "program/plans/windows/commands.h"

void plans::addCommands(CommandRegistry&) {}
