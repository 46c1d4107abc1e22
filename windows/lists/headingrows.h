#pragma once
#include "grid/grid.h"

/// Of the rows that head a group in a list.
inline const QColor kHeadingRow(188, 207, 249);
/// Of those below them, and of cells that stand out.
inline const QColor kHighlight(255, 224, 192);

/// Nothing can be typed in it any more.
inline void lockRow(grid::Grid& grid, int row) {
  for (int column = 1; column <= grid.columnCount(); ++column) grid.setCellLocked(row, column, true);
}

/// Appends a row of an outline level in such a colour, in which nothing can be typed.
inline int addHeadingRow(grid::Grid& grid, int level, const QColor& colour = kHeadingRow) {
  const int row = grid.addRow();
  grid.setRowLevel(row, level);
  grid.setRowColours(row, colour);
  lockRow(grid, row);
  return row;
}
