#include "program/common/gridrecords.h"

#include "program/common/categories.h"

using grid::Cell;

namespace {

QString fieldOf(const grid::Column& column) {
  return column.kind == Cell::List || column.tag.isEmpty() ? column.key : column.tag;
}

sql::Value valueOf(const grid::Grid& grid, int row, int column) {
  const grid::Column& shown = grid.columnAt(column);
  switch (shown.kind) {
    case Cell::Check:
      return grid.isChecked(row, column);
    case Cell::Number:
      return grid.number(row, column);
    case Cell::List:
      if (!shown.tag.isEmpty()) return grid.code(row, column);
      return grid.code(row, column).isEmpty() ? sql::Value() : sql::Value(grid.code(row, column).toInt());
    default:
      return grid.text(row, column).trimmed();
  }
}

/// Whether both show the same: Null, 0 and an empty text do.
bool showsSame(Cell kind, const sql::Value& stored, const sql::Value& shown) {
  if (kind == Cell::Check) return stored.flag() == shown.flag();
  if (kind == Cell::Number) return stored.number() == shown.number();
  return stored.text().trimmed() == shown.text();
}

}  // namespace

void offerCategories(grid::Grid& grid) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (const grid::Column& shown = grid.columnAt(column); shown.kind == Cell::List && !shown.tag.isEmpty())
      grid.setListItems(column, [group = shown.tag](int) { return categoryItems(group); });
}

void showRecord(grid::Grid& grid, int row, const sql::Row& record) {
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    if (shown.kind == Cell::RowNumber) continue;
    const sql::Value value = record[fieldOf(shown)];
    if (shown.kind == Cell::Check)
      value.isNull() ? grid.setText(row, column, {}) : grid.setChecked(row, column, value.flag());
    else if (shown.kind == Cell::Number)
      value.number() == 0 ? grid.setText(row, column, {}) : grid.setNumber(row, column, value.number());
    else if (shown.kind == Cell::List)
      grid.setCell(row, column, GetTieuThuc(value.text()), value.text().trimmed());
    else
      grid.setText(row, column, value.text().trimmed());
  }
  grid.setRowId(row, record.index() + 1);
}

int takeRecord(const grid::Grid& grid, int row, sql::Recordset& records) {
  const bool isNew = grid.rowId(row) == 0;
  const int record = isNew ? records.addRow() : int(grid.rowId(row)) - 1;
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    if (shown.kind == Cell::RowNumber) continue;
    const QString field = fieldOf(shown);
    const sql::Value value = valueOf(grid, row, column);
    if (isNew || !showsSame(shown.kind, records.row(record)[field], value)) records.set(record, field, value);
  }
  return record;
}

bool isEmptyRow(const grid::Grid& grid, int row) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (const Cell kind = grid.columnAt(column).kind; kind != Cell::RowNumber && kind != Cell::Check)
      if (!grid.text(row, column).trimmed().isEmpty()) return false;
  return true;
}
