#include "windows/lists/menu/gridactions.h"

#include <QScopedValueRollback>
#include <set>

#include "grid/listing.h"
#include "rules/common/lookups/people.h"
#include "rules/common/replacing.h"
#include "rules/common/texts/texts.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/keptvalues.h"

namespace lists {

QList<ValueCount> countValues(const grid::Grid& grid, int column) {
  QHash<QString, int> counts;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row) && !isHeadingRow(grid, row)) ++counts[filterValue(grid, row, column)];
  grid::Grid sorted;  // so that dates and numbers stand as in the list
  sorted.setColumns(QList<grid::Column>{grid.columnAt(column)});
  for (const auto [text, rows] : counts.asKeyValueRange()) sorted.setText(sorted.addRow(), 1, text);
  sorted.sort({{1}});
  QList<ValueCount> values;
  for (int row = 1; row <= sorted.rowCount(); ++row)
    values.append({sorted.text(row, 1), counts[sorted.text(row, 1)]});
  return values;
}

static constexpr char kNumbering[] = "numbering";

void setNumbering(grid::Grid& grid, const std::function<void()>& number) {
  grid.setProperty(kNumbering, QVariant::fromValue(number));
}

void countAnew(grid::Grid& grid, bool counted) {
  if (const auto number = grid.property(kNumbering).value<std::function<void()>>())
    number();
  else if (counted)
    grid.numberRows();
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
                                : grid.isRowVisible(row) && kept.contains(filterValue(grid, row, column));
    levels.erase(levels.upper_bound(level), levels.end());
    if (keep)
      levels.insert(level);
    else
      grid.setRowVisible(row, false);
  }
  countAnew(grid, counted);
}

void showAll(grid::Grid& grid) {
  const bool counted = countsRows(grid);
  const grid::Grid::Loading loading(grid);
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (!grid.columnAt(column).caption.isEmpty()) chooseColumn(grid, column, true);
  for (int row = 1; row <= grid.rowCount(); ++row) grid.setRowVisible(row, true);
  countAnew(grid, counted);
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

namespace {

/// The row that a command begins with.
int firstToFill(const grid::Grid& grid) {
  const int row = grid.currentRow(), column = grid.currentColumn();
  int above = row - 1;
  while (above > 0 && (!grid.isRowVisible(above) || grid.isRowLocked(above))) --above;
  if (!grid.isLedOn() || above == 0 || grid.text(above, column).isEmpty()) return row;
  const quint64 typed = grid.actionAt(above, column);
  bool isLast = typed > 0;
  for (int other = 1; isLast && other <= grid.rowCount(); ++other)
    isLast = grid.actionAt(other, column) <= typed;
  return isLast || grid.text(row, column).isEmpty() ? above : row;
}

}  // namespace

QList<int> rowsToFill(const grid::Grid& grid) {
  const grid::Grid::Range range = grid.selection();
  if (range.isEmpty()) return {};
  const bool isChosen = range.bottom > range.top;
  QList<int> rows;
  for (int row = isChosen ? range.top : firstToFill(grid); row <= (isChosen ? range.bottom : grid.rowCount());
       ++row)
    if (isChosen ? grid.isRowSelected(row) : grid.isRowVisible(row))
      if (rows.isEmpty() || !grid.isRowLocked(row)) rows << row;
  return rows;
}

namespace {

/// A text whose last digits are counted on, of "0009/2026" those before the year; an empty one counts as 0.
QString countedOn(const QString& text, int steps) {
  const qsizetype slash = text.indexOf('/');
  const qsizetype end = slash > 0 && text[slash - 1].isDigit() ? slash : text.size();
  qsizetype digits = end;
  while (digits > 0 && text[digits - 1].isDigit() && end - digits < 18) --digits;
  const QString number = QString::number(text.sliced(digits, end - digits).toLongLong() + steps);
  return text.left(digits) + number.rightJustified(end - digits, '0') + text.sliced(end);
}

/// What a row has in a column of texts, or where ticks are handed out, of which it has one. Empty for
/// nothing, and for what a default or a formula has put there.
QString ownOf(const grid::Grid& grid, int row, const grid::Column& column) {
  if (column.kind != grid::Cell::Check) {
    const QString text = grid.shownText(row, column.key).trimmed();
    const bool isNothing = text == column.usual || (column.kind == grid::Cell::Number && text == "0");
    return isNothing || !column.formula.isEmpty() ? QString() : text;
  }
  for (int other = 1; column.handedOut && other <= grid.columnCount(); ++other)
    if (const grid::Column& tick = grid.columnAt(other); tick.handedOut && grid.isChecked(row, other))
      return tick.caption.simplified();
  return {};
}

/// The same, unless the edit leaves it there. A heading has what its rows were given.
QString lostBy(const grid::Grid& grid, const grid::Grid::Edit& edit) {
  const grid::Column& column = grid.columnAt(edit.column);
  if (grid.isRowLocked(edit.row) || grid.isCellLocked(edit.row, edit.column)) return {};
  const bool isNamesake = column.kind == grid::Cell::List && !edit.code.isEmpty() &&
                          edit.code != grid.itemCode(edit.row, edit.column);
  if (grid.hasValue(edit.row, edit.column, edit.text) && !isNamesake) return {};
  return ownOf(grid, edit.row, column);
}

/// Where a list shows codes in place of names, the question says nothing else. A row that has its name from
/// the group in which it stands, such as a class under a course unit, is called by both.
QString nameAt(const grid::Grid& grid, int row) {
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& about = grid.columnAt(column);
    if (about.key.startsWith("hoten", Qt::CaseInsensitive) || about.key == "ho1ten")
      if (const QString name = GetHoSoSV(grid.rowKey(row)).name; !name.isEmpty()) return name;
    int heading = row;
    while (heading > 0 && grid.rowLevel(heading) >= grid.rowLevel(row)) --heading;
    if (about.names != grid::RowName::Title || heading == 0) continue;
    const QString name = grid.code(row, column), group = grid.text(heading, column).simplified(),
                  own = (name.isEmpty() ? grid.text(row, column) : name).simplified();
    return own.startsWith(group) ? own : group + " - " + own;
  }
  return RowTitle(grid, row);
}

constexpr int kRowDigits = 9;
QString placeOf(const grid::Grid& grid, const grid::Grid::Edit& edit) {
  return QString("%1").arg(edit.row, kRowDigits) + grid.columnAt(edit.column).key;
}

/// Names the rows that would lose something, and leaves out those that keep it.
Edits decide(const grid::Grid& grid, const std::function<Edits(const Replacing&)>& make,
             const QString& question, const std::function<bool(int row)>& isOwn = {}) {
  Edits edits;
  askBeforeReplacing(
      [&](const Replacing& decided) {
        Edits made = make(decided);
        QMap<QString, QString> having;
        QStringList columns;  // of ticks each says itself what it is
        for (const grid::Grid::Edit& edit : std::as_const(made))
          if (const QString own = !isOwn || isOwn(edit.row) ? lostBy(grid, edit) : QString();
              !own.isEmpty()) {
            having.insert(placeOf(grid, edit), own);
            const grid::Column& column = grid.columnAt(edit.column);
            if (column.kind != grid::Cell::Check) columns += column.caption.simplified();
          }
        columns.removeDuplicates();
        columns.removeAll(QString());
        const QString where = columns.isEmpty() ? QString() : " ở cột " + columns.join(", ");
        requireDecided(decided, "Đã có nội dung khác" + where + ':', having,
                       [&](const QString& place) { return nameAt(grid, place.left(kRowDigits).toInt()); });
        made.removeIf([&](const auto& edit) { return decided.kept.contains(placeOf(grid, edit)); });
        edits = made;
      },
      question);
  return edits;
}

}  // namespace

