#include "program/catalog/lessons.h"

#include <stdexcept>

#include "program/common/categories.h"
#include "program/common/database.h"
#include "program/grades/absences.h"

namespace catalog {

QList<Record> loadLessons(const LessonPlan& plan) {
  QList<Record> lessons;
  const sql::Recordset rows = db().query(
      "select * from udeHocPhanCT where mahp = ? and Malop = ? order by stt, ID", {plan.unit, plan.owner});
  for (const sql::Row row : rows) lessons.append(recordOf(row, rows));
  return lessons;
}

void saveLessons(const LessonPlan& plan, const QList<Record>& lessons) {
  if (plan.unit.isEmpty()) throw std::runtime_error("Chọn một học phần trước.");
  sql::Transaction transaction(db());
  sql::Recordset stored =
      db().query("select * from udeHocPhanCT where mahp = ? and Malop = ?", {plan.unit, plan.owner});
  QHash<qint64, int> rowOf;
  for (const sql::Row row : stored) rowOf.insert(row["ID"].integer(), row.index());

  const QString usualKind = GetDefaultTieuThuc("TI"), usualTeacher = teachingOf(plan).teacher;
  int position = 0;
  for (Record lesson : lessons) {
    if (lesson["TieuDe"].text().isEmpty() && lesson["NoiDung"].text().isEmpty()) continue;
    if (lesson["LoaiBaiGiang"].text().isEmpty()) lesson.set("LoaiBaiGiang", usualKind);
    if (lesson["MaGV"].text().isEmpty()) lesson.set("MaGV", usualTeacher);
    lesson.set("stt", ++position);
    lesson.set("mahp", plan.unit);
    lesson.set("Malop", plan.owner);
    const bool isStored = rowOf.contains(lesson.id);
    writeFields(stored, isStored ? rowOf.take(lesson.id) : stored.addRow(), lesson);
  }
  QList<qint64> gone = rowOf.keys();
  stored.update();
  deleteLessons(gone);
  transaction.commit();
}

void deleteLessons(const QList<qint64>& ids) {
  QList<sql::Params> rows;
  for (const qint64 id : ids) rows.append(sql::Params{id});
  db().execMany("delete from udeHocPhanCT where ID = ?", rows);
}

void replaceLessons(const LessonPlan& target, const LessonPlan& source) {
  constexpr char kContents[] =
      "stt, TieuDe, NoiDung, Sotiet, SotietLT, SotietTH, SotietKT, LoaiBaiGiang, Thietbi, Ghichu";
  sql::Transaction transaction(db());
  const QString ofUnit = source.unit.isEmpty() ? "" : " and mahp = ?";
  sql::Params from{source.owner};
  if (!source.unit.isEmpty()) from << source.unit;
  if (db().query("select top 1 ID from udeHocPhanCT where Malop = ?" + ofUnit, from).isEmpty())
    throw std::runtime_error("Không có bài giảng chi tiết để copy.");

  if (source.unit.isEmpty()) {
    db().exec(
        "delete from udeHocPhanCT where Malop = ? and mahp in (select mahp from udeHocPhanCT where Malop = "
        "?)",
        {target.owner, source.owner});
    db().exec(
        QString("insert into udeHocPhanCT (Malop, mahp, MaGV, NgayHoc, %1) select ?, mahp, MaGV, NgayHoc, %1 "
                "from udeHocPhanCT where Malop = ?")
            .arg(kContents),
        {target.owner, source.owner});
  } else {
    // Teacher and dates belong to the unit as this class has it.
    const bool isSameUnit = target.unit == source.unit;
    const QString own = isSameUnit ? "MaGV, NgayHoc, " : "";
    db().exec("delete from udeHocPhanCT where Malop = ? and mahp = ?", {target.owner, target.unit});
    db().exec(QString("insert into udeHocPhanCT (Malop, mahp, %1) select ?, ?, %1 from udeHocPhanCT "
                      "where Malop = ? and mahp = ?")
                  .arg(own + kContents),
              {target.owner, target.unit, source.owner, source.unit});
  }
  transaction.commit();
}

QList<HeldLesson> loadHeldLessons(const LessonPlan& plan) {
  QList<HeldLesson> lessons;
  for (const Record& planned : loadLessons(plan)) lessons.append({.planned = planned});
  const QMap<QDate, int> absences = grades::DemTietVangTheoNgay(plan.unit, plan.owner);
  qsizetype next = 0;
  for (const sql::Row row : db().query(
           "select c.NgayHoc, c.Tiet1, c.Tiet2, c.MaGV, w.MaGV as mainTeacher, c.DiemDanh from udeTKBCT c "
           "inner join udeTKB w on w.ID = c.TkbID where w.mahp = ? and w.Malop = ? and c.NgayHoc is not null "
           "order by c.NgayHoc, c.Tiet1",
           {plan.unit, plan.owner})) {
    if (next == lessons.size()) lessons.append(HeldLesson());
    HeldLesson& lesson = lessons[next++];
    lesson.date = row.date("NgayHoc");
    lesson.periods = row.integer("Tiet2") - row.integer("Tiet1") + 1;
    lesson.teacher = row.text(row.text("MaGV").isEmpty() ? "mainTeacher" : "MaGV");
    lesson.absences = absences.value(lesson.date);
    lesson.rollCalled = row.flag("DiemDanh");
  }
  return lessons;
}

Teaching teachingOf(const LessonPlan& plan) {
  const sql::Recordset rows =
      db().query("select MaGV, NgayBD, NgayKt from udeTKB where mahp = ? and Malop = ? and Tuan is null",
                 {plan.unit, plan.owner});
  if (rows.isEmpty()) return {};
  return {rows.first().text("MaGV"), rows.first().date("NgayBD"), rows.first().date("NgayKt")};
}

}  // namespace catalog
