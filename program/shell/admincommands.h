#pragma once
#include "program/common/commands.h"

namespace shell {
/// The administrator's windows.
void addAdminCommands(CommandRegistry& registry);
}  // namespace shell
