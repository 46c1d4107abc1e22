#pragma once
#include <QString>

#include "rules/common/condition.h"
#include "sql/connection.h"
#include "widgets/comboitem.h"

namespace upgrade {

/// The course units of a class's study plan and those that only its timetable has, by name.
ui::ComboItems timetableUnits(sql::Connection& connection, const QString& classCode);

/// Part of a class's timetable.
struct TimetablePart {
  QString classCode;
  QString unit;            ///< empty for all course units
  bool withPlans = false;  ///< also the rows that plan a unit without weeks
};
struct TimetableRows {
  int weeks = 0;        ///< weekly rows, and plan rows if asked for
  int lessons = 0;      ///< that hang on them
  int paidLessons = 0;  ///< of these, lessons that were already paid for
};
TimetableRows countTimetable(sql::Connection& connection, const TimetablePart& part);
/// Deletes the rows with their lessons and teachers' shares, in one transaction. Returns their number.
qint64 removeTimetable(sql::Connection& connection, const TimetablePart& part);
/// The same for any rows of `udeTKB`, such as all of a class that is deleted.
qint64 removePlanRows(sql::Connection& connection, const Condition& rows);

}  // namespace upgrade
