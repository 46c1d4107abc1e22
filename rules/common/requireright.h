#pragma once
#include "rules/common/rights.h"

// For rules that write: both throw a `Refusal`.

/// The current user holds these bits on the command.
void requireRight(const QString& command, int bits);
/// The student or class is within the user's scope.
void requireScope(const QString& code);
