#include "windows/plans/offeredunits.h"

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/plans/planbuilding.h"
#include "rules/plans/planchoices.h"
#include "system/clock.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/storedrows.h"
#include "windows/lists/headingrows.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/shared/pickers/courseunitpicker.h"

using grid::Cell, grid::Locked, grid::Names, grid::RowName;
using namespace plans;

namespace {

// A row's id is its cohort; that of a unit has the unit as its key.
// clang-format off
const grid::Column kColumns[] = {
    {"tt",        "TT",                       36,  Cell::RowNumber},
    {"mahocphan", "Học phần",                 105, Cell::Text,   Locked, Names(RowName::Code)},
    {"tenhp",     "Tên học phần",             260, Cell::Text,   Locked, Names(RowName::Title)},
    {"heso",      "Số TC",                    50,  Cell::Number, Locked},
    {"lythuyet",  "Lý thuyết",                55,  Cell::Number, Locked},
    {"thuchanh",  "Thực hành",                55,  Cell::Number, Locked},
    {"SLDukien",  "Số SV dự kiến",            65,  Cell::Number, grid::Format("0")},
    {"SLDangky",  "Số SV đăng ký",            65,  Cell::Number, Locked},
    {"ghichu",    "Ghi chú",                  200, Cell::Text,   grid::MaxLength(250)},
    {"themlop",   "Số lớp học phần tạo thêm", 100, Cell::Number, grid::Format("0")},
};
// clang-format on

constexpr int kFirstYear = 2005, kLastYear = 2030, kTerms = 3;
const QColor kCohortBack(237, 220, 254);

}  // namespace

// clang-format off
const ToolOf<udeListKH> udeListKH::kTools[] = {
    {"new",        "Lập kế hoạch",                         "calendar", Right::Edit,   &udeListKH::renew},
    {"open",       "Mở kế hoạch đã có",                    "folder",   Right::None,   &udeListKH::open},
    {"add",        "Thêm học phần",                        "add",      Right::Edit,   &udeListKH::addUnits, true},
    {"del",        "Xóa học phần",                         "delete",   Right::Delete, &udeListKH::removeUnit},
    {"save",       "Lưu kế hoạch đào tạo",                 "save",     Right::Edit,   &udeListKH::saveUnits, true},
    {"build",      "Tạo lớp học phần",                     "users",    Right::Edit,   &udeListKH::addGroups, true},
    {"buildlopsv", "Tạo lớp học phần theo lớp sinh hoạt",  "class",    Right::Edit,   &udeListKH::groupByClass},
    {"checksv",    "Kiểm tra đăng ký - phân lớp học phần", "check",    Right::None,   &udeListKH::countRegistrations, true},
    {"dsdk",       "Danh sách lớp học phần",               "list",     Right::None,   &udeListKH::showGroups, true},
    {"refresh",    "Đọc lại dữ liệu",                      "refresh",  Right::None,   &udeListKH::open},
};
// clang-format on

udeListKH::udeListKH()
    : ChildWindow("Kế hoạch đào tạo", GetRight(kUnitListRights)),
      terms_(new ui::ComboList),
      years_(new ui::ComboList),
      systems_(new ui::ComboList),
      grid_(addGrid("udeListKH_HocPhan", kColumns)) {
  setTools(kTools);
  terms_->setObjectName("cboHK");
  terms_->setItems(countedItems(kTerms));
  years_->setItems(schoolYearItems(kFirstYear, std::max(kLastYear, sys::today().year() + 2)));
  systems_->setItems(systemItems());
  addChoices({{"Học kỳ:", terms_}, {"năm học:", years_}, {"hệ:", systems_}});
  setContent(grid_);
  lists::setNumbering(*grid_, [this] { summarise(); });
  if (const PlanHead running = planAt(sys::today()); !running.code.isEmpty()) {
    terms_->selectKey(running.term());
    years_->selectNumber(running.year());
    systems_->selectNumber(running.code[5].digitValue());
    plan_ = running.code;
    load();
  }
}

QString udeListKH::DetectDK() const {
  return GetIdCodeKeHoach(years_->currentNumber(), terms_->currentNumber(), systems_->currentNumber());
}

QString udeListKH::shownPlan() const {
  if (plan_.isEmpty()) throw Refusal("Chưa xác định kế hoạch học tập!");
  return plan_;
}

void udeListKH::open() {
  if (!mayLeaveRows()) return;
  const QString plan = DetectDK();
  plan_ = planExists(plan) ? plan : QString();
  load();
  if (plan_.isEmpty()) throw Refusal("Kế hoạch đào tạo này chưa lập");
}

void udeListKH::load() {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  const PlanHead head{plan_};
  grid_->setTitle(plan_.isEmpty()
                      ? ""
                      : "Kế hoạch đào tạo trường: Học kỳ " + head.term() + " năm học " + head.schoolYear());
  seen_.clear();
  for (const OfferedUnit& unit : offeredUnits(plan_)) {
    seen_.insert({unit.cohort, unit.unit}, unit);
    if (!grid_->rowCount() || grid_->rowId(grid_->rowCount()) != unit.cohort) {
      const int heading = addHeadingRow(*grid_, grid::Heading, kCohortBack);
      grid_->setRowId(heading, unit.cohort);
      grid_->setText(heading, "tt", "*");
      grid_->setText(heading, "mahocphan", QString("Khóa %1").arg(unit.cohort));
    }
    showUnit(grid_->addRow(), unit);
  }
  summarise();
  setChanged(false);
}

