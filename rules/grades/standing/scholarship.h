#pragma once
#include "rules/grades/standing/classification.h"

namespace grades {

struct Scholarship {
  QString level;                   ///< name of the level, category "HB"; empty for none
  Rank reward = Rank::NoTitle;     ///< title of the commendation
  Rank emulation = Rank::NoTitle;  ///< title that classification and conduct alone earn
};
/// Scholarship and titles of a period, from the average of the first attempts. Any remark (a list of
/// failures, a number of repeated units) that isn't empty or 0 costs the scholarship and the commendation.
Scholarship FillMucHocBong(double average, double conduct, const QStringList& remarks, Rank classification);

}  // namespace grades
