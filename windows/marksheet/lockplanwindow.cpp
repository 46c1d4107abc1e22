#include "windows/marksheet/lockplanwindow.h"

#include <QCheckBox>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/grades/formulas/markrow.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planrows.h"
#include "system/clock.h"
#include "system/numberformat.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"
#include "windows/base/storedrows.h"
#include "windows/marksheet/markcells.h"

using grid::Cell;
using grid::Locked;
using marksheet::Assignment;
using Plan = udeKeHoach_Diem;

namespace {

constexpr char kAll[] = "Chon", kAddsTests[] = "Them";
constexpr grid::Trait kPink = grid::Back(240, 158, 159);
constexpr int kMostTerms = 10;
const QColor kLockable(255, 248, 150);

// The mark columns stand between the two tables, and so do the terms.
// clang-format off
const QList<grid::Column> kAssignmentColumns{
    {"~stt",   "TT",             72,  Cell::Text,   Locked},
    {"Lop",    "Tên lớp",        220, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"magv",   "Mã GV",          62,  Cell::Text,   Locked},
    {"GV",     "Tên giảng viên", 140, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"ChucVu", "Chức vụ",        105, Cell::Text,   Locked},
    {"LT",     "Số giờ LT",      42,  Cell::Number},
    {"TH",     "Số giờ TH",      42,  Cell::Number},
    {"SoSV",   "Số Sinh viên",   42,  Cell::Number},
    {kAll,     "Chọn",           42,  Cell::Check,  kPink},
};
const QList<grid::Column> kLastAssignmentColumns{
    {kAddsTests, "Cho phép thêm cột",     60,  Cell::Check, grid::Back(255, 224, 192)},
    {"ngay",     "Ngày nhập điểm online", 110, Cell::Text,  Locked},
};
const QList<grid::Column> kClassColumns{
    {"TT", " ",              60,  Cell::Text, Locked},
    {"KN", "Khoa/Ngành/Lớp", 350, Cell::Text, Locked, grid::Names(grid::RowName::Title)},
};
const QList<grid::Column> kLastClassColumns{
    {"TN",     "Tốt nghiệp", 55,  Cell::Check, kPink},
    {"GhiChu", "Ghi chú",    160, Cell::Text,  Locked},
};
// clang-format on

QString hours(double number) { return number > 0 ? sys::formatNumber(number, {}) : QString(); }

/// "RL3" locks "3".
QString itemOf(const QString& column) { return column.startsWith("RL") ? column.mid(2) : column; }

}  // namespace

// clang-format off
const ToolOf<Plan> Plan::kTools[] = {
    {"open",   "Đọc dữ liệu theo học phần",          "refresh", Right::None,  &Plan::open<Mode::ByUnit>},
    {"open1",  "Đọc dữ liệu theo lớp",               "class",   Right::None,  &Plan::open<Mode::ByClass>, true},
    {"openrl", "Quản lý điểm rèn luyện, Tốt nghiệp", "diploma", Right::None,  &Plan::open<Mode::Conduct>, true},
    {"save",   "Lưu thông tin thay đổi",             "save",    Right::Edit,  &Plan::saveAndShow,         true},
    {"bo",     "Không chọn tất cả (Dòng)",           "unlock",  Right::Edit,  &Plan::untickRows,          true},
    {"chon",   "Chọn tất cả (Dòng)",                 "lock",    Right::Edit,  &Plan::tickRows,            true},
    {"copy",   "Copy theo cột (Vùng chọn)",          "copy",    Right::Edit,  &Plan::copyTick,            true},
    {"help",   "Trợ giúp",                           "help",    Right::Print, &Plan::help,                true},
};
// clang-format on

