#pragma once
#include "program/common/persons/listedstudents.h"
#include "program/exams/register/classregister.h"
#include "program/exams/register/markcolumns.h"
#include "program/grades/retakes.h"
#include "program/grades/sheetverdict.h"

// Who of a class may sit the exam of a course unit, and what the unit has come to. Judging stores nothing.

namespace exams {

/// What the register says about a student, as one word; the first four are `grades::Process`'s.
enum class Standing : quint8 { Exempt, Deferred, Banned, Restudy, Retake, Normal };

struct JudgedStudent {
  ListedStudent student;
  grades::RegisterEntry entry;
  Standing standing = Standing::Normal;
  /// Those that count: of somebody who studies the unit again, or in a study group, only the group's.
  grades::Absences missed;
  QHash<QString, double> marks;  ///< by component
  grades::SheetVerdict verdict;
};
struct JudgedUnit {
  StudiedUnit unit;
  QList<JudgedStudent> students;
};
struct Eligibility {
  MarkColumns columns;  ///< of all the units
  QList<JudgedUnit> units;
};

/// Whether absences count for the classes of this one's level and study mode, and the setting that says so.
bool absencesCount(const QString& classCode);
QString absencesCountKey(const QString& classCode);

/// One unit with all classes that sit its exam together; without one, the class's units of a term (0: all).
Eligibility judgeClass(const QString& classCode, int term, const QString& unit, bool countAbsences);

struct Repeater {
  QString student, unit;
  int attempt = 1;
};
/// Registers them all or nobody.
void registerRepeaters(const QList<Repeater>& students, grades::Repetition repetition);

}  // namespace exams
