#pragma once
#include "rules/statistics/classes.h"
#include "rules/statistics/table.h"

// Who goes on studying and who doesn't.

namespace statistics {

/// All records of the running classes, cohort by cohort: those that study and those of each archive reason.
Table ThongKeLenLop(const Intake& intake);

/// As `udeHoSoSV.CodeSV` has it.
enum class Promotion : quint8 { GoesOn = 1, Repeats = 4 };
/// The running classes of a major with their students in that state.
Table promotionList(const QString& major, Promotion state);

}  // namespace statistics
