#include "grid/private.h"

namespace grid {

bool Grid::Private::isShown(int row) const {
  const Row* found = this->row(row);
  if (!found || found->hidden) return false;
  updateFolds();
  return !found->underFold;
}

int Grid::Private::nextRow(int row, int step) const {
  do row += step;
  while (row >= 1 && row <= rowCount() && !isShown(row));
  return row >= 1 && row <= rowCount() ? row : 0;
}

int Grid::Private::nextPlace(int place, int step) const {
  do place += step;
  while (place >= 1 && place <= columnCount() && !isShownPlace(place));
  return place >= 1 && place <= columnCount() ? place : 0;
}

void Grid::Private::moveTo(int row, int column, bool extend) {
  row = std::clamp(row, 0, rowCount());
  column = std::clamp(column, 0, columnCount());
  if (row == 0 || column == 0) row = column = 0;
  corner = {row, column};
  if (!extend || current.row == 0) {
    const CellAt before = std::exchange(current, corner);
    if (current != before && !silent()) emit q->currentChanged(current.row, current.column);
  }
  repaint();
}

bool Grid::Private::selectsRows() const {
  return current.row > 0 && columns[current.column - 1].kind == Cell::RowNumber;
}

void Grid::Private::dropSingleSelection() {
  if (selectedSingly == 0) return;
  for (const auto& row : rows) row->selected = false;
  selectedSingly = 0;
  repaint();
}

Grid::Private::Block Grid::Private::block() const {
  if (current.row == 0) return {};
  const auto [top, bottom] = std::minmax(current.row, corner.row);
  const auto [first, last] = std::minmax(columns[current.column - 1].place, columns[corner.column - 1].place);
  return {top, bottom, first, last};
}

std::vector<int> Grid::Private::shownRows(const Block& block) const {
  std::vector<int> shown;
  for (int row = std::max(1, block.top); row <= block.bottom; ++row)
    if (isShown(row)) shown.push_back(row);
  return shown;
}

std::vector<int> Grid::Private::shownColumns(const Block& block) const {
  std::vector<int> shown;
  for (int place = std::max(1, block.firstPlace); place <= block.lastPlace; ++place)
    if (isShownPlace(place)) shown.push_back(order[place - 1]);
  return shown;
}

int Grid::currentRow() const { return d->current.row; }
int Grid::currentColumn() const { return d->current.column; }

void Grid::setCurrentCell(int row, Col column) {
  d->closeEditor(Private::Close::Take);
  d->dropSingleSelection();
  d->tabColumn = 0;
  d->moveTo(row, d->columnNumber(column));
  d->ensureVisible(row, d->current.column);
}

Grid::Range Grid::selection() const {
  const Private::Block block = d->block();
  if (block.top == 0) return {};
  return {block.top, d->order[block.firstPlace - 1], block.bottom, d->order[block.lastPlace - 1]};
}

void Grid::select(const Range& range) {
  setCurrentCell(range.top, range.left);
  if (d->current.row > 0) d->moveTo(range.bottom, range.right, true);
}

QList<int> Grid::selectedRows() const {
  QList<int> selected;
  const Private::Block block = d->block();
  const int first = d->selectedSingly > 0 ? 1 : std::max(1, block.top);
  const int last = d->selectedSingly > 0 ? rowCount() : block.bottom;
  for (int row = first; row <= last; ++row) {
    const bool inBlock = row >= block.top && row <= block.bottom && d->selectedSingly == 0;
    if ((inBlock || d->rows[row - 1]->selected) && d->isShown(row)) selected.append(row);
  }
  return selected;
}

bool Grid::isRowSelected(int row) const {
  if (!d->isShown(row)) return false;
  if (d->selectedSingly > 0) return d->rows[row - 1]->selected;
  const Private::Block block = d->block();
  return row >= block.top && row <= block.bottom;
}

void Grid::setRowSelected(int row, bool selected) {
  Row* marked = d->row(row);
  if (!marked) return;
  if (d->selectedSingly == 0) {
    // What was selected as a range stays selected, now row by row.
    const Private::Block block = d->block();
    if (d->current != d->corner)
      for (const int other : d->shownRows(block)) d->rows[other - 1]->selected = true, ++d->selectedSingly;
  }
  d->selectedSingly += int(selected) - int(marked->selected);
  marked->selected = selected;
  d->repaint();
}

// --- Keyboard ----------------------------------------------------------------------------------------------

bool Grid::Private::isOwnKey(const QKeyEvent* event) const {
  static constexpr std::array kStandard{QKeySequence::Copy, QKeySequence::Paste, QKeySequence::Cut,
                                        QKeySequence::SelectAll, QKeySequence::Delete};
  if (std::ranges::any_of(kStandard, [event](auto key) { return event->matches(key); })) return true;
  return event->key() == Qt::Key_F2 ||
         (event->modifiers() == Qt::NoModifier && event->key() < Qt::Key_Escape);
}

void Grid::Private::step(int rowSteps, int placeSteps, bool extend) {
  CellAt at = extend ? corner : current;
  if (at.row == 0) {
    moveTo(nextRow(0, 1), nextPlace(0, 1) ? order[nextPlace(0, 1) - 1] : 0);
    return;
  }
  // A merged cell is one step.
  const Span* span = extend ? nullptr : spanAt(*rows[at.row - 1], columns[at.column - 1].place);
  if (span) {
    at = anchorOf(at.row, at.column);
    if (rowSteps == 1) at.row += span->rows - 1;
  }
  int place = columns[at.column - 1].place;
  if (span && placeSteps == 1) place += span->columns - 1;

  const int down = rowSteps < 0 ? -1 : 1, right = placeSteps < 0 ? -1 : 1;
  for (int left = std::abs(rowSteps); left > 0; --left)
    if (const int next = nextRow(at.row, down)) at.row = next;
  for (int left = std::abs(placeSteps); left > 0; --left)
    if (const int next = nextPlace(place, right)) place = next;
  at.column = order[place - 1];
  if (!extend) at = anchorOf(at.row, at.column);
  moveTo(at.row, at.column, extend);
  ensureVisible(at.row, at.column);
}

void Grid::Private::enter(bool back) {
  if (current.row == 0) return;
  const int column = tabColumn ? std::exchange(tabColumn, 0) : current.column;
  // Rows that take nothing here, such as headings, are passed over when there is a row below that does.
  int next = nextRow(current.row, back ? -1 : 1);
  for (int row = next; row; row = nextRow(row, back ? -1 : 1))
    if (!isLocked(row, column)) {
      next = row;
      break;
    }
  if (next == 0) next = current.row;
  moveTo(next, column);
  ensureVisible(next, column);
}

bool Grid::Private::tab(bool back) {
  const int step = back ? -1 : 1;
  CellAt at = current;
  if (at.row == 0) return false;
  const int began = tabColumn ? tabColumn : current.column;
  int place = columns[at.column - 1].place;
  for (;;) {
    place = nextPlace(place, step);
    if (place == 0) {
      at.row = nextRow(at.row, step);
      place = nextPlace(back ? columnCount() + 1 : 0, step);
      if (at.row == 0 || place == 0) return false;
    }
    at.column = order[place - 1];
    const bool covered = anchorOf(at.row, at.column) != at;
    if (!covered && (!editable || !isLocked(at.row, at.column))) break;
  }
  moveTo(at.row, at.column);
  tabColumn = back ? 0 : began;
  ensureVisible(at.row, at.column);
  return true;
}

bool Grid::Private::navigate(const QKeyEvent* event) {
  const bool extend = event->modifiers() & Qt::ShiftModifier;
  const bool far = event->modifiers() & Qt::ControlModifier;
  if (event->modifiers() & (Qt::AltModifier | Qt::MetaModifier)) return false;
  const int all = rowCount() + columnCount();
  const auto page = [this] {
    const int room = q->viewport()->height() - down.origin - down.frozenLength();
    return std::max(1, room / std::max(1, lineHeight + scaled(8)) - 1);
  };
  int rowSteps = 0, placeSteps = 0;
  switch (event->key()) {
    case Qt::Key_Up:
      rowSteps = far ? -all : -1;
      break;
    case Qt::Key_Down:
      rowSteps = far ? all : 1;
      break;
    case Qt::Key_Left:
      placeSteps = far ? -all : -1;
      break;
    case Qt::Key_Right:
      placeSteps = far ? all : 1;
      break;
    case Qt::Key_PageUp:
      rowSteps = -page();
      break;
    case Qt::Key_PageDown:
      rowSteps = page();
      break;
    case Qt::Key_Home:
      placeSteps = -all, rowSteps = far ? -all : 0;
      break;
    case Qt::Key_End:
      placeSteps = all, rowSteps = far ? all : 0;
      break;
    default:
      return false;
  }
  tabColumn = 0;
  if (!extend) dropSingleSelection();
  step(rowSteps, placeSteps, extend);
  return true;
}

void Grid::Private::findTyped(const QString& text) {
  if (current.row == 0) return;
  if (!typedAt.isValid() || typedAt.elapsed() > 1000) typed.clear();
  typedAt.start();
  typed += text;
  // A longer text may still fit the row that was found; a new one looks further.
  int row = typed.size() > 1 ? current.row : nextRow(current.row, 1);
  for (int looked = 0; looked <= rowCount(); ++looked) {
    if (row == 0) row = nextRow(0, 1);
    if (row == 0) return;
    if (shownText(*rows[row - 1], current.column).startsWith(typed, Qt::CaseInsensitive)) {
      moveTo(row, current.column);
      ensureVisible(row, current.column);
      return;
    }
    row = nextRow(row, 1);
  }
}

void Grid::keyPressEvent(QKeyEvent* event) {
  if (d->editor.widget) {
    d->keyBesideEditor(event);
    return;
  }
  const auto [row, column] = d->current;
  const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  event->accept();
  if (event->matches(QKeySequence::Copy)) return copySelection();
  if (event->matches(QKeySequence::Paste)) return paste();
  if (event->matches(QKeySequence::Cut)) {
    copySelection();
    if (isCopyAllowed()) d->clearSelected();
    return;
  }
  if (event->matches(QKeySequence::SelectAll)) {
    d->corner = {rowCount(), columnCount() ? d->order.back() : 0};
    d->current = {d->nextRow(0, 1), d->nextPlace(0, 1) ? d->order[d->nextPlace(0, 1) - 1] : 0};
    if (d->current.row == 0 || d->current.column == 0) d->current = d->corner = {};
    return d->repaint();
  }
  if (d->navigate(event)) return;
  switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (row && d->isLocked(row, column) && !(event->modifiers() & Qt::ShiftModifier)) {
        emit activated(row, column);
        return;
      }
      return d->enter(event->modifiers() & Qt::ShiftModifier);
    case Qt::Key_F2:
      d->openEditor(row, column, {});
      return;
    case Qt::Key_Down:  // with Alt
    case Qt::Key_F4:
      return d->openChooser();
    case Qt::Key_Escape:
      if (d->current == d->corner && d->selectedSingly == 0) break;
      d->dropSingleSelection();
      return d->moveTo(row, column);
    case Qt::Key_Delete:
      if (!plain) break;
      d->clearSelected();
      emit deletePressed();
      return;
    case Qt::Key_Backspace:
      if (plain) d->openEditor(row, column, QString());
      return;
    default:
      break;
  }
  const QString text = event->text();
  if (!plain || text.isEmpty() || !text[0].isPrint()) return event->ignore();
  if (row == 0) return;
  if (d->hasOutline() && d->isHeading(row) && d->isLocked(row, column) && (text == u"+" || text == u"-"))
    return setFolded(row, text == u"-");
  if (d->columns[column - 1].kind == Cell::Check) {
    if (text == u" ") d->toggle(row, column);
    return;
  }
  if (d->columns[column - 1].kind == Cell::Button && text == u" ") {
    emit buttonClicked(row, column);
    return;
  }
  if (d->isLocked(row, column))
    d->findTyped(text);
  else
    d->openEditor(row, column, text);
}

bool Grid::focusNextPrevChild(bool next) {
  // Tab walks through the cells and leaves the grid behind the last one.
  if (d->editor.widget && !d->editor.foreign) d->closeEditor(Private::Close::Take);
  return (!d->editor.widget && d->tab(!next)) || QAbstractScrollArea::focusNextPrevChild(next);
}

}  // namespace grid
