#pragma once
#include "grid/grid.h"
#include "rules/common/lookups/fieldkinds.h"
#include "sql/recordset.h"

// Lists that show records by the field dictionary, and rows of grouped lists.

/// Marks the rows that have the code behind a column, or as their key without one, and goes to the last of
/// them.
void HighlightGridRows(grid::Grid& grid, const QString& value, int column = 0);

/// Adds a row of a grouped list and returns its number. Those of the level `grid::Group1` stand out in blue.
/// Nothing in the program calls it: lists have `addHeadingRow` (windows/lists/headingrows.h).
int AddGridGroupRow(grid::Grid& grid, int level, const QString& key, grid::Grid::Col column,
                    const QString& text);

/// The column that shows a field: its editor fits the field, and its tag is the field's kind.
grid::Column fieldColumn(const RecordField& field);
/// Shows a stored value in a cell, with its code behind it where it has one.
void showField(grid::Grid& grid, int row, int column, const QString& field, const QString& kind,
               const sql::Value& value);

/// Adds a column for each field that the field dictionary has for a table and that meets the condition
/// ("ViewList = 1"), without code and name, which every list has. Nothing in the program calls it: lists make
/// theirs with `fieldColumn`.
void FillHoSoFields(grid::Grid& grid, const Condition& fields, const QString& table = "udeHoSoSV");

/// Shows records, a row each from `firstRow` on, in the columns that are named after their fields: names in
/// place of codes, which stay behind them. Columns that the records lack keep what they hold.
void FillFieldGrid(grid::Grid& grid, const sql::Recordset& records, int firstRow, int firstColumn = 1,
                   int lastColumn = 0);
