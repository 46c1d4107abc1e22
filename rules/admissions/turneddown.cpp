#include "rules/admissions/turneddown.h"

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/visibility.h"
#include "sql/columntexts.h"

namespace admissions {
namespace {

/// Those of the applicants' groups in which anybody is admitted, whatever a list shows.
QStringList groupsWithAdmitted(const QStringList& applicants) {
  QStringList groups;
  for (const QString& code : applicants)
    if (isApplicant(code)) groups += code.left(kClassCode);
  groups.removeDuplicates();
  const Condition admitted = inClasses("mahs", groups) && Condition{"TrungTuyen = 1"};
  return sql::codesIn(
      db().query("select distinct left(mahs, 10) from udeHoSoSV where " + admitted.sql, admitted.values));
}

}  // namespace

QMap<QString, QString> turnedDownAmong(const QStringList& applicants) {
  const QStringList groups = groupsWithAdmitted(applicants);
  QMap<QString, QString> names;
  for (const sql::Row row : StudentRows(
           applicants, "select mahs, Hoten from udeHoSoSV where isnull(TrungTuyen, 0) = 0 and mahs %1"))
    if (const QString code = row.text(0).trimmed(); groups.contains(code.left(kClassCode)) && maySee(code))
      names.insert(code, row.text(1) + " (" + code + ')');
  return names;
}

}  // namespace admissions
