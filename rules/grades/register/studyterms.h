#pragma once
#include "rules/common/codes.h"
#include "rules/common/lookups/runningyear.h"

// When a course unit is studied with a class or in a study group: school year and term, "20251". Whoever
// comes to a place of a later term studies it there anew.

namespace grades {

/// By the training plan that the group was made for; of one that was made by hand the year alone.
inline QString termOfGroup(const QString& group, const QString& plan) {
  return plan.size() >= kYearAndTerm ? plan.left(kYearAndTerm) : "20" + group.mid(kCourseUnitCode, 2);
}

/// The same for somebody by the day on which he missed a lesson there last, if he did. A group that was made
/// by hand from January on may have the next autumn's number: once that has come, the day tells them apart.
/// A summer's group may still go on then.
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
