#include "rules/marksheet/columnlocks.h"

#include <set>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/marksheet/owners.h"
#include "sql/lock.h"

using namespace grades;

namespace marksheet {

bool mayUnlock() { return allows(GetRight(kLockCommand), Right::Edit); }

void saveLocks(const QList<MarkLock>& locks, const QString& plan) {
  if (locks.isEmpty()) return;
  std::set<OwnerAndUnit> sheets;
  for (const MarkLock& lock : locks) sheets.insert({lock.classCode, lock.unit});
  sql::Transaction transaction(db());
  const sql::Lock turn(db(), "mark locks");
  const bool unlocks = mayUnlock();
  for (const auto& [owner, unit] : sheets) {
    requireScope(owner);
    if (unlocks) continue;
    refuseFor(EntryGate({kMarkSheetCommand, unit, owner}, {}).refusal());
    const ClosedColumns closed({owner}, unit);
    for (const MarkLock& lock : locks)
      if (!lock.locked &&
          closed.IsDiemLocked(lock.classCode, lock.unit, lock.component, lock.teacher, lock.study))
        throw Refusal("Không có quyền mở khóa cột điểm.");
  }
  GetMaDiemLopHP(plan, locks, gNhanVien);
  transaction.commit();
}

std::map<std::pair<QString, Study>, LockState> DocKhoaCot(const QString& owner, const QString& unit) {
  std::map<std::pair<QString, Study>, LockState> locks;
  for (const sql::Row row :
       db().query("select MaDiem, Loai, lock, NGAYLOCK, USERS from udeDiemLock where Malop = ? and mahp = ?",
                  {owner, unit}))
    if (LockState& state = locks[{columnKey(row.text(0)), Study(row.integer(1))}]; !state.locked)
      state = {row.flag(2), row.dateTime(3), row.text(4)};
  return locks;
}

std::map<OwnerAndUnit, QList<LockableColumn>> lockableColumns(const QList<OwnerAndUnit>& sheets) {
  QStringList units, groups;
  std::map<QString, QStringList> holders;  // by major
  for (const auto& [owner, unit] : sheets) {
    units += unit;
    (isGroup(owner) ? groups : holders[owner.left(kMajorCode)]) += owner;
  }
  units.removeDuplicates();
  for (const sql::InList& some : sql::inLists(groups))
    for (const sql::Row row : db().query(
             "select distinct left(mahs, 5), malopHP from udeLopHocPhanCT where malopHP in " + some.sql,
             some.values))
      holders[row.text(0)] += row.text(1).trimmed();

  QHash<QString, QList<LockableColumn>> components;
  for (const sql::InList& some : sql::inLists(units))
    for (const sql::Row row :
         db().query("select u.mahp, f.MaDiem from udeHocPhan u join udeCongThuc f on f.mact = u.macongthuc "
                    "where u.mahp in " +
                        some.sql + " order by f.stt, f.ID",
                    some.values))
      components[row.text(0).trimmed()].append({columnKey(row.text(1)), GetTieuThuc(row.text(1))});
  std::map<OwnerAndUnit, QList<LockableColumn>> columns;
  for (const OwnerAndUnit& sheet : sheets) columns[sheet] = components.value(sheet.second);

  for (auto& [major, owners] : holders) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    owners.removeDuplicates();
    for (const sql::InList& some : sql::inLists(owners))
      for (const sql::Row row : db().query("select mahs, mahp, maheso from " + table + " where mahs in " +
                                               some.sql + " and len(maheso) > 5 order by lan, ID",
                                           some.values)) {
        const auto sheet = columns.find({row.text(0).trimmed(), row.text(1).trimmed()});
        const QString name = row.text(2).trimmed(), key = columnKey(name);
        if (sheet != columns.end() && testCoefficient(name) > 0 &&
            std::ranges::count(sheet->second, key, &LockableColumn::key) == 0)
          sheet->second.append({key, name.chopped(kTestKey)});
      }
  }
  return columns;
}

}  // namespace marksheet
