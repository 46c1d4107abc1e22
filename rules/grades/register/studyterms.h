#pragma once
#include "rules/common/codes.h"
#include "rules/common/lookups/runningyear.h"

// When a course unit is studied with a class or in a study group: school year and term, "20251". Whoever
// comes to a place of a later term studies it there anew.

namespace grades {

/// What is stored in place of a training plan with a group that is made by hand today: nothing, but from
/// January on the term, as nothing else would tell it from the autumn's groups, which have the same number.
inline QString termByHand(const QString& group) {
  const QString year = QString::number(runningYear());
  const bool isAfterAutumn = sys::today().month() < kFirstMonthOfPapers;
  return isAfterAutumn && group.mid(kCourseUnitCode, 2) == year.right(2) ? year + '2' : QString();
}

/// By the training plan that the group was made for; of one that was made by hand the year alone. With a term
/// in place of the plan it counts as one of the next year, since schools also have groups of spring that got
/// the next year's number, and all of them are to be alike.
inline QString termOfGroup(const QString& group, const QString& plan) {
  if (plan.size() > kYearAndTerm) return plan.left(kYearAndTerm);
  return QString::number(2000 + group.mid(kCourseUnitCode, 2).toInt() + int(!plan.isEmpty()));
}

/// The same for somebody by the day on which he missed a lesson there last, if he did. A group that was made
/// by hand from January on counts as the next autumn's do: once that has come, the day tells them apart. A
/// summer's group may still go on then.
inline QString termByDay(const QString& term, QDate lastMissed) {
  constexpr int kPause = 40;  // days
  const int year = schoolYearOf(lastMissed);
  const bool isOver = year < runningYear() && lastMissed.daysTo(sys::today()) >= kPause;
  // A day of any other year than the one before was typed wrongly, and tells nothing.
  return isOver && year == term.toInt() - 1 ? QString::number(year) : term;
}

/// By the unit's term in the class's study plan; empty for none.
inline QString termOfClass(const QString& classCode, int term) {
  if (term <= 0) return {};
  const SchoolTerm when = GetNamHocTuHocKy(term, classCode);
  return when.year + QString::number(when.term);
}

/// As far as both tell it.
inline bool isBefore(const QString& term, const QString& other) {
  const qsizetype known = std::min(term.size(), other.size());
  return term.left(known) < other.left(known);
}

}  // namespace grades
