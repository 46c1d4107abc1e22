#include "program/printcentre/windows/commands.h"

void printcentre::addCommands(CommandRegistry&) {}
