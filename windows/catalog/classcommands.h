#pragma once
#include "windows/base/commands.h"

namespace catalog {
/// Classes with their study plans, study groups and lesson plans.
void addClassCommands(CommandRegistry& registry);
}  // namespace catalog
