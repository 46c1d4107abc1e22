#pragma once
#include <functional>

#include "rules/common/condition.h"
#include "rules/grades/entry/unitsheet.h"

// Stored figures that follow what they stand on. Nothing here tests a right: the callers have done so.

namespace grades {

/// A component whose marks were left as they are.
struct FormulaFailure {
  QString unit;
  QString component;  ///< empty when the unit's formula as a whole cannot be used
  QString reason;
};

/// Recomputes the marks of the students in the course units as their sheets do, judges the rows anew, and
/// stores what differs, in one transaction. Final marks that were brought along, or typed beside an exam
/// without tests, and those by elementary formulas stay as they are. What was stored before the exam goes,
/// and so do zeros for absences that today's rules allow. `withSetAside` includes the first attempts of units
/// that are studied again. `changedMarks` takes the number of marks that changed or only got another result.
/// With `isWanted`, not every unit is recomputed for every student. `fromWeb` as `UnitSheet::recompute` takes
/// it: elementary formulas compute, too, and whose final mark differs from the marks beside it is named.
QList<FormulaFailure> TinhLaiDiemLop(
    const QStringList& students, const QStringList& units, bool withSetAside, int* changedMarks = nullptr,
    const std::function<bool(const QString& student, const QString& unit)>& isWanted = {},
    bool fromWeb = false);

/// Inside the transaction of a change that results follow from, such as that of absences: judges the
/// students' rows anew and stores what they come to with their final marks. Zeros that absences had brought
/// go with them.
void renewResults(const std::map<QString, QStringList>& studentsByUnit);

/// Inside the transaction of a change in the rules that somebody is judged by, such as a move to another
/// study mode: judges the final marks of a major anew, or those rows `m` of its mark table that `whose` lets
/// pass, and stores what they come to. All marks stay, also zeros for absences. Settings that many share call
/// for none of this: what was decided by them stays until somebody computes a class anew.
void judgeAnew(const QString& major, const Condition& whose = {});

}  // namespace grades
