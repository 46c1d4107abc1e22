#include "program/cards/windows/commands.h"

void cards::addCommands(CommandRegistry&) {}
