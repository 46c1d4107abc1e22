#include "rules/marksheet/lockplan.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/marksheet/owners.h"
#include "sql/lock.h"

using grades::ClosedColumns;
using grades::MarkLock;
using grades::Study;

namespace marksheet {
namespace {

/// To whom a share has gone, or to which term; nothing where it stands as it was read.
QString whereTo(const sql::Row& share, const Assignment& seen) {
  const QString teacher = share.text("MaGV").trimmed(), plan = share.text("idcode").trimmed();
  if (teacher != seen.teacher) return " cho " + GetHoTenGV(teacher);
  return plan == seen.plan ? QString() : " sang học kỳ " + planTerm(plan) + " năm " + planYear(plan);
}

}  // namespace

QList<Assignment> loadAssignments(const PlanChoice& choice) {
  const bool unitsOfFaculty = choice.byUnit && choice.node.size() <= kUnitCode;
  Condition where =
      Condition{"w.Tuan is null and w.Malop <> ''"} && visibleCodes("w.Malop") &&
      (unitsOfFaculty ? Condition{"w.mahp like ?", {choice.node + '%'}} : underCode("w.Malop", choice.node));
  if (!choice.plan.isEmpty()) where = where && Condition{"w.idcode = ?", {choice.plan}};
  if (!choice.unit.isEmpty()) where = where && Condition{"w.mahp = ?", {choice.unit}};

  QList<Assignment> assignments;
  QList<OwnerAndUnit> sheets;
  QStringList owners;
  for (const sql::Row row : db().query("select w.idcode, w.Malop, w.mahp, t.ID, t.MaGV, t.LT, t.TH, t.soSV, "
                                       "t.Them, t.NgayNhapDiem, g.MaChucvu "
                                       "from udeTKB w left join udeTKB_GV t on t.makh = w.ID left join "
                                       "udeHosoGV g on g.mahs = t.MaGV where " +
                                           where.sql + " order by w.Malop, w.mahp, t.ID",
                                       where.values)) {
    assignments.append({.share = row["ID"].integer(),
                        .plan = row.text("idcode").trimmed(),
                        .owner = row.text("Malop").trimmed(),
                        .unit = row.text("mahp").trimmed(),
                        .teacher = row.text("MaGV").trimmed(),
                        .position = GetTieuThuc(row.text("MaChucvu")),
                        .theory = row.number("LT"),
                        .practice = row.number("TH"),
                        .students = row.number("soSV"),
                        .addsTests = row.flag("Them"),
                        .enteredOnline = row.text("NgayNhapDiem")});
    sheets.append({assignments.last().owner, assignments.last().unit});
    owners += assignments.last().owner;
  }
  owners.removeDuplicates();
  auto columns = lockableColumns(sheets);
  const ClosedColumns closed(owners, choice.unit);
  for (Assignment& one : assignments) {
    one.columns = columns[{one.owner, one.unit}];
    for (const LockableColumn& column : std::as_const(one.columns))
      if (closed.IsDiemLocked(one.owner, one.unit, column.key, one.teacher, choice.study))
        one.locked += column.key;
  }
  return assignments;
}

void saveAssignments(QList<Edited<Assignment>>& edits, Study study) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");  // so that no share goes to somebody else meanwhile
  requireRight(kLockCommand, Right::Edit);
  std::map<QString, QList<MarkLock>> locks;  // by plan
  QHash<qint64, Edited<Assignment>*> byShare;
  sql::Params shares;
  for (Edited<Assignment>& edit : edits) {
    const auto& [seen, now] = edit;
    requireScope(seen.owner);
    if (now.theory < 0 || now.practice < 0 || now.students < 0)
      throw Refusal("Số giờ và số sinh viên không được âm.");
    for (const LockableColumn& column : seen.columns)
      if (const bool locked = now.locked.contains(column.key); locked != seen.locked.contains(column.key))
        locks[seen.plan].append({seen.owner, seen.unit, column.key, seen.teacher, study, locked});
    if (seen.share == 0) continue;
    byShare.insert(seen.share, &edit);
    shares += seen.share;
  }

  Joining joining;
  QHash<qint64, Edited<Assignment>*> gone = byShare;
  for (const sql::InList& some : sql::inLists(shares))
    for (const sql::Row row : db().query(
             "select s.*, w.idcode from udeTKB_GV s inner join udeTKB w on w.ID = s.makh where s.ID in " +
                 some.sql,
             some.values)) {
      Edited<Assignment>& edit = *gone.take(row["ID"].integer());
      if (const QString now = whereTo(row, edit.seen); !now.isEmpty()) {
        if (edit.now != edit.seen)
          joining.lose("Phân công của " + GetHoTenGV(edit.seen.teacher) + ", " +
                           GetHocPhanInfo(edit.seen.unit).name + " vừa được chuyển" + now,
                       {}, {});
        edit.now = edit.seen;
        continue;
      }
      joining.lay(edit,
                  Assignment{.theory = row.number("LT"),
                             .practice = row.number("TH"),
                             .students = row.number("soSV"),
                             .addsTests = row.flag("Them")},
                  GetHoTenGV(edit.seen.teacher) + ", " + GetHocPhanInfo(edit.seen.unit).name,
                  Part{"Số giờ LT", &Assignment::theory}, Part{"Số giờ TH", &Assignment::practice},
                  Part{"Số Sinh viên", &Assignment::students}, Part{"Thêm cột", &Assignment::addsTests});
    }
  for (Edited<Assignment>* edit : std::as_const(gone)) {
    Assignment onlyLocks = edit->seen;  // which need no share
    onlyLocks.locked = edit->now.locked;
    if (onlyLocks != edit->now) joining.loseRow("Phân công của " + GetHoTenGV(edit->seen.teacher));
    edit->now = onlyLocks;
  }
  joining.finish();
  for (const auto& [plan, ofPlan] : locks) saveLocks(ofPlan, plan);
  for (const sql::InList& some : sql::inLists(shares)) {
    sql::Recordset stored = db().query("select * from udeTKB_GV where ID in " + some.sql, some.values);
    for (int row = 0; row < stored.rowCount(); ++row) {
      const auto& [seen, now] = *byShare[stored.row(row)["ID"].integer()];
      if (now.theory != seen.theory) stored.set(row, "LT", now.theory);
      if (now.practice != seen.practice) stored.set(row, "TH", now.practice);
      if (now.students != seen.students) stored.set(row, "soSV", now.students);
      if (now.addsTests != seen.addsTests) stored.set(row, "Them", now.addsTests);
      if (study != Study::First || now.locked == seen.locked) continue;
      grades::TeacherColumns columns(stored.row(row).text("Cotdiem"));
      for (const LockableColumn& column : seen.columns) {
        if (stored.row(row).isNull("Cotdiem")) columns.open(column.name());
        if (now.locked.contains(column.key)) columns.close(column.key);
      }
      stored.set(row, "Cotdiem", columns.text());
    }
    stored.update();
  }
  transaction.commit();
}

}  // namespace marksheet
