#pragma once
#include "program/common/windows/commands.h"

namespace transcripts {
void addCommands(CommandRegistry& registry);
}
