#include "rules/grades/standing/scholarship.h"

#include "rules/common/lookups/categories.h"
#include "rules/grades/standing/studystatus.h"
#include "system/numberformat.h"

namespace grades {

Scholarship FillMucHocBong(double average, double conduct, const QStringList& remarks, Rank classification) {
  QStringList faults = remarks;
  faults.removeIf([](const QString& remark) { return remark.isEmpty() || sys::parseNumber(remark) == 0.0; });
  Scholarship result{.reward = XetDanhHieu(average, conduct, faults, classification),
                     .emulation = titleFor(classification, conduct)};
  if (average < 7 || conduct < 70 || !faults.isEmpty()) return result;
  const double shown = sys::roundHalfUp(average, 1);
  double best = -1;
  for (const Category& level : categories("HB"))
    if (level.weight <= shown && level.weight > best) {
      best = level.weight;
      result.level = level.name;
    }
  return result;
}

}  // namespace grades
