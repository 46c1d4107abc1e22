#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/standing/conduct.h"
#include "sql/lock.h"

namespace grades {

QHash<QString, QString> GetLyDoRenLuyen(const QStringList& students, int term, const QString& criterion) {
  QHash<QString, QString> reasons;
  for (const sql::Row row : StudentRows(students,
                                        "select mahs, lydo from udeRenluyen where HocKy = ? and MaTieuChi = "
                                        "? and mahs %1 and len(lydo) > 0",
                                        {term, criterion}))
    reasons.insert(row.text(0).trimmed(), row.text(1));
  return reasons;
}

void SaveLyDoRenLuyen(int term, const QString& criterion, const QHash<QString, QString>& reasons) {
  if (reasons.isEmpty()) return;
  sql::Params removed;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "conduct reasons");
  for (const sql::InList& some : sql::inLists(reasons.keys())) {
    sql::Recordset stored =
        db().query("select * from udeRenluyen where HocKy = ? and MaTieuChi = ? and mahs in " + some.sql,
                   sql::Params{term, criterion} + some.values);
    for (const sql::Value& code : some.values) {
      const QString student = code.text();
      int row = stored.find("mahs", student);
      if (reasons[student].isEmpty()) {
        if (row >= 0) removed += stored.row(row)["ID"];
        continue;
      }
      if (row < 0) {
        row = stored.addRow();
        stored.set(row, "mahs", student);
        stored.set(row, "HocKy", term);
        stored.set(row, "MaTieuChi", criterion);
      }
      stored.set(row, "lydo", reasons[student]);
    }
    stored.update();
  }
  for (const sql::InList& some : sql::inLists(removed))
    db().exec("delete from udeRenluyen where ID in " + some.sql, some.values);
  transaction.commit();
}

void SaveKyLuat(int term, const QList<DisciplineEntry>& entries) {
  if (entries.isEmpty()) return;
  QMap<QString, QList<DisciplineEntry>> byStudent;
  for (const DisciplineEntry& entry : entries) byStudent[entry.student] += entry;
  sql::Params removed;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "discipline");
  for (const sql::InList& some : sql::inLists(byStudent.keys())) {
    sql::Recordset stored =
        db().query("select * from udeKyLuat where HocKy = ? and mahs in " + some.sql + " order by ID desc",
                   sql::Params{term} + some.values);
    for (const sql::Value& student : some.values)
      for (const DisciplineEntry& entry : byStudent[student.text()]) {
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
  }
  for (const sql::InList& some : sql::inLists(removed))
    db().exec("delete from udeKyLuat where ID in " + some.sql, some.values);
  transaction.commit();
}

}  // namespace grades
