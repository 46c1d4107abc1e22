#include <QScrollBar>

#include "grid/listing.h"
#include "grid/private.h"

// Many windows read their list anew once something in it is stored. Whoever types from paper doesn't look up
// for that, so his next value has to find the cell that it would have found without.

namespace grid {
namespace {

/// What tells a row apart from the others, the surest first. Headings have only their text, and so has what
/// wasn't stored yet.
enum class Name { Key, Id, Text };
constexpr std::array kNames{Name::Key, Name::Id, Name::Text};

QString nameOf(const Row& row, Name kind, int numbers) {
  if (row.aside == Aside::WithRowAbove) return {};
  if (kind == Name::Key) return row.key;
  if (kind == Name::Id) return row.id ? u'#' + QString::number(row.id) : QString();
  for (int column = 1; column <= int(row.texts.size()); ++column)
    if (column != numbers && !row.isEmpty(column)) return u'=' + row.text(column);
  return {};
}

/// Where each row stood before, from 1; 0 for a new one.
std::vector<int> placesBefore(const Table& table, const Table& before) {
  const int numbers = table.findColumn(Cell::RowNumber), count = before.rowCount();
  QMultiHash<QString, int> named;
  named.reserve(count);
  QSet<QString> shared;
  for (int place = count; place > 0; --place)  // the first of several is found first
    for (const Name kind : kNames)
      if (const QString name = nameOf(before.row(place), kind, numbers); !name.isEmpty()) {
        if (named.contains(name)) shared += name;
        named.insert(name, place);
        break;
      }
  const auto find = [&](const Row& row) {
    // Where somebody stands under several headings, the code beside his number tells which.
    const QString code = row.code(numbers);
    const auto isSame = [&](int place) {
      const Row& was = before.row(place);
      return code.isEmpty() ? was.id == row.id : was.code(numbers) == code;
    };
    for (const Name kind : kNames) {
      const QString name = nameOf(row, kind, numbers);
      const auto [first, end] = named.equal_range(name);
      // What has got its number since may be any of those without.
      const auto mayBe = [&](int place) { return !shared.contains(name) || before.row(place).id == 0; };
      auto found = std::find_if(first, end, isSame);
      if (found == end) found = std::find_if(first, end, mayBe);
      if (found == end) continue;
      const int place = *found;
      named.erase(found);
      return place;
    }
    return 0;
  };

  std::vector<int> places;
  places.reserve(size_t(table.rowCount()));
  std::vector<bool> taken(size_t(count) + 1);
  const auto isRecord = [](const Row& row) { return row.isRecord() && row.aside == Aside::No; };
  for (const Row& row : table.rows()) {
    int place = find(row);
    // Any other line goes by the one above it, as its text may have changed.
    if (const int next = places.empty() ? 1 : places.back() + 1;
        place == 0 && !isRecord(row) && next <= count && !taken[size_t(next)] && !isRecord(before.row(next)))
      place = next;
    taken[size_t(place)] = true;
    places.push_back(place);
  }
  return places;
}

}  // namespace

void Grid::keepPlaces(const std::function<void()>& work) {
  const QScopedValueRollback arranging(Private::arrangers, Private::arrangers + 1);
  keepChosen(work);
}

void Grid::keepChosen(const std::function<void()>& work) {
  const QScopedValueRollback keeping(Private::keepers, Private::keepers + 1);
  // What a list shows beside the current row of another is filled once more by that one, and returns behind
  // it.
  const auto returnAll = [] {
    while (Private::keepers == 1 && !Private::refilled.isEmpty())
      if (const QPointer<Grid> grid = Private::refilled.takeFirst(); grid && grid->d->left)
        grid->d->returnToPlaces();
  };
  try {
    work();
  } catch (...) {
    returnAll();  // what is refused often shows what a colleague has stored
    throw;
  }
  returnAll();
}

void Grid::readAnew(const std::function<void()>& read) {
  keepPlaces([&] {
    try {
      read();
    } catch (...) {
      for (const QPointer<Grid>& grid : QList(Private::refilled))  // a window may fill others meanwhile
        if (grid && grid->d->left) grid->d->giveBackRows();
      throw;
    }
  });
}

void Grid::Private::leaveRows() {
  if (left && arrangers == 0) left->isSame = false;  // saved first, and then another list was chosen
  if (keepers == 0 || left || table.rowCount() == 0) return;
  const bool emptied = selection.filled && table.isEmpty(selection.current.row);
  selection.keepSure();
  for (int row = 1; row <= table.rowCount(); ++row) table.writable(row)->inRange = selection.isSelected(row);
  left = std::make_unique<Places>(Places{
      .table = table.takeRows(),
      .cursor = selection,
      .emptied = emptied,
      .told = halt.told(),
      .scrolled = q->verticalScrollBar()->value(),
      .isSame = arrangers > 0,
  });
  refilled += q;
}

/// Brings the rows into the order in which they stood, with the same ones hidden and folded, and selects the
/// same. Gives what stands now for each row of before.
std::vector<const Row*> Grid::Private::arrangeAs(const Places& left) {
  const std::vector<int> places = placesBefore(table, left.table);
  const int numbers = table.findColumn(Cell::RowNumber);
  const bool counted = countsRows(*q);
  std::vector<const Row*> now(size_t(left.table.rowCount()) + 1);
  std::vector<int> order;  // what is new stays behind the row that it was put behind
  bool differs = false;
  for (int row = 1; row <= table.rowCount(); ++row) {
    const int place = places[size_t(row - 1)];
    order.push_back(place || row == 1 ? place : order.back());
    if (place == 0) continue;
    const Row& was = left.table.row(place);
    Row& is = *table.writable(row);
    now[size_t(place)] = &is;
    selection.pick(row, was.selected);
    is.inRange = was.inRange;
    if (!left.isSame) continue;
    differs = differs || is.hidden != was.hidden;
    is.hidden = was.hidden;
    table.setFolded(row, was.folded);
    if (numbers && !counted) is.setText(numbers, was.text(numbers), table.columnCount());
  }
  if (!left.isSame) return now;
  if (!std::ranges::is_sorted(order)) {
    table.reorder(view.frozenRows, [&](int row, int other) { return order[row - 1] < order[other - 1]; });
    differs = true;
  }
  askArrange(false);
  if (counted && differs) table.numberRows();
  return now;
}

/// Whoever was chosen is so again. False where the current row is gone, unless its user knows.
bool Grid::Private::chooseAgain(const Places& before, const std::vector<const Row*>& now) {
  Cursor cursor = before.cursor;
  const auto columnNow = [&](int column) { return table.findColumn(before.table.column(column), column); };
  const auto placeOf = [&](int column) { return before.table.column(column).place; };
  // What was selected ends earlier where its last columns are gone: at the next one that is still there.
  std::vector<int*> ends{&cursor.corner.column};
  if (cursor.typedInto)
    ends.insert(ends.end(), {&cursor.typedInto->first.column, &cursor.typedInto->second.column});
  for (int* end : ends)
    while (*end != cursor.current.column && columnNow(*end) == 0) {
      const int towardsCursor = placeOf(*end) < placeOf(cursor.current.column) ? 1 : -1;
      *end = before.table.columnAt(placeOf(*end) + towardsCursor);
    }
  for (int* column : cursor.columnNumbers())  // they may come anew, too
    if (*column > 0) *column = columnNow(*column);
  const int column = cursor.lost ? cursor.lost->column : cursor.current.column;
  if (column == 0) return true;
  // In another list the window's own choice holds.
  const auto isKnown = [](const Row* row) { return row && row->isRecord(); };
  if (!before.isSame && table.rowCount() > 0 && std::ranges::none_of(now, isKnown)) return true;
  QList<int> selected;  // as they are numbered in `before`
  for (int row = 1; row < int(now.size()); ++row)
    if (now[row] && (before.table.row(row).inRange || row == cursor.current.row)) selected += row;
  if (selected.isEmpty()) {
    int above = std::min(cursor.lost ? cursor.lost->row : cursor.current.row - 1, before.table.rowCount());
    int below = above + 1;
    while (below < int(now.size()) && !isKnown(now[below])) ++below;
    while (above > 0 && !now[above]) --above;
    lose({below < int(now.size()) ? table.numberOf(now[below]) - 1
          : above > 0             ? table.numberOf(now[above])
                                  : 0,
          column});
    selection.tabColumn = cursor.tabColumn;
    if (before.emptied) moveTo(selection.shownBeside(selection.besideLost(0)));
    return before.emptied;
  }
  cursor.lost.reset();
  static_cast<Cursor&>(selection) = cursor;
  keepSelected(selected);
  const bool stays = selection.current.row == cursor.current.row;
  if (!stays) selection.sureRow = selection.current.row;
  while (selection.sureRow > 0 && !now[selection.sureRow]) --selection.sureRow;
  for (int* row : selection.rowNumbers()) *row = *row ? table.numberOf(now[*row]) : 0;
  return stays || before.emptied;
}

void Grid::Private::returnToPlaces() {
  const std::unique_ptr<Places> before = std::move(left);
  const CellAt putAt = selection.current;
  const Row* const putOn = table.writable(selection.current.row);
  bool isGone = false, isStopped = before->isSame;
  {
    const Loading quiet(*q);
    const std::vector<const Row*> now = arrangeAs(*before);
    selection.markNews(before->table, now, before->isSame);
    isGone = !chooseAgain(*before, now);
    // Somebody reads the list as if it were opened. If he stands at its end, or where others have come or
    // gone, he still has to look. Only whoever has left it to choose another one needn't.
    const Row* const stoodAt = now[size_t(before->cursor.current.row)];
    if (stoodAt && stoodAt == table.writable(selection.current.row) && q->window()->focusWidget() == q)
      isStopped = isStopped || before->told.about != ui::Halt::About::Value;
  }
  ++refills;
  arrange();
  if (before->isSame) q->verticalScrollBar()->setValue(before->scrolled);
  ensureVisible(selection.current);
  const ui::Halt::Told told = isStopped ? before->told : ui::Halt::Told();
  isGone ? tellLost(told) : halt.tellAgain(told);
  if (selection.current != putAt || table.writable(selection.current.row) != putOn) tellCurrent();
}

/// What was typed there isn't stored yet, and would be lost with them.
void Grid::Private::giveBackRows() {
  const std::unique_ptr<Places> before = std::move(left);
  const auto tell = qScopeGuard([&] { halt.tellAgain(before->told); });  // once the rows stand there
  const Loading quiet(*q);
  before->table.editable = table.editable;
  table = std::move(before->table);
  selection.countPicked();
  askArrange(true);
  static_cast<Cursor&>(selection) = before->cursor;
}

}  // namespace grid
