#pragma once
#include "program/grades/results.h"

namespace transcripts {

/// What results are made for: a term or a school year, counted from the class's first, or the whole course.
struct StudyPeriod {
  grades::ResultKind kind = grades::ResultKind::Course;
  int number = 0;

  static StudyPeriod term(int number) { return {grades::ResultKind::Term, number}; }
  static StudyPeriod year(int number) { return {grades::ResultKind::Year, number}; }
  static StudyPeriod course() { return {}; }

  bool isTerm() const { return kind == grades::ResultKind::Term; }
  bool isYear() const { return kind == grades::ResultKind::Year; }
  bool isCourse() const { return kind == grades::ResultKind::Course; }
  grades::Period terms() const;
  grades::Period termsSoFar() const;  ///< from the first term to its last

  /// "Học kỳ 1 Năm học 2016 - 2017" or "Năm học 2016 - 2017"; empty for the whole course.
  QString title(const QString& classCode) const;
};

}  // namespace transcripts
