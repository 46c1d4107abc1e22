#pragma once
#include <QVariant>

#include "grid/grid.h"

// By which values of its columns the user has filtered a grid. Whoever fills it anew filters again by them,
// as a row may have got another value; unless rows without them are shown since.

inline constexpr char kKeptValues[] = "keptValues";

inline void keepValues(grid::Grid& grid, int column, const QSet<QString>& kept) {
  QVariantMap values = grid.property(kKeptValues).toMap();
  values[grid.columnAt(column).key] = QStringList(kept.begin(), kept.end());
  grid.setProperty(kKeptValues, values);
}

/// Whether the row has one of them in each such column.
inline bool hasKeptValues(const grid::Grid& grid, int row) {
  const QVariantMap values = grid.property(kKeptValues).toMap();
  for (const auto& [column, kept] : values.asKeyValueRange())
    if (!kept.toStringList().contains(grid.shownText(row, column))) return false;
  return true;
}
