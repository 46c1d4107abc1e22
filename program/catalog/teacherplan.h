#pragma once
#include "program/catalog/records.h"

// What a teacher teaches by the school's training plans.

namespace catalog {

struct TaughtClass {
  QString unit, unitName;
  double credits = 0;
  int students = 0;  ///< who haven't left the school
  Record row;        ///< of the training plan; its code is the class's
};
/// By the name of the unit, then by class; one statement.
QList<TaughtClass> loadTeacherPlan(const QString& teacher, bool finished);
void saveTeacherPlan(const QList<Record>& rows);

}  // namespace catalog
