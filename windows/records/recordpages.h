#pragma once
#include "grid/grid.h"

/// The pages of a student's record that only show what other windows keep.
struct ShownPage {
  const char *key, *caption, *icon, *layoutName;
  QList<grid::Column> (*columns)();
  void (*fill)(grid::Grid& grid, const QString& student);
};
std::span<const ShownPage> shownPages();

/// The page of the results, and its column of ticks for the course units to cancel; their rows have the units
/// as keys.
inline constexpr char kResultsPage[] = "diem", kCancelColumn[] = "Huy";
