#include "windows/attendance/conduct/onlinelocklist.h"

#include <QRadioButton>

#include "rules/common/codes.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "widgets/datebox.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"TT",     " ",                    80,  Cell::Text, Locked},
    {"KN",     "Khoa/Ngành/Lớp(Khoá)", 250, Cell::Text, Locked, grid::Names(grid::RowName::Title)},
    {"ngayBD", "Ngày BĐ",              80,  Cell::Date, Locked},
    {"NgayKT", "Ngày KT",              80,  Cell::Date, Locked},
};
// clang-format on

constexpr char kDate[] = "dd/MM/yyyy";
const QColor kFaculty(221, 231, 250);

QString termKey(int term) { return "HK0" + QString::number(term); }

QList<grid::Column> allColumns() {
  QList<grid::Column> columns = kColumns;
  for (int term = 1; term <= attendance::kOnlineTerms; ++term)
    columns.append({termKey(term), "HK " + QString::number(term), 84, Cell::Date});
  return columns;
}

}  // namespace

// clang-format off
const ToolOf<RL_QuanlyNhapDiem> RL_QuanlyNhapDiem::kTools[] = {
    {"open", "Mở danh sách",  "refresh", Right::None, &RL_QuanlyNhapDiem::open},
    {"save", "Lưu khóa điểm", "save",    Right::Edit, &RL_QuanlyNhapDiem::saveList, false, "Lưu khóa điểm rèn luyện"},
};
// clang-format on

RL_QuanlyNhapDiem::RL_QuanlyNhapDiem(const TreeChoice& node)
    : ChildWindow("Quản lý nhập điểm rèn luyện online", GetRight("rl_quantri")),
      grid_(addGrid("rlQuantrinhapdiem", allColumns())),
      byCohort_(new QRadioButton("Theo khóa")),
      byYear_(new QRadioButton("Theo năm")) {
  setTools(kTools);
  grid_->setFrozen(0, 2);
  byCohort_->setChecked(true);
  addChoices({{"", byCohort_}, {"", byYear_}});
  setContent(grid_);
  connect(byCohort_, &QRadioButton::toggled, this, [this] {
    safely([this] {
      if (mayLeaveRows()) load();
    });
  });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) { fillUnder(*grid_, row, column); });
  choose(node);
}

void RL_QuanlyNhapDiem::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  if (node.code.size() <= kClassCode) node_ = node.code;
  load();
}

void RL_QuanlyNhapDiem::load() {
  const QList<attendance::LockedFaculty> faculties = attendance::loadOnlineLocks(node_);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  seen_.clear();
  char letter = 'A';
  for (const attendance::LockedFaculty& faculty : faculties) {
    grid_->setRowColours(addHeading(grid::Group1, QChar(letter++), faculty.name), kFaculty);
    int number = 0;
    for (const attendance::LockedMajor& major : faculty.majors) addMajor(major, ++number);
  }
  setChanged(false);
}

int RL_QuanlyNhapDiem::addHeading(int level, const QString& number, const QString& text) {
  const int row = addLine(level, number, text);
  standForOthers(*grid_, row);
  return row;
}

int RL_QuanlyNhapDiem::addLine(int level, const QString& number, const QString& text) {
  const int row = grid_->addRow();
  grid_->setRowLevel(row, level);
  grid_->setText(row, "TT", number);
  grid_->setText(row, "KN", text);
  return row;
}

void RL_QuanlyNhapDiem::addMajor(const attendance::LockedMajor& major, int number) {
  addHeading(grid::Group2, "  " + QString::number(number), major.name);
  QMap<QString, QList<attendance::LockedClass>> groups;
  for (const attendance::LockedClass& one : major.classes)
    groups[byCohort_->isChecked() ? "    + " + cohortTitle(one.cohort) : "    + Năm " + cohortOf(one.code)] +=
        one;
  for (const auto& [group, classes] : groups.asKeyValueRange()) {
    grid_->setRowColours(addHeading(grid::Group3, {}, group), {}, Qt::blue);
    for (const attendance::LockedClass& one : std::as_const(classes)) {
      const int row = addLine(grid::Group4, {}, "        - " + one.name + " (" + one.cohort + ')');
      grid_->setRowKey(row, one.code);
      grid_->setText(row, "ngayBD", one.begins.toString(kDate));
      grid_->setText(row, "NgayKT", one.ends.toString(kDate));
      for (const auto& [term, day] : one.dates.asKeyValueRange())
        grid_->setText(row, termKey(term), day.toString(kDate));
      seen_.insert(one.code, one.dates);
    }
  }
}

bool RL_QuanlyNhapDiem::save() {
  QMap<QString, attendance::LockDates> changed;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const QString classCode = grid_->rowKey(row);
    for (int term = 1; term <= attendance::kOnlineTerms && !classCode.isEmpty(); ++term)
      if (const QDate day = ui::DateBox::read(grid_->text(row, termKey(term)));
          day != seen_[classCode].value(term))
        changed[classCode].insert(term, day);
  }
  attendance::saveOnlineLocks(changed);
  load();
  return true;
}
