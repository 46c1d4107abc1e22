#include "grid/selection.h"

namespace grid {

std::vector<int*> Cursor::rowNumbers() {
  std::vector<int*> all{&current.row, &corner.row, &sureRow};
  if (typedInto) all.insert(all.end(), {&typedInto->first.row, &typedInto->second.row});
  if (lost) all.push_back(&lost->row);
  return all;
}

std::vector<int*> Cursor::columnNumbers() {
  std::vector<int*> all{&current.column, &corner.column, &tabColumn};
  if (typedInto) all.insert(all.end(), {&typedInto->first.column, &typedInto->second.column});
  if (lost) all.push_back(&lost->column);
  return all;
}

// --- What is selected -----------------------------------------------------------------------------------

Selection::Block Selection::block() const {
  const auto [one, other] = corners();
  if (one.row == 0) return {};
  const auto [top, bottom] = std::minmax(one.row, other.row);
  const auto [first, last] = std::minmax(table_.column(one.column).place, table_.column(other.column).place);
  return {top, bottom, first, last};
}

bool Selection::isWholeRows() const {
  return current.row > 0 && table_.column(current.column).kind == Cell::RowNumber;
}

bool Selection::opensList(int row, int column) const {
  const Cell kind = table_.column(column).kind;
  return (kind == Cell::List || kind == Cell::Date) && current == CellAt{row, column} &&
         !table_.isLocked(row, column);
}

bool Selection::cameBetween(int row) const {
  const Block selected = block();
  return row > selected.top && row < selected.bottom && !table_.row(row).inRange;
}

bool Selection::isSelected(int row) const {
  if (!table_.isShown(row)) return false;
  if (isPicked()) return table_.row(row).selected;
  const Block selected = block();
  return row >= selected.top && row <= selected.bottom && !cameBetween(row);
}

QList<int> Selection::rows() const {
  if (!isPicked()) return rowsOf(block());
  QList<int> rows;
  for (int row = 1; row <= table_.rowCount(); ++row)
    if (isSelected(row)) rows += row;
  return rows;
}

QList<int> Selection::rowsOf(const Block& block) const {
  QList<int> shown;
  for (int row = std::max(1, block.top); row <= block.bottom; ++row)
    if (table_.isShown(row) && !cameBetween(row)) shown += row;
  return shown;
}

QList<int> Selection::columnsOf(const Block& block) const {
  QList<int> shown;
  for (int place = std::max(1, block.firstPlace); place <= block.lastPlace; ++place)
    if (table_.isShownPlace(place)) shown += table_.columnAt(place);
  return shown;
}

void Selection::pick(int row, bool selected) {
  Row& marked = *table_.writable(row);
  picked_ += int(selected) - int(marked.selected);
  marked.selected = selected;
}

void Selection::pickBeside(int row, bool selected) {
  if (!isPicked() && isSeveral())
    for (const int other : rowsOf(block())) pick(other, true);
  pick(row, selected);
}

void Selection::dropPicked() {
  if (!isPicked()) return;
  for (Row& row : table_.rows()) row.selected = false;
  picked_ = 0;
}

void Selection::countPicked() { picked_ = int(std::ranges::count_if(table_.rows(), &Row::selected)); }

// --- Moving ---------------------------------------------------------------------------------------------

bool Selection::moveTo(CellAt cell, bool extend) {
  cell = {std::clamp(cell.row, 0, table_.rowCount()), std::clamp(cell.column, 0, table_.columnCount())};
  corner = cell.row && cell.column ? cell : CellAt{};
  typedInto.reset();
  lost.reset();
  filled = ledOn = false;
  if (!extend || current.row == 0) {
    const CellAt before = std::exchange(current, corner);
    if (!leadsOn || before.row == 0) sureRow = current.row;
    return current != before;
  }
  const auto [top, bottom] = std::minmax(current.row, corner.row);
  for (int row = std::max(1, top); row <= bottom; ++row) table_.writable(row)->inRange = table_.isShown(row);
  return false;
}

CellAt Selection::shownBeside(CellAt cell) const {
  if (!table_.isCell(cell.row, cell.column)) return {};
  if (!table_.isShown(cell.row)) {
    const int above = table_.nextRow(cell.row, -1), below = table_.nextRow(cell.row, 1);
    const bool toHeading = above && table_.row(cell.row).underFold;
    cell.row = below && !toHeading ? below : above;
  }
  if (const int place = table_.column(cell.column).place; !table_.isShownPlace(place)) {
    const int left = table_.nextPlace(place, -1), right = table_.nextPlace(place, 1);
    cell.column = right || left ? table_.columnAt(right ? right : left) : 0;
  }
  return cell.row && cell.column ? cell : CellAt{};
}

bool Selection::keep(const QList<int>& rows) {
  const auto next = std::ranges::lower_bound(rows, current.row);
  const int row = next == rows.end() ? rows.last() : *next;
  corner.row = typedInto || isPicked() ? row : corner.row < current.row ? rows.first() : rows.last();
  if (typedInto) typedInto->first.row = rows.first(), typedInto->second.row = rows.last();
  if (std::exchange(current.row, row) == row) return false;
  filled = ledOn = false;
  return true;
}

QList<int> Selection::selectedBeside(int row) const {
  const Block selected = isPicked() ? Block{1, table_.rowCount()} : block();
  const auto find = [&](int other, int step) {
    while (other >= selected.top && other <= selected.bottom &&
           (other == row || (other != current.row && !isSelected(other))))
      other += step;
    return other;
  };
  const int first = find(selected.top, 1), last = find(selected.bottom, -1);
  if (first > last) return {};
  return {first, std::min(find(std::max(first, current.row), 1), last), last};
}

bool Selection::follow(int from, int steps) {
  const int before = current.row;
  for (int* row : rowNumbers())
    if (*row >= from) *row += steps;
  stayInside();
  return current.row != before;
}

void Selection::stayInside() {
  const CellAt moves = current;
  for (int* row : rowNumbers()) *row = std::min(*row, table_.rowCount());
  for (int* column : columnNumbers()) *column = std::min(*column, table_.columnCount());
  current = moves;
}

// --- Where keys lead ------------------------------------------------------------------------------------

CellAt Selection::first() const {
  const int place = table_.nextPlace(0, 1);
  return {table_.nextRow(0, 1), place ? table_.columnAt(place) : 0};
}

CellAt Selection::besideLost(int step) const {
  if (!lost) return {};
  const int above = std::min(lost->row, table_.rowCount()), next = table_.nextRow(above, 1),
            before = table_.nextRow(above + 1, -1);
  const int row = step > 0 ? next : step < 0 || next == 0 ? before : next;
  return row > 0 ? CellAt{row, lost->column} : CellAt{};
}

CellAt Selection::stepped(int rowSteps, int placeSteps, bool extend) const {
  CellAt at = extend ? corner : current;
  if (at.row == 0) return lost ? shownBeside(besideLost(rowSteps)) : first();
  // A merged cell is one step.
  const Span* span = extend ? nullptr : table_.spanAt(at.row, table_.column(at.column).place);
  if (span) {
    at = table_.anchorOf(at);
    if (rowSteps == 1) at.row += span->rows - 1;
  }
  int place = table_.column(at.column).place;
  if (span && placeSteps == 1) place += span->columns - 1;

  const int down = rowSteps < 0 ? -1 : 1, right = placeSteps < 0 ? -1 : 1;
  for (int left = std::abs(rowSteps); left > 0; --left)
    if (const int next = table_.nextRow(at.row, down)) at.row = next;
  for (int left = std::abs(placeSteps); left > 0; --left)
    if (const int next = table_.nextPlace(place, right)) place = next;
  at.column = table_.columnAt(place);
  return extend ? at : table_.anchorOf(at);
}

/// Whoever types in rows goes on in rows, and whoever types in headings in those of the same level.
bool Selection::isOtherKind(int row, int column) const {
  if (row == current.row) return false;
  const bool isHeading = table_.isOpenHeading(row, column);
  return isHeading != table_.isOpenHeading(current.row, current.column) ||
         (isHeading && table_.row(row).level != table_.row(current.row).level);
}

/// Lines that a paper doesn't have: headings, sums, those set aside, and what a merged cell covers.
bool Selection::isPassedOver(int row, int column) const {
  const Row& here = table_.row(row);
  const bool noLine = here.locked || here.aside != Aside::No;
  return (noLine && table_.isLocked(row, column)) || isOtherKind(row, column) ||
         table_.anchorOf({row, column}).row != row;
}

int Selection::stepsPastHeadings(int step) const {
  int steps = step, row = table_.nextRow(current.row, step);
  for (; row && isOtherKind(row, current.column); row = table_.nextRow(row, step)) steps += step;
  return row ? steps : 0;
}

int Selection::nextLine(int column, int step) const {
  int row = current.row;
  do row = table_.nextRow(row, step);
  while (row && isPassedOver(row, column));
  return row;
}

CellAt Selection::tabbed(int step) const {
  CellAt at = current;
  if (at.row == 0) return {};
  const int began = lineStart();
  int place = table_.column(at.column).place;
  for (;;) {
    place = table_.nextPlace(place, step);
    if (place == 0) {
      at.row = table_.nextRow(at.row, step);
      const int first = began ? table_.column(began).place - 1 : 0;
      place = table_.nextPlace(step < 0 ? table_.columnCount() + 1 : first, step);
      if (at.row == 0 || place == 0) return {};
    }
    at.column = table_.columnAt(place);
    const bool covered = table_.anchorOf(at) != at;
    const bool passed =
        table_.editable && (table_.column(at.column).passedOver || table_.isLocked(at.row, at.column) ||
                            isOtherKind(at.row, at.column));
    if (!covered && !passed) return at;
  }
}

CellAt Selection::nextInside(bool alongRow, int step) const {
  if (!isSeveral() || isPicked() || isWholeRows()) return {};
  const QList<int> down = rowsOf(block()), across = columnsOf(block());
  const auto placeIn = [](const QList<int>& all, int one) {
    return int(std::ranges::find(all, one) - all.begin());
  };
  const int high = int(down.size()), wide = int(across.size()), count = high * wide;
  const int x = placeIn(across, current.column), y = placeIn(down, current.row);
  if (x == wide) return {};  // a column was dragged, and his stands beside them now
  int place = alongRow ? y * wide + x : x * high + y;
  for (int left = count; left > 0; --left) {
    place = (place + step + count) % count;
    const CellAt cell = alongRow ? CellAt{down[place / wide], across[place % wide]}
                                 : CellAt{down[place % high], across[place / high]};
    const bool covered = table_.anchorOf(cell) != cell;
    if (!covered && !isPassedOver(cell.row, cell.column) &&
        !(alongRow && table_.isLocked(cell.row, cell.column)))
      return cell;
  }
  return {};
}

}  // namespace grid
