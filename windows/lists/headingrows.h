#pragma once
#include "grid/grid.h"

/// The colour behind the cells of rows that head a group in a list.
inline const QColor kHeadingRow(188, 207, 249);
/// That of headings on the level below, and of cells that stand out.
inline const QColor kHighlight(255, 224, 192);

/// Makes a row one that stands for others, such as the heading above them: it takes what the columns take,
/// and the window gives that to them. The columns must have their locks by then.
inline void standForOthers(grid::Grid& grid, int row) {
  grid.setRowLocked(row);
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (!grid.columnAt(column).locked) grid.setCellLocked(row, column, false);
}

/// Appends a heading of an outline level, in which nothing can be typed, and gives its number.
inline int addHeadingRow(grid::Grid& grid, int level, const QColor& colour = kHeadingRow) {
  const int row = grid.addRow();
  grid.setRowLevel(row, level);
  grid.setRowColours(row, colour);
  grid.setRowLocked(row);
  return row;
}

/// What was entered in a heading row goes to the rows under it, which then count as edited: a tick at once,
/// anything else when the user has been asked about those that have something (`lists::decideEdits`). Rows
/// that a filter hides keep what they have.
void fillUnder(grid::Grid& grid, int heading, grid::Grid::Col column);
