#include "program/exams/windows/commands.h"

void exams::addCommands(CommandRegistry&) {}
