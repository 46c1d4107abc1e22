#include "program/common/database.h"
#include "program/grades/conduct.h"
#include "sql/lock.h"

namespace grades {

QHash<QString, QString> GetLyDoRenLuyen(const QStringList& students, int term, const QString& criterion) {
  QHash<QString, QString> reasons;
  if (students.isEmpty()) return reasons;
  for (const sql::Row row :
       db().query("select mahs, lydo from udeRenluyen where HocKy = ? and MaTieuChi = ? and mahs in (" +
                      sql::placeholders(students.size()) + ") and len(lydo) > 0",
                  sql::Params{term, criterion} + sql::Params(students.begin(), students.end())))
    reasons.insert(row.text(0).trimmed(), row.text(1));
  return reasons;
}

void SaveLyDoRenLuyen(int term, const QString& criterion, const QHash<QString, QString>& reasons) {
  if (reasons.isEmpty()) return;
  const QStringList students = reasons.keys();
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "conduct reasons");
  sql::Recordset stored =
      db().query("select * from udeRenluyen where HocKy = ? and MaTieuChi = ? and mahs in (" +
                     sql::placeholders(students.size()) + ')',
                 sql::Params{term, criterion} + sql::Params(students.begin(), students.end()));
  for (const auto& [student, reason] : reasons.asKeyValueRange()) {
    int row = stored.find("mahs", student);
    if (row < 0) {
      row = stored.addRow();
      stored.set(row, "mahs", student);
      stored.set(row, "HocKy", term);
      stored.set(row, "MaTieuChi", criterion);
    }
    stored.set(row, "lydo", reason);
  }
  stored.update();
  transaction.commit();
}

void SaveKyLuat(int term, const QList<DisciplineEntry>& entries) {
  sql::Params students, removed;
  for (const DisciplineEntry& entry : entries) students.append(entry.student);
  if (students.isEmpty()) return;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "discipline");
  sql::Recordset stored = db().query("select * from udeKyLuat where HocKy = ? and mahs in (" +
                                         sql::placeholders(students.size()) + ") order by ID desc",
                                     sql::Params{term} + students);
  for (const DisciplineEntry& entry : entries) {
    int row = stored.find("mahs", entry.student);
    while (row >= 0 && stored.row(row).flag("xet") != entry.counted)
      row = stored.find("mahs", entry.student, row + 1);
    if (entry.form.size() < 3) {
      if (row >= 0) removed += stored.row(row)["ID"];
      continue;
    }
    if (row < 0) {
      row = stored.addRow();
      stored.set(row, "mahs", entry.student);
      stored.set(row, "HocKy", term);
      stored.set(row, "xet", entry.counted);
    }
    stored.set(row, "MaHinhThuc", entry.form);
    if (entry.year != 0) stored.set(row, "Nam", entry.year);
    if (entry.content) stored.set(row, "noidungkl", *entry.content);
  }
  stored.update();
  for (const sql::InList& some : sql::inLists(removed))
    db().exec("delete from udeKyLuat where ID in " + some.sql, some.values);
  transaction.commit();
}

}  // namespace grades
