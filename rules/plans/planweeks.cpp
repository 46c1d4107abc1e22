#include "rules/plans/planweeks.h"

#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"

namespace plans {
namespace {

constexpr char kWeekNote[] = "GhichuTKB";

/// The weekly rows of the plan's classes. They name only its year and term, which the plans of all training
/// systems share; those of a class that has no plan there belong to the first.
Condition timetableOf(const QString& plan) {
  const QString term = plan.left(kYearAndTerm),
                planned = "(select Malop from udeTKB where Tuan is null and Malop is not null and idcode ";
  QList<Condition> whose{{"udeTKB.Malop in " + planned + "= ?)", {plan}}};
  if (plan == term + "11") whose.append({"udeTKB.Malop not in " + planned + "like ?)", {term + "__"}});
  return Condition{"udeTKB.idcode = ? and udeTKB.Tuan between 1 and ?", {term, kMostWeeks}} && anyOf(whose);
}

/// What the numbers of a timetable stand for.
struct Numbering {
  QDate monday;             ///< of week 1; invalid when that isn't known
  int first = 0, last = 0;  ///< the weeks that have lessons

  QDate mondayOf(int week) const { return monday.addDays(7 * (week - 1)); }
};

/// As most of the lessons say by their dates; where none has one yet, the weeks of the plan say it.
Numbering numberingOf(const QString& plan, const Condition& timetable) {
  Numbering found;
  QMap<QDate, int> lessons;  // by the Monday of week 1
  for (const sql::Row row :
       db().query("select udeTKB.Tuan, l.Thu, l.NgayHoc, count(*) from udeTKB inner join udeTKBCT l on "
                  "l.TkbID = udeTKB.ID where " +
                      timetable.sql + " group by udeTKB.Tuan, l.Thu, l.NgayHoc order by udeTKB.Tuan",
                  timetable.values)) {
    const int week = row.integer(0);
    if (found.first == 0) found.first = week;
    found.last = week;
    const QDate monday = row.date(2).addDays(2 - row.integer(1) - 7 * (week - 1));
    if (monday.isValid() && monday.dayOfWeek() == Qt::Monday) lessons[monday] += row.integer(3);
  }
  if (found.last == 0) return found;
  if (lessons.isEmpty()) {
    QString week;
    GetConfig("Tuan" + plan + '1', {}, Scope::School, &week);
    found.monday = QDate::fromString(week.right(10), "dd/MM/yyyy");
  } else {
    found.monday = std::ranges::max_element(lessons).key();
  }
  return found;
}

}  // namespace

bool TaoTuanKeHoach(const QString& plan) {
  const QList<PlanHead> heads = planHeads();
  const auto head = std::ranges::find(heads, plan, &PlanHead::code);
  if (plan.isEmpty() || head == heads.end()) return false;
  const QDate begins = head->begins.isValid() ? head->begins : sys::today();
  QDate monday = GetThuNgay(begins), end = head->ends.isValid() ? head->ends : begins.addMonths(12);

  sql::Transaction transaction(db());
  const Condition timetable = timetableOf(plan);
  const Numbering numbers = numberingOf(plan, timetable);
  int later = 0;
  if (numbers.monday.isValid()) {
    const QDate last = numbers.mondayOf(numbers.last);
    monday = std::max(std::min(monday, numbers.mondayOf(numbers.first)), last.addDays(-7 * (kMostWeeks - 1)));
    end = std::max(end, last.addDays(1));
    later = int(monday.daysTo(numbers.monday)) / 7;
  }
  writeWeeks(plan, monday, end);
  if (later != 0) {
    db().exec("update udeTKB set Tuan = Tuan + ? where " + timetable.sql,
              sql::Params{later} + timetable.values);
    for (const char* table : {"udeKhoaLich", "udeTKBDK", "TKB_TKB"})  // of the school's other programs
      db().exec(QString("update %1 set Tuan = Tuan + ? where idcode = ?").arg(table), {later, plan});
  }
  transaction.commit();
  return later != 0;
}

QString weekNote(const QString& plan, int week) {
  return GetBaoCaoText(kWeekNote + planYear(plan) + QString::number(week)).replace('|', '\n');
}

QStringList notedWeeks(const QString& plan) {
  const QString ofYear = kWeekNote + planYear(plan);
  QStringList weeks;
  for (const sql::Row row :
       db().query("select TieuDe, NoiDung from udeBaoCao where Loai = 5 and TieuDe like ?", {ofYear + '%'}))
    if (!row.text(1).trimmed().isEmpty()) weeks += row.text(0).mid(ofYear.size()).rightJustified(2, '0');
  weeks.sort();
  return weeks;
}

}  // namespace plans
