#pragma once
#include <QSet>

#include "grid/grid.h"

// What the commands of the grid menu do to a grid's rows and columns.

namespace lists {

struct ValueCount {
  QString text;  ///< as the cells show it
  int rows = 0;
};
/// What stands in a column, in its own order; headings and hidden rows don't count.
QList<ValueCount> countValues(const grid::Grid& grid, int column);
/// Hides the rows whose text in the column is none of these, and headings that are left without rows.
void filterRows(grid::Grid& grid, int column, const QSet<QString>& kept);
/// Shows all rows and columns again; a column without a caption is the window's own affair.
void showAll(grid::Grid& grid);

/// The cell that holds a text, from the current one on and around the end; (0, 0) when there is none. Accents
/// and letter case count only when `exact`.
struct CellPlace {
  int row = 0, column = 0;
};
CellPlace findText(const grid::Grid& grid, const QString& text, bool exact = false);

/// Rows that a command fills from the current one on: those of the selection, or all below when one row is
/// selected. Headings and hidden rows are passed over.
QList<int> rowsToFill(const grid::Grid& grid);
// Both write as typing would, as one action; they give the number of cells filled.
int copyDown(grid::Grid& grid);    ///< the first row's cells of the selected columns into the others
int numberDown(grid::Grid& grid);  ///< the current cell's number, counted on: "SV009", "SV010" ...
/// The same, but not into the rows of the students `passedOver`.
int copyDown(grid::Grid& grid, const QSet<QString>& passedOver);

}  // namespace lists
