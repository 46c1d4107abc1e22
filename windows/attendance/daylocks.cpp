#include "windows/attendance/daylocks.h"

#include "rules/attendance/roll.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/timetable/weeks.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",  "TT",        70,  Cell::Text, Locked},
    {"tuan", "Tuần",      90,  Cell::Text, Locked},
    {"thu",  "Thứ",       90,  Cell::Text, Locked},
    {"Ngay", "Ngày",      160, Cell::Text, Locked, grid::Names(grid::RowName::Title)},
    {"Khoa", "Khóa nhập", 70,  Cell::Check},
};
// clang-format on

const QColor kAll(Qt::red), kWeek(192, 64, 0);

}  // namespace

// clang-format off
const ToolOf<udeDiemDanh_lock> udeDiemDanh_lock::kTools[] = {
    {"open", "Đọc dữ liệu", "refresh", Right::None, &udeDiemDanh_lock::open},
    {"save", "Lưu dữ liệu",  "save",    Right::Edit, &udeDiemDanh_lock::saveList},
};
// clang-format on

udeDiemDanh_lock::udeDiemDanh_lock()
    : ChildWindow("Khóa điểm danh theo ngày", GetRight("ql_ddanh")),
      grid_(addGrid("udeDiemDanh_lock", kColumns)),
      from_(new ui::DateBox),
      to_(new ui::DateBox) {
  setTools(kTools);
  const QDate monday = GetThuNgay(sys::today());
  from_->setObjectName("bmLich1");
  from_->setDate(monday.addDays(-14));
  to_->setObjectName("bmLich2");
  to_->setDate(monday.addDays(6));
  addChoices({{"Từ ngày:", from_}, {"đến ngày:", to_}});
  setContent(grid_);
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    fillUnder(*grid_, row, column);
    TickHeadings(*grid_, column);
  });
  open();
}

void udeDiemDanh_lock::open() {
  constexpr int kMostDays = 2 * 366;
  const QDate from = from_->date(), to = to_->date();
  if (!from.isValid() || !to.isValid() || to < from || from.daysTo(to) > kMostDays)
    throw Refusal("Chọn từ ngày, đến ngày trong khoảng hai năm.");
  if (!mayLeaveRows()) return;
  locked_ = attendance::lockedDays();
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  const auto add = [this](int level, const QString& week, const QColor& colour) {
    const int row = grid_->addRow();
    grid_->setRowLevel(row, level);
    grid_->setText(row, "tuan", week);
    grid_->setRowColours(row, {}, colour);
    if (level != grid::Group2) standForOthers(*grid_, row);
    return row;
  };
  add(grid::Heading, "Tất cả", kAll);
  for (QDate day = from; day <= to; day = day.addDays(1)) {
    if (day.dayOfWeek() == Qt::Monday) {
      const int week = timetable::GetTuanCuaNgay(day);
      add(grid::Group1, week ? "Tuần " + QString::number(week) : QString("Tuần"), kWeek);
    }
    const int row = add(grid::Group2, {}, {});
    grid_->setRowId(row, day.toJulianDay());
    grid_->setText(row, "thu", GetThuText(day).trimmed());
    grid_->setText(row, "Ngay", day.toString("dd/MM/yyyy"));
    grid_->setChecked(row, "Khoa", locked_.contains(day));
  }
  TickHeadings(*grid_, "Khoa");
}

bool udeDiemDanh_lock::save() {
  QMap<QDate, bool> changed;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const QDate day = QDate::fromJulianDay(grid_->rowId(row));
        grid_->rowLevel(row) == grid::Group2 && grid_->isChecked(row, "Khoa") != locked_.contains(day))
      changed.insert(day, grid_->isChecked(row, "Khoa"));
  attendance::saveDayLocks(changed);
  for (const auto& [day, isLocked] : changed.asKeyValueRange())
    if (isLocked)
      locked_.insert(day);
    else
      locked_.remove(day);
  setChanged(false);
  return true;
}
