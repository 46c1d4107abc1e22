#pragma once
#include "rules/common/condition.h"
#include "widgets/comboitem.h"

// The cohorts that are ticked in the main window: the number is the year, the key a cohort's name within it.
// While none is ticked, all pass.

/// For a table with the columns `code`, which begins with a class code, and `khoa`.
Condition inCohorts(const ui::ComboItems& ticked, const QString& table, const QString& code);
/// The same for one class.
bool isInCohorts(const ui::ComboItems& ticked, const QString& classCode, const QString& cohortName);
