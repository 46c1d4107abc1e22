#pragma once
#include "rules/grades/entry/entrygate.h"

// The owner of a mark sheet is a class, a major or a study group.

namespace marksheet {

/// Everybody who has marks on the owner's sheet, whatever the lists hide: with those of other classes who
/// study the unit again there, and beyond the user's scope.
QStringList everybodyOf(const QString& owner, const QString& unit);

/// Refuses with the reason, if there is one.
void refuseFor(const QString& reason);

}  // namespace marksheet
