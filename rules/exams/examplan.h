#pragma once
#include <QDate>
#include <QStringList>

#include "rules/common/joining.h"

// The exam plan: the first sitting of every course unit that a class has lessons in.
namespace exams {

struct PlannedExam {
  QString classCode;  ///< or study group
  QString unit;

  // The course unit; without a name it is missing from the catalogue.
  QString unitName;
  double credits = 0, hours = 0, theory = 0, practice = 0, tests = 0;

  // The timetable.
  QString plan, teacher;
  QDate firstLesson, lastLesson;
  double scheduled = 0;
  double hoursLeft() const;

  int candidates = 0;  ///< in any exam of the unit

  // What is planned.
  bool hasExam = false;  ///< the class exam is there
  QString group;
  int order = 0;
  QDate date;
  QString duration, note;
};

struct PlanChoice {
  QString group;   ///< its exams in their order; when empty, those whose last lesson lies between the dates
  QDate from, to;  ///< an invalid one leaves that end open
  QString classesUnder, unitsUnder;  ///< what the codes begin with
};
QList<PlannedExam> loadExamPlan(const PlanChoice& choice);

/// The newest first.
QStringList examGroups();

/// Makes the class exams that are missing, but none that was deleted since it was read. Those that exist keep
/// their classes and their start; of the `moved` ones only the order changes, of held ones only group and
/// order.
void saveExamPlan(QList<Edited<PlannedExam>>& edited, const QList<PlannedExam>& moved);

}  // namespace exams
