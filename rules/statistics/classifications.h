#pragma once
#include "rules/grades/book/openunits.h"
#include "rules/statistics/classes.h"
#include "rules/statistics/table.h"

// How many students have which classification, and who they are.

namespace statistics {

/// What a classification is given for.
struct Stretch {
  enum class Kind : quint8 { Term = 1, Year, Course, Graduation } kind = Kind::Course;
  int number = 0;  ///< of the term or the year of study

  QString caption() const;
  grades::Period period() const;
};
/// The terms up to the given one with their years, and the whole course.
QList<Stretch> stretches(int lastTerm);

/// Whole cohorts, class by class: the chosen one, or all since the oldest that still has a running class.
/// Results are today's or, `reviewed`, those saved from transcripts. Of graduation they are the diplomas, of
/// all cohorts.
Table ThongKeTheoLop(const Stretch& stretch, const Intake& intake, bool reviewed);
/// The same by majors, of those who study or have graduated.
Table ThongKeTheoNganh(const Stretch& stretch, const Intake& intake);
/// The final marks in each course unit of the running classes under a node.
Table ThongKeHocPhan(const Stretch& stretch, const Intake& intake, const QString& node);

/// The students of an intake under a node, class by class, with today's result; its classification is in
/// the column "loaiHT".
Table standingList(const Stretch& stretch, const Intake& intake, const QString& node);
QList<TableColumn> standingColumns();

/// Computes the results of the listed students under a node anew; needs the right to edit on the command.
/// Tells which classes were skipped.
grades::OpenClasses updateResults(const QString& command, const Stretch& stretch, const QString& node);

}  // namespace statistics
