#include "rules/catalog/lessons.h"

#include "rules/catalog/change.h"
#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

/// A class's plan is for whoever works with the class, a major's for who keeps the major.
void requireOwner(const QString& owner) {
  requireRight("ql_kh", Right::Edit);
  owner.size() == kMajorCode ? requireKeeping(owner) : requireScope(owner);
}

void refuseWithoutOwner(const LessonPlan& plan) {
  requireOwner(plan.owner);
  if (plan.owner.size() == kMajorCode)
    refuseWithout("udeNganh", "manganh", plan.owner);
  else
    refuseWithout("udeLop", "Malop", plan.owner);
}

}  // namespace

sql::Recordset loadLessons(const LessonPlan& plan) {
  return db().query("select * from udeHocPhanCT where mahp = ? and Malop = ? order by stt, ID",
                    {plan.unit, plan.owner});
}

void saveLessons(sql::Recordset& lessons, const Lines& lines, const LessonPlan& plan) {
  if (plan.unit.isEmpty()) throw Refusal("Chọn một học phần trước.");
  const QString usualKind = GetDefaultTieuThuc("TI"), usualTeacher = teachingOf(plan).teacher;
  Lines kept = lines;
  kept.removeAll(-1);
  for (const int lesson : kept) {
    if (lessons.row(lesson).text("LoaiBaiGiang").isEmpty()) lessons.set(lesson, "LoaiBaiGiang", usualKind);
    if (lessons.row(lesson).text("MaGV").isEmpty()) lessons.set(lesson, "MaGV", usualTeacher);
    if (!lessons.isAdded(lesson)) continue;
    lessons.set(lesson, "mahp", plan.unit);
    lessons.set(lesson, "Malop", plan.owner);
  }
  numberLines(lessons, kept);
  QList<qint64> gone;
  for (const sql::Row lesson : lessons)
    if (!kept.contains(lesson.index())) gone += lesson["ID"].integer();

  Change transaction;
  refuseWithoutOwner(plan);
  lessons.update();
  deleteLessons(gone);
  transaction.commit();
}

void deleteLessons(const QList<qint64>& ids) {
  Change transaction;
  for (const sql::InList& some : sql::inLists(sql::Params(ids.begin(), ids.end()))) {
    for (const QString& owner : sql::codesIn(
             db().query("select distinct Malop from udeHocPhanCT where ID in " + some.sql, some.values)))
      requireOwner(owner);
    db().exec("delete from udeHocPhanCT where ID in " + some.sql, some.values);
  }
  transaction.commit();
}

void replaceLessons(const LessonPlan& target, const LessonPlan& source) {
  constexpr char kContents[] =
      "stt, TieuDe, NoiDung, Sotiet, SotietLT, SotietTH, SotietKT, LoaiBaiGiang, Thietbi, Ghichu";
  Change transaction;
  refuseWithoutOwner(target);
  const QString ofUnit = source.unit.isEmpty() ? "" : " and mahp = ?";
  sql::Params from{source.owner};
  if (!source.unit.isEmpty()) from << source.unit;
  if (db().query("select top 1 ID from udeHocPhanCT where Malop = ?" + ofUnit, from).isEmpty())
    throw Refusal("Không có bài giảng chi tiết để copy.");

  const bool isWhole = source.unit.isEmpty();
  const Condition replaced =
      isWhole ? Condition{"Malop = ? and mahp in (select mahp from udeHocPhanCT where Malop = ?)",
                          {target.owner, source.owner}}
              : Condition{"Malop = ? and mahp = ?", {target.owner, target.unit}};
  db().exec("delete from udeHocPhanCT where " + replaced.sql, replaced.values);
  if (isWhole || target.unit == source.unit) {
    // What the main teacher has there is nobody's yet.
    const QString teacher =
        "case when not exists (select 1 from udeTKB w where w.Tuan is null and w.Malop = l.Malop and "
        "w.mahp = l.mahp and w.MaGV = l.MaGV) then MaGV end";
    db().exec(QString("insert into udeHocPhanCT (Malop, mahp, MaGV, NgayHoc, %1) select ?, mahp, %2, "
                      "NgayHoc, %1 from udeHocPhanCT l where Malop = ?")
                      .arg(kContents, teacher) +
                  ofUnit,
              sql::Params{target.owner} + from);
  } else {  // days belong to the unit as this class has it
    db().exec(QString("insert into udeHocPhanCT (Malop, mahp, %1) select ?, ?, %1 from udeHocPhanCT "
                      "where Malop = ? and mahp = ?")
                  .arg(kContents),
              {target.owner, target.unit, source.owner, source.unit});
  }
  if (target.owner.size() == kClassCode) {
    const QString mainTeacher =
        "(select top 1 w.MaGV from udeTKB w where w.Tuan is null and w.Malop = udeHocPhanCT.Malop and "
        "w.mahp = udeHocPhanCT.mahp and w.MaGV <> '' order by w.idcode desc, w.ID)";
    db().exec("update udeHocPhanCT set MaGV = " + mainTeacher + " where " + replaced.sql +
                  " and not exists (select 1 from udeTKB w join udeTKB_GV s on s.makh = w.ID where "
                  "w.Malop = udeHocPhanCT.Malop and w.mahp = udeHocPhanCT.mahp and s.MaGV = "
                  "udeHocPhanCT.MaGV)",
              replaced.values);
  }
  transaction.commit();
}

Teaching teachingOf(const LessonPlan& plan) {
  const sql::Recordset rows =
      db().query("select MaGV, NgayBD, NgayKt from udeTKB where mahp = ? and Malop = ? and Tuan is null",
                 {plan.unit, plan.owner});
  if (rows.isEmpty()) return {};
  return {rows.first().text("MaGV"), rows.first().date("NgayBD"), rows.first().date("NgayKt")};
}

}  // namespace catalog
