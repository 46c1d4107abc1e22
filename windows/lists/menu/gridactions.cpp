#include "windows/lists/menu/gridactions.h"

#include <set>

#include "grid/listing.h"
#include "rules/common/texts/texts.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/keptvalues.h"

namespace lists {

QList<ValueCount> countValues(const grid::Grid& grid, int column) {
  QHash<QString, int> counts;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row) && !isHeadingRow(grid, row)) ++counts[grid.shownText(row, column)];
  grid::Grid sorted;  // so that dates and numbers stand as in the list
  sorted.setColumns(QList<grid::Column>{grid.columnAt(column)});
  for (const auto [text, rows] : counts.asKeyValueRange()) sorted.setText(sorted.addRow(), 1, text);
  sorted.sort({{1}});
  QList<ValueCount> values;
  for (int row = 1; row <= sorted.rowCount(); ++row)
    values.append({sorted.text(row, 1), counts[sorted.text(row, 1)]});
  return values;
}

void filterRows(grid::Grid& grid, int column, const QSet<QString>& kept) {
  keepValues(grid, column, kept);
  const bool counted = countsRows(grid);
  const grid::Grid::Loading loading(grid);
  std::set<int> levels;  // of the rows kept so far that lie under no row kept since
  for (int row = grid.rowCount(); row >= 1; --row) {
    const int level = grid.rowLevel(row);
    const bool isHeading = isHeadingRow(grid, row);
    if (isHeading) grid.setFolded(row, false);
    const bool keep = isHeading ? !levels.empty() && *levels.rbegin() > level
                                : grid.isRowVisible(row) && kept.contains(grid.shownText(row, column));
    levels.erase(levels.upper_bound(level), levels.end());
    if (keep)
      levels.insert(level);
    else
      grid.setRowVisible(row, false);
  }
  if (counted) grid.numberRows();
}

void showAll(grid::Grid& grid) {
  const bool counted = countsRows(grid);
  const grid::Grid::Loading loading(grid);
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (!grid.columnAt(column).caption.isEmpty()) chooseColumn(grid, column, true);
  for (int row = 1; row <= grid.rowCount(); ++row) grid.setRowVisible(row, true);
  if (counted) grid.numberRows();
}

CellPlace findText(const grid::Grid& grid, const QString& text, bool exact) {
  const auto plain = [exact](const QString& words) { return exact ? words : StripAccents(words).toLower(); };
  const QString wanted = plain(text);
  const QList<int> columns = shownColumns(grid);
  if (wanted.isEmpty() || columns.isEmpty() || grid.rowCount() == 0) return {};
  const qsizetype cells = columns.size() * grid.rowCount();
  // With nothing current the search begins at the very first cell.
  const qsizetype from = grid.currentRow() == 0 ? -1
                                                : (grid.currentRow() - 1) * columns.size() +
                                                      columns.indexOf(grid.currentColumn());
  for (qsizetype step = 1; step <= cells; ++step) {
    const qsizetype cell = (from + step) % cells;
    const int row = int(cell / columns.size()) + 1, column = columns[cell % columns.size()];
    if (grid.isRowVisible(row) && plain(grid.shownText(row, column)).contains(wanted)) return {row, column};
  }
  return {};
}

QList<int> rowsToFill(const grid::Grid& grid) {
  const grid::Grid::Range range = grid.selection();
  if (range.isEmpty()) return {};
  const bool isChosen = range.bottom > range.top;
  QList<int> rows;
  for (int row = range.top; row <= (isChosen ? range.bottom : grid.rowCount()); ++row)
    if (isChosen ? grid.isRowSelected(row) : grid.isRowVisible(row))
      if (rows.isEmpty() || !grid.isRowLocked(row)) rows << row;
  return rows;
}

namespace {

/// A text whose last digits are counted on; an empty one counts as 0.
QString countedOn(const QString& text, int steps) {
  qsizetype digits = text.size();
  while (digits > 0 && text[digits - 1].isDigit() && text.size() - digits < 18) --digits;
  const QString number = QString::number(text.mid(digits).toLongLong() + steps);
  return text.left(digits) + number.rightJustified(text.size() - digits, '0');
}

}  // namespace

int copyDown(grid::Grid& grid, const QSet<QString>& passedOver) {
  const QList<int> rows = rowsToFill(grid);
  if (rows.isEmpty()) return 0;
  QList<grid::Grid::Edit> edits;
  for (const int column : selectedColumns(grid))
    for (const int row : rows.mid(1))
      if (!passedOver.contains(grid.rowKey(row)))
        edits.append({row, column, grid.text(rows[0], column), grid.itemCode(rows[0], column)});
  return grid.editCells(edits);
}

int copyDown(grid::Grid& grid) { return copyDown(grid, {}); }

int numberDown(grid::Grid& grid) {
  const QList<int> rows = rowsToFill(grid);
  if (rows.isEmpty()) return 0;
  const int column = grid.currentColumn();
  const QString typed = grid.text(rows[0], column), first = typed.isEmpty() ? QString("1") : typed;
  QList<grid::Grid::Edit> edits;
  for (qsizetype i = 0; i < rows.size(); ++i) edits.append({rows[i], column, countedOn(first, int(i))});
  return grid.editCells(edits);
}

}  // namespace lists