Plan::udeKeHoach_Diem(const TreeChoice& node)
    : ChildWindow("Kế hoạch nhập điểm", GetRight(marksheet::kLockCommand)),
      node_(node.code),
      cboKH_(new ui::ComboList),
      cboMon_(new ui::ComboList),
      byTeacher_(new QCheckBox("Sắp xếp theo giáo viên")),
      restudy_(new QCheckBox("Xem khóa điểm học lại")) {
  setTools(kTools);
  grid_ = addGrid("udeKH_diem", kAssignmentColumns);
  cboKH_->setObjectName("cboKH");
  cboKH_->setItems(FillKeHoach());
  cboKH_->selectKey(plans::planAt(sys::today()).code);
  cboMon_->setHeader({"Tên học phần", "Viết tắt", "Mã"});
  cboMon_->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
  addChoices({{"Kế hoạch:", cboKH_}, {"Học phần:", cboMon_}, {"", byTeacher_}, {"", restudy_}});
  setContent(grid_);

  const auto readAgain = [this] {
    safely([&] {
      if (!mayLeaveRows()) return;
      if (sender() == cboKH_) listUnits();
      load(mode_ == Mode::Conduct ? Mode::ByClass : mode_);
    });
  };
  for (ui::ComboList* list : {cboKH_, cboMon_}) connect(list, &ui::ComboList::chosen, this, readAgain);
  for (QCheckBox* box : {byTeacher_, restudy_}) connect(box, &QCheckBox::clicked, this, readAgain);
  connect(grid_, &grid::Grid::changed, this, &Plan::spread);
  listUnits();
  if (cboKH_->currentIndex() >= 0) load(mode_);
}

void Plan::choose(const TreeChoice& node) {
  node_ = node.code;
  load(mode_);
}

void Plan::listUnits() {
  QMap<QString, ui::ComboItem> units;
  if (!cboKH_->currentKey().isEmpty())
    for (const plans::PlanRow& row :
         plans::planRows(plans::ofPlan(cboKH_->currentKey()) && visibleCodes("w.Malop"))) {
      const CourseUnit unit = GetHocPhanInfo(row.unit);
      units[unit.name + unit.code] = {.text = unit.name, .key = row.unit, .more = {unit.shortName, row.unit}};
    }
  cboMon_->setItems(withAll(units.values()));
  cboMon_->setCurrentIndex(0);
}

void Plan::load(Mode mode) {
  if (!mayLeaveRows()) return;
  if (const TreeChoice now = currentChoice ? currentChoice() : TreeChoice(); !now.code.isEmpty())
    node_ = now.code;
  if (mode != Mode::Conduct && cboKH_->currentKey().isEmpty() && node_.size() != kClassCode)
    return ShowInfoMsg("Chọn học kỳ.");
  mode_ = mode;
  for (const char* tool : {"bo", "chon", "copy"}) toolBar().setVisible(tool, mode != Mode::Conduct);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  mode == Mode::Conduct ? loadConductLocks() : loadMarkLocks();
  setChanged(false);
}

int Plan::addHeading(int level, const QString& number, const QString& text) {
  const int row = grid_->addRow();
  grid_->setRowLevel(row, level);
  grid_->setText(row, 1, number);
  grid_->setText(row, 2, text);
  grid_->setRowFont(row, listFont(ListFont::Heading));
  grid_->setRowColours(row, marksheet::colour::kNeutral);
  grid_->setRowLocked(row);
  for (int column = 1; column <= grid_->columnCount(); ++column)
    if (grid_->columnAt(column).kind == Cell::Check) grid_->setCellLocked(row, column, false);
  return row;
}

QList<grid::Column> Plan::markColumns() const {
  // Tests first, then the components by their weights.
  std::map<std::tuple<int, double, QString>, QString> captions;
  for (const Assignment& assignment : assignments_)
    for (const marksheet::LockableColumn& column : assignment.columns) {
      const int test = grades::testCoefficient(column.key);
      captions.try_emplace({test > 0 ? test : 3, GetTrongSoTieuThuc(column.key).toDouble(), column.key},
                           column.caption);
    }
  QList<grid::Column> columns;
  for (const auto& [order, caption] : captions)
    columns.append({std::get<2>(order), caption, 44, Cell::Check});
  return columns;
}

