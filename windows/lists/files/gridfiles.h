#pragma once
#include "grid/grid.h"

class QMimeData;

// A grid's rows as files of other programs. What is written is what the grid shows: its visible rows and
// columns in their order. Failures throw std::runtime_error with a readable message; an older file stays as
// it was then.

/// An Excel workbook with real numbers and dates, the title, captions under their groups, merged cells,
/// colours, and an outline that can be folded.
void ExportGridToExcel(const grid::Grid& grid, const QString& path);

namespace lists {

/// What `saveGridFile` writes, for the box that asks for a file.
QString gridFileFilter();
/// In the form of the file's ending: .xlsx, .csv, .txt, .xml, or .qel (a grid's data).
void saveGridFile(const grid::Grid& grid, const QString& path);

/// The files that `readTableFile` takes, for the box that asks for one.
QString tableFileFilter();
/// The cells of such a file, the captions first where it has them. `part` says which they are, where the file
/// has more, and which of its dates were turned.
QList<QStringList> readTableFile(const QString& path, QString* part = nullptr);

/// Captions and rows as spreadsheets take them from the clipboard.
QMimeData* copiedGrid(const grid::Grid& grid);

}  // namespace lists
