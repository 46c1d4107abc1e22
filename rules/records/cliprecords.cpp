#include "rules/records/cliprecords.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/persons/studentrows.h"
#include "rules/records/access.h"

namespace records {

QList<ClipRecord> clipRecords(const QString& table, const QStringList& codes, const QStringList& fields) {
  QStringList columns{"mahs"};
  for (const QString& field : fields) columns += db().column(table, field);

  QHash<QString, ClipRecord> found;
  for (const sql::Row row :
       StudentRows(codes, "select " + columns.join(", ") + " from " + db().table(table) + " where mahs %1")) {
    const QString code = row.text(0).trimmed();
    ClipRecord record{code, GetLopHPInfo(code), {}};
    for (int i = 1; i < columns.size(); ++i) record.values += row[i];
    found[code.toUpper()] = record;
  }
  QList<ClipRecord> records;
  for (const QString& code : codes)
    if (const auto record = found.constFind(code.trimmed().toUpper()); record != found.cend())
      records += *record;
  return records;
}

}  // namespace records
