#include "grid/private.h"

namespace grid {

CellAt Grid::Private::shownBeside(CellAt cell) const {
  if (!table.isCell(cell.row, cell.column)) return {};
  if (!table.isShown(cell.row)) {
    const int above = table.nextRow(cell.row, -1), below = table.nextRow(cell.row, 1);
    const bool toHeading = above && table.row(cell.row).underFold;
    cell.row = below && !toHeading ? below : above;
  }
  if (const int place = table.column(cell.column).place; !table.isShownPlace(place)) {
    const int left = table.nextPlace(place, -1), right = table.nextPlace(place, 1);
    cell.column = right || left ? table.columnAt(right ? right : left) : 0;
  }
  return cell.row && cell.column ? cell : CellAt{};
}

void Grid::Private::moveToShown(CellAt cell) {
  cell = shownBeside(cell);
  moveTo(cell.row, cell.column);
}

void Grid::Private::leaveHidden() {
  if (current.row == 0) return;
  // A filter that works again by itself takes the row away from whoever has chosen it.
  const bool isLost = leavesByItself() && table.row(current.row).hidden;
  const ui::Halt::Told told = halt.told();
  if (!table.isShown(current.row) || !table.isShown(corner.row)) {
    const QList<int> others = q->selectedRows();
    if (!others.isEmpty())
      keepSelected(others);
    else if (isLost)
      lose(current);
  }
  if (shownBeside(current) != current) {
    moveToShown(current);
    ensureVisible(current.row, current.column);
  }
  if (isLost) tellLost(told);
}

QList<int> Grid::Private::selectedBeside(int row) const {
  const Block selected = selectedSingly > 0 ? Block{1, table.rowCount()} : block();
  const auto find = [&](int other, int step) {
    while (other >= selected.top && other <= selected.bottom &&
           (other == row || (other != current.row && !q->isRowSelected(other))))
      other += step;
    return other;
  };
  const int first = find(selected.top, 1), last = find(selected.bottom, -1);
  if (first > last) return {};
  return {first, std::min(find(std::max(first, current.row), 1), last), last};
}

void Grid::Private::keepSelected(const QList<int>& rows) {
  const auto next = std::ranges::lower_bound(rows, current.row);
  const int row = next == rows.end() ? rows.last() : *next;
  corner.row = typedInto || selectedSingly > 0 ? row : corner.row < current.row ? rows.first() : rows.last();
  if (typedInto) typedInto->top = rows.first(), typedInto->bottom = rows.last();
  if (std::exchange(current.row, row) == row) return;
  filled = ledOn = false;
  ensureVisible(current.row, current.column);
  if (!silent()) tellCurrent();
}

void Grid::Private::lose(CellAt below) {
  moveTo(0, 0);
  lost = below;
}

CellAt Grid::Private::besideLost(int step) const {
  if (!lost) return {};
  const int above = std::min(lost->row, table.rowCount()), next = table.nextRow(above, 1),
            before = table.nextRow(above + 1, -1);
  const int row = step > 0 ? next : step < 0 || next == 0 ? before : next;
  return row > 0 ? CellAt{row, lost->column} : CellAt{};
}

void Grid::Private::tellLost(ui::Halt::Told told) {
  told.word = lostWord();
  told.help = ui::Halt::elsewhere();
  halt.tellAgain(told);
}

/// While something is being taken, what goes wrong at the new cell is no answer to it.
void Grid::Private::tellCurrent() {
  Answer there{.grid = q, .row = table.find(current.row)};
  const auto tell = [this] { emit q->currentChanged(current.row, current.column); };
  Answer::isAwaited() ? there.to(tell) : tell();
  if (!there.word || Answer::say(*there.word, false)) return;
  halt.tell(*there.word);
  halt.freeOtherKeys();
}

int Grid::Private::newsBelow(int row, int last) const {
  for (int below = row + 1; below <= last; ++below)
    if (const Row& here = table.row(below);
        (here.isNews || here.isMoved) && here.isRecord() && table.isShown(below) && !cameBetween(below))
      return below;
  return 0;
}

void Grid::Private::tellBelow(int row) {
  for (bool isSeen = false; row <= table.rowCount() && !isSeen; ++row) {
    table.find(row)->isNews = true;
    table.find(row)->isTold = false;
    isSeen = table.isShown(row);
  }
}

void Grid::Private::keepSure() {
  if (newsBelow(sureRow, current.row) == 0) sureRow = current.row;
}

/// Whoever types there has it from paper, on which the same lines follow. He is stopped there once more on
/// each way down, until he has typed there or left it blank and typed on below.
bool Grid::Private::stopsAtNews(const QEvent& event) {
  const auto [row, column] = current;
  if (row == 0 || table.isLocked(row, column) || !ui::Halt::isTyping(event)) return false;
  const int news = newsBelow(sureRow, row);
  if (news == 0) {
    for (const int told : {std::min(sureRow, row), row})
      if (told > 0 && std::exchange(table.find(told)->isTold, false)) table.find(told)->isNews = false;
    sureRow = row;
    return false;
  }
  sureRow = news;
  table.find(news)->isTold = true;
  for (Row& moved : table.rows()) moved.isMoved = false;
  for (int other = news + 1; other <= table.rowCount() && (other <= row || table.row(other).isNews); ++other)
    table.find(other)->isNews = false;
  halt.tellWhoTypes(newsWord());
  return halt.stops(event);
}

void Grid::Private::moveTo(int row, int column, bool extend) {
  row = std::clamp(row, 0, table.rowCount());
  column = std::clamp(column, 0, table.columnCount());
  if (row == 0 || column == 0) row = column = 0;
  corner = {row, column};
  typedInto.reset();
  lost.reset();
  filled = ledOn = false;
  if (!editor.widget && !std::exchange(remarked, false)) halt.end();
  if (!extend || current.row == 0) {
    const CellAt before = std::exchange(current, corner);
    if (!leadsOn || before.row == 0) sureRow = row;
    if (current != before && !silent()) tellCurrent();
  } else {
    const auto [top, bottom] = std::minmax(current.row, corner.row);
    for (int between = top; between <= bottom; ++between)
      table.find(between)->inRange = table.isShown(between);
  }
  repaint();
}

bool Grid::Private::selectsRows() const {
  return current.row > 0 && table.column(current.column).kind == Cell::RowNumber;
}

void Grid::Private::dropSingleSelection() {
  if (selectedSingly == 0) return;
  for (Row& row : table.rows()) row.selected = false;
  selectedSingly = 0;
  repaint();
}

Grid::Private::Block Grid::Private::block() const {
  if (typedInto || current.row == 0) return typedInto.value_or(Block());
  const auto [top, bottom] = std::minmax(current.row, corner.row);
  const auto [first, last] =
      std::minmax(table.column(current.column).place, table.column(corner.column).place);
  return {top, bottom, first, last};
}

bool Grid::Private::cameBetween(int row) const {
  const Block selected = block();
  return row > selected.top && row < selected.bottom && !table.row(row).inRange;
}

std::vector<int> Grid::Private::shownRows(const Block& block) const {
  std::vector<int> shown;
  for (int row = std::max(1, block.top); row <= block.bottom; ++row)
    if (table.isShown(row) && !cameBetween(row)) shown.push_back(row);
  return shown;
}

std::vector<int> Grid::Private::shownColumns(const Block& block) const {
  std::vector<int> shown;
  for (int place = std::max(1, block.firstPlace); place <= block.lastPlace; ++place)
    if (table.isShownPlace(place)) shown.push_back(table.columnAt(place));
  return shown;
}

int Grid::currentRow() const { return d->current.row; }
int Grid::currentColumn() const { return d->current.column; }
bool Grid::isLedOn() const { return d->ledOn; }

void Grid::setCurrentCell(int row, Col column) {
  d->closeEditor(Private::Close::Take);
  d->dropSingleSelection();
  d->tabColumn = 0;
  d->moveToShown({std::clamp(row, 0, rowCount()), d->columnNumber(column)});
  d->ensureVisible(d->current.row, d->current.column);
}

Grid::Range Grid::selection() const {
  const Private::Block block = d->block();
  if (block.top == 0) return {};
  return {block.top, d->table.columnAt(block.firstPlace), block.bottom, d->table.columnAt(block.lastPlace)};
}

void Grid::select(const Range& range) {
  setCurrentCell(range.top, range.left);
  if (d->current.row > 0) d->moveTo(range.bottom, range.right, true);
}

QList<int> Grid::selectedRows() const {
  const Private::Block block = d->selectedSingly > 0 ? Private::Block{1, rowCount()} : d->block();
  QList<int> selected;
  for (int row = std::max(1, block.top); row <= block.bottom; ++row)
    if (isRowSelected(row)) selected.append(row);
  return selected;
}

bool Grid::isRowSelected(int row) const {
  if (!d->table.isShown(row)) return false;
  if (d->selectedSingly > 0) return d->table.row(row).selected;
  const Private::Block block = d->block();
  return row >= block.top && row <= block.bottom && !d->cameBetween(row);
}

void Grid::setRowSelected(int row, bool selected) {
  Row* marked = d->table.find(row);
  if (!marked) return;
  if (d->selectedSingly == 0) {
    // What was selected as a range stays selected, now row by row.
    const Private::Block block = d->block();
    if (d->selectsSeveral())
      for (const int other : d->shownRows(block)) d->table.find(other)->selected = true, ++d->selectedSingly;
  }
  d->selectedSingly += int(selected) - int(marked->selected);
  marked->selected = selected;
  d->repaint();
}

}  // namespace grid
