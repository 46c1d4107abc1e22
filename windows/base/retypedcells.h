#pragma once
#include <QPointer>

#include "grid/grid.h"

/// Cells in which the user has typed what stood there already. Nothing is changed by that, so saving keeps
/// what a colleague has stored there meanwhile; but it was an entry, and he is told as with any other.
class RetypedCells {
 public:
  explicit RetypedCells(const QList<grid::Grid*>& lists);  ///< before they are saved
  /// Throws `Overtaken` where the lists, which show by now what is stored, have something else.
  void compare() const;

 private:
  struct Cell {
    QPointer<grid::Grid> list;
    QString row;
    int at, column;
    QString text;
  };
  QList<Cell> cells_;
};
