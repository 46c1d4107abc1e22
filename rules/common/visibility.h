#pragma once
#include <QDate>
#include <QStringList>

#include "rules/common/condition.h"

// Whose records the current user works with. Every tree, list and search asks here; what may be done with the
// records is a matter of the rights on a command (rights.h).
//
// The scope of an account is the whole school, own teaching, or a list of units and cohorts together with own
// teaching. A cohort is a year of intake, in every unit.
// Applicants don't belong to a unit yet: everybody but teachers sees them. Own teaching means the classes and
// study groups that somebody teaches by the plans, and the running ones that he leads or manages.

/// Whether a student, class or study group is within the scope; of a unit or major, whether anything in it
/// may be. From memory, so trees and lists ask for every row.
bool maySee(const QString& code);
/// The same without what the user only teaches: whose majors, classes and course units he keeps in the
/// catalogues. A cohort's clerk shares those of all units. A study group is also kept by who has all members.
bool mayKeep(const QString& code);
/// The same for a statement; the column holds codes of students or classes.
Condition visibleCodes(const QString& column);

/// Whether a staff member or a unit is: everybody sees the own record, and others by the unit that their
/// codes begin with.
bool maySeeStaff(const QString& code);
/// The same for a statement; the column holds staff codes. The record that stands for "nobody" is in no list.
Condition visibleStaff(const QString& column);
/// Whether a student's record may be changed: seen, and not in a class whose records are locked. The
/// administrator changes those too.
bool mayChange(const QString& student);

/// Whether the user may edit a field of the field dictionary, in the record of a student or staff member.
bool IsFieldVisible(const QString& field, const QString& table, const QString& record = {},
                    bool inAdmissions = false);

/// Course units that the user teaches in a class, by plans that run on a day or by all.
QStringList GetLopGVDay(const QString& classCode, QDate day = {});
/// Classes and study groups that the user teaches, and the running classes that the user leads.
QStringList GetLopGVDayAll();
/// The user is the class's form teacher.
bool IsGVChuNhiem(const QString& classCode);
