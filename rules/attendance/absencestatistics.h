#pragma once
#include "rules/attendance/roll.h"
#include "rules/common/persons/listedstudents.h"
#include "widgets/comboitem.h"

// What the attendance records add up to. Absences in a study group count for the group's course unit. The
// number of statements doesn't depend on the classes or students.

namespace attendance {

struct AbsenceChoice {
  QString node;  ///< faculty, major or class
  QString plan;
  QString unit;     ///< empty for all units that the plan has for the node
  QString student;  ///< empty for all
};
struct AbsenceLine {
  AbsenceRecord record;
  QString unit, unitName, studentName;
  QString lesson;  ///< what was taught on that day
  int plannedPeriods = 0;
};
/// By the units' names, students and days.
QList<AbsenceLine> absenceLines(const AbsenceChoice& choice);

/// The periods that the students of a class missed, by student and course unit; 0 where there are only notes.
QHash<QString, QHash<QString, int>> absenceSums(const QString& classCode);

struct TermUnit {
  QString code, shortName;
  bool isGeneral = false, isConditional = false;
};
QList<TermUnit> unitsOfTerm(const QString& classCode, int term);

/// Staff who have planned lessons. Columns: unit.
ui::ComboItems plannedTeachers();
struct PlannedLesson {
  QString unit, title, content;
  double periods = 0;
  QString kind;  ///< category "TI"
  QDate day;
};
/// A teacher's lessons in the classes within the user's scope, by unit: of the units that these are taught in
/// a plan's term, or with valid dates all those between.
QList<PlannedLesson> lessonsOfTeacher(const QString& teacher, const QString& plan, QDate from = {},
                                      QDate to = {});

}  // namespace attendance
