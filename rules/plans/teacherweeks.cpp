#include "rules/plans/teacherweeks.h"

#include "rules/common/accountscope.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/plans/planheads.h"
#include "sql/lock.h"
#include "system/clock.h"

namespace plans {
namespace {

Condition lessonsOf(const QString& plan, const YearWeek& week, const QString& teacher) {
  const Condition where{"idcode = ? and ngay >= ? and ngay < ?", {plan, week.first, week.sunday.addDays(1)}};
  return teacher.isEmpty() ? where : where && Condition{"MaGV = ?", {teacher}};
}

bool has(const QList<PlannedLesson>& lessons, const PlannedLesson& lesson) {
  return std::ranges::count(lessons, lesson.id, &PlannedLesson::id) > 0;
}

/// Classes with the units of which the teacher has a share.
QSet<QString> taughtIn(const QString& plan, const QString& teacher) {
  QSet<QString> taught;
  for (const PlanRow& row : planRows(ofPlan(plan) && taughtBy(teacher))) taught += row.classCode + row.unit;
  return taught;
}

/// What colleagues have added or taken out since stays so.
void join(Edited<QList<PlannedLesson>>& lessons, const QList<PlannedLesson>& stored) {
  QList<PlannedLesson> joined;
  for (const PlannedLesson& lesson : stored)
    if (lesson.isHidden() || !has(lessons.seen, lesson) || has(lessons.now, lesson)) joined += lesson;
  Joining joining;
  for (const PlannedLesson& lesson : std::as_const(lessons.now)) {
    if (lesson.id != 0 || lesson.isHidden()) continue;
    const auto other = std::ranges::find_if(joined, [&](const PlannedLesson& one) {
      return !one.isHidden() && std::tie(one.day, one.period) == std::tie(lesson.day, lesson.period);
    });
    if (other == joined.end())
      joined += lesson;
    else if (std::tie(other->classCode, other->unit) != std::tie(lesson.classCode, lesson.unit))
      joining.lose(QString("Ngày %1, tiết %2").arg(lesson.day.toString("dd/MM")).arg(lesson.period),
                   GetLopHPInfo(other->classCode), GetLopHPInfo(lesson.classCode));
  }
  lessons = {stored, joined};
  joining.finish();
}

/// In the classes' own lists, which are the same for every term: a share of one that is over keeps nothing.
void handOverListed(const QList<Successor>& successors) {
  const QString running = planAt(sys::today()).code.left(kYearAndTerm);
  QList<sql::Params> lessons;
  for (const auto& [row, before] : successors)
    lessons.append({row.teacher, row.id, row.classCode, row.unit, before, sys::today(), running});
  db().execMany(
      "update udeHocPhanCT set MaGV = case when MaGV <> '' then ? else (select w.MaGV from udeTKB w where "
      "w.ID = ?) end where Malop = ? and mahp = ? and isnull(MaGV, '') in (?, '') "
      "and (NgayHoc is null or NgayHoc >= ?) and not exists (select 1 from udeTKB_GV s join udeTKB o "
      "on o.ID = s.makh where o.idcode >= ? and o.mahp = udeHocPhanCT.mahp and o.Malop = udeHocPhanCT.Malop "
      "and s.MaGV = udeHocPhanCT.MaGV)",
      lessons);
}

}  // namespace

bool plansOnlyForSelf() { return userScope().isOwnTeaching(); }

QList<PlannedLesson> plannedLessons(const QString& plan, const YearWeek& week, const QString& teacher) {
  const Condition where = lessonsOf(plan, week, teacher);
  QList<PlannedLesson> lessons;
  for (const sql::Row row :
       db().query("select * from udeKeHoach_TKB where " + where.sql + " order by ID", where.values)) {
    const bool isSeen = maySee(row.text("Malop"));
    lessons.append({.id = row["ID"].integer(),
                    .day = row.date("ngay"),
                    .period = row.integer("tiet"),
                    .teacher = row.text("MaGV").trimmed(),
                    .unit = isSeen ? row.text("mahp").trimmed() : QString(),
                    .classCode = isSeen ? row.text("Malop").trimmed() : QString(),
                    .room = row.integer("idPhong")});
  }
  return lessons;
}

void LuuTKBGV(const QString& plan, const YearWeek& week, const QString& teacher,
              Edited<QList<PlannedLesson>>& lessons) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");  // whoever replaces a teacher hands his lessons over
  requireRight("gv", Right::Edit);
  if (plan.isEmpty() || teacher.isEmpty() || !week.sunday.isValid())
    throw Refusal("Chọn kế hoạch, giảng viên và tuần trước.");
  if (plansOnlyForSelf() && teacher != gMaHs)
    throw Refusal("Giảng viên chỉ sửa được thời khoá biểu của mình.");
  const QList<PlannedLesson> stored = plannedLessons(plan, week, teacher);
  join(lessons, stored);
  const QSet<QString> taught = taughtIn(plan, teacher);
  QList<sql::Params> added, removed;
  for (const PlannedLesson& lesson : std::as_const(lessons.now)) {
    if (lesson.id != 0 || lesson.isHidden() || !week.holds(lesson.day)) continue;
    requireScope(lesson.classCode);
    if (!taught.contains(lesson.classCode + lesson.unit))
      throw Refusal(GetHoTenGV(teacher) + " không còn dạy " + GetHocPhanInfo(lesson.unit).name + " của lớp " +
                    GetLopHPInfo(lesson.classCode) + ". Hãy đọc lại dữ liệu.");
    added.append({plan, teacher, lesson.unit, lesson.classCode, lesson.day, lesson.period,
                  lesson.room ? sql::Value(lesson.room) : sql::Value()});
  }
  for (const PlannedLesson& lesson : stored)
    if (!has(lessons.now, lesson)) removed.append(sql::Params{lesson.id});
  db().execMany("delete from udeKeHoach_TKB where ID = ?", removed);
  db().execMany(
      "insert into udeKeHoach_TKB (idcode, MaGV, mahp, Malop, ngay, tiet, idPhong) values (?, ?, ?, ?, ?, ?, "
      "?)",
      added);
  transaction.commit();
}

