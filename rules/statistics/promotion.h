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

/// The running classes of a major with their students whose latest school year with a saved result ended so,
/// and which year that was.
Table promotionList(const QString& major, Standing standing);

}  // namespace statistics
