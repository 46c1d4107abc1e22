#pragma once
#include "rules/common/joining.h"
#include "rules/plans/planchoices.h"

// The lessons that teachers plan for themselves, period by period. They are no part of the timetable.

namespace plans {

inline constexpr int kPlannedPeriods = 12;  ///< of a day

struct PlannedLesson {
  qint64 id = 0;
  QDate day;
  int period = 0;
  QString teacher, unit, classCode;
  int room = 0;  ///< its ID

  /// Of a class outside the user's scope only the time, the teacher and the room are told.
  bool isHidden() const { return classCode.isEmpty(); }
};

/// Of one teacher or of all, in the order in which they were stored. One statement.
QList<PlannedLesson> plannedLessons(const QString& plan, const YearWeek& week, const QString& teacher = {});

/// Adds and takes out the lessons of the teacher's week that the user did, as far as his scope reaches.
/// Teachers plan for themselves only. Refuses what he teaches no longer.
void LuuTKBGV(const QString& plan, const YearWeek& week, const QString& teacher,
              Edited<QList<PlannedLesson>>& lessons);
/// Puts the lessons of another week in place of all, each on its weekday and without its room, but for what
/// he teaches no longer.
void SaoChepTKBGV(const QString& plan, const YearWeek& into, const QString& teacher,
                  QList<PlannedLesson> lessons);

struct Successor {
  PlanRow row;     ///< names him as its teacher, or nobody
  QString before;  ///< whom he follows; empty for whoever has left
};
/// Gives them lessons to come of the class's unit, from those who have no share of it any more. Inside the
/// transaction that stores shares and main teacher.
///
/// Of what teachers have planned here, nobody gets a lesson at a time when he has one of his own: the user
/// hears who keeps some. In the class's own list lessons without a day are to come, too. Those of nobody go
/// to the main teacher, and whoever was typed there without a share keeps his.
void handOverLessons(const QList<Successor>& successors);

/// The user's scope is own teaching.
bool plansOnlyForSelf();

}  // namespace plans
