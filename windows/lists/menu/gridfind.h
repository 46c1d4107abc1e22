#pragma once
#include <QDialog>
#include <QPointer>

#include "grid/grid.h"

class QCheckBox;
class QLabel;
class QLineEdit;

/// "Tìm": goes from cell to cell that holds a text, while the grid stays open for work. Deletes itself when
/// closed.
class GridFind : public QDialog {
  Q_OBJECT
 public:
  explicit GridFind(grid::Grid& grid);
  void findNext();

 private:
  QPointer<grid::Grid> grid_;
  QLineEdit* text_;
  QCheckBox* exact_;
  QLabel* answer_;
};
