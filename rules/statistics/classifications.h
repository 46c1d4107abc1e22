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

/// The running classes, cohort by cohort. Results are today's or, `reviewed`, those saved from transcripts;
/// of graduation the diplomas. Classes end when they graduate, so there the ended classes of a chosen cohort
/// count too.
Table ThongKeTheoLop(const Stretch& stretch, const Intake& intake, bool reviewed);
/// The majors that have running classes of the level, with their classes; archived students don't count.
/// Graduation stands for the whole course.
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
