#include "windows/plans/periodgrid.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/cells.h"

namespace plans {

QList<grid::Column> periodColumns() {
  QList<grid::Column> columns{{"tt", "Thứ\\Tiết", 175, grid::Cell::Text, grid::Locked}};
  for (int period = 1; period <= kPlannedPeriods; ++period)
    columns.append({QString("%1a").arg(period), QString("%1").arg(period, 2, 10, QChar('0')), 74,
                    grid::Cell::Memo, grid::Locked, grid::Centred});
  return columns;
}

void addDays(grid::Grid& grid, int level, const YearWeek& week, const QList<PlannedLesson>& lessons,
             const std::function<QString(const PlannedLesson&)>& textOf) {
  const QColor kTaken(227, 252, 255), kTakenTwice(254, 190, 255);
  for (QDate day = week.first; day.isValid() && day <= week.sunday; day = day.addDays(1)) {
    const int row = grid.addRow(dateText(day));
    const bool isSunday = day == week.sunday;
    grid.setRowLevel(row, level);
    grid.setText(
        row, 1,
        (isSunday ? "Chủ nhật" : QString("Thứ %1").arg(GetThuTrongTuan(day))) + " (" + dateText(day) + ')');
    if (isSunday) grid.setRowColours(row, kHighlight);
    bool any = false;
    for (const PlannedLesson& lesson : lessons) {
      if (lesson.day != day || lesson.period < 1 || lesson.period > kPlannedPeriods) continue;
      const int column = lesson.period + 1;
      const QString before = grid.text(row, column);
      grid.setText(row, column, before.isEmpty() ? textOf(lesson) : before + '\n' + textOf(lesson));
      grid.setCellColours(row, column, before.isEmpty() ? kTaken : kTakenTwice);
      grid.fitWords(row, column);
      any = true;
    }
    if (any) grid.fitRow(row);
  }
}

QString classOf(const PlannedLesson& lesson) {
  return lesson.isHidden() ? "Đã có lịch" : GetLopHPInfo(lesson.classCode);
}

void offerYearWeeks(ui::ComboList& box) {
  box.setObjectName("cboTuan");
  box.setItems(LoadCboTuanNam(sys::today()));
  const auto present = std::ranges::find_if(
      box.items(), [](const ui::ComboItem& week) { return YearWeek::ofKey(week.key).holds(sys::today()); });
  box.selectKey(present->key);
}

void offerPlans(ui::ComboList& box) {
  box.setObjectName("cboKH");
  box.setItems(LoadCboKeHoachDaotao());
  box.selectKey(planAt(sys::today()).code);
}

}  // namespace plans
