#include "rules/timetable/weeks.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/plans/planheads.h"

namespace timetable {
namespace {

QList<Week> storedWeeks(const QString& namePattern) {
  QList<Week> weeks;
  for (const sql::Row row :
       db().query("select VarCapTion from udeConfig where VarName like ? order by VarName", {namePattern})) {
    const QString caption = row.text(0).trimmed();
    const Week week{caption.left(3).trimmed().toInt(), QDate::fromString(caption.right(10), "dd/MM/yyyy")};
    if (week.number > 0 && week.monday.isValid()) weeks += week;
  }
  return weeks;
}

Week firstOf(const QList<Week>& weeks, auto isIt) {
  const auto found = std::ranges::find_if(weeks, isIt);
  return found == weeks.end() ? Week{} : *found;
}

/// The calendar year in which a plan's term lies, and "0": every term after the first is in the next one.
QString yearCodeOf(const QString& plan) {
  return QString::number(planYear(plan).toInt() + (planTerm(plan).toInt() > 1)) + '0';
}

}  // namespace

QString Week::text() const {
  return QString("%1 (%2 - %3)")
      .arg(number, 2, 10, QChar('0'))
      .arg(monday.toString("dd/MM/yy"), sunday().toString("dd/MM/yy"));
}

bool byCalendarYear(const QString& plan) {
  if (GetConfig("xemlichhoctheotime") != "1") return false;
  // A later term lies in another calendar year than the first, which may have been stored before the setting.
  const QString stored = planTerm(plan).toInt() > 1 ? plan.left(kYearAndTerm) : planYear(plan) + '_';
  const QString first =
      db().value("select min(idcode) from udeTKB where idcode like ? and Tuan is not null", {stored}).text();
  return first.isEmpty() || planTerm(first) == "0";
}

QString termCodeOf(const QString& plan) {
  return byCalendarYear(plan) ? yearCodeOf(plan) : plan.left(kYearAndTerm);
}

QList<Week> weeksOf(const QString& plan) {
  if (plan.size() < kYearAndTerm) return {};
  QList<Week> weeks = storedWeeks("Tuan" + (byCalendarYear(plan) ? yearCodeOf(plan) : plan) + '%');
  std::ranges::stable_sort(weeks, {}, &Week::number);
  const auto same =
      std::ranges::unique(weeks, {}, [](const Week& w) { return std::pair(w.number, w.monday); });
  weeks.erase(same.begin(), same.end());
  return weeks;
}

Week weekOf(const QString& plan, int number) {
  return firstOf(weeksOf(plan), [number](const Week& week) { return week.number == number; });
}

Week weekAt(const QString& plan, QDate date) {
  return firstOf(weeksOf(plan), [date](const Week& week) { return week.holds(date); });
}

QDate GetNgayHoc(const QString& plan, int week, int weekday) { return weekOf(plan, week).day(weekday); }

QString GetTuanText(const QString& plan, int week) {
  const Week found = weekOf(plan, week);
  return found.number ? found.monday.toString("dd/MM") + " -" + found.sunday().toString("dd/MM") : QString();
}

int GetTuanCuaNgay(QDate date) {
  return firstOf(storedWeeks("Tuan____0%"), [date](const Week& week) { return week.holds(date); }).number;
}

}  // namespace timetable
