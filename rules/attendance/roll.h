#pragma once
#include <QDate>
#include <QMap>
#include <QSet>
#include <optional>

#include "rules/common/condition.h"
#include "rules/common/joining.h"

// Taking the roll: who missed how many periods of which lesson. Every write tests the right, the scope and
// the locked days, and brings the totals of the study-process register up to date in the same transaction.

namespace attendance {

/// A course unit of a class, or a study group.
struct Roll {
  QString owner;  ///< class or study group
  QString unit;

  /// What its records and totals are kept under.
  QString key() const;
  QString command() const;
};

struct Missed {
  int periods = 0;
  bool excused = false;

  QString text() const;  ///< "3K", "2P"; empty for none
};
/// Digits and a K or a P, in any letter case; a number alone is unexcused, and an empty text no absence.
/// Refuses everything else.
Missed typedAbsence(const QString& text);

struct AbsenceRecord {
  qint64 id = 0;
  QString student;
  QString key;  ///< course unit or study group
  QDate day;
  int shift = 0;
  bool practice = false;
  Missed missed;   ///< no periods where it only holds a note
  int lesson = 0;  ///< its number in the lesson plan
  QString note;

  QString kind() const;  ///< "KLT"; empty without periods
};
/// Within the user's scope, by student and day. The condition is on `udeDiemdanh`.
QList<AbsenceRecord> loadAbsences(const Condition& where);
QList<AbsenceRecord> loadAbsences(const Roll& roll);

/// What one cell of the roll stands for: theory or practice in a part of a day, or in the whole day.
struct Sitting {
  QDate day;
  bool practice = false;
  int shift = 1;
  int periods = 0;    ///< by the timetable; 0 when it doesn't say
  int elsewhere = 0;  ///< those that follow in another room, where a lecture goes on or practice begins
  /// The day's first sitting holds all records but those of these parts of the day; a later one has no list
  /// and holds its own part only.
  std::optional<QList<int>> laterShifts = QList<int>();

  bool holds(const AbsenceRecord& record) const;
};
/// The theory sittings of the timetable, one for each part of a day that has a lesson, and one for each other
/// day of these records: their lesson was moved after the roll was taken.
QList<Sitting> timetabledSittings(const Roll& roll, const QList<AbsenceRecord>& records = {});
/// One for each whole day.
QList<Sitting> dailySittings(const Roll& roll, QDate from, QDate to);

/// Students who need not attend: they passed the unit before the others, brought its mark along, are exempt,
/// or don't take it beside others who do.
struct Excused {
  QSet<QString> students;
  QSet<QString> broughtAlong;  ///< of them
  bool contains(const QString& student) const { return students.contains(student); }
};
Excused needNotAttend(const QStringList& students, const QString& unit);

/// Whether a course unit has periods of practice.
bool hasPractice(const QString& unit);
bool mayTakeRoll(const Roll& roll);

struct RollEdit {
  QString student;
  Sitting sitting;
  std::optional<Missed> missed;  ///< without periods it deletes the record, and its note with it
  std::optional<QString> note;
  int lesson = 0;  ///< 0 leaves the stored one
};
/// All or nothing, but for those who have left: of several students these are left out and named. Refuses a
/// locked day. With the records as they were `seen` it refuses, too, what was typed over an absence or a note
/// that a colleague has changed since.
void storeRoll(const Roll& roll, const QList<RollEdit>& edits,
               const std::optional<QList<AbsenceRecord>>& seen = {});
/// Of one student, or of everybody without one. The records of locked days stay, and those of students who
/// have left; gives their number.
int deleteRoll(const Roll& roll, const QString& student = {});

/// Who teaches a planned lesson of the roll's unit, and when; empty values clear.
void setLessonTeacher(const Roll& roll, qint64 lesson, Edited<QString>& teacher);
void setLessonDate(const Roll& roll, qint64 lesson, Edited<QDate>& day);
/// The class whose planned lessons a roll follows: a study group has those of its first member's.
QString lessonClassOf(const Roll& roll);

/// Days on which nobody in the school may change the roll.
QSet<QDate> lockedDays();
void saveDayLocks(const QMap<QDate, bool>& locked);

}  // namespace attendance
