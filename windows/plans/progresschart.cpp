#include "windows/plans/progresschart.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/texts/classtexts.h"
#include "rules/plans/planviews.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/cells.h"
#include "windows/plans/planboxes.h"

using grid::Cell;
using namespace plans;

namespace {

// clang-format off
const grid::Column kBeforeMonths[] = {
    {"~tt",         "TT",           32,  Cell::RowNumber},
    {"lop",         "Lớp",          135, Cell::Text},
    {"MaHP",        "Mã môn",       62,  Cell::Text},
    {"TenHP",       "Học phần",     170, Cell::Text},
    {"VietTat",     "Viết tắt",     70,  Cell::Text,   grid::Hidden},
    {"Heso",        "Số ĐVHT",      45,  Cell::Number},
    {"SoGio",       "Số giờ",       36,  Cell::Number},
    {"LyThuyet",    "LT",           32,  Cell::Number},
    {"ThucHanh",    "TH",           32,  Cell::Number},
    {"tietkiemtra", "KT",           28,  Cell::Number},
    {"ngaybd",      "Ngày bắt đầu", 80,  Cell::Date,   grid::Back(255, 224, 192)},
};
const grid::Column kAfterMonths[] = {
    {"ngaykt",  "Ngày kết thúc",      80,  Cell::Date, grid::Back(255, 224, 192)},
    {"ngaythi", "ngày thi, Kiểm tra", 80,  Cell::Date},
    {"GhiChu",  "Ghi chú",            150, Cell::Text},
};
// clang-format on

const QColor kRunning(170, 220, 170);

QString monthKey(int month) { return month == 1 ? "hk1" : month == 7 ? "hk2" : QString("%1t").arg(month); }

QList<grid::Column> columns() {
  QList<grid::Column> columns(std::begin(kBeforeMonths), std::end(kBeforeMonths));
  for (int month = 1; month <= 12; ++month)
    columns.append(
        {monthKey(month), QString("%1T").arg(month), 31, Cell::Text, grid::Centred, grid::Group("Tháng")});
  for (const grid::Column& column : kAfterMonths) columns += column;
  return columns;
}

}  // namespace

const ToolOf<udeKeHoach_TienDo> udeKeHoach_TienDo::kTools[] = {
    {"refresh", "Đọc lại dữ liệu", "refresh", Right::None, &udeKeHoach_TienDo::refresh},
};

udeKeHoach_TienDo::udeKeHoach_TienDo(const TreeChoice& node)
    : ChildWindow("Tiến độ đào tạo", GetRight("ql_tiendo")),
      boxes_(new PlanBoxes(this)),
      grid_(addGrid("udeKehoachTienDo", columns())) {
  setTools(kTools);
  addChoices({{"Năm học:", boxes_->years}, {"", boxes_->plans}});
  setContent(grid_);
  grid_->setEditable(false);
  grid_->setFrozen(0, 4);
  boxes_->select(boxes_->years->currentKey());
  connect(boxes_, &PlanBoxes::chosen, this, [this] { safely([this] { choose(node_); }); });
  choose(node);
}

void udeKeHoach_TienDo::refresh() { choose(chosenNode(node_)); }

void udeKeHoach_TienDo::choose(const TreeChoice& node) {
  node_ = node;
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  const auto words = GetNhanDonViHocTrinh(regulationOf(node_.code));
  grid_->changeColumn("TenHP", [&](grid::Column& column) { column.caption = words.unit; });
  grid_->changeColumn("Heso", [&](grid::Column& column) { column.caption = words.credits; });
  QString classCode;
  int number = 0;
  for (const PlanRow& planned : progressRows(nodeOf(node_), boxes_->selector())) {
    if (const QString cohort = cohortOf(planned.classCode); cohort != cohortOf(classCode))
      grid_->setText(addHeadingRow(*grid_, grid::Heading), "lop", "Năm 20" + cohort);
    const int row = grid_->addRow(planned.unit, planned.id);
    grid_->setRowLevel(row, grid::Group1);
    grid_->setText(row, "~tt", QString::number(++number));
    if (std::exchange(classCode, planned.classCode) != planned.classCode) {
      grid_->setText(row, "lop", GetLopHPInfo(classCode));
      grid_->setCellFont(row, "lop", listFont(ListFont::Heading));
      grid_->setRowColours(row, kHighlight);
    }
    showRow(row, planned);
  }
  showTitle(classCode);
}

void udeKeHoach_TienDo::showTitle(const QString& lastClass) {
  const QString when = "Năm học " + boxes_->yearText() + ' ' + boxes_->planText();
  QString whose = node_.name;
  if (node_.code.size() == kClassCode) whose = "Lớp: " + GetLopHPInfo(node_.code);
  if (node_.code.size() == kMajorCode && !lastClass.isEmpty())
    whose = "Ngành/Nghề:  " + GetTenNganh(node_.code) + "      Trình độ: " + GetTenCapDT(lastClass) +
            "      Hình thức: " + GetTenHeDT(lastClass);
  grid_->setTitle(whose + "      " + when);
  grid_->setPrintInfo(node_.code.size() == kClassCode ? JoinLayoutValues(node_.code, {}, when) : QString());
}

void udeKeHoach_TienDo::showRow(int row, const PlanRow& planned) {
  const CourseUnit unit = GetHocPhanInfo(planned.unit);
  for (const auto& [column, text] : {std::pair("MaHP", planned.unit),
                                     {"TenHP", unit.name},
                                     {"VietTat", unit.shortName},
                                     {"ngaybd", dateText(planned.begins)},
                                     {"ngaykt", dateText(planned.ends)},
                                     {"ngaythi", dateText(planned.examDate)},
                                     {"GhiChu", planned.note}})
    grid_->setText(row, column, text);
  for (const auto& [column, number] : {std::pair("Heso", unit.credits),
                                       {"SoGio", unit.hours},
                                       {"LyThuyet", unit.theoryHours},
                                       {"ThucHanh", unit.practiceHours},
                                       {"tietkiemtra", unit.testHours}})
    if (number != 0) grid_->setNumber(row, column, number);
  for (int month = 0; const QString& mark : monthMarks(planned.begins, planned.ends)) {
    const QString column = monthKey(++month);
    if (mark.isEmpty()) continue;
    grid_->setText(row, column, mark);
    grid_->setCellColours(row, column, kRunning);
    if (mark.contains(','))
      grid_->changeColumn(column, [](grid::Column& wider) { wider.width = std::max(wider.width, 46); });
  }
}
