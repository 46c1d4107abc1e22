#include <QScrollBar>

#include "grid/listing.h"
#include "grid/private.h"

// Many windows read their list anew once something in it is stored. Whoever types from paper doesn't look up
// for that, so his next value has to find the cell that it would have found without.

namespace grid {
namespace {

using Rows = std::vector<std::unique_ptr<Row>>;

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
std::vector<int> placesBefore(const Rows& rows, const Rows& before, int numbers) {
  QMultiHash<QString, int> named;
  named.reserve(qsizetype(before.size()));
  QSet<QString> shared;
  for (int place = int(before.size()); place > 0; --place)  // the first of several is found first
    for (const Name kind : kNames)
      if (const QString name = nameOf(*before[place - 1], kind, numbers); !name.isEmpty()) {
        if (named.contains(name)) shared += name;
        named.insert(name, place);
        break;
      }
  const auto find = [&](const Row& row) {
    // Where somebody stands under several headings, the code beside his number tells which.
    const QString code = row.code(numbers);
    const auto isSame = [&](int place) {
      const Row& was = *before[place - 1];
      return code.isEmpty() ? was.id == row.id : was.code(numbers) == code;
    };
    for (const Name kind : kNames) {
      const QString name = nameOf(row, kind, numbers);
      const auto [first, end] = named.equal_range(name);
      // What has got its number since may be any of those without.
      const auto mayBe = [&](int place) { return !shared.contains(name) || before[place - 1]->id == 0; };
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
  places.reserve(rows.size());
  std::vector<bool> taken(before.size() + 1);
  const auto isRecord = [](const Row& row) { return row.isRecord() && row.aside == Aside::No; };
  for (const auto& row : rows) {
    int place = find(*row);
    // Any other line goes by the one above it, as its text may have changed.
    if (const size_t next = places.empty() ? 1 : size_t(places.back()) + 1;
        place == 0 && !isRecord(*row) && next <= before.size() && !taken[next] &&
        !isRecord(*before[next - 1]))
      place = int(next);
    taken[place] = true;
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

bool Grid::Private::isEmpty(int row) const {
  for (int column = 1; column <= columnCount(); ++column)
    if (!isLocked(row, column) && columns[column - 1].kind != Cell::Check && !rows[row - 1]->isEmpty(column))
      return false;
  return true;
}

void Grid::Private::leaveRows() {
  if (left && arrangers == 0) left->isSame = false;  // saved first, and then another list was chosen
  if (keepers == 0 || left || rows.empty()) return;
  const bool emptied = filled && isEmpty(current.row);
  keepSure();
  for (int row = 1; row <= rowCount(); ++row) rows[row - 1]->inRange = q->isRowSelected(row);
  left = std::make_unique<Places>(Places{
      .rows = std::move(rows),
      .cursor = *this,
      .emptied = emptied,
      .told = halt.told(),
      .scrolled = q->verticalScrollBar()->value(),
      .columns = columns,
      .order = order,
      .sorted = sorted,
      .isSame = arrangers > 0,
  });
  refilled += q;
}

/// Brings the rows into the order in which they stood, with the same ones hidden and folded, and selects the
/// same. Gives what stands now for each row of before.
std::vector<const Row*> Grid::Private::arrangeAs(const Places& left) {
  const Rows& before = left.rows;
  const auto found = std::ranges::find(columns, Cell::RowNumber, &ColumnData::kind);
  const int numbers = found == columns.end() ? 0 : int(found - columns.begin()) + 1;
  const std::vector<int> places = placesBefore(rows, before, numbers);
  const bool counted = countsRows(*q);
  std::vector<const Row*> now(before.size() + 1);
  std::vector<int> order;  // what is new stays behind the row that it was put behind
  bool differs = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    order.push_back(places[i] || i == 0 ? places[i] : order.back());
    if (places[i] == 0) continue;
    const Row& was = *before[places[i] - 1];
    Row& is = *rows[i];
    now[places[i]] = &is;
    selectedSingly += int(was.selected) - int(is.selected);
    is.selected = was.selected;
    is.inRange = was.inRange;
    if (!left.isSame) continue;
    differs = differs || is.hidden != was.hidden;
    foldedRows += int(was.folded) - int(is.folded);
    is.hidden = was.hidden;
    is.folded = was.folded;
    if (numbers && !counted) is.setText(numbers, was.text(numbers), columnCount());
  }
  if (!left.isSame) return now;
  if (!std::ranges::is_sorted(order)) {
    reorder([&](int row, int other) { return order[row - 1] < order[other - 1]; });
    differs = true;
  }
  foldsStale = true;
  askArrange(false);
  if (counted && differs) q->numberRows();
  return now;
}

/// The rows that don't stand below the line below which they stood: `lines` are those of before, one below
/// the other, and `now` what stands for each row of before.
std::vector<Row*> Grid::Private::newsSince(const Places& before, const std::vector<int>& lines,
                                           const std::vector<const Row*>& now) const {
  QHash<const Row*, std::pair<int, int>> known;  // its line, and the one above
  for (int above = 0; const int line : lines)
    if (const int last = std::exchange(above, line); now[line]) known.insert(now[line], {line, last});

  std::vector<Row*> news;
  bool reachesNext = false;  // where the next line is hidden, the change shows at the one below it
  for (int last = 0; const auto& row : rows) {
    const auto found = known.constFind(row.get());
    if (found == known.cend()) {
      if (row->isRecord() && !row->locked && !row->hidden && row->aside == Aside::No)
        news.push_back(row.get());
      continue;
    }
    const auto [line, above] = *found;
    const bool isNew = reachesNext || above != last;
    row->isTold = !isNew && before.rows[line - 1]->isTold;
    row->isMoved = row->isMoved || before.rows[line - 1]->isMoved;
    if (isNew || before.rows[line - 1]->isNews) news.push_back(row.get());
    reachesNext = isNew && row->hidden;
    last = line;
  }
  return news;
}

/// Marks where the lines of a list on paper don't follow one another any more.
void Grid::Private::markNews(const Places& before, const std::vector<const Row*>& now) {
  std::vector<int> lines, shown;
  for (int line = 1; line < int(now.size()); ++line) {
    const Row& was = *before.rows[line - 1];
    if (was.locked || was.aside != Aside::No) continue;
    if (!was.isRecord() && !(now[line] && now[line]->isRecord())) continue;
    lines.push_back(line);
    if (!was.hidden) shown.push_back(line);
  }
  // Who has chosen another class, or a larger group, sees that it is another list.
  const auto known = std::ranges::count_if(lines, [&](int line) { return now[line] != nullptr; });
  const auto isLine = [](const auto& row) {
    return row->isRecord() && !row->locked && row->aside == Aside::No;
  };
  if (!before.isSame && 2 * known < std::ranges::count_if(rows, isLine)) return;
  if (!before.isSame && (before.sorted || shown != lines)) {
    for (Row* row : newsSince(before, shown, now)) row->isMoved = true;
    if (before.sorted)
      std::ranges::stable_sort(lines, {}, [&](int line) { return before.rows[line - 1]->place; });
  }
  for (Row* row : newsSince(before, lines, now)) row->isNews = true;
}

/// Whoever was chosen is so again. False where the current row is gone, unless its user knows.
bool Grid::Private::chooseAgain(const Places& before, const std::vector<const Row*>& now) {
  Cursor cursor = before.cursor;
  for (int* column : cursor.columnNumbers())  // they may come anew, too
    if (*column > 0) *column = columnNumber(before.columns[*column - 1].lasting(*column));
  if (cursor.corner.column == 0) cursor.corner.column = cursor.current.column;
  const int column = cursor.lost ? cursor.lost->column : cursor.current.column;
  if (column == 0) return true;
  // In another list the window's own choice holds.
  const auto isKnown = [](const Row* row) { return row && row->isRecord(); };
  if (!before.isSame && rowCount() > 0 && std::ranges::none_of(now, isKnown)) return true;
  QList<int> selected;  // as they are numbered in `before`
  for (int row = 1; row < int(now.size()); ++row)
    if (now[row] && (before.rows[row - 1]->inRange || row == cursor.current.row)) selected += row;
  if (selected.isEmpty()) {
    int above = std::min(cursor.lost ? cursor.lost->row : cursor.current.row - 1, int(before.rows.size()));
    int below = above + 1;
    while (below < int(now.size()) && !isKnown(now[below])) ++below;
    while (above > 0 && !now[above]) --above;
    lose({below < int(now.size()) ? numberOf(now[below]) - 1 : above > 0 ? numberOf(now[above]) : 0, column});
    tabColumn = cursor.tabColumn;
    if (before.emptied) moveToShown(besideLost(0));
    return before.emptied;
  }
  cursor.lost.reset();
  static_cast<Cursor&>(*this) = cursor;
  keepSelected(selected);
  const bool stays = current.row == cursor.current.row;
  if (!stays) sureRow = current.row;
  while (sureRow > 0 && !now[sureRow]) --sureRow;
  for (int* row : rowNumbers()) *row = *row ? numberOf(now[*row]) : 0;
  return stays || before.emptied;
}

void Grid::Private::returnToPlaces() {
  const std::unique_ptr<Places> before = std::move(left);
  const CellAt putAt = current;
  const Row* const putOn = row(current.row);
  bool isGone = false;
  {
    const Loading quiet(*q);
    const std::vector<const Row*> now = arrangeAs(*before);
    markNews(*before, now);
    isGone = !chooseAgain(*before, now);
  }
  ++refills;
  arrange();
  if (before->isSame) q->verticalScrollBar()->setValue(before->scrolled);
  ensureVisible(current.row, current.column);
  const ui::Halt::Told told = before->isSame ? before->told : ui::Halt::Told();
  isGone ? tellLost(told) : halt.tellAgain(told);
  if (current != putAt || row(current.row) != putOn) tellCurrent();
}

/// What was typed there isn't stored yet, and would be lost with them.
void Grid::Private::giveBackRows() {
  const std::unique_ptr<Places> before = std::move(left);
  const auto tell = qScopeGuard([&] { halt.tellAgain(before->told); });  // once the rows stand there
  const Loading quiet(*q);
  columns = std::move(before->columns);
  order = std::move(before->order);
  rows = std::move(before->rows);
  sorted = before->sorted;
  anyTallSpan = true;
  levelledRows = int(std::ranges::count_if(rows, [](const auto& row) { return row->level != 0; }));
  foldedRows =
      int(std::ranges::count_if(rows, &Row::folded, [](const auto& row) -> const Row& { return *row; }));
  selectedSingly = int(std::ranges::count_if(rows, [](const auto& row) { return row->selected; }));
  indexColumns();
  rowsMoved();
  static_cast<Cursor&>(*this) = before->cursor;
}

}  // namespace grid