void Plan::loadMarkLocks() {
  const bool byUnit = mode_ == Mode::ByUnit;
  study_ = restudy_->isChecked() ? grades::Study::Again : grades::Study::First;
  assignments_ =
      marksheet::loadAssignments({cboKH_->currentKey(), node_, cboMon_->currentKey(), byUnit, study_});
  const auto groupOf = [&](const Assignment& one) {
    return byUnit ? GetHocPhanInfo(one.unit).name + one.unit : one.owner;
  };
  std::ranges::stable_sort(assignments_, {}, [&](const Assignment& one) {
    return std::pair(groupOf(one), byTeacher_->isChecked() ? one.teacher : QString());
  });

  QList<grid::Column> columns = kAssignmentColumns + markColumns() + kLastAssignmentColumns;
  if (!byUnit) columns[1].caption = "Lớp / Học phần";
  if (byTeacher_->isChecked()) std::swap(columns[1].caption, columns[3].caption);
  grid_->setLayoutName("udeKH_diem");
  setColumns(*grid_, columns);
  grid_->setTitle(QString("KHÓA ĐIỂM HỌC PHẦN") + (restudy_->isChecked() ? " (HỌC LẠI)" : ""));
  grid_->setFrozen(1, 2);
  grid_->setText(addHeading(grid::Heading, {}, {}), "GV", "Chọn");

  int groups = 0, number = 0;
  for (qsizetype i = 0; i < assignments_.size(); ++i) {
    const Assignment& one = assignments_[i];
    if (i == 0 || groupOf(one) != groupOf(assignments_[i - 1])) {
      const CourseUnit unit = GetHocPhanInfo(one.unit);
      addHeading(grid::Group1, QString::number(++groups),
                 byUnit ? unit.name + " [" + unit.shortName + ']' : GetLopHPInfo(one.owner));
      number = 0;
    }
    addAssignment(i, ++number);
  }
}

void Plan::addAssignment(qsizetype index, int number) {
  const Assignment& one = assignments_[index];
  // By units it is another list than by classes: nobody is to look there for the line that came next here.
  const QString place = mode_ == Mode::ByUnit ? one.unit + '/' + one.owner : one.owner + '/' + one.unit;
  const int row = grid_->addRow(place + '/' + one.teacher, index + 1);
  grid_->setRowLevel(row, grid::Group2);
  QString first = mode_ == Mode::ByUnit ? GetLopHPInfo(one.owner) : GetHocPhanInfo(one.unit).name;
  QString second = GetHoTenGV(one.teacher);
  if (byTeacher_->isChecked()) std::swap(first, second);
  grid_->setText(row, "~stt", QString::number(number));
  grid_->setCell(row, "Lop", number > 1 && grid_->code(row - 1, "Lop") == first ? "   -   " : first, first);
  grid_->setText(row, "magv", one.teacher);
  grid_->setText(row, "GV", second);
  grid_->setText(row, "ChucVu", one.position);
  showEntries(row, one);
  grid_->setText(row, "ngay", one.enteredOnline);
  for (const char* ofTeacher : {"LT", "TH", "SoSV", kAddsTests})
    grid_->setCellLocked(row, ofTeacher, one.share == 0);
  for (int column = grid_->column(kAll) + 1; column < grid_->column(kAddsTests); ++column)
    grid_->setCellLocked(row, column, true);
  for (const marksheet::LockableColumn& column : one.columns) {
    grid_->setCellLocked(row, column.key, false);
    grid_->setCellColours(row, column.key, kLockable);
  }
}

void Plan::showEntries(int row, const Assignment& one) {
  grid_->setText(row, "LT", hours(one.theory));
  grid_->setText(row, "TH", hours(one.practice));
  grid_->setText(row, "SoSV", hours(one.students));
  grid_->setChecked(row, kAddsTests, one.addsTests);
  for (const marksheet::LockableColumn& column : one.columns)
    grid_->setChecked(row, column.key, one.locked.contains(column.key));
}

void Plan::loadConductLocks() {
  classes_ = marksheet::loadConductLocks(node_);
  int terms = 0;
  for (const marksheet::ClassLocks& one : std::as_const(classes_))
    terms = std::max(terms, GetSoHocKyNganh(one.code));
  terms = std::min(terms, kMostTerms);
  QList<grid::Column> columns = kClassColumns;
  for (int term = 1; term <= terms; ++term)
    columns.append({QString("RL%1").arg(term), QString("Học kỳ %1").arg(term), 44, Cell::Check});
  grid_->setLayoutName("KhoaDiem_RL_TN");
  setColumns(*grid_, columns + kLastClassColumns);
  grid_->setTitle("KHÓA ĐIỂM RÈN LUYỆN, TỐT NGHIỆP");
  grid_->setFrozen(0, 0);

  int faculties = 0, majors = 0;
  for (qsizetype i = 0; i < classes_.size(); ++i) {
    const marksheet::ClassLocks& one = classes_[i];
    if (i == 0 || one.faculty != classes_[i - 1].faculty) {
      addHeading(grid::Group1, QChar('A' + faculties++), GetTenDonViMa(one.faculty));
      majors = 0;
    }
    if (i == 0 || one.major != classes_[i - 1].major)
      addHeading(grid::Group2, QString::number(++majors),
                 '(' + one.major + ") " + GetTenNganh(one.major, true));
    const int row = grid_->addRow(one.code, i + 1);
    grid_->setRowLevel(row, grid::Group4);
    grid_->setText(row, "KN", "        - " + one.code + " - " + one.name);
    grid_->setText(row, "GhiChu", one.note);
    grid_->setChecked(row, "TN", one.locked.contains("TN"));
    for (int term = 1; term <= terms; ++term) {
      const QString key = QString("RL%1").arg(term);
      if (term <= GetSoHocKyNganh(one.code)) {
        grid_->setChecked(row, key, one.locked.contains(itemOf(key)));
      } else {
        grid_->setCellLocked(row, key, true);
        grid_->setCellColours(row, key, QColor(192, 192, 192));
      }
    }
  }
}

