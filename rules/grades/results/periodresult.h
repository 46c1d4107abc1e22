#pragma once
#include "rules/grades/standing/classification.h"

// What a term, a school year or the whole course has given a student, under his own regulation. Every window,
// statistic and paper that tells such an average or rank asks here.

namespace grades {

/// Which marks an average is made of. The first attempt at a unit that is studied again is the one set aside.
enum class Attempt : bool { Final, First };

/// The units' sums under all regulations but 22, which has its own (`TinhDiemTBToanKhoa22`).
Average sumsOf(const StudentMarks& student, Period period, Attempt attempt = Attempt::Final);
/// The average as it is shown, as far as the marks have come; nothing where no unit counts for the student.
std::optional<double> averageOf(const StudentMarks& student, Period period, Attempt attempt = Attempt::Final);
/// Nothing either as long as the period isn't over: exams that are still to come would count as 0.
std::optional<double> averageWhenOver(const StudentMarks& student, Period period);
/// The rank that an average of the period has.
Classification RecalcKetQuaSV(const StudentMarks& student, Period period, double average);

struct PeriodResult {
  std::optional<double> average;
  Rank code = Rank::None;
  ClassificationName rank;  ///< its names
  QString reason;           ///< why the rank is lower than the average, where it is
};
/// Empty where no unit counts or no regulation ranks, and as long as the period isn't over.
PeriodResult resultOf(const StudentMarks& student, Period period);

}  // namespace grades
