#include "windows/shared/pickers/classpicker.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "widgets/dialogbuttons.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/headingrows.h"

using catalog::DiagramRow;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TT",   " ",          75,  Cell::Text,   grid::Locked},
    {"KN",   "Khoa/Ngành", 415, Cell::Text,   grid::Locked},
    {"SL",   "Số lượng",   60,  Cell::Number, grid::Locked},
    {"chon", "Chọn",       50,  Cell::Check,  grid::Back(255, 224, 192)},
};
// clang-format on

}  // namespace

udeKH_NganhLop::udeKH_NganhLop(const QList<DiagramRow>& rows, Numbers numbers) : grid_(new grid::Grid) {
  using Kind = DiagramRow::Kind;
  setWindowTitle("Sơ đồ ngành - lớp");
  grid_->setLayoutName("KH_NganhLop");
  grid_->setColumns(kColumns);
  grid_->setColumnVisible("SL", numbers == Numbers::Shown);
  grid_->setEditable(true);
  char unitLetter = 'A';
  int major = 0;
  for (const DiagramRow& one : rows) {
    const int row = grid_->addRow(one.code);
    switch (one.kind) {
      case Kind::Unit:
        major = 0;
        grid_->setRowLevel(row, grid::Group1);
        grid_->setRowColours(row, kHeadingRow);
        grid_->setText(row, "TT", QString(QChar(unitLetter++)));
        grid_->setText(row, "KN", numbers == Numbers::Shown ? one.code + " - " + one.name : one.name);
        break;
      case Kind::Major:
        grid_->setRowLevel(row, grid::Group2);
        grid_->setText(row, "TT", QString::number(++major));
        grid_->setText(row, "KN", '(' + one.code + ") " + one.name);
        break;
      case Kind::Cohort:
        grid_->setRowLevel(row, grid::Group3);
        grid_->setText(row, "KN", "    + " + one.name);
        break;
      case Kind::Class:
        grid_->setRowLevel(row, grid::Group4);
        grid_->setCell(row, "KN", "        - " + one.code + " - " + one.name, one.name);
        grid_->setNumber(row, "SL", one.students);
    }
    if (!isClass(row)) standForOthers(*grid_, row);
  }
  grid_->setCurrentCell(1, "chon");
  connect(grid_, &grid::Grid::changed, this, &udeKH_NganhLop::spreadTick);

  auto* buttons = ui::closingButtons(*this, "Chọn", "Đóng");
  auto* content = new QVBoxLayout(this);
  content->addWidget(grid_);
  content->addWidget(buttons);
  resize(640, 560);
}

/// A tick on a heading goes to everything under it.
void udeKH_NganhLop::spreadTick(int row) {
  fillUnder(*grid_, row, "chon");
  TickHeadings(*grid_, "chon");
}

void udeKH_NganhLop::tick(const QStringList& classes) {
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (isClass(row)) grid_->setChecked(row, "chon", classes.contains(grid_->rowKey(row)));
  TickHeadings(*grid_, "chon");
}

bool udeKH_NganhLop::isClass(int row) const { return grid_->rowLevel(row) == grid::Group4; }

udeKH_NganhLop::Choice udeKH_NganhLop::ChonLop() const {
  Choice choice;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!isClass(row) || !grid_->isChecked(row, "chon")) continue;
    choice.codes.append(grid_->rowKey(row));
    choice.names.append(grid_->code(row, "KN"));
    choice.students += int(grid_->number(row, "SL"));
  }
  return choice;
}
