#include "program/grades/marklocks.h"

#include "program/common/database.h"
#include "program/common/settings.h"

namespace grades {
namespace {

bool locksByTeacher() { return GetConfig("quyennhapdiemmotmon", "0") == "1"; }

/// What tells one lock from another.
QString keyOf(const MarkLock& lock, bool byTeacher) {
  const QStringList parts{lock.component.trimmed(), lock.classCode.trimmed(), lock.unit.trimmed(),
                          byTeacher ? lock.teacher.trimmed() : QString(), QString::number(int(lock.study))};
  return parts.join('|').toUpper();
}

MarkLock lockOf(const sql::Row& row) {
  return {row.text("Malop"), row.text("mahp"), row.text("MaDiem"), row.text("MaGV"), Study(row.integer("Loai")),
          row.flag("lock")};
}

}  // namespace

void GetMaDiemLopHP(const QString& plan, const QList<MarkLock>& locks, const QString& account) {
  const bool byTeacher = locksByTeacher();
  const QDateTime now = GetServerDate();
  sql::Transaction transaction(db());
  sql::Recordset stored = db().query("select * from udeDiemLock where idcode = ?", {plan});
  QHash<QString, int> rows;
  for (const sql::Row row : stored) rows.insert(keyOf(lockOf(row), byTeacher), row.index());
  for (const MarkLock& lock : locks) {
    const QString key = keyOf(lock, byTeacher);
    const auto known = rows.constFind(key);
    const int row = known == rows.constEnd() ? *rows.insert(key, stored.addRow()) : *known;
    stored.set(row, "Malop", lock.classCode);
    stored.set(row, "mahp", lock.unit);
    stored.set(row, "MaDiem", lock.component);
    stored.set(row, "MaGV", byTeacher ? lock.teacher : "");
    stored.set(row, "idcode", plan);
    stored.set(row, "Loai", int(lock.study));
    stored.set(row, "lock", lock.locked);
    stored.set(row, "NGAYLOCK", now);
    stored.set(row, "USERS", account);
  }
  stored.update();
  transaction.commit();
}

ClosedColumns::ClosedColumns(const QStringList& classes) : byTeacher_(locksByTeacher()) {
  if (classes.isEmpty()) return;
  for (const sql::Row row : db().query(
           "select * from udeDiemLock where lock = 1 and Malop in (" + sql::placeholders(classes.size()) + ')',
           sql::Params(classes.begin(), classes.end())))
    keys_.insert(keyOf(lockOf(row), byTeacher_));
}

bool ClosedColumns::IsDiemLocked(const QString& classCode, const QString& unit, const QString& component,
                                 const QString& teacher, Study study) const {
  return keys_.contains(keyOf({classCode, unit, component, teacher, study, true}, byTeacher_));
}

}  // namespace grades
