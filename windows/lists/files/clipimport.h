#pragma once
#include "grid/grid.h"

/// What many windows offer as their tool "excel": the clipboard's cells, or a file's, to fill the window's
/// grid with. The window stays open for work, and its grid takes every value as if it were typed; it is saved
/// by its owner.
///
///     {"excel", "Cập nhật dữ liệu từ Windows Clipboard", "paste", Right::Edit, &TKB_Phong::importCells},
///     void TKB_Phong::importCells() { openClipImport(*grid_); }
void openClipImport(grid::Grid& destination);

/// Set while values are written: a window whose `changed` handler does more for imported values asks here.
extern bool gClipImportActive;

namespace lists {

/// Which column of the destination each imported column feeds; "" feeds none.
using ColumnChoice = QStringList;

struct ImportedCell {
  int row, column;  ///< among the imported ones, from 0
};
struct ImportResult {
  int cells = 0;                ///< that took their value
  QList<ImportedCell> refused;  ///< where the destination is locked or its column has no such value
  QList<int> unknownRows;       ///< whose code the destination doesn't have
};

/// Finds the destination's row by the code in the first imported column, which must be chosen.
ImportResult importByCode(const QList<QStringList>& rows, const ColumnChoice& columns,
                          grid::Grid& destination);
/// Row by row from a row of the destination on, past hidden ones and lines of sums; missing rows are added.
ImportResult importInOrder(const QList<QStringList>& rows, const ColumnChoice& columns,
                           grid::Grid& destination, int from);

}  // namespace lists
