#pragma once
#include "grid/grid.h"
#include "program/common/condition.h"
#include "sql/recordset.h"

/// Gives the columns the captions that the user, or else the school, chose for this window and grid. Windows
/// that put in other columns later call it again.
void ApplyColCaptions(grid::Grid& grid, const QString& window);
/// The same for the columns before `first` and from `last` on, where those between them stand for course
/// units.
void ApplyColCaptionsOutside(grid::Grid& grid, const QString& window, int first, int last);
/// Keeps the caption that the user chose for a column.
void KeepColCaption(const grid::Grid& grid, const QString& window, const QString& column,
                    const QString& caption);

/// The file that keeps a grid's layout, beside the program.
QString gridLayoutFile(const grid::Grid& grid);
/// Takes over the layout that was saved for this grid, if any. A damaged file is told of, and the grid stays
/// as it is.
void LoadGridLayout(grid::Grid& grid);

/// Every column but the first as wide as its texts and `extra` pixels; one without a caption is a narrow gap.
void ResetGridColWidths(grid::Grid& grid, int extra);
/// For `Grid::setPrintInfo`: what the printed list says over its table. `heading` stands under the title,
/// unless the class studies the unit in a known term, which is named there then.
QString JoinLayoutValues(const QString& classCode, const QString& unit, const QString& heading,
                         const QString& above = {});

enum class Move : bool { Down, Up };
/// Moves the current row one place, around the ends; with `inGroup` only among rows of its level.
void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup = false);

/// Marks the rows that have the code behind a column, or as their key without one, and goes to the last of
/// them.
void HighlightGridRows(grid::Grid& grid, const QString& value, int column = 0);

/// Adds a row of a grouped list and returns its number. Those of the level `grid::Group1` stand out in blue.
int AddGridGroupRow(grid::Grid& grid, int level, const QString& key, grid::Grid::Col column,
                    const QString& text);

/// Adds a column for each field that the field dictionary has for a table and that meets the condition
/// ("ViewList = 1"), without code and name, which every list has. Its editor fits the field; its tag is the
/// field's kind.
void FillHoSoFields(grid::Grid& grid, const Condition& fields, const QString& table = "udeHoSoSV");

/// Shows records, a row each from `firstRow` on, in the columns that are named after their fields: names in
/// place of codes, which stay behind them. Columns that the records lack keep what they hold.
void FillFieldGrid(grid::Grid& grid, const sql::Recordset& records, int firstRow, int firstColumn = 1,
                   int lastColumn = 0);
