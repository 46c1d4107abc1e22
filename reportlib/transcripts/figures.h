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

QString rankName(const grades::StudentMarks& marks, int code);

/// The period's average of the course units, to one decimal.
double averageOf(const Case& one);

// That average, ranked ...
Figure byTermRule(const Case& one);
Figure byStudyMode(const Case& one);  ///< mode 2 by the school-year rule, the others by the term rule
Figure byBands(const Case& one);
Figure byRegulation22(const Case& one);
Figure byCollegeRule(const Case& one, const QString& format = "0.00");

/// What the student graduates with; nothing before the exam, and for a user who may not see it.
Figure graduationFigure(const kit::Student& student);
/// For a line that is headed as the course's average: until then that of the units, unranked.
Figure orCourseAverage(const kit::Student& student, const QString& format = "0.0");

}  // namespace results
