#include "rules/timetable/clashes.h"

#include <QSet>
#include <map>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "rules/plans/planrows.h"
#include "rules/timetable/weektable.h"

namespace timetable {
namespace {

/// Only rooms that have several lessons at once are read, or one without a date, which may meet others.
constexpr char kDoubled[] = R"(
    w.Tuan > 0 and exists (
      select 1 from (
        select x.NgayHoc, case when x.NgayHoc is null then x.Thu end as Thu, x.Tiet1, x.Sophong
        from udeTKBCT x inner join udeTKB o on o.ID = x.TkbID
        where o.idcode like ? and o.Tuan > 0 and len(x.Sophong) > 0
        group by x.NgayHoc, case when x.NgayHoc is null then x.Thu end, x.Tiet1, x.Sophong
        having count(*) > 1 or x.NgayHoc is null) d
      where d.Tiet1 = l.Tiet1 and d.Sophong = l.Sophong and (d.NgayHoc = l.NgayHoc or d.Thu = l.Thu)))";

}  // namespace

QList<Clash> findClashes(const QString& year, const Week& week) {
  const Condition doubled = plans::ofPlan(year) && Condition{kDoubled, {year + '%'}};
  QList<Lesson> lessons = week.number ? lessonsIn(week, doubled) : lessonsOf(doubled);
  takePlanTeachers(lessons, year);
  std::ranges::stable_sort(lessons, {},
                           [](const Lesson& lesson) { return VnSortKey(GetHoTenGV(lesson.teacher)); });

  std::map<std::tuple<QDate, int, int, QString, QString>, QList<Lesson>> byPlace;
  for (const Lesson& l : std::as_const(lessons))
    byPlace[{GetThuNgay(l.date), l.first, l.weekday, l.room.toUpper(),
             l.date.isValid() ? QString() : l.term + QString::number(l.week)}] += l;
  QList<Clash> clashes;
  for (auto& [place, together] : byPlace) {
    QSet<QString> teachers;
    for (Lesson& lesson : together) {
      teachers += lesson.teacher;
      hideBeyondScope(lesson);
    }
    if (teachers.size() > 1 && !std::ranges::all_of(together, isBeyondScope))
      clashes.append({int(teachers.size()), together});
  }
  return clashes;
}

void deleteLesson(qint64 id) {
  sql::Transaction transaction(db());
  requireRight("ql_trung", Right::Delete);
  for (const Lesson& lesson : lessonsOf({"l.ID = ?", {id}})) {
    requireScope(lesson.classCode);
    if (!db().exec("delete from udeTKBCT where ID = ? and DonGia is null", {id}))
      throw Refusal("Không được xóa.");
  }
  transaction.commit();
}

}  // namespace timetable
