#pragma once
#include "windows/lists/files/clipimport.h"

/// Fills a list with rows as the import window does when the user has chosen the columns; those without a
/// code go from the row `from` on.
inline lists::ImportResult importInto(grid::Grid& list, const QList<QStringList>& rows,
                                      const lists::ColumnChoice& columns, int from = 1) {
  return lists::importRows(rows, columns, list, lists::findTargets(rows, columns, list, false, from));
}
