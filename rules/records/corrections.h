#pragma once
#include <array>

#include "rules/records/fieldedits.h"

// Names and birth dates are corrected now and then. Whoever gets quite another one in a list was taken for
// somebody else: a column was pasted a row too low, or an imported one was that of the fathers.

namespace records {

/// Day, month and year; 0 for what is missing. Some programs write a date as the number of its day.
std::array<int, 3> partsOfBirthDate(const QString& date);

/// Whether the name differs in accents, one letter or the middle names, or has words that were missing.
bool isCorrectedName(const QString& before, const QString& now);
/// Whether at most one of day, month and year is another. A year alone may differ in one digit.
bool isCorrectedBirthDate(const QString& before, const QString& now);

/// Throws `WouldReplace` for all others whose records a list would store, until the user has decided.
void requireCorrections(const Edits& edits);

}  // namespace records
