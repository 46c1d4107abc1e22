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
  if (keepers == 0 || left || rows.empty()) return;
  const bool emptied = filled && isEmpty(current.row);
  for (int row = 1; row <= rowCount(); ++row) rows[row - 1]->inRange = q->isRowSelected(row);
  left = std::make_unique<Places>(Places{
      .rows = std::move(rows),
      .row = current.row,
      .cornerRow = corner.row,
      .column = lasting(lost ? lost->column : current.column),
      .cornerColumn = lasting(corner.column),
      .tabColumn = lasting(tabColumn),
      .typedInto = typedInto,
      .lost = lost,
      .filled = filled,
      .ledOn = ledOn,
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

/// The columns may come anew, too.
Grid::Col Grid::Private::lasting(int column) const {
  return column == 0 || columns[column - 1].key.isEmpty() ? Col(column) : Col(columns[column - 1].key);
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

/// Whoever was chosen is so again. False where the current row is gone, unless its user knows.
bool Grid::Private::chooseAgain(const Places& before) {
  const std::vector<const Row*> now = arrangeAs(before);
  const int column = columnNumber(before.column), cornerColumn = columnNumber(before.cornerColumn);
  if (column == 0 || (before.row == 0 && !before.lost)) return true;
  // In another list the window's own choice holds.
  const auto isKnown = [](const Row* row) { return row && row->isRecord(); };
  if (!before.isSame && rowCount() > 0 && std::ranges::none_of(now, isKnown)) return true;
  QList<int> selected;  // as they are numbered in `before`
  for (int row = 1; row < int(now.size()); ++row)
    if (now[row] && (before.rows[row - 1]->inRange || row == before.row)) selected += row;
  if (selected.isEmpty()) {
    int above = std::min(before.lost ? before.lost->row : before.row - 1, int(before.rows.size()));
    while (above > 0 && !now[above]) --above;
    lose({above > 0 ? numberOf(now[above]) : 0, column});
    if (before.emptied) moveToShown(besideLost(0));
    return before.emptied;
  }
  current = {before.row, column};
  corner = {before.cornerRow, cornerColumn > 0 ? cornerColumn : column};
  typedInto = before.typedInto;
  keepSelected(selected);
  const bool stays = current.row == before.row;
  std::vector<int*> numbers{&current.row, &corner.row};
  if (typedInto) numbers.insert(numbers.end(), {&typedInto->top, &typedInto->bottom});
  for (int* number : numbers) *number = numberOf(now[*number]);
  return stays || before.emptied;
}

void Grid::Private::returnToPlaces() {
  const std::unique_ptr<Places> before = std::move(left);
  const CellAt putAt = current;
  const Row* const putOn = row(current.row);
  bool isGone = false;
  {
    const Loading quiet(*q);
    isGone = !chooseAgain(*before);
  }
  ++refills;
  arrange();
  if (before->isSame) {
    tabColumn = columnNumber(before->tabColumn);
    filled = before->filled && !isGone;
    ledOn = before->ledOn && !isGone;
    q->verticalScrollBar()->setValue(before->scrolled);
  }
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
  current = {before->row, columnNumber(before->column)};
  corner = {before->cornerRow, columnNumber(before->cornerColumn)};
  typedInto = before->typedInto;
  lost = before->lost;
}

}  // namespace grid
