#pragma once
#include "reportlib/transcripts/transcript.h"

// The averages and ranks under a transcript's table, by the rules that the models choose among.

namespace results {

/// A mark with the name of its rank. What can't be told yet, or may not be shown, is empty.
struct Figure {
  QString mark, rank;
  QString reason = {};  ///< why the rank is lower than the mark
};

/// The period's mark with its rank, which discipline may lower.
Figure conductOf(const grades::StudentMarks& marks, grades::Period period);
/// Empty unless conduct was asked for.
kit::SummaryLine conductLine(const Case& one);

QString rankName(const grades::StudentMarks& marks, int code, bool graduation = false);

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

/// Half the course's average and half the graduation exam's result; nothing without one that may be shown.
std::optional<double> graduationMark(const Case& one, double average);

// A graduation mark, ranked ...
Figure graduationByTermRule(const Case& one, std::optional<double> mark);
Figure graduationByStudyMode(const Case& one, std::optional<double> mark);
Figure graduationByRegulation22(const Case& one);

/// True when the exam was sat and the user may see it.
bool hasExam(const Case& one);
/// Course and exam in one mark, as trade courses weigh them. A unit or subject that is still owed always
/// counts for the rank; discipline and retakes of the exam do when `strict`.
Figure tradeGraduation(const Case& one, bool strict);
/// The same as colleges do, where the subjects count like course units.
Figure collegeGraduation(const Case& one, const QString& format = "0.00");
/// For a line that is headed as the course's average: while the exam lies ahead, that of the units, unranked.
Figure orCourseAverage(const Case& one, const Figure& graduation);

}  // namespace results
