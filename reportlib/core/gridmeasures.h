#pragma once
#include "grid/column.h"
#include "report/control.h"

// From a grid on the screen to the page.

inline constexpr int kPixel = 15;  ///< twips

inline report::Align alignOf(grid::Align align) {
  return align == grid::Align::Right    ? report::Align::Right
         : align == grid::Align::Centre ? report::Align::Centre
                                        : report::Align::Left;
}
