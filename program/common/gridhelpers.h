#pragma once
#include "grid/grid.h"

/// Gives the columns the captions that the user, or else the school, chose for this window and grid. Windows
/// that put in other columns later call it again.
void ApplyColCaptions(grid::Grid& grid, const QString& window);
/// Keeps the caption that the user chose for a column.
void SaveColCaption(const grid::Grid& grid, const QString& window, const QString& column,
                    const QString& caption);

/// The file that keeps a grid's layout, beside the program.
QString gridLayoutFile(const grid::Grid& grid);
/// Takes over the layout that was saved for this grid, if any. A damaged file is told of, and the grid stays
/// as it is.
void LoadGridLayout(grid::Grid& grid);

enum class Move : bool { Down, Up };
/// Moves the current row one place, around the ends; with `inGroup` only among rows of its level.
void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup = false);
