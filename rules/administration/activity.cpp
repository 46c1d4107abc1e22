#include "rules/administration/activity.h"

#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/requireright.h"
#include "sql/columntexts.h"

namespace administration {
namespace {

/// The time is kept as a text that begins with the day. An index finds the rows of some days; for a long time
/// the texts are turned round, so that they compare as days do. What is no date lies outside of every range.
Condition within(const QDate& from, const QDate& to) {
  constexpr int kDaysFound = 62;
  if (from.daysTo(to) >= kDaysFound)
    return {"substring(ngay, 7, 4) + substring(ngay, 4, 2) + left(ngay, 2) between ? and ?",
            {from.toString("yyyyMMdd"), to.toString("yyyyMMdd")}};
  QList<Condition> days;
  for (QDate day = from; day.isValid() && day <= to; day = day.addDays(1))
    days += Condition{"ngay like ?", {day.toString("dd/MM/yyyy") + '%'}};
  return anyOf(days);
}

constexpr char kTimetableProgram[] = "QELTKB";

Condition matching(const ActivityFilter& filter) {
  Condition where = within(filter.from, filter.to);
  if (!filter.text.isEmpty()) where = where && Condition{"charindex(?, NoiDung) > 0", {filter.text}};
  if (!filter.user.isEmpty()) where = where && Condition{"Nguoidung = ?", {filter.user}};
  for (const auto& [isAsked, test] : {std::pair(filter.bySchool, "> 0"), {filter.byTimetable, "= 0"}})
    if (!isAsked)
      where = where && Condition{QString("charindex(?, isnull(maytinh, '')) ") + test, {kTimetableProgram}};
  return where;
}

}  // namespace

QList<Activity> loadActivities(const ActivityFilter& filter) {
  const Condition where = matching(filter);
  QList<Activity> activities;
  for (const sql::Row row :
       db().query("select ID, ngay, NoiDung, Nguoidung, maytinh, IP from udeGiamSat where " + where.sql +
                      " order by ID desc",
                  where.values))
    activities.append({.id = row[0].integer(),
                       .time = row.text(1),
                       .text = row.text(2),
                       .user = row.text(3).toUpper(),
                       .machine = row.text(4),
                       .address = row.text(5).toUpper(),
                       .byTimetable = row.text(4).contains(kTimetableProgram, Qt::CaseInsensitive)});
  return activities;
}

QStringList activeUsers() {
  return sql::textsIn(
      db().query("select account from udeHosoGV where len(account) > 0 and exists (select 1 from udeGiamSat "
                 "where Nguoidung = account) order by account collate Vietnamese_CI_AS"));
}

void deleteActivities(const QList<qint64>& ids) {
  QList<sql::Params> rows;
  for (qint64 id : ids) rows.append(sql::Params{id});
  sql::Transaction transaction(db());
  requireRight(kTrailCommand, Right::Delete);
  db().execMany("delete from udeGiamSat where ID = ?", rows);
  transaction.commit();
}

qint64 deleteActivities(const ActivityFilter& filter) {
  const Condition where = matching(filter);
  sql::Transaction transaction(db());
  requireRight(kTrailCommand, Right::Delete);
  const qint64 deleted = db().exec("delete from udeGiamSat where " + where.sql, where.values);
  transaction.commit();
  return deleted;
}

}  // namespace administration
