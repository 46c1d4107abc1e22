#pragma once
#include "windows/base/commands.h"

namespace exams {
/// Eligibility, the study-process register, retakes and their statistics.
void addRegisterCommands(CommandRegistry& registry);
}  // namespace exams
