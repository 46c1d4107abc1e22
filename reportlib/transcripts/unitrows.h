#pragma once
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/transcripts/transcript.h"

// The rows of a transcript's table.

namespace results {

using Cells = QList<kit::Cell>;
using Units = QList<grades::PlannedUnit>;
using Subjects = QList<grades::GraduationComponent>;

/// What the class's plan has for the student in a period, in its order.
Units unitsOf(const grades::StudentMarks& marks, grades::Period period);
inline Units unitsOf(const Case& one) { return unitsOf(one.marks, one.period); }
/// Each replaced by the unit of its substitution group in which the student did best.
Units withSubstitutes(const Case& one, Units units);

/// Credits or a weight.
QString weightText(double weight);

/// Number, term, name and credits of each unit, then the cells of its marks.
kit::Rows unitRows(const Units& units, const std::function<Cells(const QString& unit)>& marksOf);
/// With the final mark alone.
kit::Rows finalMarkRows(const Case& one, const Units& units, const QString& format = "0.0");
/// Where the school wants it, writes "ĐK" for the credits of conditional units. True when there was one.
bool markConditional(const Case& one, const Units& units, kit::Rows& rows);

struct Attempts {
  std::optional<double> first;  ///< the average after the first sitting
  std::optional<double> final;  ///< only after a retake
};
/// With `firstStudy`, a unit that was studied again counts as retaken and begins with its first study.
Attempts attemptsOf(const grades::StudentMarks& marks, const QString& unit, bool firstStudy = false);
/// Both, or "Miễn" across them.
Cells attemptCells(const Case& one, const QString& unit, const Attempts& attempts,
                   const QString& format = "0.0");

/// The major's graduation subjects; none unless this is the whole course and the user may see them.
Subjects graduationSubjects(const Case& one);

/// How a model lists the graduation exam at the end of its table.
struct ExamRows {
  QString format = "0.0";
  bool bothSittings = false;  ///< in a table with two columns of marks
  bool weights = true;
  bool mean = true;  ///< a last row with the exam's result
};
/// A heading, the subjects numbered on from the units, and the mean; nothing without subjects.
kit::Rows examRows(const Case& one, const Subjects& subjects, qsizetype units, const ExamRows& how);
/// A subject's first sitting and its retake, or "Miễn" across both.
Cells sittingCells(const Case& one, const grades::GraduationComponent& subject,
                   const QString& format = "0.0");

}  // namespace results