Edits decideEdits(const grid::Grid& grid, const Edits& edits, const QString& question) {
  return decide(
      grid, [&](const Replacing&) { return edits; }, question);
}

static bool copying = false;
bool isCopying() { return copying; }

int copyDown(grid::Grid& grid, const QString& question, const QSet<QString>& passedOver) {
  const QList<int> rows = rowsToFill(grid);
  if (rows.isEmpty()) return 0;
  Edits edits;
  for (const int column : selectedColumns(grid))
    for (const int row : rows.mid(1))
      if (!passedOver.contains(grid.rowKey(row)))
        edits.append({row, column, grid.text(rows[0], column), grid.itemCode(rows[0], column)});
  const Edits decided = decideEdits(grid, edits, question);
  const QScopedValueRollback during(copying, true);
  return grid.editCells(decided);
}

QStringList numbersBeside(const QList<int>& rows, const IsKept& isKept,
                          const std::function<QString(int step)>& numberAt) {
  QStringList numbers;
  for (int step = 0; numbers.size() < rows.size(); ++step)
    if (const QString number = numberAt(step); !isKept(rows[numbers.size()], number)) numbers += number;
  return numbers;
}

static constexpr char kBookOf[] = "bookOf";

void setBooks(grid::Grid& grid, const BookOf& bookOf) {
  grid.setProperty(kBookOf, QVariant::fromValue(bookOf));
}

Edits decideNumbers(const grid::Grid& grid, int column, QList<int> rows, const NumbersFor& numbersFor,
                    const QString& question, const std::function<bool(int row)>& isOwn) {
  const auto hasOwn = [&](int row) {
    return (!isOwn || isOwn(row)) && !ownOf(grid, row, grid.columnAt(column)).isEmpty();
  };
  const auto bookOf = grid.property(kBookOf).value<BookOf>();
  QSet<std::pair<QString, QString>> kept;
  const auto placeIn = [&](int row, const QString& number) {
    return std::pair(bookOf ? bookOf(row, grid.columnAt(column).key) : QString(), number);
  };
  const auto make = [&](const Replacing& decided) {
    if (!decided.kept.isEmpty())
      rows.removeIf([&](int row) {
        if (hasOwn(row)) kept += placeIn(row, grid.text(row, column).trimmed());
        return hasOwn(row);
      });
    QStringList numbers;
    try {
      numbers = numbersFor(
          rows, [&](int row, const QString& number) { return kept.contains(placeIn(row, number)); });
    } catch (const Refusal&) {
      // There may be enough for those who have none.
      if (!decided.allowed.isEmpty() || !decided.kept.isEmpty() || std::ranges::none_of(rows, hasOwn)) throw;
    }
    Edits edits;
    for (qsizetype i = 0; i < rows.size(); ++i) edits.append({rows[i], column, numbers.value(i)});
    return edits;
  };
  return decide(grid, make, question, hasOwn);
}

int numberDown(grid::Grid& grid, const QString& question) {
  const QList<int> rows = rowsToFill(grid);
  if (rows.isEmpty()) return 0;
  const int column = grid.currentColumn();
  const QString typed = grid.text(rows[0], column), first = typed.isEmpty() ? QString("1") : typed;
  return grid.editCells(decideNumbers(
      grid, column, rows,
      [&](const QList<int>& some, const IsKept& isKept) {
        return numbersBeside(some, isKept, [&](int step) { return countedOn(first, step); });
      },
      question));
}

}  // namespace lists
