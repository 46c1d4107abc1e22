#pragma once
#include <QDate>
#include <QList>
#include <QString>

// What the school's training plans hold for the classes of a unit, a major or one class, by term.

namespace catalog {

struct SetExam {
  QDate date;
  QString time;
  QDate last;  ///< the day of the last sitting
};
/// The exams of the classes under a node that have a day, by class code + unit; of several sittings the
/// first.
QHash<QString, SetExam> firstExams(const QString& node);

struct PlannedUnit {
  qint64 id = 0;
  QString plan;  ///< "2023111"
  QString classCode, unit, name, shortName;
  double credits = 0, hours = 0, theory = 0, practice = 0, tests = 0;
  QString teacher;
  QDate begins, ends;
  QDate examDate;
  QString examTime;
  bool examIsSet = false;  ///< date and time come from the exam itself, not from the plan
  QString note;
};
/// Only units of the classes' own study plans, by term, class and the order in its plan. `year` is a school
/// year's first, or empty for all.
QList<PlannedUnit> schoolYearPlan(const QString& node, const QString& year);

struct PlanDates {
  QDate begins, ends;
};
QHash<QString, PlanDates> planDates();

}  // namespace catalog
