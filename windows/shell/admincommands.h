#pragma once
#include "windows/base/commands.h"

namespace shell {
/// The administrator's windows.
void addAdminCommands(CommandRegistry& registry);
}  // namespace shell
