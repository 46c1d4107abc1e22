#include "rules/administration/activity.h"

#include "rules/common/database.h"
#include "sql/columntexts.h"

namespace administration {
namespace {

/// The time is kept as a text that begins with the day; so it compares as days do. What is no date lies
/// outside of every range.
constexpr char kWithinDays[] =
    "substring(ngay, 7, 4) + substring(ngay, 4, 2) + left(ngay, 2) between ? and ?";

QString asCompared(const QDate& day) { return day.toString("yyyyMMdd"); }

}  // namespace

QList<Activity> loadActivities(const ActivityFilter& filter) {
  QString where = kWithinDays;
  sql::Params values = {asCompared(filter.from), asCompared(filter.to)};
  if (!filter.text.isEmpty()) {
    where += " and charindex(?, NoiDung) > 0";
    values.append(filter.text);
  }
  if (!filter.user.isEmpty()) {
    where += " and Nguoidung = ?";
    values.append(filter.user);
  }
  QList<Activity> activities;
  for (const sql::Row row :
       db().query("select ID, ngay, NoiDung, Nguoidung, maytinh, IP from udeGiamSat where " + where +
                      " order by ID desc",
                  values))
    activities.append({.id = row[0].integer(),
                       .time = row.text(1),
                       .text = row.text(2),
                       .user = row.text(3).toUpper(),
                       .machine = row.text(4),
                       .address = row.text(5).toUpper(),
                       .byTimetable = row.text(4).contains("QELTKB", Qt::CaseInsensitive)});
  return activities;
}

QStringList activeUsers() {
  return sql::textsIn(
      db().query("select Nguoidung from udeGiamSat where len(Nguoidung) > 0 group by Nguoidung "
                 "order by Nguoidung collate Vietnamese_CI_AS"));
}

void deleteActivities(const QList<qint64>& ids) {
  QList<sql::Params> rows;
  for (qint64 id : ids) rows.append(sql::Params{id});
  sql::Transaction transaction(db());
  db().execMany("delete from udeGiamSat where ID = ?", rows);
  transaction.commit();
}

qint64 deleteActivities(const QDate& from, const QDate& to) {
  return db().exec(QString("delete from udeGiamSat where ") + kWithinDays,
                   {asCompared(from), asCompared(to)});
}

}  // namespace administration
