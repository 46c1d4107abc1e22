#include "rules/plans/shares.h"

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/plans/planheads.h"
#include "rules/plans/teacherweeks.h"
#include "sql/lock.h"

namespace plans {
namespace {

PlanRow claim(const PlanRow& listed) {
  requireRight(kPlanRights, Right::Edit);
  const sql::Lock lock(db(), "plans");
  const PlanRow row = planRow(listed.id);
  requireScope(row.classCode);
  requireInPlan(row, listed.plan);
  return row;
}

QString handedOver(const QString& from, const QString& to) {
  return "Phân công của " + GetHoTenGV(from) + " vừa được chuyển cho " + GetHoTenGV(to);
}

QStringList namesOf(const QList<MarkColumn>& columns) {
  QStringList names;
  for (const MarkColumn& column : columns) names += column.name;
  return names;
}

/// The locks are stored. One that holds for the whole class closes the column to each of them.
void storeShares(const Split& split) {
  const grades::ClosedColumns closed({split.row.classCode}, split.row.unit);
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
      if (closed.IsDiemLocked(split.row.classCode, split.row.unit, column.key(), share.teacher,
                              grades::Study::First))
        columns.close(column.key());
      else if (columns.has(column.key()))
        columns.open(column.key());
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

auto valuesOf(const TeacherShare& share) {
  return std::tie(share.teacher, share.theory, share.practice, share.students, share.setting,
                  share.invigilating, share.marking, share.other, share.mayAddColumns, share.note,
                  share.locked);
}

void lay(Joining& joining, Edited<TeacherShare>& edit, const TeacherShare& stored) {
  joining.lay(edit, stored, GetHoTenGV(stored.teacher), Part{"Giảng viên", &Share::teacher, GetHoTenGV},
              Part{"Số giờ LT", &Share::theory}, Part{"Số giờ TH", &Share::practice},
              Part{"Số Sinh viên", &Share::students}, Part{"Ra đề thi", &Share::setting},
              Part{"Coi thi", &Share::invigilating}, Part{"Chấm thi", &Share::marking},
              Part{"Khác", &Share::other}, Part{"Cho phép thêm cột", &Share::mayAddColumns},
              Part{"Ghi chú", &Share::note});
  edit.now.locked = joinedSet(edit.seen.locked, edit.now.locked, stored.locked);
}

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<Split>& split, const Split& stored) {
  const auto find = [](const QList<TeacherShare>& shares, qint64 id) {
    const auto found = std::ranges::find(shares, id, &Share::id);
    return id == 0 || found == shares.cend() ? nullptr : &*found;
  };
  Joining joining;
  QList<TeacherShare> joined;
  QSet<qint64> listed;
  for (const TeacherShare& share : std::as_const(split.now.shares)) {
    const TeacherShare *read = find(split.seen.shares, share.id), *theirs = find(stored.shares, share.id);
    if (read && !theirs) {  // taken out
      if (valuesOf(*read) != valuesOf(share)) joining.loseRow("Phân công của " + GetHoTenGV(read->teacher));
      continue;
    }
    for (const TeacherShare& one : stored.shares)  // they may have entered the same teacher
      if (!read && one.teacher == share.teacher && !find(split.seen.shares, one.id)) theirs = &one;
    Edited<TeacherShare> edit{read ? *read : TeacherShare{{.teacher = share.teacher}}, share};
    if (read && theirs->teacher != read->teacher && valuesOf(*read) != valuesOf(share)) {
      joining.lose(handedOver(read->teacher, theirs->teacher), {}, {});
      edit.now = edit.seen;  // nothing of it is meant for the other one
    }
    if (theirs) {
      lay(joining, edit, *theirs);
      edit.now.id = theirs->id;
      listed += theirs->id;
    }
    joined += edit.now;
  }
  for (const TeacherShare& one : stored.shares)
    if (!listed.contains(one.id) && !find(split.seen.shares, one.id))
      joined.insert(one.teacher == stored.row.teacher ? 0 : joined.size(), one);
  split.seen = stored;
  split.now.shares = joined;
  joining.finish();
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

void saveSplit(Edited<Split>& edit) {
  sql::Transaction transaction(db());
  const PlanRow row = claim(edit.now.row);
  if (edit.now.shares.isEmpty()) return transaction.commit();
  const sql::Lock turn(db(), "mark locks");
  join(edit, loadSplit(row.id));
  const Split& split = edit.now;
  if (split.shares.isEmpty()) return transaction.commit();
  const grades::ClosedColumns closed({row.classCode}, row.unit);
  QList<grades::MarkLock> changed;
  for (int line = 0; const TeacherShare& share : split.shares) {
    ++line;
    if (share.teacher.isEmpty()) throw Refusal(QString("Dòng %1 chưa chọn giảng viên.").arg(line));
    if (std::min({share.theory, share.practice, share.students, share.setting, share.invigilating,
                  share.marking, share.other}) < 0)
      throw Refusal(QString("Dòng %1 có số âm.").arg(line));
    for (const MarkColumn& column : split.columns) {
      const grades::MarkLock lock{row.classCode,        row.unit,
                                  column.key(),         share.teacher,
                                  grades::Study::First, share.locked.contains(column.key())};
      if (closed.isClosed(lock) != lock.locked) changed += lock;
    }
  }
  grades::GetMaDiemLopHP(row.plan, changed, gNhanVien);
  storeShares(split);
  db().exec("update udeTKB set MaGV = ? where ID = ?", {split.shares.first().teacher, row.id});
  QList<Successor> successors;
  for (const TeacherShare& share : split.shares) {
    const auto stored = std::ranges::find(edit.seen.shares, share.id, &Share::id);
    const QString before = stored == edit.seen.shares.end() ? QString() : stored->teacher;
    const bool wasThere = std::ranges::count(edit.seen.shares, share.teacher, &Share::teacher) > 0;
    if (before == share.teacher || (before.isEmpty() && wasThere)) continue;
    successors.append({row, before});
    successors.last().row.teacher = share.teacher;
  }
  if (row.teacher.isEmpty()) {
    successors.append({row, {}});
    successors.last().row.teacher = split.shares.first().teacher;
  }
  handOverLessons(successors);
  transaction.commit();
}

void deleteShare(const PlanRow& row, const Share& share) {
  sql::Transaction transaction(db());
  PlanRow left = claim(row);
  const sql::Recordset stored = db().query("select MaGV from udeTKB_GV where ID = ?", {share.id});
  if (!stored.isEmpty() && stored.first().text(0).trimmed() != share.teacher)
    throw Refusal(handedOver(share.teacher, stored.first().text(0).trimmed()) + ". Hãy mở lại cửa sổ này.");
  db().exec("delete from udeTKB_GV where ID = ? and makh = ?", {share.id, row.id});
  db().exec(
      "update udeTKB set MaGV = (select top 1 s.MaGV from udeTKB_GV s where s.makh = udeTKB.ID order by "
      "s.ID) "
      "where ID = ? and not exists (select 1 from udeTKB_GV s where s.makh = udeTKB.ID and s.MaGV = "
      "udeTKB.MaGV)",
      {row.id});
  // Who replaces somebody here adds the new teacher first.
  left.teacher =
      db().value("select top 1 MaGV from udeTKB_GV where makh = ? order by ID desc", {row.id}).text();
  handOverLessons({{left, share.teacher}, {left, {}}});
  transaction.commit();
}

QString columnList(const QList<MarkColumn>& columns) {
  return grades::TeacherColumns(namesOf(columns)).text();
}

}  // namespace plans
