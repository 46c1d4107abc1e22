#pragma once
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentmoves.h"

// Admitted applicants are placed into the classes of a major.

namespace records {

struct ClassSeats {
  QString code, name, room;
  int seats = 0;
};
/// The running classes of a cohort ("25") that the user sees, with the seats of their rooms.
QList<ClassSeats> classesToFill(const QString& major, const QString& cohort);

/// The user's rights on the automatic allocation, which both lists of the admissions offer.
int allocationRights();

/// Of those who would be placed, who never came ("Nhập học"). Nobody where none of them is ticked as having
/// come: schools tick only in part, so no other way into a class asks for it.
Remarks whoNeverCame(QStringList applicants);

/// Each class in turn takes the next of those who are admitted, up to its seats; those who are left keep
/// their codes. Nobody is ever left between two codes.
MoveResult TuDongXepLop(QStringList applicants, const QList<ClassSeats>& classes);

}  // namespace records
