#pragma once
#include <QSet>

#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/records/access.h"
#include "rules/records/fieldedits.h"

// The records of the students of a class or a study group.

namespace records {

/// Whole records that can be edited, by class and the order in it.
sql::Recordset loadStudents(const Condition& which);

enum class Order : bool { Leave, Store };
/// Stores the students, or applicants, of one class: all or nothing. A new one whose code is missing or was
/// given out meanwhile gets the next free one, so nobody is ever overwritten. With `Order::Leave`, for a list
/// that doesn't show the whole class, new ones come last. The rights are those of `command`, or else of the
/// students' or the applicants' list.
void saveStudents(const QString& classCode, const Edits& edits, Order order, const QString& command = {});

bool isCodeOfClass(const QString& code, const QString& classCode);

struct MovedOn {
  QString code, name, birthDate, number;
};
/// Whoever of these names is in a class now, or has left one of the groups of applicants for another; without
/// `groups`, any. Who only applies for two majors isn't among them.
QList<MovedOn> movedOn(const QStringList& names, const QStringList& groups);

struct StoredStudent {
  qint64 id = 0;
  QString code;
};
/// With all that hangs on their codes. Of two records with one code only the record goes. Whoever has paid
/// stays, and so does whom a colleague has just moved: what comes back says so.
QStringList deleteStudents(const QList<StoredStudent>& students);

/// The students who would come into a class, or a group of applicants, for which they aren't meant.
Remarks notMeantForClass(const QStringList& students, const QString& classCode);
/// `ChangeMaHsAll` for a user with the right to edit in `command`. Who isn't meant for the class stays where
/// he is, and is told among those who failed. Those whom the user wants there all the same are `anyway`.
MoveResult moveStudents(const QStringList& students, const QString& classCode, const QString& command,
                        const QString& happened = {}, const QString& note = {},
                        const QSet<QString>& anyway = {});

/// What the list of a study group marks.
struct GroupMarks {
  QString monitor;
  QSet<QString> planningClasses;  ///< that have the group's course unit in their plans
  QDate begins, ends;
};
GroupMarks groupMarks(const QString& group);
void chooseMonitor(const QString& group, const QString& student);
/// Takes students out of the group. Those who have paid for it stay and are given back.
QStringList leaveGroup(const QString& group, const QStringList& students, int rights);

}  // namespace records
