#pragma once
#include <QVariant>

#include "grid/grid.h"

// A window hides columns for one of its views, the user for all of them: `KeepColVisibility` has to know who
// it was.

inline constexpr char kChosenColumns[] = "chosenColumns";

/// Shows or hides a column on the user's word.
inline void chooseColumn(grid::Grid& grid, int column, bool shown) {
  if (grid.columnAt(column).hidden != shown) return;
  grid.setColumnVisible(column, shown);
  grid.setProperty(kChosenColumns, grid.property(kChosenColumns).toStringList() << grid.columnAt(column).key);
}

inline bool isChosenColumn(const grid::Grid& grid, int column) {
  return grid.property(kChosenColumns).toStringList().contains(grid.columnAt(column).key);
}
