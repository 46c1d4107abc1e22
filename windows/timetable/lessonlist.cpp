#include "windows/timetable/lessonlist.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planrows.h"
#include "rules/timetable/weektable.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/printing/showreport.h"

using grid::Cell, grid::Centred;
using namespace timetable;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",       "TT",         36,  Cell::RowNumber},
    {"tuan",      "Tuần",       42,  Cell::Number},
    {"thu",       "Thứ",        52,  Cell::Text,  Centred},
    {"ngayhoc",   "Ngày học",   82,  Cell::Date},
    {"tiet",      "Tiết",       55,  Cell::Text,  Centred},
    {"sotiet",    "Số tiết",    45,  Cell::Number},
    {"lop",       "Lớp",        115, Cell::Text},
    {"tenhp",     "Học phần",   190, Cell::Text},
    {"giaovien",  "Giảng viên", 155, Cell::Text},
    {"phong",     "Phòng",      55,  Cell::Text,  Centred},
    {"islichthi", "Thi",        36,  Cell::Check, grid::Locked},
    {"diemdanh",  "Điểm danh",  45,  Cell::Check, grid::Locked},
    {"dongia",    "Đơn giá",    65,  Cell::Number, grid::Format("### ### ###")},
    {"ghichu",    "Ghi chú",    100, Cell::Text},
};
// clang-format on

void offer(ui::ComboList& box, const ui::ComboItems& items, const QString& key) {
  box.setItems(withAll(items));
  if (key.isEmpty() || !box.selectKey(key)) box.selectText(allItem().text);
}

}  // namespace

// clang-format off
const ToolOf<TK_GV_CT> TK_GV_CT::kTools[] = {
    {"open", "Đọc dữ liệu",  "refresh", Right::None,  &TK_GV_CT::load},
    {"in",   "In danh sách", "print",   Right::Print, &TK_GV_CT::print},
};
// clang-format on

/// With the rights of the two windows that lead here.
TK_GV_CT::TK_GV_CT(const TreeChoice& choice)
    : ChildWindow("Chi tiết giờ giảng theo TKB", GetRight(plans::kPlanRights) | GetRight("ql_khthi")),
      plans_(new ui::ComboList),
      units_(new ui::ComboList),
      teachers_(new ui::ComboList),
      grid_(addGrid("TK_GV_CT", kColumns)) {
  setTools(kTools);
  units_->setHeader({"Tên HP", "Viết tắt", "Mã HP"});
  addChoices({{"Học kỳ:", plans_}, {"Học phần:", units_}, {"Giảng viên:", teachers_}});
  setContent(grid_);
  grid_->setEditable(false);
  connect(plans_, &ui::ComboList::chosen, this, [this] {
    safely([this] { Init(plans_->currentKey(), classes_, units_->currentKey(), teachers_->currentKey()); });
  });
  for (ui::ComboList* box : {units_, teachers_})
    connect(box, &ui::ComboList::chosen, this, [this] { DoToolBar("open"); });
  choose(choice);
}

void TK_GV_CT::Init(const QString& plan, const QString& classes, const QString& unit,
                    const QString& teacher) {
  classes_ = classes;
  const QString term = termCodeOf(plan.isEmpty() ? runningTimetablePlan() : plan);
  plans_->setItems(timetablePlans());
  const auto ofTerm = std::ranges::find_if(
      plans_->items(), [&](const ui::ComboItem& item) { return item.key.startsWith(term); });
  if (ofTerm != plans_->items().end()) plans_->selectKey(ofTerm->key);
  offer(*units_, LoadCboHocPhanGV(term), unit);
  offer(*teachers_, plans::LoadCboGVPhanChia((byCalendarYear(term) ? "" : term) + '%'), teacher);
  load();
}

void TK_GV_CT::load() {
  const QString plan = plans_->currentKey(), teacher = teachers_->currentKey();
  QList<Lesson> lessons;
  if (!plan.isEmpty()) {
    lessons = lessonsOf(plans::ofPlan(termCodeOf(plan)) && plans::ofNode({classes_}) &&
                        Condition{"w.mahp like ?", {units_->currentKey() + '%'}});
    takePlanTeachers(lessons, termCodeOf(plan));
  }
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(classOrMajor(classes_, "Các lớp") + "      " + plans_->current().text);
  int periods = 0;
  for (const Lesson& lesson : std::as_const(lessons)) {
    if (!teacher.isEmpty() && lesson.teacher != teacher) continue;
    const int row = grid_->addRow({}, lesson.id);
    const std::pair<const char*, QString> texts[] = {
        {"~tt", QString::number(row)},
        {"tuan", QString::number(lesson.week)},
        {"thu", lesson.date.isValid() ? GetThuText(lesson.date).trimmed() : QString()},
        {"ngayhoc", lesson.date.toString("dd/MM/yyyy")},
        {"tiet", QString("%1 - %2").arg(lesson.first).arg(lesson.last)},
        {"sotiet", QString::number(lesson.periods())},
        {"lop", GetLopHPInfo(lesson.classCode)},
        {"tenhp", GetHocPhanInfo(lesson.unit).name},
        {"giaovien", GetHoTenGV(lesson.teacher)},
        {"phong", lesson.room},
        {"ghichu", lesson.note}};
    for (const auto& [column, text] : texts) grid_->setText(row, column, text);
    grid_->setChecked(row, "islichthi", lesson.isExam);
    grid_->setChecked(row, "diemdanh", lesson.rollCalled);
    if (lesson.price) grid_->setNumber(row, "dongia", *lesson.price);
    periods += lesson.periods();
  }
  const int total = addHeadingRow(*grid_, grid::Heading);
  grid_->setRowFont(total, listFont(ListFont::Heading));
  grid_->setRowAside(total, grid::Aside::Last);
  grid_->setText(total, "lop", "Tổng cộng");
  grid_->setNumber(total, "sotiet", periods);
}

void TK_GV_CT::print() { ShowReport(*grid_, {.rptHeaderCenter = grid_->title()}); }
