#pragma once
#include <QStringList>

// The numbered weeks of a plan. The timetable of its classes carries their numbers for the school's other
// programs, and for lessons that have no date yet: a week is its days.

namespace plans {

/// Writes the weeks of a plan from its dates and deletes those beyond its end. A plan without dates begins
/// today and lasts a year. Lessons before and behind its days have their weeks, too, and keep their days:
/// where the weeks are numbered anew, the timetable's numbers follow. True when they did.
bool TaoTuanKeHoach(const QString& plan);

/// The school's note under the timetable of a week. The terms of a year share them: there is one for a
/// number.
QString weekNote(const QString& plan, int week);
/// The numbers of the weeks with such a note, with two digits.
QStringList notedWeeks(const QString& plan);

}  // namespace plans
