#pragma once
#include "rules/transcripts/classsheet.h"

// A transcript narrowed to those who owe something.

namespace transcripts {

enum class DebtList : quint8 {
  Debts,         ///< failed units, bans and deferrals
  FirstSitting,  ///< the same by the first sitting of the exam
  Bans,          ///< barred from an exam
  Restudy,       ///< in a trade: must study a unit again
  Retakes22,     ///< regulation 22: failed, or below the pass mark of exam or assessment
};

/// Leaves in a student's line only what puts the student on the list, and tells whether there is any.
/// Exemptions and units that the student doesn't take never do.
bool keepDebts(grades::TranscriptRow& line, const grades::StudentMarks& student, const MarkColumns& columns,
               DebtList list);

}  // namespace transcripts
