#pragma once
#include "rules/grades/book/markbook.h"
#include "rules/grades/formulas/formula.h"

// Marks that a course unit's grading formula computes from the entered ones.

namespace grades {

/// A grading formula ready for many students: each component's formula is compiled once.
class MarkFormulas {
 public:
  explicit MarkFormulas(const FormulaSet& set);
  ~MarkFormulas();
  MarkFormulas(MarkFormulas&&) noexcept;

  /// Brings the computed components of a student's rows up to date, operands before the components that need
  /// them. The final mark takes the best exam sitting. Where a formula has no value the stored mark stays and
  /// the component is added to `failures` with the reason. `aside` stands for a set-aside first attempt.
  /// Nothing is added for a student without any entered mark: the unit may not have been taught yet.
  UnitMarks recompute(UnitMarks rows, bool aside, QHash<QString, QString>& failures) const;

 private:
  struct Step;
  std::vector<Step> steps_;
};

/// A component whose marks were left as they are.
struct FormulaFailure {
  QString unit;
  QString component;
  QString reason;
};

/// Recomputes the marks of the students in the course units and stores those that differ, in one transaction.
/// Final marks that stand alone stay as they are. `withSetAside` includes the first attempts of units that
/// are studied again. `changedMarks` takes the number of marks that were added, changed or removed.
/// With `isWanted`, not every unit is recomputed for every student.
QList<FormulaFailure> TinhLaiDiemLop(
    const QStringList& students, const QStringList& units, bool withSetAside, int* changedMarks = nullptr,
    const std::function<bool(const QString& student, const QString& unit)>& isWanted = {});

}  // namespace grades
