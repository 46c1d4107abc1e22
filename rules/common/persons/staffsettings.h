#pragma once
#include "rules/common/persons/markcopies.h"

// What the settings keep under the code of a staff member: notes, choices in windows, the papers that the
// person may print, the duty to change a password. Free codes are handed out again, so none of it may stay
// behind.

/// Gives it to new codes, in place of what former holders left under those.
void moveStaffSettings(const QList<CodeChange>& changes);
void deleteStaffSettings(const QStringList& staff);
