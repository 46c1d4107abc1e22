#pragma once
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

/// Each class in turn takes the next of those who are admitted, up to its seats; those who are left keep
/// their codes. Nobody is ever left between two codes.
MoveResult TuDongXepLop(QStringList applicants, const QList<ClassSeats>& classes);

}  // namespace records
