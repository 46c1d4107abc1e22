#pragma once
#include "grid/grid.h"

/// Gives the columns the captions that the user, or else the school, chose for this window and grid. Windows
/// that put in other columns later call it again.
void ApplyColCaptions(grid::Grid& grid, const QString& window);
/// The same for the columns before `first` and from `last` on, where those between them stand for course
/// units.
void ApplyColCaptionsOutside(grid::Grid& grid, const QString& window, int first, int last);
/// Keeps the caption that the user chose for a column.
void KeepColCaption(const grid::Grid& grid, const QString& window, const QString& column,
                    const QString& caption);

/// Gives the columns the widths and places that the user, or else the school, chose for this window and grid,
/// and hides or shows them. They follow the user to every workstation and go before the layout file.
void ApplyColVisibility(grid::Grid& grid, const QString& window);
/// Keeps the grid's columns as they are now for the user.
void KeepColVisibility(const grid::Grid& grid, const QString& window);

/// Gives the names of people and classes the room that they need.
void showNamesWhole(grid::Grid& grid);

/// The file that keeps a grid's layout, for everybody with the same `sys::appFolder`.
QString gridLayoutFile(const grid::Grid& grid);
/// Keeps the grid's order, widths and visible columns for the next time. Throws when it cannot.
void KeepGridLayout(const grid::Grid& grid);
/// Takes over the layout that was saved for this grid, if any. A damaged file is told of once, and the grid
/// stays as it is.
void LoadGridLayout(grid::Grid& grid);

/// The same columns, one of them with another caption.
QList<grid::Column> withCaption(std::span<const grid::Column> columns, const char* key,
                                const QString& caption);
/// Makes every column but the first as wide as its texts and `extra` pixels, and one without a caption a
/// narrow gap.
void ResetGridColWidths(grid::Grid& grid, int extra);
/// For `Grid::setPrintInfo`: what the printed list says over its table. `codes` are those of the classes or
/// students on the list, with commas between them; `unit` may be a study group. `heading` stands under the
/// title, unless all of them study the unit in a known term, which is named there then.
QString JoinLayoutValues(const QString& codes, const QString& unit, const QString& heading,
                         const QString& above = {});

/// By which the user knows the row.
QString RowTitle(const grid::Grid& grid, int row);
/// What stands in a column of these rows, a line for each, with which a question before they are deleted
/// names them.
QString RowNames(const grid::Grid& grid, const QList<int>& rows, grid::Grid::Col column);

/// The row, or all selected rows, on which a tool is to work. Where there is none, a `Refusal` asks for it.
int chosenRow(const grid::Grid& grid);
QList<int> chosenRows(const grid::Grid& grid);

/// For a list that stores each entry at once: who presses Ctrl+Z there is told so.
void tellStoredAtOnce(grid::Grid& list);

enum class Move : bool { Down, Up };
/// Moves the chosen row one place among those that are shown, around the ends; with `inGroup` only among rows
/// of its level.
void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup = false);

/// Ticks the headings under which every row is ticked, and no others.
void TickHeadings(grid::Grid& grid, grid::Grid::Col column);

/// Of the students from `firstRow` on, shows only those with a scholarship level in the column "muchb", or
/// all again.
void MarkHocBongRows(grid::Grid& grid, bool onlyThose, int firstRow = 1);

/// Hides the rows with a tick, such as classes that have ended, or shows them again, and counts the others.
void HideTickedRows(grid::Grid& grid, const char* tick, bool hide);
