#pragma once
#include "grid/column.h"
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
