#include "rules/marksheet/conductlocks.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/visibility.h"
#include "rules/marksheet/columnlocks.h"
#include "sql/lock.h"

namespace marksheet {
namespace {

QStringList itemsOf(const QString& list) { return list.toUpper().remove(' ').split(',', Qt::SkipEmptyParts); }

/// "1,2,TN,"
QString listOf(QStringList items) {
  items.removeDuplicates();
  std::ranges::sort(items, {}, [](const QString& item) { return item == "TN" ? 1000 : item.toInt(); });
  return items.isEmpty() ? QString("") : items.join(',') + ',';
}

}  // namespace

QList<ClassLocks> loadConductLocks(const QString& node) {
  const QString prefix = node.size() == kUnitCode || node.size() == kMajorCode ? node : "1";
  const Condition where = Condition{"c.Malop like ?", {prefix + '%'}} && visibleCodes("c.Malop");
  QList<ClassLocks> classes;
  for (const sql::Row row :
       db().query("select c.Malop, c.tenLop, k.ListHK, k.Ghichu from udeLop c join udeNganh n on n.manganh = "
                  "left(c.Malop, 5) "
                  "join udeDonvi d on d.madv = left(c.Malop, 3) left join udeLockRL k on k.Malop = c.Malop "
                  "where d.isDaoTao = 1 and isnull(c.ketthuc, 0) = 0 and isnull(n.ketthuc, 0) = 0 and " +
                      where.sql + " order by d.stt, c.Malop",
                  where.values)) {
    const QString code = row.text(0).trimmed();
    if (classes.isEmpty() || classes.last().code != code)
      classes.append({code.left(kUnitCode), code.left(kMajorCode), code, row.text(1), {}, row.text(3)});
    classes.last().locked += itemsOf(row.text(2));
  }
  return classes;
}

void saveConductLocks(const QList<ConductLock>& changes) {
  sql::Transaction transaction(db());
  const sql::Lock turn(db(), "mark locks");
  requireRight(kLockCommand, Right::Edit);
  QMap<QString, ClassLocks> classes;
  for (const ConductLock& change : changes) {
    requireScope(change.classCode);
    classes[change.classCode];
  }
  for (const sql::InList& some : sql::inLists(classes.keys())) {
    for (const sql::Row row :
         db().query("select Malop, ListHK, Ghichu from udeLockRL where Malop in " + some.sql, some.values)) {
      ClassLocks& stored = classes[row.text(0).trimmed()];
      stored.locked += itemsOf(row.text(1));
      if (stored.note.isEmpty()) stored.note = row.text(2);
    }
    db().exec("delete from udeLockRL where Malop in " + some.sql, some.values);
  }
  for (const ConductLock& change : changes) {
    QStringList& locked = classes[change.classCode].locked;
    locked.removeAll(change.item);
    if (change.locked) locked += change.item;
  }
  QList<sql::Params> rows;
  for (const auto& [code, now] : classes.asKeyValueRange())
    if (!now.locked.isEmpty() || !now.note.isEmpty()) rows += {code, listOf(now.locked), now.note};
  if (!rows.isEmpty()) db().execMany("insert into udeLockRL (Malop, ListHK, Ghichu) values (?, ?, ?)", rows);
  transaction.commit();
}

}  // namespace marksheet
