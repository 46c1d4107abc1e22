#include "program/transcripts/windows/commands.h"

void transcripts::addCommands(CommandRegistry&) {}
