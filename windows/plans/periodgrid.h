#pragma once
#include <functional>

#include "grid/grid.h"
#include "rules/plans/teacherweeks.h"

// Planned lessons in a grid with a row for each day and a column for each period.

namespace plans {

/// The day, then the periods: that of column n is n - 1.
QList<grid::Column> periodColumns();

/// Appends the week's days with their lessons, each row keyed by its date. `textOf` gives a lesson's line.
void addDays(grid::Grid& grid, int level, const YearWeek& week, const QList<PlannedLesson>& lessons,
             const std::function<QString(const PlannedLesson&)>& textOf);
/// The name of the lesson's class, or that there is one.
QString classOf(const PlannedLesson& lesson);

/// Fills a box with the weeks of this year and the next, and chooses today's.
void offerYearWeeks(ui::ComboList& box);
/// The same for plans.
void offerPlans(ui::ComboList& box);

}  // namespace plans
