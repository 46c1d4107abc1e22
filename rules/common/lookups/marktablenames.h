#pragma once
#include "rules/common/condition.h"

// Marks lie in one table for each major, "udediem" and the major's code. All else that stands under the codes
// of people is told by codeplaces.h.

/// Bracketed name of the mark table for the major of any code; empty when the major has none.
QString markTable(const QString& code);

/// Its rows of a course unit, with those of first studies that were set aside. Of a subject of the graduation
/// exam ("TN1") all attempts, with the sheets behind them.
Condition marksOfUnit(const QString& unit);

/// The names of all of them, also of majors that are gone.
QStringList markTables();
