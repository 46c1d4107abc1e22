#pragma once
#include <QList>
#include <QString>

// The school as a diagram from which classes are ticked: training units, their open majors, cohorts, open
// classes.

namespace catalog {

struct DiagramRow {
  enum class Kind : quint8 { Unit, Major, Cohort, Class } kind;
  QString code;  ///< of the unit, major or class; a cohort's two digits
  QString name;
};

/// The classes that can sit a common exam in a course unit with a class: only majors that teach the unit,
/// without the class itself. A cohort of one class has no row of its own.
QList<DiagramRow> classesWithUnit(const QString& unit, const QString& ownClass);

}  // namespace catalog
