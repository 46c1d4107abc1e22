#pragma once
#include <QStringList>

#include "rules/common/requireright.h"

// What every rule that writes records asks first. Each throws a `Refusal`.

namespace records {

inline constexpr char kStudentTable[] = "udeHoSoSV", kStaffTable[] = "udeHosoGV";
/// The commands whose rights hold for the records of students and of staff.
inline constexpr char kStudentList[] = "ql_sv", kStaffList[] = "ql_canbo";

/// The one that holds for a student's or a staff member's record.
QString commandOf(const QString& code);

/// `requireStudents` for a class that is to get students.
void requireClass(const QString& classCode);
/// Inside a transaction: the right and the scope for the record of one student or staff member. Refuses the
/// one that a student left behind when he changed his major.
void requireRecord(const QString& code, int bits = Right::Edit);

}  // namespace records
