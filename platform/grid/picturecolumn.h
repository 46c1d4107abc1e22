#pragma once
#include <QHash>
#include <QImage>

#include "grid/grid.h"

namespace grid {

/// Makes a column of a grid hold pictures, for as long as it lives: Ctrl+V lays the clipboard's picture into
/// the current cell, Delete takes it out. The pictures go by the rows' keys, and are printed with the list.
/// A grid has one such column at the most.
class PictureColumn : public QObject {
  Q_OBJECT
 public:
  PictureColumn(Grid& grid, const QString& column);
  /// Nothing when the grid has none.
  static const PictureColumn* of(const Grid& grid);

  /// A null picture for an empty cell, and in every other column.
  QImage at(int row, int column) const;

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  Grid& grid_;
  const QString column_;
  QHash<QString, QImage> pictures_;
};

}  // namespace grid
