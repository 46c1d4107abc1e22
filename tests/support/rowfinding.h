#pragma once
#include "grid/grid.h"

/// The first row with this text in a column; 0 when there is none.
inline int rowWith(const grid::Grid& grid, const char* column, const QString& text) {
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.text(row, column) == text) return row;
  return 0;
}
