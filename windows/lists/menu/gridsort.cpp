#include "windows/lists/menu/gridsort.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

#include "grid/listing.h"
#include "widgets/combolist.h"
#include "windows/lists/menu/gridactions.h"

GridSort::GridSort(const grid::Grid& grid, int column) {
  setWindowTitle("Sắp xếp");
  ui::ComboItems columns{{.text = "(không)", .number = 0}};
  for (const int shown : shownColumns(grid))
    if (const grid::Column& about = grid.columnAt(shown); about.kind != grid::Cell::RowNumber)
      columns.append({.text = QString(about.caption).replace('\n', ' '), .number = shown});

  auto* layout = new QGridLayout(this);
  int line = 0;
  for (Key& key : keys_) {
    key = {new ui::ComboList, new QCheckBox("Giảm dần")};
    key.column->setItems(columns);
    if (!key.column->selectNumber(line == 0 ? column : 0)) key.column->selectNumber(0);
    key.column->setMinimumWidth(fontMetrics().averageCharWidth() * 34);
    layout->addWidget(new QLabel(line == 0 ? "Sắp theo cột" : "rồi theo cột"), line, 0);
    layout->addWidget(key.column, line, 1);
    layout->addWidget(key.descending, line++, 2);
  }
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  layout->addWidget(buttons, line, 0, 1, 3);
}

QList<grid::Grid::SortKey> GridSort::keys() const {
  QList<grid::Grid::SortKey> keys;
  for (const Key& key : keys_)
    if (const int column = key.column->currentNumber()) keys.append({column, key.descending->isChecked()});
  return keys;
}
