#include "program/admissions/windows/commands.h"

void admissions::addCommands(CommandRegistry&) {}
