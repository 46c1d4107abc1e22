#include "windows/plans/hoursplit.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/grades/formulas/formula.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "windows/base/gridhelpers.h"

using grid::Cell, grid::Format, grid::Locked;
using namespace plans;

namespace {

// The mark columns stand before the last two.
// clang-format off
const grid::Column kColumns[] = {
    {"~stt",    "TT",                30,  Cell::RowNumber},
    {"magv",    "Mã GV",             65,  Cell::Text,   Locked},
    {"hoten",   "Họ và Tên",         165, Cell::List},
    {"ChucVu",  "Chức vụ",           100, Cell::Text,   Locked},
    {"LT",      "Số giờ LT",         48,  Cell::Number, Format("0.0")},
    {"TH",      "Số giờ TH",         48,  Cell::Number, Format("0.0")},
    {"SoSV",    "Số Sinh viên",      55,  Cell::Number},
    {"rade",    "Ra đề thi",         45,  Cell::Number, Format("0.0")},
    {"coithi",  "Coi thi",           40,  Cell::Number, Format("0.0")},
    {"chamthi", "Chấm thi",          45,  Cell::Number, Format("0.0")},
    {"khac",    "Khác",              40,  Cell::Number, Format("0.0")},
    {"Them",    "Cho phép thêm cột", 65,  Cell::Check},
    {"GhiChu",  "Ghi chú",           120, Cell::Text,   grid::MaxLength(250)},
};

constexpr std::pair<const char*, double Share::*> kNumbers[] = {
    {"LT", &Share::theory},    {"TH", &Share::practice},         {"SoSV", &Share::students},
    {"rade", &Share::setting}, {"coithi", &Share::invigilating}, {"chamthi", &Share::marking},
    {"khac", &Share::other}};
// clang-format on

QList<grid::Column> columnsWith(const QList<MarkColumn>& marks) {
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  for (const MarkColumn& mark : marks) {
    grid::Column column(mark.key(), mark.caption, 52, Cell::Check, grid::Group("Khóa cột điểm"));
    column.back = !mark.isAdded                   ? QColor(0xe7f0ee)
                  : mark.key().startsWith("KDZZ") ? QColor(0xffc0c0)
                                                  : QColor(0xc0ffc0);
    columns.insert(columns.size() - 2, column);
  }
  return columns;
}

/// What is wrong with the unit's formula, if anything.
QString faultOf(const Split& split) {
  if (GetHocPhanInfo(split.row.unit).formula.isEmpty()) return "Chưa xác định cấu trúc điểm của học phần này";
  for (const MarkColumn& column : split.columns) try {
      if (!column.formula.isEmpty()) grades::Formula{column.formula};
    } catch (const grades::FormulaError&) {
      return "Công thức điểm có lỗi: " + column.formula;
    }
  return {};
}

}  // namespace

// clang-format off
const ToolOf<udeKeHoach_Phantiet> udeKeHoach_Phantiet::kTools[] = {
    {"save",  "Lưu",  "save",   Right::Edit, &udeKeHoach_Phantiet::saveShares},
    {"add",   "Thêm", "add",    Right::Edit, &udeKeHoach_Phantiet::addTeacher},
    {"del",   "Xóa",  "delete", Right::Edit, &udeKeHoach_Phantiet::removeTeacher},
    {"close", "Xong", "close",  Right::None, &udeKeHoach_Phantiet::finish, true},
};
// clang-format on

