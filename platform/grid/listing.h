#pragma once
#include "grid/grid.h"

// Rows, keys and columns of a grid as lists.

namespace grid {

/// Numbers of the rows that are neither hidden nor folded away.
inline QList<int> shownRows(const Grid& grid) {
  QList<int> rows;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) rows += row;
  return rows;
}

/// Numbers of the rows that the user has changed and that aren't saved yet, also of hidden ones.
inline QList<int> changedRows(const Grid& grid) {
  QList<int> rows;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowChanged(row)) rows += row;
  return rows;
}

/// Rows without a key, such as headings and sums, are left out.
inline QStringList rowKeys(const Grid& grid, const QList<int>& rows) {
  QStringList keys;
  for (const int row : rows)
    if (const QString key = grid.rowKey(row); !key.isEmpty()) keys += key;
  return keys;
}
inline QStringList shownKeys(const Grid& grid) { return rowKeys(grid, shownRows(grid)); }
inline QStringList selectedKeys(const Grid& grid) { return rowKeys(grid, grid.selectedRows()); }

/// Numbers of the rows with a tick in the column, but for those that a filter hides.
inline QList<int> tickedRows(const Grid& grid, const QString& column) {
  QList<int> rows;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (!grid.isRowHidden(row) && grid.isChecked(row, column)) rows += row;
  return rows;
}

/// Whether every visible row has a whole number. Lists that leave their headings without one, or count
/// 1, 1.1, 1.2, do so in a way of their own, and keep it when rows are hidden, shown or sorted.
inline bool countsRows(const Grid& grid) {
  int numbers = 1;
  while (numbers <= grid.columnCount() && grid.columnAt(numbers).kind != Cell::RowNumber) ++numbers;
  if (numbers > grid.columnCount()) return false;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row) && grid.text(row, numbers).toInt() == 0) return false;
  return true;
}

/// A row that others of the outline lie below.
inline bool isHeadingRow(const Grid& grid, int row) {
  return row < grid.rowCount() && grid.rowLevel(row + 1) > grid.rowLevel(row);
}

/// Numbers of the rows that follow what is done to a row above them in the outline: those of lower levels,
/// also while they are folded away. What a filter hides stays as it is.
inline QList<int> rowsUnder(const Grid& grid, int heading) {
  QList<int> rows;
  for (int row = heading + 1; row <= grid.rowCount() && grid.rowLevel(row) > grid.rowLevel(heading); ++row)
    if (!grid.isRowHidden(row)) rows += row;
  return rows;
}

/// Numbers of the columns that are shown, from left to right.
inline QList<int> shownColumns(const Grid& grid) {
  QList<int> columns = grid.columnOrder();
  columns.removeIf([&](int column) { return grid.columnAt(column).hidden; });
  return columns;
}

/// Those of them that the selection spans.
inline QList<int> selectedColumns(const Grid& grid) {
  const Grid::Range range = grid.selection();
  const int first = grid.visualColumn(range.left), last = grid.visualColumn(range.right);
  QList<int> columns = shownColumns(grid);
  columns.removeIf(
      [&](int column) { return grid.visualColumn(column) < first || grid.visualColumn(column) > last; });
  return columns;
}

}  // namespace grid
