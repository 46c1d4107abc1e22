#include "windows/timetable/clashlist.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/timetable/clashes.h"
#include "rules/timetable/weektable.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/headingrows.h"
#include "windows/printing/showreport.h"

using grid::Cell;
using namespace timetable;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt", "TT",         36,  Cell::RowNumber},
    {"a1",  "Tuần:",      90,  Cell::Text},
    {"a2",  "Phòng",      70,  Cell::Text},
    {"a3",  "Học phần",   280, Cell::Text},
    {"a4",  "Lớp",        130, Cell::Text},
    {"a5",  "Giáo viên",  220, Cell::Text},
    {"a6",  "Thanh toán", 80,  Cell::Number, grid::Format("### ### ###")},
    {"a7",  "Ngày học",   85,  Cell::Date},
    {"a18", "ID_Key",     90,  Cell::Text},
};
// clang-format on

const std::pair<const char*, QColor> kParts[] = {
    {"SÁNG ", {240, 158, 159}}, {"CHIỀU ", {128, 255, 128}}, {"TỐI", kHighlight}};
const QColor kPaidBack(224, 224, 224);

}  // namespace

// clang-format off
const ToolOf<FixTKB> FixTKB::kTools[] = {
    {"open", "Đọc dữ liệu",  "refresh", Right::None,   &FixTKB::load},
    {"del",  "Xóa TKB",      "delete",  Right::Delete, &FixTKB::removeLesson, true},
    {"in",   "In danh sách", "print",   Right::None,   &FixTKB::print, true},
};
// clang-format on

/// Whoever may open it may print and copy it.
FixTKB::FixTKB()
    : ChildWindow("Kiểm tra lịch trùng", GetRight("ql_trung") | Right::Print),
      plans_(new ui::ComboList),
      weeks_(new ui::ComboList),
      grid_(addGrid("TKB111", kColumns)) {
  setTools(kTools);
  plans_->setItems(timetablePlans());
  plans_->selectKey(runningTimetablePlan());
  addChoices({{"Năm học:", plans_}, {"Tuần:", weeks_}});
  setContent(grid_);
  grid_->setEditable(false);
  grid_->showWhole({"a5"});  // the teachers' names
  connect(plans_, &ui::ComboList::chosen, this, [this] { safely([this] { offerWeeks(); }); });
  connect(weeks_, &ui::ComboList::chosen, this, [this] { DoToolBar("open"); });
  offerWeeks();
}

void FixTKB::offerWeeks() {
  weeks_->setItems(LoadCboTuanKeHoach(plans_->currentKey(), true));
  weeks_->selectText(allItem().text);
  load();
}

void FixTKB::load() {
  const QString year = planYear(plans_->currentKey());
  const Week only{weeks_->currentNumber(), QDate::fromString(weeks_->currentKey(), "dd/MM/yyyy")};
  const QList<Clash> clashes = year.isEmpty() ? QList<Clash>() : findClashes(year, only);
  const int periods = periodsPerPart();
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(clashes.isEmpty() ? QString("Không có lịch trùng")
                                    : QString("Số lịch trùng: %1").arg(clashes.size()));
  std::optional<QDate> monday;
  int weeks = 0, lessons = 0;
  for (const Clash& clash : clashes) {
    const Lesson& first = clash.lessons.first();
    if (monday != GetThuNgay(first.date)) {
      monday = GetThuNgay(first.date);
      const int heading = addHeadingRow(*grid_, grid::Heading);
      grid_->setText(heading, "~tt", QString::number(++weeks));
      grid_->setText(heading, "a1", QString("Tuần: %1").arg(first.week) + monday->toString(" (dd/MM)"));
    }
    const int row = addHeadingRow(*grid_, grid::Group1, kHighlight);
    const auto& [part, colour] = kParts[std::max<int>(partOfDay(first.first, periods), Morning) - 1];
    grid_->setText(row, "a1", QString::number(first.week));
    grid_->setText(row, "a2",
                   first.weekday == kSunday ? QString("CN") : QString("Thứ: %1").arg(first.weekday));
    grid_->setText(row, "a3", part);
    grid_->setCellColours(row, "a3", colour);
    grid_->setText(row, "a4", QString("Số lịch: %1").arg(clash.teachers));
    for (const Lesson& lesson : clash.lessons) addLesson(lesson, ++lessons);
  }
}

void FixTKB::addLesson(const Lesson& lesson, int number) {
  const int row = grid_->addRow(QString::number(lesson.weeklyRow), lesson.id);
  grid_->setRowLevel(row, grid::Group2);
  grid_->setText(row, "~tt", QString::number(number));
  grid_->setText(row, "a2", lesson.room);
  grid_->setText(row, "a7", lesson.date.toString("dd/MM/yyyy"));
  if (isBeyondScope(lesson)) return grid_->setText(row, "a3", "Lớp ngoài phạm vi quản lý của bạn");
  grid_->setText(row, "a3", lesson.unit + '_' + GetHocPhanInfo(lesson.unit).name);
  grid_->setText(row, "a4", GetLopHPInfo(lesson.classCode));
  grid_->setText(row, "a5", lesson.teacher + '_' + GetHoTenGV(lesson.teacher));
  grid_->setText(row, "a18", QString("%1 %2").arg(lesson.weeklyRow).arg(lesson.id));
  if (!lesson.price) return;
  grid_->setNumber(row, "a6", *lesson.price);
  grid_->setRowColours(row, kPaidBack);
}

void FixTKB::removeLesson() {
  const int row = chosenRow(*grid_);
  if (!grid_->rowId(row)) return;
  if (!grid_->text(row, "a6").isEmpty()) throw Refusal("Không được xóa.");
  if (!AskLoss("Chắc chắn xóa dòng đang chọn?" + RowNames(*grid_, {row}, "a3"))) return;
  deleteLesson(grid_->rowId(row));
  load();
}

void FixTKB::print() { ShowReport(*grid_, {.rptHeaderCenter = grid_->title()}); }
