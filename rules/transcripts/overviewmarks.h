#pragma once
#include "rules/transcripts/classsheet.h"

// The single marks that the two overviews of a class show.

namespace transcripts {

struct MarkComponent {
  QString code;  ///< of category KD, or of a test that the class added: "KDZZ0"
  QString caption;

  bool isTest() const { return code.startsWith(u"KDZZ") || code.startsWith(u"KD~~"); }
  /// What it is shown or hidden by: all tests of one coefficient go together.
  QString family() const { return isTest() ? code.left(4) : code; }
};

struct UnitComponents {
  grades::Course course;
  QList<MarkComponent> components;  ///< the class's tests, then those of the formula
};

struct ComponentPlan {
  QList<UnitComponents> units;  ///< those without a formula are left out
  QStringList faultyFormulas;   ///< a unit's components end before such a one
};
ComponentPlan componentPlan(const QString& classCode, Period period);

/// A student's rows in a unit by study: the first, and that of somebody who studies it again.
struct Studies {
  const grades::UnitMarks& first;
  const grades::UnitMarks& again;
};
Studies studiesOf(const grades::StudentMarks& student, const QString& unit);
std::optional<double> markOf(const grades::UnitMarks& rows, const QString& component);

/// The three marks that sum a unit up.
struct UnitSummary {
  std::optional<double> assessment, exam, result;
  bool transferred = false;  ///< the result was entered alone, as for a student from another school
};
/// The best of the sittings, and the final mark; without one the first average.
UnitSummary GetDiemMax(const grades::StudentMarks& student, const QString& unit);
/// The first sitting of the first study.
UnitSummary GetDiemLan1(const grades::StudentMarks& student, const QString& unit);

}  // namespace transcripts