/// A tick in a heading goes to the rows under it, one in "Chọn" to all locks of its rows.
void Plan::spread(int row, int column) {
  if (grid_->columnAt(column).kind != Cell::Check) return;
  const bool on = grid_->isChecked(row, column), across = grid_->columnAt(column).key == kAll;
  for (const int below : QList<int>{row} + rowsUnder(*grid_, row))
    for (int one = column; one == column || (across && one < grid_->column(kAddsTests)); ++one)
      tick(below, one, on);
}

void Plan::tick(int row, int column, bool on) {
  if (grid_->isCellLocked(row, column) || !grid_->isEditable()) return;
  grid_->setChecked(row, column, on);
  setChanged(true);
}

void Plan::tickSelected(bool on) {
  if (mode_ == Mode::Conduct) return;
  for (const int row : chosenRows(*grid_))
    for (int column = grid_->column(kAll); column <= grid_->column(kAddsTests); ++column)
      tick(row, column, on);
}

void Plan::copyTick() {
  const int column = grid_->currentColumn();
  if (column == 0 || grid_->columnAt(column).kind != Cell::Check) return;
  QList<grid::Grid::Edit> edits;
  for (const int row : grid_->selectedRows())
    edits.append({row, column, grid_->isChecked(grid_->currentRow(), column) ? "1" : "0"});
  grid_->editCells(edits);
}

void Plan::saveConduct() {
  QList<marksheet::ConductLock> locks;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowId(row) == 0) continue;
    const marksheet::ClassLocks& stored = classes_[grid_->rowId(row) - 1];
    for (int column = grid_->column("KN") + 1; column <= grid_->column("TN"); ++column)
      if (const QString item = itemOf(grid_->columnAt(column).key);
          !grid_->isCellLocked(row, column) && grid_->isChecked(row, column) != stored.locked.contains(item))
        locks.append({stored.code, item, grid_->isChecked(row, column)});
  }
  marksheet::saveConductLocks(locks);
}

void Plan::saveAssignments() {
  const auto edited = [this](int row) {
    const Assignment& seen = assignments_[grid_->rowId(row) - 1];
    Edited<Assignment> edit{seen, seen};
    edit.now.theory = grid_->number(row, "LT");
    edit.now.practice = grid_->number(row, "TH");
    edit.now.students = grid_->number(row, "SoSV");
    edit.now.addsTests = grid_->isChecked(row, kAddsTests);
    edit.now.locked.clear();
    for (const marksheet::LockableColumn& column : seen.columns)
      if (grid_->isChecked(row, column.key)) edit.now.locked += column.key;
    return edit;
  };
  QList<int> rows;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowId(row) > 0)
      if (const Edited<Assignment> edit = edited(row); edit.now != edit.seen) rows += row;
  storeRows(
      *grid_, rows, edited,
      [this](QList<Edited<Assignment>>& edits) { marksheet::saveAssignments(edits, study_); },
      [this](int row, const Edited<Assignment>& edit) {
        assignments_[grid_->rowId(row) - 1] = edit.seen;
        showEntries(row, edit.now);
      });
}

bool Plan::save() {
  mode_ == Mode::Conduct ? saveConduct() : saveAssignments();
  setChanged(false);
  return true;
}

void Plan::saveAndShow() {
  save();
  load(mode_);
}

void Plan::help() {
  ShowInfoMsg(
      "Chức năng này dùng để quản lý việc nhập điểm.\nQUY ƯỚC:\n  - Không chọn: được phép nhập điểm.\n"
      "  - Có chọn: Khóa điểm, ko nhập được điểm.");
}
