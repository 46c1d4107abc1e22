#include "windows/lists/menu/gridcolumns.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/database.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",     "TT",          35,  Cell::RowNumber, grid::Centred},
    {"shown",   "Hiện",        45,  Cell::Check},
    {"caption", "Tiêu đề cột", 260, Cell::Text,      grid::MaxLength(250)},
    {"width",   "Độ rộng",     70,  Cell::Number},
};
// clang-format on

}  // namespace

GridColumns::GridColumns(grid::Grid& grid, const QString& window)
    : grid_(grid), window_(window), list_(new grid::Grid) {
  setWindowTitle("Chọn cột");
  list_->setColumns(kColumns);
  for (const int column : grid.columnOrder()) {
    const grid::Column& about = grid.columnAt(column);
    if (about.caption.isEmpty()) continue;
    const int row = list_->addRow(about.key, column);
    list_->setChecked(row, "shown", !about.hidden);
    list_->setText(row, "caption", QString(about.caption).replace('\n', ' '));
    list_->setNumber(row, "width", about.width);
    list_->setRowChanged(row, false);
  }
  list_->numberRows();

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  const auto add = [&](const QString& caption, Move direction) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ResetRole);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, direction] {
      guarded("GridColumns", [&] { MoveGridRow(*list_, direction); });
      list_->numberRows();
    });
  };
  add("Lên", Move::Up);
  add("Xuống", Move::Down);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(list_);
  layout->addWidget(buttons);
  resize(fontMetrics().averageCharWidth() * 68, fontMetrics().height() * 28);
}

void GridColumns::apply() {
  QList<int> order;
  sql::Transaction transaction(db());
  for (int row = 1; row <= list_->rowCount(); ++row) {
    const int column = int(list_->rowId(row));
    order << column;
    const QString old = QString(grid_.columnAt(column).caption).replace('\n', ' ');
    const QString caption = list_->text(row, "caption").trimmed();
    const bool isNew = !caption.isEmpty() && caption != old;
    if (isNew) KeepColCaption(grid_, window_, list_->rowKey(row), caption);
    grid_.changeColumn(column, [&](grid::Column& changed) {
      if (isNew) changed.caption = caption;
      if (const int width = int(list_->number(row, "width")); width > 0) changed.width = width;
    });
    chooseColumn(grid_, column, list_->isChecked(row, "shown"));
  }
  grid_.setColumnOrder(order);
  KeepColVisibility(grid_, window_);
  transaction.commit();
}
