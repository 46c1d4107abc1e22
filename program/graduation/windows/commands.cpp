#include "program/graduation/windows/commands.h"

void graduation::addCommands(CommandRegistry&) {}
