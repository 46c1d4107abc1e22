#include "rules/admissions/turneddown.h"

#include "rules/common/persons/studentrows.h"
#include "rules/common/visibility.h"

namespace admissions {

Condition turnedDown() {
  return {
      "isnull(udeHoSoSV.TrungTuyen, 0) = 0 and left(udeHoSoSV.mahs, 10) in "
      "(select left(mahs, 10) from udeHoSoSV where TrungTuyen = 1 and mahs like '2%')"};
}

QMap<QString, QString> turnedDownAmong(const QStringList& applicants) {
  QMap<QString, QString> names;
  for (const sql::Row row : StudentRows(
           applicants, "select mahs, Hoten from udeHoSoSV where " + turnedDown().sql + " and mahs %1"))
    if (const QString code = row.text(0).trimmed(); maySee(code))
      names.insert(code, row.text(1) + " (" + code + ')');
  return names;
}

}  // namespace admissions
