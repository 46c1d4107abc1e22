#pragma once
#include "rules/grades/book/markbook.h"
#include "rules/statistics/classes.h"
#include "rules/statistics/table.h"

// Who goes on studying and who doesn't.

namespace statistics {

/// All records of the running classes, cohort by cohort: those that study and those of each archive reason.
Table ThongKeLenLop(const Intake& intake);

/// What the result of a year or term means for a student's way through the course.
enum class Standing : quint8 { GoesOn, Repeats, Leaves, Unknown };
Standing standingOf(const QString& result, const grades::GradeOptions& options);

/// The running classes of a major with the students who go on after their latest school year with a result,
/// and with those who repeat it; and which year that was.
struct Promotion {
  Table goingOn, repeating;
};
Promotion promotionOf(const QString& major);

}  // namespace statistics
