#include "program/grid/gridcolumns.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>
#include <map>

#include "program/common/database.h"
#include "program/common/gridhelpers.h"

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
  std::multimap<int, int> ordered;  // hidden ones last
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (!grid.columnAt(column).caption.isEmpty())
      ordered.emplace(grid.visualColumn(column) ? grid.visualColumn(column) : grid.columnCount() + 1, column);
  for (const auto& [place, column] : ordered) {
    const grid::Column& about = grid.columnAt(column);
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
      MoveGridRow(*list_, direction);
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
  resize(fontMetrics().averageCharWidth() * 95, fontMetrics().height() * 28);
}

void GridColumns::apply() {
  const auto newCaption = [&](int row) {
    const QString caption = list_->text(row, "caption").trimmed();
    const QString old = grid_.columnAt(int(list_->rowId(row))).caption;
    return caption == QString(old).replace('\n', ' ') ? QString() : caption;
  };
  sql::Transaction transaction(db());
  for (int row = 1; row <= list_->rowCount(); ++row) {
    const QString key = list_->rowKey(row);
    if (const QString caption = newCaption(row); !caption.isEmpty())
      KeepColCaption(grid_, window_, key, caption);
    const grid::Column& old = grid_.columnAt(int(list_->rowId(row)));
    const int width = int(list_->number(row, "width"));
    const bool shown = list_->isChecked(row, "shown");
    if (width != old.width || shown == old.hidden) KeepColVisibility(grid_, window_, key, width, shown);
  }
  transaction.commit();

  for (int row = 1; row <= list_->rowCount(); ++row) {
    const int column = int(list_->rowId(row));
    grid_.changeColumn(column, [&](grid::Column& changed) {
      if (const QString caption = newCaption(row); !caption.isEmpty()) changed.caption = caption;
      if (const int width = int(list_->number(row, "width")); width > 0) changed.width = width;
      changed.hidden = !list_->isChecked(row, "shown");
    });
    grid_.moveColumn(column, 0);  // one after the other to the end gives the order of the list
  }
}
