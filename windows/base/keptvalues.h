#pragma once
#include <QVariant>

#include "grid/grid.h"
#include "grid/ticks.h"

// By which values of its columns the user has filtered a grid. Whoever fills it anew filters again by them,
// as a row may have got another value; unless rows without them are shown since.

inline constexpr char kKeptValues[] = "keptValues";

/// As the user is asked for it. A locked cell without a text shows no box that could be ticked.
inline QString filterValue(const grid::Grid& grid, int row, int column) {
  const grid::Column& about = grid.columnAt(column);
  const QString text = grid.shownText(row, column);
  const bool hasTick = about.kind == grid::Cell::Check && !(text.isEmpty() && grid.isCellLocked(row, column));
  return hasTick ? grid::tickName(about, grid.isChecked(row, column)) : text;
}

inline void keepValues(grid::Grid& grid, int column, const QSet<QString>& kept) {
  QVariantMap values = grid.property(kKeptValues).toMap();
  values[grid.columnAt(column).key] = QStringList(kept.begin(), kept.end());
  grid.setProperty(kKeptValues, values);
}

/// Whether the row has one of them in each such column.
inline bool hasKeptValues(const grid::Grid& grid, int row) {
  const QVariantMap values = grid.property(kKeptValues).toMap();
  for (const auto& [column, kept] : values.asKeyValueRange())
    if (!kept.toStringList().contains(filterValue(grid, row, grid.column(column)))) return false;
  return true;
}
