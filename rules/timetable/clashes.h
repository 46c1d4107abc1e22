#pragma once
#include "rules/timetable/lessons.h"

namespace timetable {

/// One room, given from the same period of the same date on to more than one teacher. Lessons that merely
/// overlap are no clash, nor are those of one teacher, who teaches joined classes.
struct Clash {
  int teachers = 0;
  /// By the teacher's name. Of those outside the user's scope only time, room and teacher are told.
  QList<Lesson> lessons;
};
/// Those that touch the user's scope, in the terms of a school year and in one week or in all; by week,
/// period, weekday and room.
QList<Clash> findClashes(const QString& year, const Week& week = {});

/// Refuses a lesson that is paid.
void deleteLesson(qint64 id);

}  // namespace timetable
