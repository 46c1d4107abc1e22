#pragma once
#include "grid/grid.h"

/// The colour behind the cells of rows that head a group in a list.
inline const QColor kHeadingRow(188, 207, 249);
/// That of headings on the level below, and of cells that stand out.
inline const QColor kHighlight(255, 224, 192);

/// Locks all cells of a row, so that nothing can be typed there.
inline void lockRow(grid::Grid& grid, int row) {
  for (int column = 1; column <= grid.columnCount(); ++column) grid.setCellLocked(row, column, true);
}

/// Appends a heading of an outline level, in which nothing can be typed, and gives its number.
inline int addHeadingRow(grid::Grid& grid, int level, const QColor& colour = kHeadingRow) {
  const int row = grid.addRow();
  grid.setRowLevel(row, level);
  grid.setRowColours(row, colour);
  lockRow(grid, row);
  return row;
}
