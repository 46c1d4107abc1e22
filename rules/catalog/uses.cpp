#include "rules/catalog/uses.h"

#include "rules/common/database.h"
#include "rules/upgrade/marktables.h"

namespace catalog {

QStringList usesOf(const QString& code, std::span<const Use> places) {
  QStringList uses;
  for (const Use& place : places)
    if (const qint64 count = db().value(place.count, {code}).integer())
      uses += QString("%1 (%2)").arg(place.where).arg(count);
  return uses;
}

qint64 countMarks(const char* column, const QString& code) {
  QStringList counts;
  for (const QString& table : upgrade::markTables(db()))
    counts += QString("select count(*) as n from %1 where %2 = ?").arg(db().table(table), column);
  if (counts.isEmpty()) return 0;
  return db()
      .value("select sum(n) from (" + counts.join(" union all ") + ") marks",
             sql::Params(counts.size(), code))
      .integer();
}

}  // namespace catalog
