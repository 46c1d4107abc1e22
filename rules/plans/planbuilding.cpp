#include "rules/plans/planbuilding.h"

#include "rules/catalog/formerunits.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "rules/plans/planrows.h"
#include "rules/plans/planweeks.h"
#include "sql/lock.h"

namespace plans {
namespace {

sql::Recordset storedHead(const QString& plan) {
  return db().query("select * from udeKehoach where idcode = ? and isnull(MaHocPhan, '') = ''", {plan});
}

/// A class studies a unit in the terms of its own plan, also one that the curriculum has no longer, else in
/// the curriculum's, unless it has the unit under a former code. What it studies in one term has one row in
/// the school's plan, wherever the curriculum has it by now. A row in any plan of the term is enough.
void fillFromCurricula(const PlanHead& plan) {
  constexpr char kOwnTerms[] =
      "from udeHocBong b where b.Malop = c.Malop and b.mahp = k.mahp and b.lanhb > 0";
  constexpr char kTermsOfMajor[] =
      "from udeNganh_HocPhan m where m.manganh = left(c.Malop, 5) and m.mahp = k.mahp";
  const Condition seen = visibleCodes("c.Malop");
  const QString missing =
      QString(
          "select k.mahp, k.Malop, k.isOwn from "
          "(select Malop, mahp, 1 as isOwn from udeHocBong where lanhb = ? union "
          "select c.Malop, k.mahp, 0 from udeLop c inner join udeNganh_HocPhan k "
          "on k.manganh = left(c.Malop, 5) where k.HocKy = ? and not exists (select 1 %1)) k "
          "inner join udeLop c on c.Malop = k.Malop inner join udeHocPhan u on u.mahp = k.mahp "
          "where isnull(c.ketthuc, 0) = 0 and c.Malop like ? "
          "and not exists (select 1 from udeTKB w where w.mahp = k.mahp and w.Malop = c.Malop "
          "and w.Tuan is null and (w.idcode >= ? and w.idcode < ? or case when exists (select 1 %1) "
          "then (select count(*) %1) else (select count(distinct m.HocKy) %2) end = 1)) and ")
          .arg(kOwnTerms, kTermsOfMajor) +
      seen.sql;
  const catalog::FormerUnits former;
  QList<sql::Params> added;
  const int last = mostTerms();
  const bool isFirst = plan.term() == "1";  // those behind the second belong to it
  const QString termBegins = plan.code.left(kYearAndTerm),
                termEnds = isFirst ? planYear(plan.code) + '2' : QString::number(plan.year() + 1);
  for (int term = plan.term().toInt(), cohort = plan.year(); term <= last; term += 2, --cohort) {
    const QString classes = plan.code.right(1) + "____" + QString::number(cohort).right(2) + '%';
    for (const sql::Row row :
         db().query(missing, sql::Params{term, term, classes, termBegins, termEnds} + seen.values))
      if (row.flag("isOwn") || !former.isRenewed(row.text("Malop"), row.text("mahp")))
        added.append({plan.code, row["mahp"], row["Malop"]});
  }
  db().execMany("insert into udeTKB (idcode, mahp, Malop) values (?, ?, ?)", added);
}

QString nameOf(const PlanHead& head) { return "Học kỳ " + head.term() + " năm học " + head.schoolYear(); }

/// The notes under the timetable stay at their numbers.
QString renumbered(const PlanHead& plan) {
  const QStringList noted = notedWeeks(plan.code);
  return nameOf(plan) + ": các tuần học đã được đánh số lại, các buổi học vẫn giữ nguyên ngày." +
         (noted.isEmpty()
              ? ""
              : "\nGhi chú thời khóa biểu vẫn ở số tuần cũ, hãy xem lại tuần: " + noted.join(", "));
}

}  // namespace

int mostTerms() { return int(db().value("select max(sohk) from udeNganh").integer()); }

QString GetIdCodeKeHoach(int year, int term, int system) {
  if (!term) throw Refusal("Phải xác định học kỳ cần lập kế hoạch");
  if (!year) throw Refusal("Phải xác định năm học cần lập kế hoạch");
  if (!system) throw Refusal("Phải xác định hệ đào tạo để lập kế hoạch");
  if (!mostTerms()) throw Refusal("Không xác định được số học kỳ tối đa của các ngành đào tạo");
  return QString("%1%2%3").arg(year).arg(term).arg(system) + '1';
}

void Lapkehoach(const QString& plan, const QString& note, bool fromCurricula) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");
  requireRight(kPlanRights, Right::Edit);
  if (const PlanHead head{plan}; fromCurricula && head.term().toInt() <= 2) fillFromCurricula(head);
  sql::Recordset head = storedHead(plan);
  if (head.isEmpty()) head.set(head.addRow(), "idcode", plan);
  if (!note.isEmpty()) head.set(0, "Ghichu", note);
  head.update();
  transaction.commit();
}

void refuseBackwardDates(QDate begins, QDate ends, const QString& what) {
  if (isBackward(begins, ends)) throw Refusal(what + kBackward);
}

QString savePlanHeads(QList<Edited<PlanHead>>& edits) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");
  requireRight(kPlanRights, Right::Edit);
  QHash<QString, PlanHead> stored;
  for (const PlanHead& head : planHeads()) stored.insert(head.code, head);
  Joining joining;
  for (Edited<PlanHead>& edit : edits) {
    if (stored.contains(edit.now.code)) {
      joining.lay(edit, stored[edit.now.code], nameOf(edit.now), Part{"Ngày bắt đầu", &PlanHead::begins},
                  Part{"Ngày kết thúc", &PlanHead::ends}, Part{"Ghi chú", &PlanHead::note});
    } else if (edit.now != edit.seen) {
      joining.loseRow("Kế hoạch " + nameOf(edit.seen));
      edit.now = edit.seen;
    }
  }
  joining.finish();
  edits.removeIf([&](const Edited<PlanHead>& edit) { return !stored.contains(edit.now.code); });
  QStringList told;
  for (const auto& [is, now] : std::as_const(edits)) {
    refuseBackwardDates(now.begins, now.ends, nameOf(now));
    sql::Recordset head = storedHead(now.code);
    if (now.begins != is.begins) head.set(0, "NgayBD", now.begins);
    if (now.ends != is.ends) head.set(0, "NgayKt", now.ends);
    if (now.note != is.note) head.set(0, "Ghichu", now.note);
    head.update();
    if (now.begins.isValid() && TaoTuanKeHoach(now.code)) told += renumbered(now);
  }
  transaction.commit();
  return told.join("\n\n");
}

void XoaKeHoach(const QString& plan) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");
  requireRight(kPlanRights, Right::Delete);
  const Condition rows{"w.idcode = ?", {plan}};
  if (!std::ranges::all_of(planRows(rows), maySee, &PlanRow::classCode))
    throw Refusal("Kế hoạch này có lớp ngoài phạm vi quản lý của bạn, không được xoá.");
  db().exec("delete from udeTKB_GV where makh in (select ID from udeTKB where idcode = ? and Tuan is null)",
            {plan});
  for (const char* table : {"udeTKB where Tuan is null and", "udeKeHoach_Ghichu where", "udeKehoach where"})
    db().exec(QString("delete from %1 idcode = ?").arg(table), {plan});
  transaction.commit();
}

}  // namespace plans
