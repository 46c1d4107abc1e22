#pragma once
#include "windows/base/commands.h"

namespace transcripts {
void addCommands(CommandRegistry& registry);
}
