#pragma once
#include "rules/records/students.h"

// The records of the staff of a unit. A staff member's code begins with the unit's and is the key of all that
// the school knows of the person: pages, classes, plans, lessons, hours and rights.

namespace records {

/// What the codes of the staff at a node of the organisation tree begin with: those of its unit, or of a
/// section ("bm") its own.
QString staffUnit(const QString& nodeKind, const QString& code);
/// The staff of a unit whom the main window's filter lets pass now. Refuses a unit outside the user's scope.
Condition staffOfUnit(const QString& unit);
/// Whole records that can be edited, in the unit's order.
sql::Recordset loadStaff(const Condition& which);
/// As `saveStudents` does.
void saveStaff(const QString& unit, const Edits& edits, Order order);

/// Moves staff into a unit, where they get new codes that everything of theirs follows: all or nothing. Those
/// who are there already stay and don't count. Only the administrator moves somebody who has rights.
MoveResult ChuyenBoPhanGV(const QStringList& staff, const QString& unit);
/// What a staff member has of that which `ChuyenMaGV` hands on, such as "lớp chủ nhiệm (1)".
QStringList movableData(const QString& staff);
/// Hands what is filed under an old code to a staff member; the old record itself stays. Rights go along only
/// when the administrator does it.
void ChuyenMaGV(const QString& old, const QString& current);

}  // namespace records
