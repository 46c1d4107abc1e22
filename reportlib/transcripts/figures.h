#pragma once
#include "reportlib/transcripts/transcript.h"
#include "rules/grades/standing/classification.h"

// The averages and ranks under a transcript's table.

namespace results {

/// A mark with the name of its rank. What can't be told yet, or may not be shown, is empty.
struct Figure {
  QString mark, rank;
  QString reason = {};   ///< why the rank is lower than the mark
  QString english = {};  ///< the rank, where papers name it in both languages
};

/// The period's mark with its rank, which discipline may lower.
Figure conductOf(const grades::StudentMarks& marks, grades::Period period);
/// Empty unless conduct was asked for.
kit::SummaryLine conductLine(const Case& one);

QString rankName(const grades::StudentMarks& marks, grades::Rank rank);

/// An average as it is printed; empty while its period isn't over.
QString averageText(const grades::StudentMarks& marks, grades::Period period, std::optional<double> average);
/// The average of the period's course units; empty while it isn't over.
Figure periodFigure(const grades::StudentMarks& marks, grades::Period period);
inline Figure periodFigure(const Case& one) { return periodFigure(one.marks, one.period); }

/// Whether the student goes on after a school year: in the office's word where it has decided that, else by
/// the marks of a year that is `marked`.
QString yearStatus(const grades::StudentMarks& marks, int year, bool marked);
/// What the office has decided of a student who doesn't go on after a school year; empty for the others.
QString stoppedAfter(const grades::StudentMarks& marks, int year);
/// Whether the student may sit the graduation exam; empty until the course is over.
QString admissionText(const grades::StudentMarks& marks);

/// What the student graduates with; nothing before the exam, and for a user who may not see it.
Figure graduationFigure(const kit::Student& student);
/// Whether a paper may certify that the student has completed the course.
bool certifiesCompletion(const kit::Student& student);
/// For a line that is headed as the course's average: until then that of the units, unranked.
Figure orCourseAverage(const kit::Student& student);

}  // namespace results
