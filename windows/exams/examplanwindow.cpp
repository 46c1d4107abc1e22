#include "windows/exams/examplanwindow.h"

#include <QCheckBox>
#include <QComboBox>
#include <QToolButton>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/celltexts.h"
#include "rules/exams/guards.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/smallboxes.h"
#include "windows/base/storedrows.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/examparts.h"

using exams::PlannedExam;
using grid::Cell;
using grid::Locked;
using grid::Names;
using grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",          "TT",                    30,  Cell::RowNumber},
    {"mahp",        "Mã môn học",            62,  Cell::Text,   Locked},
    {"TenLop",      "Tên lớp",               100, Cell::Text,   Locked, Names(RowName::Title)},
    {"tenhp",       "Tên môn học",           170, Cell::Text,   Locked, Names(RowName::Title)},
    {"heso",        "ĐVHT",                  44,  Cell::Number, Locked},
    {"sogio",       "Tổng số tiết",          48,  Cell::Number, Locked},
    {"LyThuyet",    "Lý thuyết",             48,  Cell::Number, Locked},
    {"ThucHanh",    "Thực hành",             44,  Cell::Number, Locked},
    {"TietKiemtra", "Kiểm tra",              44,  Cell::Number, Locked},
    {"magv",        "Giáo viên",             130, Cell::Text,   Locked},
    {"ngaybd",      "Ngày bắt đầu theo TKB", 85,  Cell::Date,   Locked},
    {"ngaykt",      "Ngày cuối theo TKB",    80,  Cell::Date,   Locked},
    {"sotiethoc",   "Số tiết chưa học",      62,  Cell::Number, Locked},
    {"dsthi",       "Đã có ds thi",          48,  Cell::Check,  Locked},
    {"soluong",     "Số SV thi",             46,  Cell::Number, Locked},
    {"chon",        "[x]",                   30,  Cell::Check},
    {"Nhom",        "nhóm",                  110, Cell::Text,   grid::MaxLength(250)},
    {"ngaythi",     "ngày thi",              85,  Cell::Date},
    {"thoigianThi", "Thời gian thi",         65,  Cell::Text,   grid::MaxLength(50)},
    {"ghichu",      "Ghi chú",               140, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

constexpr char kLastGroup[] = "udeKehoach_thinhom";
const QColor kEdited(128, 255, 128);

QDate schoolYearBegins() {
  const QDate august(sys::today().year(), 8, 1);
  return august <= sys::today() ? august : august.addYears(-1);
}

}  // namespace

// clang-format off
const ToolOf<udeKehoach_thi> udeKehoach_thi::kTools[] = {
    {"doclai",   "Đọc lại dữ liệu",       "refresh",  Right::None,  &udeKehoach_thi::load},
    {"open",     "Mở kế hoạch thi (Môn)", "list",     Right::None,  &udeKehoach_thi::openByUnits},
    {"open1",    "Mở kế hoạch thi (Lớp)", "class",    Right::None,  &udeKehoach_thi::openByClasses},
    {"save",     "Save",                  "save",     Right::Edit,  &udeKehoach_thi::savePlan,      true,  "Save kế hoạch thi"},
    {"lapds",    "DS thi",                "exam",     Right::None,  &udeKehoach_thi::openMarkSheet, true,  "Lập danh sách thi"},
    {"tiendoct", "Xem lịch học",          "calendar", Right::None,  &udeKehoach_thi::openLessons,   false, "Xem chi tiết lịch học theo TKB"},
    {"up",       "Chuyển lên trên",       "up",       Right::Edit,  &udeKehoach_thi::moveUp,        true},
    {"down",     "Chuyển xuống dưới",     "down",     Right::Edit,  &udeKehoach_thi::moveDown},
    {"In",       "In kế hoạch thi",       "print",    Right::Print, &udeKehoach_thi::print,         true},
};
// clang-format on

udeKehoach_thi::udeKehoach_thi()
    : ChildWindow("Kế hoạch thi", GetRight(exams::kPlanCommand)), grid_(addGrid("udelistkh_thi", kColumns)) {
  setTools(kTools);
  makeChoices();
  setContent(grid_);
  grid_->setFrozen(0, 4);
  connect(grid_, &grid::Grid::changed, this, [this](int row) { grid_->setRowColours(row, kEdited); });
  listGroups(GetConfig(kLastGroup, {}, Scope::User));
  openByClasses();
}

