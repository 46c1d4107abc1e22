#pragma once
#include "program/common/windows/commands.h"

namespace shell {
/// The administrator's windows.
void addAdminCommands(CommandRegistry& registry);
}  // namespace shell
