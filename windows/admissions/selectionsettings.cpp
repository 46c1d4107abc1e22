#include "windows/admissions/selectionsettings.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QPushButton>

#include "grid/ticks.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/texts/names.h"
#include "windows/admissions/boxes.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/listfonts.h"
#include "windows/base/menucall.h"
#include "windows/base/smallboxes.h"

using namespace admissions;
using grid::Cell, grid::Locked, grid::Back;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",   "TT",              40,  Cell::RowNumber},
    {"cot",  "Tên cột dữ liệu", 170, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"vis",  "Hiển thị",        55,  Cell::Check,  Locked},
    {"Sx",   "Ưu tiên sắp xếp", 80,  Cell::Number},
    {"kieu", "Kiểu Sắp xếp",    100, Cell::List},
    {"fi",   "Tìm theo cột",    100, Cell::Text},
    {"dk",   "Điều kiện",       95,  Cell::List,   Back(240, 158, 159)},
    {"Gtri", "Giá trị",         100, Cell::Text,   Back(240, 158, 159)},
};
// clang-format on

constexpr int kMostKeys = 9;

}  // namespace

ts_Xettrungtuyen::ts_Xettrungtuyen(grid::Grid& list, QWidget* parent)
    : QDialog(parent),
      list_(list),
      grid_(new grid::Grid),
      renumber_(tickBox("chkSTT", "Cập nhật lại Số thứ tự")) {
  setWindowTitle("Tuỳ biến xét tuyển");
  grid_->setFont(listFont(ListFont::Rows));
  grid_->setLayoutName("tsXETtrungtuyen");
  grid_->setColumns(kColumns);
  LoadGridLayout(*grid_);
  grid_->setEditable(true);
  grid_->setListItems("kieu", textItems({kAscending, kDescending}));
  grid_->setListItems("dk", textItems({"= ", "> ", ">=", "< ", "<=", kDiffers, kContains}));

  QStringList keys;
  for (int column = 1; column <= list.columnCount(); ++column) keys += list.columnAt(column).key;
  seen_ = LoadSelectionSettings(keys);
  for (const QString& key : std::as_const(keys)) {
    const int row = grid_->addRow(key);
    const ColumnRule rule = seen_.value(key);
    grid_->setText(row, "cot", list.columnAt(key).caption);
    grid_->setChecked(row, "vis", !list.columnAt(key).hidden);
    grid_->setRowVisible(row, !list.columnAt(key).hidden);
    grid_->setText(row, "Sx", rule.priority);
    grid_->setCell(row, "kieu", rule.direction, rule.direction);
    grid_->setText(row, "fi", rule.sought);
    grid_->setCell(row, "dk", rule.sign, rule.sign);
    grid_->setText(row, "Gtri", rule.value);
  }
  grid_->numberRows();
  connect(grid_, &grid::Grid::changed, this, &ts_Xettrungtuyen::followEdit);
  connect(grid_, &grid::Grid::menuRequested, this, [this](int, int column, QPoint at) {
    openGridMenu({*grid_, column, Right::All, metaObject()->className(), at});
  });
  addButtons();
  resize(fontMetrics().averageCharWidth() * 120, fontMetrics().height() * 36);
}

void ts_Xettrungtuyen::addButtons() {
  auto* line = new QHBoxLayout;
  line->addWidget(renumber_, 1);
  const auto add = [&](const char* caption, const std::function<void()>& run) {
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    line->addWidget(button);
    connect(button, &QPushButton::clicked, this, [this, run] { guarded(metaObject()->className(), run); });
  };
  add("Lọc dữ liệu", [this] { ApplySelectionConditions(); });
  add("Reset", [this] { emit reset(); });
  add("Đóng", [this] {
    SaveSelectionSettings(rules(), seen_);
    accept();
  });
  auto* column = new QVBoxLayout(this);
  column->addWidget(grid_, 1);
  column->addLayout(line);
}

/// A priority and a direction go together: whichever is given first brings the other along.
void ts_Xettrungtuyen::followEdit(int row, int column) {
  const bool hasPriority = grid_->number(row, "Sx") > 0, hasDirection = !grid_->text(row, "kieu").isEmpty();
  if (column == grid_->column("Sx") && hasPriority && !hasDirection)
    grid_->setCell(row, "kieu", kAscending, kAscending);
  if (column != grid_->column("kieu") || !hasDirection || hasPriority) return;
  double last = 0;
  for (int other = 1; other <= grid_->rowCount(); ++other) last = std::max(last, grid_->number(other, "Sx"));
  grid_->setNumber(row, "Sx", last + 1);
}

ColumnRules ts_Xettrungtuyen::rules() const {
  ColumnRules rules;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    rules[grid_->rowKey(row)] = {grid_->text(row, "Sx"), grid_->text(row, "kieu"), grid_->text(row, "fi"),
                                 grid_->text(row, "dk"), grid_->text(row, "Gtri")};
  return rules;
}

/// Ticks have names, "Nam" and "Có"; their cells hold "1" and "0".
ColumnRule inTicks(ColumnRule rule, const grid::Column& column) {
  for (QString* asked : {&rule.sought, &rule.value})
    if (const std::optional<bool> tick = grid::tickCalled(column, asked->trimmed());
        tick && !asked->isEmpty())
      *asked = QString::number(*tick);
  return rule;
}

QSet<QString> failing(const grid::Grid& list, const ColumnRules& conditions) {
  QSet<QString> failed;
  for (int column = 1; column <= list.columnCount(); ++column) {
    const grid::Column& about = list.columnAt(column);
    if (about.hidden) continue;
    ColumnRule rule = conditions.value(about.key);
    if (about.kind == Cell::Check) rule = inTicks(rule, about);
    const bool isBirthDate = isField(about.key, {"ngaySinh"});
    for (int row = 1; row <= list.rowCount(); ++row) {
      const QString text = list.shownText(row, column);
      const std::optional<double> number =
          about.kind == Cell::Number ? std::optional(list.number(row, column)) : std::nullopt;
      if (!(isBirthDate ? rule.passesBirthDate(text) : rule.passes(text, number))) failed += list.rowKey(row);
    }
  }
  return failed;
}

void ts_Xettrungtuyen::ApplySelectionConditions() {
  emit conditionsChosen(rules());
  SortByPriorities();
  if (renumber_->isChecked()) list_.numberRows();
}

void ts_Xettrungtuyen::SortByPriorities() {
  QList<int> rows;
  for (int priority = 1; priority <= kMostKeys && rows.size() == priority - 1; ++priority)
    for (int row = 1; row <= grid_->rowCount() && rows.size() < priority; ++row)
      if (grid_->number(row, "Sx") == priority) rows += row;
  // One key after the other from the last, since names have an order of their own.
  for (const int row : rows | std::views::reverse) {
    const QString key = grid_->rowKey(row);
    list_.sort({{key, grid_->text(row, "kieu") != kAscending}},
               isField(key, {"Hoten"}) ? NameSortKey : grid::Grid::TextOrder());
  }
}
