#pragma once
#include <QDialog>
#include <QSet>

#include "grid/grid.h"

class QListWidget;

/// "Lọc theo cột": the user ticks which of a column's texts shall stay in sight.
class GridFilter : public QDialog {
  Q_OBJECT
 public:
  GridFilter(const grid::Grid& grid, int column);
  QSet<QString> kept() const;

 private:
  void showMatches(const QString& typed);
  void tickShown(bool on);

  QListWidget* values_;
};
