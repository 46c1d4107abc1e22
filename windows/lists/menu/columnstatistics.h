#pragma once
#include <QDialog>
#include <QImage>

#include "grid/grid.h"

class QLabel;

/// "Thống kê": how often each value stands in a column, as a table and a chart that can be printed under the
/// list.
class Sheet_TK : public QDialog {
  Q_OBJECT
 public:
  /// Printing takes the whole list along, so it needs the right of the list's own "In".
  Sheet_TK(grid::Grid& source, int column, bool mayPrint);
  grid::Grid& values() { return *values_; }

 private:
  void count(int column);
  void drawChart();
  void print();

  grid::Grid& source_;
  grid::Grid* values_;
  QLabel* picture_;
  QImage chart_;
};
