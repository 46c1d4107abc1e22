#pragma once
#include "windows/base/commands.h"

namespace shell {

/// Whether the current user's scope lets him give this command at all; what he may do in its window is a
/// matter of his rights there.
bool mayGive(const Command& command);

/// Whether somebody who sees only the own classes can use the command.
bool isForTeachers(const QString& key);

}  // namespace shell
