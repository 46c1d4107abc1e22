#pragma once
#include <QDialog>

#include "grid/grid.h"

/// "Chọn cột": which columns are shown, in what order and width, and what they are called.
class GridColumns : public QDialog {
  Q_OBJECT
 public:
  GridColumns(grid::Grid& grid, const QString& window);
  /// Changes the grid and keeps the user's captions, widths and hidden columns for the window.
  void apply();
  grid::Grid& columns() { return *list_; }

 private:
  grid::Grid& grid_;
  const QString window_;
  grid::Grid* list_;  ///< a row for each column
};
