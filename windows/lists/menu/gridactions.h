#pragma once
#include <QSet>
#include <functional>

#include "grid/grid.h"

// What the commands of the grid menu do to a grid's rows and columns.

namespace lists {

struct ValueCount {
  QString text;  ///< as the cells show it; of ticks their words
  int rows = 0;
};
/// What stands in a column, in its own order; headings and hidden rows don't count.
QList<ValueCount> countValues(const grid::Grid& grid, int column);
/// Hides the rows that have none of these values in the column, and headings that are left without rows.
void filterRows(grid::Grid& grid, int column, const QSet<QString>& kept);
/// Shows all rows and columns again; a column without a caption is the window's own affair.
void showAll(grid::Grid& grid);

/// For a list that counts its rows in a way of its own: how it does so again when some were hidden, shown or
/// sorted.
void setNumbering(grid::Grid& grid, const std::function<void()>& number);
/// To be called by what has done so. Other lists count all shown rows if they did before: `countsRows`.
void countAnew(grid::Grid& grid, bool counted);

/// The cell that holds a text, from the current one on and around the end; (0, 0) when there is none. Accents
/// and letter case count only when `exact`.
struct CellPlace {
  int row = 0, column = 0;
};
CellPlace findText(const grid::Grid& grid, const QString& text, bool exact = false);

/// Rows that a command fills from the current one on: those of the selection, or all below when one row is
/// selected. Headings and hidden rows are passed over. Whom Enter has led on from what he has just typed
/// begins there.
QList<int> rowsToFill(const grid::Grid& grid);
// These write as typing would, as one action, and give the number of cells filled. Before others lose what
// they have they ask (rules/common/replacing.h), with their own question if they have one. Ticks spread
// without it, but for those that are `HandedOut`.

/// The first row's cells of the selected columns into the others, but not into the rows `passedOver`.
int copyDown(grid::Grid& grid, const QString& question = {}, const QSet<QString>& passedOver = {});
/// While it writes. Who loses what he had is decided then, and no window asks again.
bool isCopying();
/// The current cell's number, counted on: "SV009", "SV010" ..., "0009/2026", "0010/2026" ...
int numberDown(grid::Grid& grid, const QString& question = {});

using Edits = QList<grid::Grid::Edit>;
/// Of what a tool would write in many rows, what it may write when the user has been asked.
Edits decideEdits(const grid::Grid& grid, const Edits& edits, const QString& question = {});
/// Whether a row can't have a number, since another one keeps it.
using IsKept = std::function<bool(int row, const QString& number)>;
/// The same for numbers, which are made for these rows, or only for those that have none, beside the numbers
/// that the others keep. What stands in a row for which `isOwn` is false was only proposed.
using NumbersFor = std::function<QStringList(const QList<int>& rows, const IsKept& isKept)>;
Edits decideNumbers(const grid::Grid& grid, int column, QList<int> rows, const NumbersFor& numbersFor,
                    const QString& question = {}, const std::function<bool(int row)>& isOwn = {});
/// Of a series, without those that are kept.
QStringList numbersBeside(const QList<int>& rows, const IsKept& isKept,
                          const std::function<QString(int step)>& numberAt);
/// For a list whose numbers stand in several books, each with a number 1 of its own: tells that of a row.
using BookOf = std::function<QString(int row, const QString& column)>;
void setBooks(grid::Grid& grid, const BookOf& bookOf);

}  // namespace lists