void udeKehoach_thi::makeChoices() {
  groups_ = new QComboBox;
  groups_->setObjectName("CboNhom");
  groups_->setEditable(true);
  groups_->setInsertPolicy(QComboBox::NoInsert);
  groups_->setCompleter(nullptr);
  groups_->lineEdit()->setMaxLength(250);
  groups_->setMinimumContentsLength(22);
  from_ = new ui::DateBox;
  from_->setDate(schoolYearBegins());
  to_ = new ui::DateBox;
  to_->setObjectName("bmNgay2");
  to_->setDate(sys::today().addMonths(2));
  addChoices({{"Nhóm:", groups_}, {"Lịch học cuối cùng từ ngày:", from_}, {"đến:", to_}});

  const auto tick = [this](const char* name, const char* caption) {
    auto* box = new QCheckBox(caption);
    box->setObjectName(name);
    connect(box, &QCheckBox::clicked, this, &udeKehoach_thi::applyTicks);
    return box;
  };
  hideListed_ = tick("chkDa", "Ẩn/Hiện môn học đã lập DS thi");
  hideOverrun_ = tick("chkVuot", "Ẩn/Hiện môn học đã học vượt");
  limit_ = new QComboBox;
  for (int periods = 1; periods <= 10; ++periods) limit_->addItem(QString::number(periods));
  auto* filter = new QToolButton;
  filter->setObjectName("butKetQua");
  filter->setIcon(ui::icon("filter"));
  filter->setToolTip("Lọc dữ liệu");
  connect(filter, &QToolButton::clicked, this, &udeKehoach_thi::applyLimit);
  addChoices({{{}, hideListed_}, {{}, hideOverrun_}, {"Lọc <=:", limit_}, {{}, filter}});
}

void udeKehoach_thi::listGroups(const QString& chosen) {
  groups_->clear();
  groups_->addItems(QStringList{{}} + exams::examGroups());
  groups_->setCurrentIndex(std::max(groups_->findText(chosen), 0));
}

void udeKehoach_thi::openByUnits() {
  byUnits_ = true;
  load();
}

void udeKehoach_thi::openByClasses() {
  byUnits_ = false;
  load();
}

void udeKehoach_thi::load() {
  const QString code = currentChoice().code;
  if (!byUnits_) return LoadDanhSachKeHoachThi({.classesUnder = code});
  LoadDanhSachKeHoachThi({.unitsUnder = code.size() >= kUnitCode ? code.left(kUnitCode) : QString()});
}

/// A name that is no group yet narrows nothing: it is about to be given to the ticked rows.
void udeKehoach_thi::LoadDanhSachKeHoachThi(exams::PlanChoice choice) {
  requireDates({from_, to_});
  if (!mayLeaveRows()) return;
  if (groups_->findText(groups_->currentText().trimmed()) > 0)
    choice.group = groups_->currentText().trimmed();
  choice.from = from_->date();
  choice.to = to_->date();
  pairs_ = exams::loadExamPlan(choice);
  moved_ = false;
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (qsizetype place = 0; place < pairs_.size(); ++place) addPair(pairs_[place], place);
  grid_->setTitle("KẾ HOẠCH THI" + (choice.group.isEmpty() ? QString() : ": " + choice.group));
  applyTicks();
}

void udeKehoach_thi::addPair(const PlannedExam& pair, qsizetype place) {
  const int row = grid_->addRow(pair.unit, place);
  for (const auto& [column, text] : {std::pair{"mahp", pair.unit},
                                     {"TenLop", GetLopHPInfo(pair.classCode)},
                                     {"tenhp", pair.unitName},
                                     {"magv", GetHoTenGV(pair.teacher)},
                                     {"ngaybd", dateText(pair.firstLesson)},
                                     {"ngaykt", dateText(pair.lastLesson)}})
    grid_->setText(row, column, text);
  for (const auto& [column, number] : {std::pair{"heso", pair.credits},
                                       {"sogio", pair.hours},
                                       {"LyThuyet", pair.theory},
                                       {"ThucHanh", pair.practice},
                                       {"TietKiemtra", pair.tests},
                                       {"soluong", double(pair.candidates)}})
    if (number != 0) grid_->setNumber(row, column, number);
  grid_->setNumber(row, "sotiethoc", pair.hoursLeft());
  grid_->setChecked(row, "dsthi", pair.candidates > 0);
  showPlanned(row, pair);
}

