#include "rules/plans/planrows.h"

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/visibility.h"
#include "rules/plans/planheads.h"

namespace plans {

Condition ofPlan(const QString& prefix) { return {"w.idcode like ?", {prefix + '%'}}; }
Condition ofClasses(const QString& prefix) { return underCode("w.Malop", prefix); }

Condition ofNode(const Node& node) {
  const Condition seen = ofClasses(node.code) && visibleCodes("w.Malop");
  if (node.classes.isEmpty()) return seen;
  return seen && oneOf("w.Malop", node.classes);
}

Condition ofClassAndUnit(const QString& classCode, const QString& unit) {
  return {"(w.Malop = ? and w.mahp = ?)", {classCode, unit}};
}

Condition taughtBy(const QString& teacher) {
  return {"w.ID in (select makh from udeTKB_GV where MaGV = ?)", {teacher}};
}

Condition completed(bool is) { return {"isnull(w.hoanthanh, 0) = ?", {is}}; }

QList<PlanRow> planRows(const Condition& where) {
  QList<PlanRow> rows;
  for (const sql::Row row : db().query("select w.* from udeTKB w where w.Tuan is null and " + where.sql +
                                           " order by w.idcode, w.Malop, w.mahp, w.ID",
                                       where.values))
    rows.append({.id = row["ID"].integer(),
                 .plan = row.text("idcode"),
                 .classCode = row.text("Malop"),
                 .unit = row.text("mahp").trimmed(),
                 .teacher = row.text("MaGV").trimmed(),
                 .begins = row.date("NgayBD"),
                 .ends = row.date("NgayKt"),
                 .room = row.integer("Phonghoc"),
                 .taught = row.flag("DaHoc"),
                 .handedOver = row.flag("Giaodiem"),
                 .webLocked = row.flag("KhoaDiem"),
                 .completed = row.flag("hoanthanh"),
                 .testDate = row.date("ngayKiemTra"),
                 .examDate = row.date("ngaythi"),
                 .testRoom = row.text("PhongKiemTra"),
                 .testTime = row.text("TGKiemTra"),
                 .examRooms = row.text("LichThi"),
                 .examTime = row.text("tgThi"),
                 .note = row.text("Ghichu")});
  return rows;
}

PlanRow planRow(qint64 id) {
  const QList<PlanRow> rows = planRows({"w.ID = ?", {id}});
  if (rows.isEmpty()) throw Refusal("Dòng kế hoạch này không còn nữa. Hãy đọc lại dữ liệu.");
  return rows.first();
}

void requireInPlan(const PlanRow& row, const QString& listed) {
  if (row.plan == listed) return;
  const PlanHead now{row.plan};
  throw Refusal(GetHocPhanInfo(row.unit).name + " của lớp " + GetLopHPInfo(row.classCode) +
                " vừa được chuyển sang học kỳ " + now.term() + " năm học " + now.schoolYear() +
                ". Hãy đọc lại dữ liệu.");
}

QHash<qint64, QList<Share>> sharesOf(const Condition& where) {
  QHash<qint64, QList<Share>> shares;
  for (const sql::Row row : db().query(
           "select s.* from udeTKB_GV s inner join udeTKB w on w.ID = s.makh where w.Tuan is null and " +
               where.sql + " order by s.ID",
           where.values))
    shares[row["makh"].integer()].append({.id = row["ID"].integer(),
                                          .planRow = row["makh"].integer(),
                                          .teacher = row.text("MaGV").trimmed(),
                                          .theory = row.number("LT"),
                                          .practice = row.number("TH"),
                                          .students = row.number("soSV"),
                                          .setting = row.number("rade"),
                                          .invigilating = row.number("coithi"),
                                          .marking = row.number("ChamThi"),
                                          .other = row.number("Khac"),
                                          .columns = row.text("Cotdiem").split(',', Qt::SkipEmptyParts),
                                          .mayAddColumns = row.flag("Them"),
                                          .note = row.text("Ghichu")});
  return shares;
}

QHash<QString, int> classSizes(const QString& prefix, bool withArchived) {
  QHash<QString, int> sizes;
  for (const sql::Row row : db().query(
           "select left(mahs, 10), count(*) from udeHoSoSV where mahs like ? and isnull(luu, 0) in (0, ?) "
           "group by left(mahs, 10)",
           {prefix + '%', withArchived}))
    sizes.insert(row.text(0), row.integer(1));
  return sizes;
}

QStringList teachersOf(const QString& classCode, const QString& unit) {
  const Condition where = ofClassAndUnit(classCode, unit);
  const QList<PlanRow> rows = planRows(where);
  if (rows.isEmpty()) return {};
  QStringList teachers{rows.last().teacher};
  for (const Share& share : sharesOf(where).value(rows.last().id)) teachers += share.teacher;
  teachers.removeAll(QString());
  teachers.removeDuplicates();
  return teachers;
}

bool QuyChuanDaDung(const QString& rule) {
  return !db().value("select top 1 ID from udeGioGiangCT where machuan = ?", {rule}).isNull();
}

}  // namespace plans
