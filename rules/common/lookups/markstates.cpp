#include "rules/common/lookups/markstates.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/studentrows.h"

QHash<QString, QString> GetKetQuaMon(const QStringList& students, const QString& unit) {
  QHash<QString, QString> results;
  for (const auto& [major, ofMajor] : byMajor(students)) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    for (const sql::Row row : StudentRows(ofMajor,
                                          "select mahs, ketqua from " + table +
                                              " where mahp = ? and lan = 100 and mahs %1 order by ID desc",
                                          {unit}))
      results[row.text("mahs")] = row.text("ketqua");  // of doubled rows the oldest counts
  }
  return results;
}

bool IsLockedRL(const QString& classCode, const QString& term) {
  for (const sql::Row row : db().query("select ListHK from udeLockRL where Malop = ?", {classCode}))
    if (row.text(0).split(',').contains(term, Qt::CaseInsensitive)) return true;
  return false;
}

bool IsHocPhanHoanThanh(const QString& classCode, const QString& unit) {
  static CachedTable<QStringList> completed(
      "udeTKB", "Malop", "select distinct Malop, mahp from udeTKB where hoanthanh = 1",
      [](QStringList& units, const sql::Row& row) { units += lookupKey(row.text("mahp")); });
  return completed[classCode].contains(lookupKey(unit));
}
