#include "rules/plans/shares.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/plans/planheads.h"
#include "sql/lock.h"

namespace plans {
namespace {

PlanRow claim(qint64 id) {
  requireRight(kPlanRights, Right::Edit);
  const sql::Lock lock(db(), "plans");
  const PlanRow row = planRow(id);
  requireScope(row.classCode);
  return row;
}

QStringList namesOf(const QList<MarkColumn>& columns) {
  QStringList names;
  for (const MarkColumn& column : columns) names += column.name;
  return names;
}

void storeShares(const Split& split) {
  sql::Recordset stored = db().query("select * from udeTKB_GV where makh = ? order by ID", {split.row.id});
  QSet<QString> given;  // what nobody has yet is new in the formula
  for (const sql::Row row : stored) given += grades::TeacherColumns(row.text("Cotdiem")).keys();
  QHash<QString, int> recordOf;  // by teacher
  for (const TeacherShare& share : split.shares) {
    if (!recordOf.contains(share.teacher)) {
      int record = stored.find("ID", share.id);
      if (record < 0) record = stored.find("MaGV", share.teacher);
      const bool isFree = record >= 0 && !recordOf.values().contains(record);
      recordOf.insert(share.teacher, isFree ? record : stored.addRow());
    }
    const sql::Value earlier = stored.row(recordOf[share.teacher])["Cotdiem"];
    grades::TeacherColumns columns = earlier.isNull() ? grades::TeacherColumns(namesOf(split.columns))
                                                      : grades::TeacherColumns(earlier.text());
    for (const MarkColumn& column : split.columns) {
      if (!given.contains(column.key())) columns.open(column.name);
      if (share.locked.contains(column.key())) columns.close(column.key());
    }
    const std::pair<const char*, sql::Value> fields[] = {
        {"makh", split.row.id},  {"MaGV", share.teacher},        {"LT", share.theory},
        {"TH", share.practice},  {"sogio", share.hours()},       {"soSV", share.students},
        {"rade", share.setting}, {"coithi", share.invigilating}, {"ChamThi", share.marking},
        {"Khac", share.other},   {"Cotdiem", columns.text()},    {"Them", share.mayAddColumns},
        {"Ghichu", share.note}};
    for (const auto& [field, value] : fields) stored.set(recordOf[share.teacher], field, value);
  }
  // What another workstation added for other teachers stays.
  QList<sql::Params> doubles;
  for (const sql::Row row : stored) {
    const bool isListed = recordOf.contains(row.text("MaGV")) ||
                          std::ranges::count(split.shares, row["ID"].integer(), &Share::id);
    if (isListed && !recordOf.values().contains(row.index())) doubles.append({row["ID"]});
  }
  stored.update();
  db().execMany("delete from udeTKB_GV where ID = ?", doubles);
}

}  // namespace

Split loadSplit(qint64 id) {
  Split split{planRow(id)};
  const PlanRow& row = split.row;
  split.columns = markColumnsOf({row}).value(id);
  const grades::ClosedColumns closed({row.classCode});
  const auto lockedFor = [&](const QString& teacher) {
    QSet<QString> keys;
    for (const MarkColumn& column : std::as_const(split.columns))
      if (closed.IsDiemLocked(row.classCode, row.unit, column.key(), teacher, grades::Study::First))
        keys += column.key();
    return keys;
  };
  for (const Share& share : sharesOf({"w.ID = ?", {id}}).value(id))
    split.shares.insert(share.teacher == row.teacher ? 0 : split.shares.size(),
                        {share, lockedFor(share.teacher)});
  split.lockedForAll = lockedFor({});
  return split;
}

void saveSplit(const Split& split) {
  sql::Transaction transaction(db());
  const PlanRow row = claim(split.row.id);
  if (split.shares.isEmpty()) return transaction.commit();
  QList<grades::MarkLock> locks;
  for (int line = 0; const TeacherShare& share : split.shares) {
    ++line;
    if (share.teacher.isEmpty()) throw Refusal(QString("Dòng %1 chưa chọn giảng viên.").arg(line));
    if (std::min({share.theory, share.practice, share.students, share.setting, share.invigilating,
                  share.marking, share.other}) < 0)
      throw Refusal(QString("Dòng %1 có số âm.").arg(line));
    for (const MarkColumn& column : split.columns)
      locks.append({row.classCode, row.unit, column.key(), share.teacher, grades::Study::First,
                    share.locked.contains(column.key())});
  }
  const sql::Lock turn(db(), "mark locks");
  const grades::ClosedColumns before({row.classCode}, row.unit);
  db().exec("delete from udeDiemLock where Malop = ? and mahp = ? and Loai = ?",
            {row.classCode, row.unit, int(grades::Study::First)});
  grades::GetMaDiemLopHP(row.plan, locks, gNhanVien);
  storeShares(split);
  db().exec("update udeTKB set MaGV = ? where ID = ?", {split.shares.first().teacher, row.id});
  const grades::ClosedColumns now({row.classCode}, row.unit);
  locks.removeIf([&](const grades::MarkLock& lock) { return !before.isClosed(lock) || now.isClosed(lock); });
  grades::returnColumns(locks);
  transaction.commit();
}

void deleteShare(qint64 planRow, qint64 share) {
  sql::Transaction transaction(db());
  claim(planRow);
  db().exec("delete from udeTKB_GV where ID = ? and makh = ?", {share, planRow});
  db().exec(
      "update udeTKB set MaGV = (select top 1 s.MaGV from udeTKB_GV s where s.makh = udeTKB.ID order by "
      "s.ID) "
      "where ID = ? and not exists (select 1 from udeTKB_GV s where s.makh = udeTKB.ID and s.MaGV = "
      "udeTKB.MaGV)",
      {planRow});
  transaction.commit();
}

QString columnList(const QList<MarkColumn>& columns) {
  return grades::TeacherColumns(namesOf(columns)).text();
}

}  // namespace plans
