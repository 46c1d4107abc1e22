#include "program/grid/listwindow.h"

#include "program/common/gridrecords.h"
#include "program/grid/clipimport.h"
#include "widgets/progress.h"

ListWindow::ListWindow(const QString& caption, int rights, const QString& layoutName,
                       std::span<const grid::Column> columns)
    : ChildWindow(caption, rights), grid_(addGrid(layoutName, columns)) {
  offerLists(*grid_);
  connect(grid_, &grid::Grid::changesFinished, this, [this] { summarise(); });
  setContent(grid_);
}

void ListWindow::load() {
  records_ = read();
  ui::Progress progress(records_.rowCount(), windowTitle());
  const int wasRow = grid_->currentRow(), wasColumn = grid_->currentColumn();
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const sql::Row record : records_) {
      const int row = grid_->addRow();
      showRecord(*grid_, row, record);
      dress(row, record);
      progress.step();
    }
    grid_->numberRows();
  }
  if (wasRow > 0 && grid_->rowCount() > 0)
    grid_->setCurrentCell(std::min(wasRow, grid_->rowCount()), wasColumn);
  summarise();
  setChanged(false);
}

void ListWindow::refresh() {
  if (mayLeaveRows()) load();
}

bool ListWindow::isLeftOut(int row) const { return grid_->rowId(row) == 0 && isEmptyRow(*grid_, row); }

bool ListWindow::save() {
  // The records as read stay until all is stored, so a refused save can be mended and given again.
  sql::Recordset edited = records_;
  Lines lines;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    lines += isLeftOut(row) ? -1 : takeRecord(*grid_, row, edited);
  store(edited, lines);
  records_ = edited;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const int record = lines[row - 1]; record >= 0) {
      grid_->setRowId(row, record + 1);
      dress(row, records_.row(record));
    }
  setChanged(false);
  return true;
}

int ListWindow::firstField() const { return grid_->columnAt(1).kind == grid::Cell::RowNumber ? 2 : 1; }

void ListWindow::appendRow() { insertRow(grid_->rowCount() + 1); }

void ListWindow::insertRow() { insertRow(std::max(1, grid_->currentRow())); }

void ListWindow::insertRow(int row) {
  grid_->insertRow(row);
  grid_->numberRows();
  grid_->setCurrentCell(row, firstField());
  grid_->setFocus();
}

void ListWindow::importCells() {
  if (grid_->isEditable()) openClipImport(*grid_);
}

void ListWindow::moveRow(Move direction) {
  if (!grid_->isEditable() || grid_->currentRow() == 0) return;
  MoveGridRow(*grid_, direction);
  grid_->numberRows();
  setChanged(true);
}

qint64 ListWindow::storedId(int row) const {
  return grid_->rowId(row) == 0 ? 0 : records_.row(int(grid_->rowId(row)) - 1)["ID"].integer();
}

void ListWindow::removeRow(int row) {
  grid_->removeRow(row);
  grid_->numberRows();
  summarise();
}
