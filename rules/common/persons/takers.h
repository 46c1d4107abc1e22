#pragma once
#include "rules/common/condition.h"
#include "rules/common/persons/meantfor.h"

// Who takes a course unit. General education is only for those who left school without it, or have joined a
// study group of it: mark sheets, exams and papers list nobody else.

/// As a condition on `udeHoSoSV`.
Condition takersOf(const QString& unit);
/// The others of some students, with the reason.
Remarks notTaking(const QString& unit, const QStringList& students);
