#include "program/records/windows/commands.h"

void records::addCommands(CommandRegistry&) {}
