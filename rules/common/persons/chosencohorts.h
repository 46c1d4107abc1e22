#pragma once
#include "rules/common/condition.h"
#include "widgets/comboitem.h"

// The cohorts that are ticked in the main window: the number is the year, the key a cohort's name within it.
// While none is ticked, all pass.

/// The rows of the ticked cohorts, of a table that has the column `khoa` and a `code` that begins with a
/// class's.
Condition inCohorts(const ui::ComboItems& ticked, const QString& table, const QString& code);
/// Whether a class belongs to them.
bool isInCohorts(const ui::ComboItems& ticked, const QString& classCode, const QString& cohortName);
/// "Khóa 2024, Khoá K13"; empty while all pass.
QString cohortTitles(const ui::ComboItems& ticked);
