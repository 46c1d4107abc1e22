#include "program/marksheet/windows/commands.h"

void marksheet::addCommands(CommandRegistry&) {}
