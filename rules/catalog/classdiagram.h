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
  int students = 0;  ///< of a class, without those who left
};

/// The classes that can sit a common exam in a course unit with a class: only majors that teach the unit,
/// without the class itself.
QList<DiagramRow> classesWithUnit(const QString& unit, const QString& ownClass);
/// The classes of a faculty (or of the one that a longer code belongs to); `cohorts` are two digits each,
/// none stands for all. Windows of teaching hours choose from them, which this program hasn't; nothing else
/// calls it.
QList<DiagramRow> classesOfUnit(const QString& unit, const QStringList& cohorts = {});

}  // namespace catalog
