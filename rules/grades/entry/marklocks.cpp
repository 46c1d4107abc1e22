#include "rules/grades/entry/marklocks.h"

#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/grades/formulas/markrow.h"
#include "sql/lock.h"

namespace grades {
namespace {

/// What tells one lock from another.
QString keyOf(const MarkLock& lock, bool byTeacher) {
  const QStringList parts{columnKey(lock.component), lock.classCode.trimmed(), lock.unit.trimmed(),
                          byTeacher ? lock.teacher.trimmed() : QString(), QString::number(int(lock.study))};
  return parts.join('|').toUpper();
}

MarkLock lockOf(const sql::Row& row) {
  return {row.text("Malop"), row.text("mahp"),           row.text("MaDiem"),
          row.text("MaGV"),  Study(row.integer("Loai")), row.flag("lock")};
}

}  // namespace

bool locksByTeacher() { return GetConfig("quyennhapdiemmotmon", "0") == "1"; }

void GetMaDiemLopHP(const QString& plan, const QList<MarkLock>& locks, const QString& account) {
  const bool byTeacher = locksByTeacher();
  const QDateTime now = GetServerDate();
  sql::Transaction transaction(db());
  sql::Lock turn(db(), "mark locks");
  QStringList classes;
  for (const MarkLock& lock : locks) classes += lock.classCode;
  classes.removeDuplicates();
  const ClosedColumns closed(classes);
  QList<MarkLock> opened;
  for (const MarkLock& lock : locks)
    if (!lock.locked && closed.isClosed(lock)) opened += lock;
  for (const sql::InList& some : sql::inLists(classes)) {
    sql::Recordset stored = db().query("select * from udeDiemLock where Malop in " + some.sql, some.values);
    QMultiHash<QString, int> rows;  // older versions left a row for each plan
    for (const sql::Row row : stored) rows.insert(keyOf(lockOf(row), byTeacher), row.index());
    for (const MarkLock& lock : locks) {
      if (!some.values.contains(lock.classCode)) continue;
      const QString key = keyOf(lock, byTeacher);
      if (!rows.contains(key)) rows.insert(key, stored.addRow());
      for (const int row : rows.values(key)) {
        stored.set(row, "Malop", lock.classCode);
        stored.set(row, "mahp", lock.unit);
        stored.set(row, "MaDiem", columnKey(lock.component));
        stored.set(row, "MaGV", byTeacher ? lock.teacher : "");
        if (!plan.isEmpty()) stored.set(row, "idcode", plan);
        stored.set(row, "Loai", int(lock.study));
        stored.set(row, "lock", lock.locked);
        stored.set(row, "NGAYLOCK", now);
        stored.set(row, "USERS", account);
      }
    }
    stored.update();
  }
  returnColumns(opened);
  transaction.commit();
}

ClosedColumns::ClosedColumns(const QStringList& classes, const QString& unit) : byTeacher_(locksByTeacher()) {
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select * from udeDiemLock where mahp like ? and Malop in " + some.sql,
                    sql::Params{unit.isEmpty() ? "%" : unit} + some.values)) {
      const MarkLock lock = lockOf(row);
      locked_[keyOf(lock, byTeacher_)] |= lock.locked;
      if (lock.locked) lockedForSome_ += keyOf(lock, false);
    }
}

bool ClosedColumns::IsDiemLocked(const QString& classCode, const QString& unit, const QString& component,
                                 const QString& teacher, Study study) const {
  return isClosed({classCode, unit, component, teacher, study});
}

bool ClosedColumns::isClosed(const MarkLock& lock) const {
  MarkLock ofAll = lock;
  ofAll.teacher.clear();
  return locked_.value(keyOf(lock, byTeacher_), locked_.value(keyOf(ofAll, byTeacher_)));
}

bool ClosedColumns::isClosedForAnybody(const MarkLock& lock) const {
  return lockedForSome_.contains(keyOf(lock, false));
}

}  // namespace grades