void handOverLessons(const QList<Successor>& successors) {
  handOverListed(successors);
  sql::Params ids;
  for (const Successor& one : successors) ids += one.row.id;
  const auto readLeaving = [&] {
    QMultiHash<qint64, QString> leaving;
    for (const sql::InList& some : sql::inLists(ids))
      for (const sql::Row row : db().query(
               "select distinct w.ID, t.MaGV from udeTKB w join udeKeHoach_TKB t on t.idcode = w.idcode "
               "and t.mahp = w.mahp and t.Malop = w.Malop where t.ngay >= ? and not exists (select 1 from "
               "udeTKB_GV s join udeTKB o on o.ID = s.makh where o.idcode = w.idcode and o.mahp = w.mahp and "
               "o.Malop = w.Malop and s.MaGV = t.MaGV) and w.ID in " +
                   some.sql,
               sql::Params{sys::today()} + some.values))
        leaving.insert(row[0].integer(), row.text(1).trimmed());
    return leaving;
  };
  const QMultiHash<qint64, QString> leaving = readLeaving();
  QHash<std::pair<qint64, QString>, QString> replaced;  // what each taught
  QList<sql::Params> lessons;
  for (const auto& [row, before] : successors) {
    const QString term = row.plan.left(kYearAndTerm);
    for (const QString& teacher : leaving.values(row.id))
      if (!row.teacher.isEmpty() && (before.isEmpty() || before == teacher) &&
          !replaced.contains({row.id, teacher})) {
        lessons.append(
            {row.teacher, row.plan, teacher, row.unit, row.classCode, sys::today(), term + '%', row.teacher});
        replaced.insert({row.id, teacher},
                        GetLopHPInfo(row.classCode) + " - " + GetHocPhanInfo(row.unit).name);
      }
  }
  db().execMany(
      "update udeKeHoach_TKB set MaGV = ? where idcode = ? and MaGV = ? and mahp = ? and Malop = ? and "
      "ngay >= ? and not exists (select 1 from udeKeHoach_TKB own where own.idcode like ? and own.MaGV = ? "
      "and own.ngay = udeKeHoach_TKB.ngay and own.tiet = udeKeHoach_TKB.tiet)",
      lessons);
  if (lessons.isEmpty()) return;

  QMap<QString, QStringList> staying;  // by teacher
  for (const auto& [row, teacher] : readLeaving().asKeyValueRange())
    if (const QString taught = replaced.value({row, teacher}); !taught.isEmpty()) staying[teacher] += taught;
  if (staying.isEmpty()) return;
  QString told = "Giáo viên mới đã có tiết khác cùng giờ, nên một số tiết sắp tới vẫn của giáo viên cũ:";
  for (auto&& [teacher, taught] : staying.asKeyValueRange()) {
    taught.removeDuplicates();
    taught.sort();
    told += '\n' + GetHoTenGV(teacher) + ": " + taught.join("; ");
  }
  db().afterCommit([told] { ShowInfoMsg(told); });
}

void SaoChepTKBGV(const QString& plan, const YearWeek& into, const QString& teacher,
                  QList<PlannedLesson> lessons) {
  const QSet<QString> taught = taughtIn(plan, teacher);
  lessons.removeIf(
      [&](const PlannedLesson& lesson) { return !taught.contains(lesson.classCode + lesson.unit); });
  for (PlannedLesson& lesson : lessons) {
    lesson.id = 0;
    lesson.day = into.day(lesson.day.dayOfWeek() - 1);
    lesson.room = 0;
  }
  Edited<QList<PlannedLesson>> week{plannedLessons(plan, into, teacher), lessons};
  LuuTKBGV(plan, into, teacher, week);
}

}  // namespace plans
