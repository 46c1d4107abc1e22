#include "windows/lists/listwindow.h"

#include "rules/common/messages.h"
#include "sql/connection.h"
#include "widgets/progress.h"
#include "windows/base/tablerows.h"
#include "windows/lists/files/clipimport.h"

namespace {
constexpr int kRowsNamed = 12;
}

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
  grid::Grid::keepChosen([&] {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const sql::Row record : records_) {
      const int row = grid_->addRow();
      showRecord(*grid_, row, record);
      dress(row, record);
      progress.step();
    }
    grid_->numberRows();
  });
  summarise();
  arranged_ = false;
  setChanged(false);
}

void ListWindow::refresh() {
  if (mayLeaveRows()) load();
}

bool ListWindow::isLeftOut(int row) const {
  return (neededColumn() && grid_->text(row, neededColumn()).trimmed().isEmpty()) ||
         (grid_->rowId(row) == 0 && isEmptyRow(*grid_, row));
}

QStringList ListWindow::unstored() const {
  QStringList rows;
  for (int row = 1; neededColumn() && row <= grid_->rowCount(); ++row)
    if (isLeftOut(row) && grid_->isRowChanged(row) && (grid_->rowId(row) != 0 || !isEmptyRow(*grid_, row)))
      rows += QString("Chưa có thông tin %1 tại dòng: %2")
                  .arg(grid_->columnAt(neededColumn()).caption.simplified())
                  .arg(row);
  return rows;
}

bool ListWindow::save() {
  askBeforeReplacing([this](const Replacing& decided) {
    decided_ = decided;
    if (decided.kept.isEmpty()) storeJoined([this] { storeRows(); }, [this] { return joinStored(); });
  });
  if (!decided_.kept.isEmpty()) return false;
  // The others are stored all the same.
  const QStringList missing = unstored();
  setChanged(!missing.isEmpty());
  if (!missing.isEmpty()) tellUnstored(missing.mid(0, kRowsNamed).join('\n'));
  return missing.isEmpty();
}

void ListWindow::tellUnstored(const QString& lines) { ShowInfoMsg(lines); }

void ListWindow::storeRows() {
  // The records as read stay until all is stored, so a refused save can be mended and given again.
  sql::Recordset edited = records_;
  Lines lines;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    lines += isLeftOut(row) ? -1 : takeRecord(*grid_, row, edited);
  lines.inOrder = arranged_ || standAsStored(edited, lines);
  store(edited, lines);
  records_ = edited;
  arranged_ = false;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const int record = lines[row - 1]; record >= 0) {
      nameRow(*grid_, row, records_.row(record));
      grid_->setRowChanged(row, false);
      dress(row, records_.row(record));
    }
}

QString ListWindow::joinStored() {
  const QString lost =
      joinRecords(*grid_, records_, read(), [this](int row, const sql::Row& record) { dress(row, record); });
  grid_->numberRows();
  summarise();
  return lost;
}

void ListWindow::follow() {
  try {
    if (const QString lost = joinStored(); !lost.isEmpty())
      ShowInfoMsg(windowTitle() + " vừa được sửa ở nơi khác:\n" + lost);
  } catch (const std::exception& failure) {
    ShowError(failure, "UpdateMotHoso");
  }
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

/// Whom a colleague has entered meanwhile it would enter once more.
void ListWindow::importCells() {
  if (!grid_->isEditable()) return;
  follow();
  openClipImport(*grid_, listedClass());
}

void ListWindow::moveRow(Move direction) {
  if (!grid_->isEditable()) return;
  MoveGridRow(*grid_, direction);
  grid_->numberRows();
  keepOrder();
}

void ListWindow::keepOrder() {
  arranged_ = true;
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
