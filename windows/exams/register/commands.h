#pragma once
#include "program/common/windows/commands.h"

namespace exams {
/// Eligibility, the study-process register, retakes and their statistics.
void addRegisterCommands(CommandRegistry& registry);
}  // namespace exams
