#pragma once
#include <QDate>

#include "rules/common/editedlist.h"

// The planned lessons of a course unit. They belong to a class; a major keeps a template of them under its
// own code.

namespace catalog {

struct LessonPlan {
  QString unit;   ///< empty for all units of the owner
  QString owner;  ///< class, or major for the template
  friend bool operator==(const LessonPlan&, const LessonPlan&) = default;
};

sql::Recordset loadLessons(const LessonPlan& plan);
/// Stores the lessons in their order and deletes those that have no line any more. A lesson without a kind or
/// a teacher gets the usual one.
void saveLessons(sql::Recordset& lessons, const Lines& lines, const LessonPlan& plan);
void deleteLessons(const QList<qint64>& ids);

/// Puts copies of the lessons in place of the target's. Units of which the source has no lessons stay as they
/// are; throws when it has none at all. They get the main teacher of their own class, but for those of
/// another one who teaches the unit there, too.
void replaceLessons(const LessonPlan& target, const LessonPlan& source);

/// Who teaches a unit to a class, and when.
struct Teaching {
  QString teacher;
  QDate begins, ends;
};
Teaching teachingOf(const LessonPlan& plan);

}  // namespace catalog
