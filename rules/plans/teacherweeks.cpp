#include "rules/plans/teacherweeks.h"

#include "rules/common/accountscope.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "sql/lock.h"

namespace plans {
namespace {

Condition lessonsOf(const QString& plan, const YearWeek& week, const QString& teacher) {
  const Condition where{"idcode = ? and ngay >= ? and ngay < ?", {plan, week.first, week.sunday.addDays(1)}};
  return teacher.isEmpty() ? where : where && Condition{"MaGV = ?", {teacher}};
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
              const QList<PlannedLesson>& lessons) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "planned lessons " + teacher);
  requireRight("gv", Right::Edit);
  if (plan.isEmpty() || teacher.isEmpty() || !week.sunday.isValid())
    throw Refusal("Chọn kế hoạch, giảng viên và tuần trước.");
  if (plansOnlyForSelf() && teacher != gMaHs)
    throw Refusal("Giảng viên chỉ sửa được thời khoá biểu của mình.");
  QList<sql::Params> rows;
  for (const PlannedLesson& lesson : lessons) {
    if (lesson.isHidden() || !week.holds(lesson.day)) continue;
    requireScope(lesson.classCode);
    rows.append({plan, teacher, lesson.unit, lesson.classCode, lesson.day, lesson.period,
                 lesson.room ? sql::Value(lesson.room) : sql::Value()});
  }
  const Condition old = lessonsOf(plan, week, teacher) && visibleCodes("udeKeHoach_TKB.Malop");
  db().exec("delete from udeKeHoach_TKB where " + old.sql, old.values);
  db().execMany(
      "insert into udeKeHoach_TKB (idcode, MaGV, mahp, Malop, ngay, tiet, idPhong) values (?, ?, ?, ?, ?, ?, "
      "?)",
      rows);
  transaction.commit();
}

void SaoChepTKBGV(const QString& plan, const YearWeek& into, const QString& teacher,
                  QList<PlannedLesson> lessons) {
  for (PlannedLesson& lesson : lessons) {
    lesson.day = into.day(lesson.day.dayOfWeek() - 1);
    lesson.room = 0;
  }
  LuuTKBGV(plan, into, teacher, lessons);
}

}  // namespace plans
