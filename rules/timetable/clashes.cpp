#include "rules/timetable/clashes.h"

#include <QSet>
#include <map>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/plans/planrows.h"
#include "rules/timetable/weektable.h"

namespace timetable {

QList<Clash> findClashes(const QString& year, int week) {
  // Only rooms that have several lessons at once are read.
  const Condition doubled{
      "exists (select 1 from (select o.idcode, o.Tuan, x.Thu, x.Tiet1, x.Sophong from udeTKBCT x "
      "inner join udeTKB o on o.ID = x.TkbID where o.idcode like ? and len(x.Sophong) > 0 "
      "group by o.idcode, o.Tuan, x.Thu, x.Tiet1, x.Sophong having count(*) > 1) d where d.idcode = w.idcode "
      "and d.Tuan = w.Tuan and d.Thu = l.Thu and d.Tiet1 = l.Tiet1 and d.Sophong = l.Sophong)",
      {year + '%'}};
  QList<Lesson> lessons =
      lessonsOf(plans::ofPlan(year) && doubled && (week ? Condition{"w.Tuan = ?", {week}} : Condition()));
  takePlanTeachers(lessons, year);
  std::ranges::stable_sort(lessons, {},
                           [](const Lesson& lesson) { return VnSortKey(GetHoTenGV(lesson.teacher)); });

  std::map<std::tuple<int, int, int, QString, QString>, QList<Lesson>> byPlace;
  for (const Lesson& l : std::as_const(lessons))
    byPlace[{l.week, l.first, l.weekday, l.room.toUpper(), l.term}] += l;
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