void udeKehoach_thi::showPlanned(int row, const PlannedExam& pair) {
  grid_->setText(row, "Nhom", pair.group);
  grid_->setText(row, "ngaythi", dateText(pair.date));
  grid_->setText(row, "thoigianThi", pair.duration);
  grid_->setText(row, "ghichu", pair.note);
  grid_->setChecked(row, "chon", false);
}

void udeKehoach_thi::applyTicks() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const PlannedExam& pair = pairs_[grid_->rowId(row)];
    grid_->setRowVisible(row, !(hideListed_->isChecked() && pair.candidates > 0) &&
                                  !(hideOverrun_->isChecked() && pair.hoursLeft() < 0));
  }
  grid_->numberRows();
}

void udeKehoach_thi::applyLimit() {
  const grid::Grid::Loading loading(*grid_);
  for (const int row : shownRows(*grid_))
    grid_->setRowVisible(row, pairs_[grid_->rowId(row)].hoursLeft() <= limit_->currentText().toInt());
  grid_->numberRows();
}

bool udeKehoach_thi::save() {
  const QString group = groups_->currentText().trimmed();
  if (group.isEmpty()) {
    ShowInfoMsg("Cần nhập thông tin nhóm.");
    groups_->setFocus();
    return false;
  }
  const auto planned = [&](int row) {
    const PlannedExam seen = pairs_[grid_->rowId(row)];
    Edited<PlannedExam> pair{seen, seen};
    pair.now.group = grid_->isChecked(row, "chon") ? group : grid_->text(row, "Nhom").trimmed();
    if (moved_ || pair.now.group != seen.group) pair.now.order = row;
    pair.now.date = ui::DateBox::read(grid_->text(row, "ngaythi"));
    pair.now.duration = grid_->text(row, "thoigianThi");
    pair.now.note = grid_->text(row, "ghichu");
    return pair;
  };
  QList<PlannedExam> moved;
  for (int row = 1; moved_ && row <= grid_->rowCount(); ++row)
    if (!grid_->isRowChanged(row)) moved += planned(row).now;
  const QList<int> changed = changedRows(*grid_);
  storeRows(
      *grid_, changed, planned, [&](QList<Edited<PlannedExam>>& pairs) { exams::saveExamPlan(pairs, moved); },
      [this](int row, const Edited<PlannedExam>& pair) {
        pairs_[grid_->rowId(row)] = pair.seen;
        showPlanned(row, pair.now);
      });
  SetConfig(kLastGroup, group, {}, Scope::User);

  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (moved_ && !changed.contains(row)) pairs_[grid_->rowId(row)].hasExam = true;  // or got it now
    grid_->setRowColours(row, {});
  }
  moved_ = false;
  setChanged(false);
  listGroups(group);
  groups_->setEditText(group);
  return true;
}

const PlannedExam& udeKehoach_thi::chosenPair() const { return pairs_[grid_->rowId(chosenRow(*grid_))]; }

/// The list of an exam is made from the mark sheet.
void udeKehoach_thi::openMarkSheet() {
  const PlannedExam& pair = chosenPair();
  if (GetRight("ql_ndiem") == Right::None) return ShowNoRightMsg();
  runCommand("ql_ndiem", {.kind = pair.classCode.size() == kClassCode ? "lo" : "nh",
                          .code = pair.classCode,
                          .name = GetLopHPInfo(pair.classCode),
                          .courseUnit = pair.unit});
}

void udeKehoach_thi::openLessons() {
  const PlannedExam& pair = chosenPair();
  runCommand("TK_GV_CT",
             {.code = pair.classCode, .courseUnit = pair.unit, .plan = pair.plan, .teacher = pair.teacher});
}

void udeKehoach_thi::move(bool up) {
  MoveGridRow(*grid_, up ? Move::Up : Move::Down);
  if (grid_->rowCount() < 2) return;
  grid_->numberRows();
  moved_ = true;
  setChanged(true);
}

void udeKehoach_thi::print() { ShowReport(*grid_, {.usualTitle = grid_->title()}); }
