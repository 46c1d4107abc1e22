#include "rules/records/staffrecords.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/records/access.h"

namespace records {

StaffRecords::StaffRecords(const QStringList& codes) {
  QStringList columns;
  for (const sql::ColumnInfo& column : db().columns(kStaffTable))
    if (!isSecretField(column.name) && !isField(column.name, {"anh"}))
      columns += db().column(kStaffTable, column.name);
  for (const sql::InList& some : sql::inLists(codes)) {
    read_.push_back(db().query("select " + columns.join(", ") + " from udeHosoGV where mahs in " + some.sql,
                               some.values));
    for (const sql::Row row : read_.back())
      places_.insert(lookupKey(row.text("mahs")), {read_.size() - 1, row.index()});
  }
}

std::optional<sql::Row> StaffRecords::find(const QString& code) const {
  const auto place = places_.constFind(lookupKey(code));
  if (place == places_.cend()) return {};
  return read_[place->first].row(place->second);
}

}  // namespace records
