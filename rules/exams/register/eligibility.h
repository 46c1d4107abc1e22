#pragma once
#include "rules/common/persons/listedstudents.h"
#include "rules/exams/register/classregister.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/register/retakes.h"

// Who of a class may sit the exam of a course unit, and what the unit has come to. Judging stores nothing.

namespace exams {

/// What the register says about a student, as one word; the first four are `grades::Process`'s.
enum class Standing : quint8 { Exempt, Deferred, Banned, Restudy, Retake, Normal };

inline const QString kHasLeft = "Hồ sơ đã lưu";

struct JudgedStudent {
  ListedStudent student;
  grades::MarkLine line;
  bool hasPassed = false;  ///< by what is stored, whatever the line says

  Standing standing() const;
  /// Whether his result sends him there. Nobody has failed what he hasn't sat or begun yet.
  bool isDueTo(grades::Repetition repetition) const;
};
struct JudgedUnit {
  StudiedUnit unit;
  QList<JudgedStudent> students;
};
struct Eligibility {
  QList<grades::MarkColumn> columns;  ///< the sittings and averages of all the units
  QList<JudgedUnit> units;
};

/// One unit with all classes that sit its exam together; without one, the class's units of a term (0: all).
/// Refuses a faulty formula. Who has left has `kHasLeft` in place of a condition.
Eligibility judgeClass(const QString& classCode, int term, const QString& unit, bool countAbsences);

/// The students whom absences or tests keep from a unit's next exam, or a re-study that hasn't begun. A test
/// that somebody lacks and others have with whom he takes the unit bars nobody yet.
QSet<QString> notEligible(const QString& unit, const QStringList& students);
/// The students who have passed a unit already, though its exam is still to come for these.
QStringList passedAhead(const QString& unit, const QStringList& students);

/// The column of a mark sheet that takes notes.
inline constexpr char kSheetNote[] = "Ghichu";
/// Who of a unit's mark sheet doesn't stand on the lists from which these columns are typed. An exam's list
/// has nobody who may not sit it, and a retake's only those who have to. Notes stand on an exam's list, too.
QSet<QString> notListedFor(const QStringList& columns, const QString& unit,
                           const QHash<QString, grades::MarkLine>& lines);

/// In one action.
void registerRepeaters(const QList<grades::Repeater>& students, grades::Repetition repetition);

}  // namespace exams
