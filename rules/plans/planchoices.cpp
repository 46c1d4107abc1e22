#include "rules/plans/planchoices.h"

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planheads.h"

namespace plans {

ui::ComboItems LoadCboKeHoachDaotao() {
  ui::ComboItems items;
  for (const PlanHead& head : planHeads()) {
    if (head.code.size() != kPlanCode) continue;
    QString text = "Kỳ " + head.term() + " năm học " + head.schoolYear();
    if (const Category* system = findCategory("HT", head.code[5].digitValue())) text += " Hệ " + system->name;
    if (!head.note.isEmpty()) text += '(' + head.note + ')';
    items.append({.text = text, .key = head.code});
  }
  return items;
}

ui::ComboItems systemItems() {
  ui::ComboItems items;
  for (const Category& system : categories("HT"))
    if (system.weight > 0)
      items.append({.text = system.name, .key = system.code, .number = int(system.weight)});
  return items;
}

ui::ComboItems LoadCboGVPhanChia(const QString& pattern) {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select Hoten, mahs from udeHosoGV where mahs in (select s.MaGV from udeTKB_GV s "
                  "inner join udeTKB w on w.ID = s.makh where w.idcode like ? union select MaGV from "
                  "udeKeHoach_TKB where idcode like ?) order by Hoten collate Vietnamese_CI_AS, mahs",
                  {pattern, pattern}))
    items.append({.text = row.text(0), .key = row.text(1)});
  return items;
}

ui::ComboItems unitItems(const Condition& rows) {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select TenHP, VietTat, mahp from udeHocPhan where mahp in "
                                       "(select w.mahp from udeTKB w where " +
                                           rows.sql +
                                           ") "
                                           "order by TenHP collate Vietnamese_CI_AS, mahp",
                                       rows.values))
    items.append({.text = row.text(0), .key = row.text(2), .more = {row.text(1), row.text(2)}});
  return items;
}

ui::ComboItems roomsById() {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select maPhong, ID from udePhongHoc order by maPhong collate Vietnamese_CI_AS, ID"))
    items.append({.text = row.text(0), .key = row.text(1), .number = row.integer(1)});
  return items;
}

QHash<QString, QString> staffPositions() {
  QHash<QString, QString> positions;
  for (const sql::Row row : db().query("select mahs, MaChucvu from udeHosoGV"))
    positions.insert(row.text(0), GetTieuThuc(row.text(1)));
  return positions;
}

QString GetLichHocText(const QString& pattern) {
  static const ui::ComboItems patterns = scheduleItems();
  const auto found = std::ranges::find(patterns, pattern, &ui::ComboItem::key);
  return found == patterns.end() ? QString() : found->text.trimmed();
}

YearWeek YearWeek::ofKey(const QString& key) {
  return {QDate::fromString(key.left(10), "dd/MM/yyyy"), QDate::fromString(key.right(10), "dd/MM/yyyy")};
}

YearWeek YearWeek::at(QDate date) {
  const QDate monday = GetThuNgay(date);
  return {std::max(monday, QDate(date.year(), 1, 1)), monday.addDays(6)};
}

ui::ComboItems LoadCboTuanNam(QDate today) {
  const int year = today.year();
  ui::ComboItems items;
  for (QDate day(schoolYearOf(today), 1, 1); day.year() <= year + 1;) {
    const YearWeek week = YearWeek::at(day);
    const int number = int(GetThuNgay({day.year(), 1, 1}).daysTo(week.sunday)) / 7 + 1;
    items.append({.text = QString("Tháng %1: Tuần %2, Ngày: %3->%4")
                              .arg(week.sunday.toString(week.sunday.year() == year ? "MM" : "MM/yyyy"))
                              .arg(number, 2, 10, QChar('0'))
                              .arg(week.first.toString("dd/MM"), week.sunday.toString("dd/MM")),
                  .key = week.key(),
                  .number = number});
    day = week.sunday.addDays(1);
  }
  return items;
}

}  // namespace plans
