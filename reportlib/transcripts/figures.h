#pragma once
#include "reportlib/transcripts/transcript.h"

// The averages and ranks under a transcript's table, by the rules that the models choose among.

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

/// The period's average of the course units, with the places of the student's averages.
double averageOf(const Case& one);
/// An average as it is printed; empty while its period isn't over.
QString averageText(const grades::StudentMarks& marks, grades::Period period, double average);
inline QString averageText(const Case& one) { return averageText(one.marks, one.period, averageOf(one)); }

// That average, ranked; both are empty while the period isn't over ...
Figure byTermRule(const Case& one);
Figure byStudyMode(const Case& one);  ///< mode 2 by the school-year rule, the others by the term rule
Figure byBands(const Case& one);
Figure byRegulation22(const Case& one);
Figure byCollegeRule(const Case& one);

/// What the student graduates with; nothing before the exam, and for a user who may not see it.
Figure graduationFigure(const kit::Student& student);
/// For a line that is headed as the course's average: until then that of the units, unranked.
Figure orCourseAverage(const kit::Student& student);

}  // namespace results
