#pragma once
#include "grid/grid.h"
#include "sql/recordset.h"

// Rows of one table in a grid. A column shows the field that its key names, or its `Tag` when the key is
// another; the `Tag` of a list column is the dictionary group of its codes, and a list without one keeps
// numbers. A row's id is the number of its
// record in the recordset, counted from 1, and 0 for a row that is not stored yet.

/// Offers the items of the dictionary group in every list column that names one.
void offerCategories(grid::Grid& grid);

/// Fills the row with the record. Numbers of 0 stay blank.
void showRecord(grid::Grid& grid, int row, const sql::Row& record);

/// Gives the record what the user changed in the row, and nothing else, so that saving touches only that; a
/// row that is not stored yet becomes a new record with all its columns. The record's number, from 0.
int takeRecord(const grid::Grid& grid, int row, sql::Recordset& records);

/// Nothing was typed in the row.
bool isEmptyRow(const grid::Grid& grid, int row);
