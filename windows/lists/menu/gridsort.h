#pragma once
#include <QDialog>
#include <array>

#include "grid/grid.h"

class QCheckBox;
namespace ui {
class ComboList;
}

/// "Sắp xếp": up to three columns, the clicked one first.
class GridSort : public QDialog {
  Q_OBJECT
 public:
  GridSort(const grid::Grid& grid, int column);
  QList<grid::Grid::SortKey> keys() const;

 private:
  struct Key {
    ui::ComboList* column;
    QCheckBox* descending;
  };
  std::array<Key, 3> keys_;
};
