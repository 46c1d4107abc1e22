#include "program/upgrade/timetableremoval.h"

namespace upgrade {
namespace {

struct Condition {
  QString text;
  sql::Params values;
};

Condition conditionOf(const TimetablePart& part) {
  Condition condition{" where Malop = ?", {part.classCode}};
  if (!part.unit.isEmpty()) {
    condition.text += " and mahp = ?";
    condition.values += part.unit;
  }
  if (!part.withPlans) condition.text += " and Tuan is not null";
  return condition;
}

}  // namespace

TimetableRows countTimetable(sql::Connection& connection, const TimetablePart& part) {
  const Condition rows = conditionOf(part);
  const auto count = [&](const QString& from) {
    return int(connection.value("select count(*) from " + from, rows.values).integer());
  };
  const QString lessons = "udeTKBCT where TkbID in (select ID from udeTKB" + rows.text + ')';
  return {count("udeTKB" + rows.text), count(lessons), count(lessons + " and DonGia is not null")};
}

qint64 removeTimetable(sql::Connection& connection, const TimetablePart& part) {
  const Condition rows = conditionOf(part);
  sql::Transaction transaction(connection);
  for (const char* dependants : {"udeTKBCT where TkbID", "udeTKB_GV where makh"})
    connection.exec(QString("delete from %1 in (select ID from udeTKB").arg(dependants) + rows.text + ')',
                    rows.values);
  const qint64 removed = connection.exec("delete from udeTKB" + rows.text, rows.values);
  transaction.commit();
  return removed;
}

}  // namespace upgrade
