#include "rules/upgrade/timetableremoval.h"

#include "rules/common/codechanges.h"

namespace upgrade {
namespace {

Condition conditionOf(const TimetablePart& part) {
  Condition rows{"Malop = ?", {part.classCode}};
  if (!part.unit.isEmpty()) rows = rows && Condition{"mahp = ?", {part.unit}};
  return part.withPlans ? rows : rows && Condition{"Tuan is not null"};
}

}  // namespace

ui::ComboItems timetableUnits(sql::Connection& connection, const QString& classCode) {
  ui::ComboItems items;
  for (const sql::Row row : connection.query(
           "select mahp, TenHP from udeHocPhan where mahp in (select mahp from udeHocBong where Malop = ?) "
           "or mahp in (select mahp from udeTKB where Malop = ?) order by TenHP collate Vietnamese_CI_AS",
           {classCode, classCode}))
    items.append({.text = row.text(1), .key = row.text(0).trimmed()});
  return items;
}

TimetableRows countTimetable(sql::Connection& connection, const TimetablePart& part) {
  const Condition rows = conditionOf(part);
  const auto count = [&](const QString& from) {
    return int(connection.value("select count(*) from " + from, rows.values).integer());
  };
  const QString lessons = "udeTKBCT where TkbID in (select ID from udeTKB where " + rows.sql + ')';
  return {count("udeTKB where " + rows.sql), count(lessons), count(lessons + " and DonGia is not null")};
}

qint64 removeTimetable(sql::Connection& connection, const TimetablePart& part) {
  return removePlanRows(connection, conditionOf(part));
}

qint64 removePlanRows(sql::Connection& connection, const Condition& rows) {
  return deleteRows(connection, "udeTKB", rows.sql, {rows.values});
}

}  // namespace upgrade
