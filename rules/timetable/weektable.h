#pragma once
#include "rules/timetable/lessons.h"
#include "widgets/comboitem.h"

// The timetable of one week, as its windows choose and show it. A `term` is what weekly rows carry
// (`termCodeOf`).

namespace timetable {

struct WeekLessons {
  /// By room, first period and class. Of those outside the user's scope only time, room and teacher are told.
  QList<Lesson> lessons;
  int skipped = 0;  ///< without a weekday or periods
};
/// Without a week, the lessons of the plan rows themselves. A lesson without a teacher has that of its plan
/// row, as all have with `planTeachers`. The same few statements for any number of lessons.
WeekLessons LoadTKBTuan(const QString& term, const Week& week, bool planTeachers = false);

/// Gives lessons without a teacher, or all, the main teacher of their plan row.
void takePlanTeachers(QList<Lesson>& lessons, const QString& plans, bool all = false);
/// Leaves time, room and teacher of a lesson outside the user's scope: both are taken then.
void hideBeyondScope(Lesson& lesson);
inline bool isBeyondScope(const Lesson& lesson) { return lesson.classCode.isEmpty(); }

/// Lessons that take the same periods of a day in one block of the table, or overlap there.
struct WeekCell {
  int day = 0;              ///< 0 is Monday
  int part = 0;             ///< of the day
  int first = 0, last = 0;  ///< periods within that part, from 0
  QList<Lesson> lessons;
};
/// A lesson that runs on into the next part of the day stands in both; what lies beyond the evening stands in
/// its last period.
QList<WeekCell> cellsOf(const QList<Lesson>& lessons, int periodsPerPart);

/// What a class has of a unit on a weekday (0 is Monday), as one cell over all these lessons' periods in
/// their parts of the day; without lessons where it has none. Nothing in the program calls it: the week is
/// drawn from `cellsOf`.
WeekCell GetLichPhongNgay(const QList<Lesson>& lessons, const QString& unit, const QString& classCode,
                          int day, int periodsPerPart);

/// How many lessons have this number of a week. Nothing in the program calls it: `CoTKBTuan` tells which
/// weeks have any.
int CountLichTuan(const QString& term, int week);
/// The Mondays of the weeks that have lessons.
QSet<QDate> CoTKBTuan(const QString& plan);
/// The week's own lessons, for statements over all of them; of a week that the plan doesn't have, none.
/// Nothing in the program calls it: `LoadTKBTuan` reads a week.
Condition SqlNgayHocTuanKH(const QString& plan, int week);

/// The plans, or the calendar years where the school goes by them; and the key of the one that runs today.
ui::ComboItems timetablePlans();
QString runningTimetablePlan();
/// The weeks of all plans of the term, "(*)" behind those with a timetable; the number is the week's, the key
/// its Monday. `withAll` puts "Tất cả" over them and their months between them.
ui::ComboItems LoadCboTuanKeHoach(const QString& plan, bool withAll);
/// Classes with a timetable that have begun by that week and not ended, then the open study groups. Columns:
/// code, or "Nhóm".
ui::ComboItems LoadCboLopTKB(const QString& term, const Week& week);
/// The course units of a term, or those of one teacher. Where the school goes by calendar years, two dates
/// take the term's place. Columns: short name, code.
ui::ComboItems LoadCboHocPhanGV(const QString& plan, const QString& teacher = {}, QDate from = {},
                                QDate to = {});

}  // namespace timetable
