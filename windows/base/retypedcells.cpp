#include "windows/base/retypedcells.h"

#include "rules/common/joining.h"
#include "windows/base/gridhelpers.h"

namespace {

QString lastingName(const grid::Grid& list, int row) {
  const QString key = list.rowKey(row);
  return key.isEmpty() ? '#' + QString::number(list.rowId(row)) : key;
}

}  // namespace

RetypedCells::RetypedCells(const QList<grid::Grid*>& lists) {
  for (grid::Grid* list : lists)
    for (int row = 1; row <= list->rowCount(); ++row)
      for (const int column : list->retypedColumns(row))
        cells_.append({list, lastingName(*list, row), row, column, list->text(row, column)});
}

void RetypedCells::compare() const {
  Joining joining;
  for (const Cell& cell : cells_) {
    if (!cell.list) continue;
    // Several may have no name yet: then it is the one that stands there.
    int row = std::min(cell.at, cell.list->rowCount());
    if (lastingName(*cell.list, row) != cell.row) row = cell.list->rowCount();
    while (row > 0 && lastingName(*cell.list, row) != cell.row) --row;
    if (row == 0 || cell.column > cell.list->columnCount()) continue;
    if (const QString now = cell.list->text(row, cell.column); now != cell.text)
      joining.lose(RowTitle(*cell.list, row) + " - " + cell.list->columnAt(cell.column).caption.simplified(),
                   now, cell.text);
  }
  joining.finish();
}