void udeListKH::showUnit(int row, const OfferedUnit& offered) {
  const CourseUnit unit = GetHocPhanInfo(offered.unit);
  grid_->setRowKey(row, offered.unit);
  grid_->setRowId(row, offered.cohort);
  grid_->setRowLevel(row, grid::Group1);
  grid_->setText(row, "mahocphan", offered.unit);
  grid_->setText(row, "tenhp", unit.name);
  grid_->setText(row, "ghichu", offered.remark);
  for (const auto& [column, number] : {std::pair("heso", unit.credits),
                                       {"lythuyet", unit.theoryHours},
                                       {"thuchanh", unit.practiceHours},
                                       {"SLDukien", offered.expected},
                                       {"SLDangky", offered.registered}})
    if (number != 0) grid_->setNumber(row, column, number);
}

void udeListKH::summarise() {
  for (int row = 1, number = 0; row <= grid_->rowCount(); ++row)
    if (grid_->rowKey(row).isEmpty())
      number = 0;
    else if (!grid_->isRowHidden(row))
      grid_->setText(row, "tt", QString::number(++number));
  for (const char* column : {"heso", "lythuyet", "thuchanh"}) grid_->sumIntoHeadings(column, grid::Group1);
}

void udeListKH::renew() {
  if (!mayLeaveRows()) return;
  const QString plan = DetectDK();
  if (!offeredUnits(plan).isEmpty() &&
      !AskLoss(
          "Số liệu theo các điều kiện đã xác lập phía trên đã có\nCó xóa đi và lập kế hoạch mới hay không?"))
    return;
  offerCurricula(plan);
  plan_ = plan;
  load();
}

void udeListKH::addUnits() {
  const int cohort = int(grid_->rowId(grid_->currentRow()));
  if (!grid_->currentRow()) throw Refusal("Chọn một dòng của khóa cần thêm học phần.");
  udeNganhSel picker(this);
  picker.leaveOut([&](const QString& unit) {
    for (int row = grid_->findRow(unit); row > 0; row = grid_->findRow(unit, row + 1))
      if (grid_->rowId(row) == cohort) return true;
    return false;
  });
  connect(&picker, &udeNganhSel::DataSelect, this, [&](const QString& unit) {
    int last = 0;
    for (int row = 1; row <= grid_->rowCount(); ++row)
      if (grid_->rowId(row) == cohort) last = row;
    grid_->insertRow(++last);
    showUnit(last, {cohort, unit});
    grid_->setRowChanged(last, true);
    summarise();
    setChanged(true);
  });
  ui::dialogs().run(picker);
}

void udeListKH::removeUnit() {
  const int row = grid_->currentRow();
  if (grid_->rowKey(row).isEmpty()) throw Refusal("Phải chọn học phần cụ thể cần xóa");
  if (!AskLoss("Chắc chắn loại bỏ học phần đang chọn ra khỏi kế hoạch đào tạo?\nCác lớp học phần tương ứng "
               "của nó cũng sẽ bị xóa!" +
               RowNames(*grid_, {row}, "tenhp")))
    return;
  withdrawUnit(shownPlan(), int(grid_->rowId(row)), grid_->rowKey(row));
  grid_->removeRow(row);
  summarise();
  updateStudyGroups();
}

bool udeListKH::save() {
  storeRows(
      *grid_, changedRows(*grid_),
      [this](int row) {
        const int cohort = int(grid_->rowId(row));
        const OfferedUnit seen = seen_.value({cohort, grid_->rowKey(row)});
        Edited<OfferedUnit> edit{seen, seen};
        edit.now.cohort = cohort;
        edit.now.unit = grid_->rowKey(row);
        edit.now.expected = int(grid_->number(row, "SLDukien"));
        edit.now.remark = grid_->text(row, "ghichu");
        return edit;
      },
      [this](QList<Edited<OfferedUnit>>& edits) { saveOfferedUnits(shownPlan(), edits); },
      [this](int row, const Edited<OfferedUnit>& edit) {
        seen_.insert({edit.now.cohort, edit.now.unit}, edit.seen);
        grid_->setNumber(row, "SLDukien", edit.now.expected);
        grid_->setText(row, "ghichu", edit.now.remark);
      });
  setChanged(false);
  return true;
}

void udeListKH::addGroups() {
  const QString plan = shownPlan();
  if (!AskYesNo("Chức năng này phát sinh thêm mã lớp học phần theo số liệu được nhập vào cột cuối "
                "cùng.\nChắc chắn chưa?"))
    return;
  QHash<QString, int> counts;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const int count = int(grid_->number(row, "themlop")); count > 0) counts[grid_->rowKey(row)] += count;
  plans::addGroups(plan, counts);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setText(row, "themlop", {});
  countRegistrations();
  updateStudyGroups();
}

void udeListKH::groupByClass() {
  const QString plan = shownPlan();
  if (!AskYesNo(
          "Chức năng này phát sinh số lớp học phần tương ứng với số lớp sinh hoạt\n"
          "và chuyển toàn bộ sinh viên các lớp sinh hoạt sang các lớp học phần đó\nBạn chắc chắn chưa?"))
    return;
  const Grouped grouped = plans::groupByClass(plan, shownKeys(*grid_));
  countRegistrations();
  updateStudyGroups();
  ShowInfoMsg(grouped.groups == 0 ? QString("Chưa có sinh viên nào đăng ký những học phần này.")
                                  : QString("Đã xếp %1 lượt sinh viên vào %2 lớp học phần.")
                                        .arg(grouped.students)
                                        .arg(grouped.groups));
}

void udeListKH::countRegistrations() {
  const QHash<QString, int> counts = plans::countRegistrations(shownPlan());
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->rowKey(row).isEmpty()) grid_->setNumber(row, "SLDangky", counts.value(grid_->rowKey(row)));
}

void udeListKH::showGroups() { runCommand("nh_tao", {}); }
