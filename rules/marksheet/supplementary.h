#pragma once
#include "rules/grades/entry/markstore.h"

// Marks of the supplementary general-education units, which belong to no class and know no locks.

namespace marksheet {

inline constexpr char kSupplementaryCommand[] = "clip_btvh";

/// Their codes, in the catalogue's order.
QStringList supplementaryUnits();
/// Edits by unit, as one transaction. False when a formula had no value for somebody. Throws `WouldReplace`
/// as `storeMarks` does, and refuses like it where a mark isn't as it was `seen`.
bool storeSupplementaryMarks(
    const QMap<QString, QList<grades::MarkEdit>>& edits, const Replacing& replacing = {},
    const std::function<std::optional<double>(const QString& unit, const grades::MarkEdit& edit)>& seen = {});

}  // namespace marksheet
