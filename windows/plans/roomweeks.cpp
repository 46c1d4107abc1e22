#include "windows/plans/roomweeks.h"

#include "rules/common/lookups/people.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/periodgrid.h"
#include "windows/printing/showreport.h"

using namespace plans;

// clang-format off
const ToolOf<udeKeHoach_Phong> udeKeHoach_Phong::kTools[] = {
    {"tkb", "Xem thời khoá biểu tất cả các lớp", "refresh", Right::None,  &udeKeHoach_Phong::load},
    {"In",  "In kế hoạch",                       "print",   Right::Print, &udeKeHoach_Phong::print, true},
};
// clang-format on

udeKeHoach_Phong::udeKeHoach_Phong()
    : ChildWindow("Sử dụng phòng theo tuần", GetRight("ql_phongtuan")),
      plans_(new ui::ComboList),
      weeks_(new ui::ComboList),
      grid_(addGrid("TKBSV", periodColumns())) {
  setTools(kTools);
  offerPlans(*plans_);
  offerYearWeeks(*weeks_);
  addChoices({{"Kế hoạch:", plans_}, {"Tuần:", weeks_}});
  setContent(grid_);
  grid_->setEditable(false);
  grid_->setFrozen(0, 1);
  for (ui::ComboList* box : {plans_, weeks_})
    connect(box, &ui::ComboList::chosen, this, [this] { DoToolBar("tkb"); });
  load();
}

void udeKeHoach_Phong::load() {
  const YearWeek week = YearWeek::ofKey(weeks_->currentKey());
  QHash<int, QList<PlannedLesson>> byRoom;
  for (const PlannedLesson& lesson : plannedLessons(plans_->currentKey(), week))
    byRoom[lesson.room] += lesson;
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(plans_->current().text + " - " + weeks_->current().text);
  for (const ui::ComboItem& room : roomsById()) {
    const int heading = addHeadingRow(*grid_, grid::Heading);
    grid_->setRowKey(heading, room.key);
    grid_->setText(heading, "tt", room.text);
    addDays(*grid_, grid::Group1, week, byRoom.value(room.number), [](const PlannedLesson& lesson) {
      return classOf(lesson) + "\n(" + GetVietTatHoSoGV(lesson.teacher) + ')';
    });
  }
}

void udeKeHoach_Phong::print() { ShowReport(*grid_, {.rptHeaderCenter = grid_->title()}); }
