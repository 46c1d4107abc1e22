#pragma once
#include "program/grades/markbook.h"

// The marks of a course unit as lists show them beside other things.

namespace exams {

struct MarkColumn {
  QString component, name;
  QString format = "0.0";
  QString formula;  ///< empty for a mark that is typed
  double weight = 0;
  int order = 0;
};
using MarkColumns = QList<MarkColumn>;

/// The components of the units' formulas, by unit and in their order. Refuses a formula that is faulty.
QHash<QString, MarkColumns> formulaColumns(const QStringList& units);
/// The tests that a class added to a unit: those that count once, then those that count twice.
MarkColumns testColumns(const QString& classCode, const QString& unit);

std::optional<double> markIn(const grades::UnitMarks& marks, const MarkColumn& column);

}  // namespace exams
