#pragma once
#include "grid/grid.h"
#include "report/control.h"

// From a grid on the screen to the page.

inline constexpr int kPixel = 15;  ///< twips

/// Tags of columns that people sign in on paper, each in 25 x 10 mm, and that they fill in by hand.
inline constexpr char kForSigning[] = "signature", kByHand[] = "by hand";

inline report::Align alignOf(grid::Align align) {
  return align == grid::Align::Right    ? report::Align::Right
         : align == grid::Align::Centre ? report::Align::Centre
                                        : report::Align::Left;
}

/// Only a cell with a ground of its own brings its colours along. All other letters are black on paper.
inline void copyColours(report::Control& cell, const grid::Grid& grid, int row, int column) {
  const QColor back = grid.cellBack(row, column), fore = grid.cellFore(row, column);
  if (!back.isValid() || back == Qt::white) return;
  cell.back = back;
  if (fore != grid.palette().color(QPalette::Text)) cell.colour = fore;
}
