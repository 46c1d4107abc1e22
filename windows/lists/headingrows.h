#pragma once
#include "grid/grid.h"

/// The colour behind the cells of rows that head a group in a list.
inline const QColor kHeadingRow(188, 207, 249);
/// That of headings on the level below, and of cells that stand out.
inline const QColor kHighlight(255, 224, 192);

/// Appends a heading of an outline level, in which nothing can be typed, and gives its number.
inline int addHeadingRow(grid::Grid& grid, int level, const QColor& colour = kHeadingRow) {
  const int row = grid.addRow();
  grid.setRowLevel(row, level);
  grid.setRowColours(row, colour);
  grid.setRowLocked(row);
  return row;
}
