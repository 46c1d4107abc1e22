#include "program/online/windows/commands.h"

void online::addCommands(CommandRegistry&) {}