udeKeHoach_Phantiet::udeKeHoach_Phantiet(qint64 planRow, int students)
    : ChildWindow("Danh sách giảng viên", GetRight(kPlanRights)),
      split_(loadSplit(planRow)),
      students_(students),
      positions_(staffPositions()),
      grid_(addGrid("udeKH_GVien", columnsWith(split_.columns))) {
  setTools(kTools);
  setContent(grid_);
  resize(grid_->fontMetrics().averageCharWidth() * 175, grid_->fontMetrics().height() * 20);
  const CourseUnit unit = GetHocPhanInfo(split_.row.unit);
  grid_->setTitle("Tên môn học: " + unit.name + ",  Lớp: " + GetLopHPInfo(split_.row.classCode) +
                  QString(", Số ĐVHT (Hệ số): %1, Số giờLT: %2/TH: %3")
                      .arg(unit.credits)
                      .arg(unit.theoryHours)
                      .arg(unit.practiceHours));
  grid_->setFrozen(0, 3);
  grid_->setListItems("hoten", staffItems());
  grid_->setListCaptions("hoten", {"Họ và tên", "Mã GV", "Đơn vị"});
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column == grid_->column("hoten")) showTeacher(row, grid_->code(row, column));
  });
  if (const QString fault = faultOf(split_); !fault.isEmpty()) ShowErrorMsg(fault);
  load(split_.shares);
}

void udeKeHoach_Phantiet::load(const QList<TeacherShare>& shares) {
  grid_->clear();
  for (const TeacherShare& share : shares) showShare(share);
  if (shares.isEmpty()) addTeacher();
  setChanged(false);
}

void udeKeHoach_Phantiet::showShare(const TeacherShare& share) {
  const int row = grid_->addRow({}, share.id);
  showTeacher(row, share.teacher);
  for (const auto& [column, field] : kNumbers)
    if (share.*field > 0) grid_->setNumber(row, column, share.*field);
  for (const MarkColumn& column : std::as_const(split_.columns))
    grid_->setChecked(row, column.key(), share.locked.contains(column.key()));
  grid_->setChecked(row, "Them", share.mayAddColumns);
  grid_->setText(row, "GhiChu", share.note);
  grid_->numberRows();
}

void udeKeHoach_Phantiet::showTeacher(int row, const QString& teacher) {
  grid_->setText(row, "magv", teacher);
  grid_->setCell(row, "hoten", GetHoTenGV(teacher), teacher);
  grid_->setText(row, "ChucVu", positions_.value(teacher));
}

/// Where locks hold for the whole class the last row's count, so a new row must not open them unasked.
void udeKeHoach_Phantiet::addTeacher() {
  const CourseUnit unit = GetHocPhanInfo(split_.row.unit);
  showShare({{.theory = unit.theoryHours, .practice = unit.practiceHours, .students = double(students_)},
             split_.lockedForAll});
  grid_->setCurrentCell(grid_->rowCount(), "hoten");
  grid_->setFocus();
}

void udeKeHoach_Phantiet::removeTeacher() {
  const int row = chosenRow(*grid_);
  if (!AskLoss("Chắc chắn xóa dòng này?" + RowNames(*grid_, {row}, "hoten"))) return;
  const auto listed = std::ranges::find(split_.shares, grid_->rowId(row), &Share::id);
  if (listed != split_.shares.end()) deleteShare(split_.row, *listed);
  grid_->removeRow(row);
  grid_->numberRows();
  emit stored();
}

bool udeKeHoach_Phantiet::save() {
  Edited<Split> split{split_, {split_.row, split_.columns}};
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    TeacherShare share{{.id = grid_->rowId(row),
                        .teacher = grid_->text(row, "magv"),
                        .mayAddColumns = grid_->isChecked(row, "Them"),
                        .note = grid_->text(row, "GhiChu")}};
    for (const auto& [column, field] : kNumbers) share.*field = grid_->number(row, column);
    for (const MarkColumn& column : std::as_const(split_.columns))
      if (grid_->isChecked(row, column.key())) share.locked += column.key();
    split.now.shares += share;
  }
  try {
    saveSplit(split);
  } catch (const Overtaken&) {
    split_.shares = split.seen.shares;
    load(split.now.shares);
    setChanged(true);
    throw;
  }
  const Split now = loadSplit(split_.row.id);
  split_.shares = now.shares;
  split_.lockedForAll = now.lockedForAll;
  load(split_.shares);
  emit stored();
  return true;
}
