#pragma once
#include "program/catalog/records.h"

// The planned lessons of a course unit. They belong to a class; a major keeps a template of them under its
// own code.

namespace catalog {

struct LessonPlan {
  QString unit;   ///< empty for all units of the owner
  QString owner;  ///< class, or major for the template
  friend bool operator==(const LessonPlan&, const LessonPlan&) = default;
};

QList<Record> loadLessons(const LessonPlan& plan);
/// Makes the plan exactly these lessons in their order; those without a title and a content are left out. A
/// lesson without a kind or a teacher gets the usual one.
void saveLessons(const LessonPlan& plan, const QList<Record>& lessons);
void deleteLessons(const QList<qint64>& ids);

/// Puts copies of the lessons in place of the target's. Units of which the source has no lessons stay as they
/// are; throws when it has none at all.
void replaceLessons(const LessonPlan& target, const LessonPlan& source);

/// A planned lesson beside the timetable lesson that was held in its place; the longer list goes on alone.
struct HeldLesson {
  Record planned;
  QDate date;
  int periods = 0;
  QString teacher;
  int absences = 0;  ///< of the class on that day
  bool rollCalled = false;
};
QList<HeldLesson> loadHeldLessons(const LessonPlan& plan);

/// Who teaches a unit to a class, and when.
struct Teaching {
  QString teacher;
  QDate begins, ends;
};
Teaching teachingOf(const LessonPlan& plan);

}  // namespace catalog
