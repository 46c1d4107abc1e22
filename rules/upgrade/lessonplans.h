#pragma once
#include <QList>

#include "sql/connection.h"

namespace upgrade {

/// A class that studies a unit without a lesson plan, and whose plan suits it best.
struct LessonPlanCopy {
  QString unit;
  QString from;  ///< a class, or a major for its template
  QString to;
};
/// The template of the class's own major comes first, then the newest plan of that major, then of others.
QList<LessonPlanCopy> missingLessonPlans(sql::Connection& connection);
/// Copies the lessons without their teachers and dates, in one transaction. Returns their number. A class
/// that has got lessons meanwhile gets none.
qint64 copyLessonPlans(sql::Connection& connection, const QList<LessonPlanCopy>& copies);

}  // namespace upgrade
