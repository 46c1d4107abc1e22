#pragma once
#include "rules/common/editedlist.h"

// The classes of a major. Applicant groups are kept the same way; their codes begin with "2".

namespace catalog {

/// By name, without the hidden ones where the school leaves them out.
sql::Recordset loadClasses(const QString& major);

/// The code of a new class: major, two digits of its first year, a letter, the digits of level and study
/// mode. Throws when a part is missing or a class has the code already, hidden or not.
QString newClassCode(const QString& major, const QString& year, const QString& letter, int level, int mode);

/// Stores the classes of one major, all or nothing. A new class gets the major's curriculum as its study
/// plan; a changed cohort goes to the class's students.
void saveClasses(const sql::Recordset& seen, sql::Recordset& classes, const Lines& lines,
                 const QString& major);

/// What goes with a class when it is deleted, such as "sinh viên (32)".
QStringList usesOfClass(const QString& classCode);
/// Deletes a class with its students, study plan, lesson plans and training plan, all or nothing. Throws,
/// with the reason, when a student cannot be deleted.
void deleteClass(const QString& classCode);

/// What classes leave when their students are gone.
void deleteClassCodes(const QStringList& classes);

/// What a class has of that which `moveClassData` gives to another, such as "kế hoạch giảng dạy (77)".
QStringList movableData(const QString& classCode);
/// Gives the plans, the timetable, the exams and the fee levels of one class to another. Of a unit that both
/// have in a plan one row stays, with the shares and lessons of both.
void moveClassData(const QString& from, const QString& to);

}  // namespace catalog
