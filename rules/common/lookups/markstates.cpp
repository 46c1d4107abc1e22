#include "rules/common/lookups/markstates.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/studentrows.h"

namespace {

/// Rows of the unit in the mark tables of the students' majors.
void eachMark(const QStringList& students, const QString& unit, const char* columns, const char* condition,
              const auto& use) {
  for (const auto& [major, ofMajor] : byMajor(students)) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    for (const sql::Row row :
         StudentRows(ofMajor,
                     "select " + QLatin1String(columns) + " from " + table + " where mahp = ? and " +
                         condition + " and mahs %1 order by ID desc",  // of doubled rows the oldest counts
                     {unit}))
      use(row);
  }
}

}  // namespace

QHash<QString, QString> GetKetQuaMon(const QStringList& students, const QString& unit) {
  QHash<QString, QString> results;
  eachMark(students, unit, "mahs, ketqua", "lan = 100",
           [&](const sql::Row& row) { results[row.text("mahs")] = row.text("ketqua"); });
  return results;
}

QHash<QString, QString> GetCamThiText(const QStringList& students, const QString& unit) {
  struct Tests {
    bool averaged = false, failed = false, banned = false;
  };
  QHash<QString, Tests> found;
  eachMark(students, unit, "mahs, lan, diem", "(lan = 98 or (maheso = 'CAMTHI' and diem = 1))",
           [&](const sql::Row& row) {
             Tests& tests = found[row.text("mahs")];
             const bool isAverage = row.integer("lan") == 98;
             (isAverage ? tests.averaged : tests.banned) = true;
             if (isAverage && row.number("diem") < 5) tests.failed = true;
           });
  constexpr int kMeanOfTests = 98;
  const bool isTested =
      GetHocPhanInfo(unit).formula.trimmed().isEmpty() || !GetMaDiemTrongSo(unit, kMeanOfTests).isEmpty();
  QHash<QString, QString> bans;
  for (const QString& student : students) {
    const Tests tests = found.value(student);
    if (tests.failed) {
      bans[student] = "C.Thi-Điểm TBKT<5";
    } else if (tests.banned || (isTested && !tests.averaged)) {
      bans[student] = "C.Thi-Thiếu cột điểm";
    }
  }
  return bans;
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
