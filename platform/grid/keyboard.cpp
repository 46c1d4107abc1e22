#include "grid/private.h"

#include <QKeyEvent>
#include <QKeySequence>

#include "widgets/composing.h"

namespace grid {

bool Grid::Private::isOwnKey(const QKeyEvent* event) const {
  static constexpr std::array kStandard{QKeySequence::Copy,      QKeySequence::Paste,  QKeySequence::Cut,
                                        QKeySequence::SelectAll, QKeySequence::Delete, QKeySequence::Undo};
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

/// Lines that a paper doesn't have: headings, sums, those set aside, and what a merged cell covers.
bool Grid::Private::isPassedOver(int row, int column) const {
  const Row& here = *rows[row - 1];
  const bool noLine = here.locked || here.aside != Aside::No || isHeading(row);
  return (noLine && isLocked(row, column)) || anchorOf(row, column).row != row;
}

void Grid::Private::enter(bool back) {
  if (current.row == 0) return;
  const int column = tabColumn ? tabColumn : current.column, step = back ? -1 : 1;
  int next = nextRow(current.row, step);
  while (next && isPassedOver(next, column)) next = nextRow(next, step);
  moveTo(next ? next : current.row, column);
  ensureVisible(current.row, column);
  ledByEnter = true;
  if (!next) return endList();
  tabColumn = 0;
}

/// Whoever types on would replace what stands in the last row.
void Grid::Private::endList() {
  const QString word = tr("Đã hết danh sách");
  halt.isOn() ? halt.tell(halt.text() + u'\n' + word) : halt.tellWhoTypes(word);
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
    const bool passed = editable && (columns[at.column - 1].passedOver || isLocked(at.row, at.column));
    if (!covered && !passed) break;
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
    return std::max(1, room / plainRowHeight() - 1);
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

void Grid::Private::findTyped(const QString& text, bool complete) {
  if (current.row == 0) return;
  const bool sameWord = std::exchange(typesWord, !complete);
  typingPause.start();
  const QString wanted = typed + text;
  if (complete) typed = wanted;
  // A longer text may still fit the row that was found; a new one looks further. Typing on must not write.
  int row = sameWord || wanted.size() > 1 ? current.row : nextRow(current.row, 1);
  for (int looked = 0; looked <= rowCount(); ++looked) {
    if (row == 0) row = nextRow(0, 1);
    if (row == 0) return;
    if (isLocked(row, current.column) &&
        shownText(*rows[row - 1], current.column).startsWith(wanted, Qt::CaseInsensitive)) {
      moveTo(row, current.column);
      ensureVisible(row, current.column);
      return;
    }
    row = nextRow(row, 1);
  }
}

void Grid::Private::forgetTyped() {
  typed.clear();
  if (std::exchange(typesWord, false) && q->hasFocus() && !editor.widget) ui::dropComposed();
}

bool Grid::Private::runCommand(const QKeyEvent* event) {
  if (event->matches(QKeySequence::Copy)) {
    q->copySelection();
  } else if (event->matches(QKeySequence::Paste)) {
    q->paste();
  } else if (event->matches(QKeySequence::Undo)) {
    undo();
  } else if (event->matches(QKeySequence::Cut)) {
    q->copySelection();
    if (copyAllowed) clearSelected();
  } else if (event->matches(QKeySequence::SelectAll)) {
    const int first = nextPlace(0, 1);
    dropSingleSelection();
    moveTo(nextRow(0, 1), first ? order[first - 1] : 0);
    if (current.row) moveTo(rowCount(), order.back(), true);
  } else {
    return false;
  }
  return true;
}

/// Whether values are typed in a column, and not only the codes of rows that aren't stored yet.
bool Grid::Private::takesValues(int column) const {
  const bool amongRecords = rows[current.row - 1]->isRecord();
  for (int row = 1; row <= rowCount(); ++row)
    if (!isLocked(row, column) && (!amongRecords || rows[row - 1]->isRecord())) return true;
  return false;
}

bool Grid::Private::typeBesideEditor(const QString& text, bool complete) {
  const auto [row, column] = current;
  const bool locked = isLocked(row, column);
  const Cell kind = columns[column - 1].kind;
  if (hasOutline() && isHeading(row) && locked && (text == u"+" || text == u"-")) {
    q->setFolded(row, text == u"-");
  } else if (kind == Cell::Button && text == u" ") {
    emit q->buttonClicked(row, column);
  } else if (locked && takesValues(column)) {
    tellRefusal(complaint(Refusal::Locked, column));
  } else if (kind == Cell::Check) {
    if (text == u" ") toggle(row, column);
  } else if (locked) {
    findTyped(text, complete);
    return true;
  } else {
    return false;
  }
  ui::dropComposed();
  return true;
}

void Grid::keyPressEvent(QKeyEvent* event) {
  if (d->editor.widget) {  // the window's own
    event->key() == Qt::Key_Escape ? closeEditor() : event->ignore();
    return;
  }
  const bool halted = d->halt.isOn();
  // Who types with the arrows hasn't looked up because he presses one more.
  if (halted && event->key() == Qt::Key_Down && d->nextRow(d->current.row, 1) == 0) return d->halt.repeat();
  if (d->halt.stops(*event) || (halted && event->key() == Qt::Key_Escape)) return;
  if (d->runCommand(event) || d->navigate(event)) return;
  const auto [row, column] = d->current;
  if (row == 0) return event->ignore();
  const bool back = event->modifiers() & Qt::ShiftModifier;
  const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (!back && !d->ledByEnter && d->isLocked(row, column))
        emit activated(row, column);
      else
        d->enter(back);
      return;
    case Qt::Key_F2:
      d->openEditor(row, column, {});
      return;
    case Qt::Key_Down:  // with Alt
    case Qt::Key_F4:
      d->openChooser();
      return;
    case Qt::Key_Escape:
      if (d->current == d->corner && d->selectedSingly == 0) return event->ignore();
      d->dropSingleSelection();
      d->moveTo(row, column);
      return;
    case Qt::Key_Delete:
      if (!plain) return event->ignore();
      d->clearSelected();
      emit deletePressed();
      return;
    case Qt::Key_Backspace:
      if (plain) d->openEditor(row, column, QString());
      return;
    default:
      if (const QString text = event->text(); !plain || text.isEmpty() || !text[0].isPrint())
        event->ignore();
      else if (!d->typeBesideEditor(text))
        d->openEditor(row, column, text);
  }
}

bool Grid::focusNextPrevChild(bool next) {
  // Tab walks through the cells and leaves the grid behind the last one.
  // Who entered the last row's column may go on along the row; who entered it along the row has no more.
  const bool goesOn = d->halt.isHidden() && d->tabColumn == 0;
  if (d->halt.isOn() && !goesOn) return d->halt.repeat(), true;
  return (!d->editor.widget && d->tab(!next)) || QAbstractScrollArea::focusNextPrevChild(next);
}

}  // namespace grid
