#pragma once
#include "rules/statistics/table.h"
#include "widgets/comboitem.h"

// The ready-made statistics that count students major by major, under level, mode and faculty. Each student
// stands in one row and, within a group of columns, in one column.

namespace statistics {

/// What the majors stand under.
enum class Outline : quint8 {
  ManagingFaculties,  ///< level and the faculty that manages the major
  Units,              ///< level, mode and unit; graduates under their titles first
};

struct SummaryRequest {
  Outline outline = Outline::Units;
  QString node;            ///< a class stands for its major
  int graduationYear = 0;  ///< 0 for all
  QString term;            ///< school year and term of the study results, "20251"
};

/// `kind` is "tkkhoa", "tknoisinh", "luu", "tkhs" or "tktuoi" for records; "tknam", "tkxl", "tktl" or
/// "tklenlop" for study results; "tn_khoa", "tn_xl" or "tn_qd" for graduates, followed by 1 for diplomas or
/// by 2 to 4 for the certificates in `udeTotNghiep`. The title only names the main window's filter, where the
/// statistic follows it.
Table summary(const QString& kind, const SummaryRequest& request);

/// The terms that have begun, the newest first; the key is as `term`, and the number 1 once they are over.
ui::ComboItems resultTerms();

}  // namespace statistics
