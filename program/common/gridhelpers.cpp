#include "program/common/gridhelpers.h"

void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup) {
  const int row = grid.currentRow(), rows = grid.rowCount();
  if (row == 0 || rows < 2) return;
  const int target = direction == Move::Up ? (row == 1 ? rows : row - 1) : (row == rows ? 1 : row + 1);
  if (inGroup && grid.rowLevel(row) != grid.rowLevel(target)) return;
  grid.swapRows(row, target);
  grid.setCurrentCell(target, grid.currentColumn());
}
