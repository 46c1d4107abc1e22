#pragma once
#include "rules/common/joining.h"
#include "rules/plans/planheads.h"

// Making, dating and deleting whole plans.

namespace plans {

/// The code of the plan for official classes; 0 is "not chosen". Refuses what is missing.
QString GetIdCodeKeHoach(int year, int term, int system = 1);
/// The number of terms of the longest major.
int mostTerms();

/// Writes the head, and its note unless that is empty. With `fromCurricula`, in the first or second term,
/// every open class within the user's scope gets the units that its major's curriculum has for it then,
/// unless the plan has them or the class studies them under a former code.
void Lapkehoach(const QString& plan, const QString& note, bool fromCurricula);

/// Makes the weeks of each of these plans that has a first day, too. Gives the text to show; it is empty
/// unless a timetable's weeks have other numbers now.
QString savePlanHeads(QList<Edited<PlanHead>>& edits);

/// With its rows, shares and notes, all or nothing. Weeks and timetable stay.
void XoaKeHoach(const QString& plan);

inline bool isBackward(QDate begins, QDate ends) {
  return begins.isValid() && ends.isValid() && ends < begins;
}
inline constexpr char kBackward[] = ": ngày kết thúc không được trước ngày bắt đầu.";
/// Refuses a last day that lies before the first; `what` says whose they are.
void refuseBackwardDates(QDate begins, QDate ends, const QString& what);

}  // namespace plans
