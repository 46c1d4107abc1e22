#include "grid/private.h"

#include <QKeyEvent>
#include <QKeySequence>

#include "system/search.h"
#include "widgets/composing.h"

namespace grid {
namespace {

QString endWord() { return Grid::tr("Đã hết danh sách"); }

}  // namespace

QString Grid::Private::lostWord() { return tr("Dòng vừa nhập không còn trong danh sách"); }
QString Grid::Private::newsWord() { return tr("Các dòng ở đây vừa thay đổi, hãy so lại tên"); }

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
    const CellAt beside = besideLost(rowSteps);
    if (lost && beside.row == 0) return halt.repeat();
    lost ? moveToShown(beside)
         : moveTo(table.nextRow(0, 1), table.nextPlace(0, 1) ? table.columnAt(table.nextPlace(0, 1)) : 0);
    return ensureVisible(current.row, current.column);
  }
  // A merged cell is one step.
  const Span* span = extend ? nullptr : table.spanAt(at.row, table.column(at.column).place);
  if (span) {
    at = table.anchorOf({at.row, at.column});
    if (rowSteps == 1) at.row += span->rows - 1;
  }
  int place = table.column(at.column).place;
  if (span && placeSteps == 1) place += span->columns - 1;

  const int down = rowSteps < 0 ? -1 : 1, right = placeSteps < 0 ? -1 : 1;
  for (int left = std::abs(rowSteps); left > 0; --left)
    if (const int next = table.nextRow(at.row, down)) at.row = next;
  for (int left = std::abs(placeSteps); left > 0; --left)
    if (const int next = table.nextPlace(place, right)) place = next;
  at.column = table.columnAt(place);
  if (!extend) at = table.anchorOf({at.row, at.column});
  moveTo(at.row, at.column, extend);
  ensureVisible(at.row, at.column);
}

bool Grid::Private::standsForRows(int row, int column) const {
  return table.row(row).locked && !table.isLocked(row, column);
}

/// Whoever types in rows goes on in rows, and whoever types in headings in those of the same level.
bool Grid::Private::isOtherKind(int row, int column) const {
  if (row == current.row) return false;
  const bool isHeading = standsForRows(row, column);
  return isHeading != standsForRows(current.row, current.column) ||
         (isHeading && table.row(row).level != table.row(current.row).level);
}

/// Lines that a paper doesn't have: headings, sums, those set aside, and what a merged cell covers.
bool Grid::Private::isPassedOver(int row, int column) const {
  const Row& here = table.row(row);
  const bool noLine = here.locked || here.aside != Aside::No;
  return (noLine && table.isLocked(row, column)) || isOtherKind(row, column) ||
         table.anchorOf({row, column}).row != row;
}

/// Whoever types and goes back for a slip wants what he has typed, and not the heading between. 0 where only
/// headings are left.
int Grid::Private::stepsPastHeadings(int step) const {
  int steps = step, row = table.nextRow(current.row, step);
  for (; row && isOtherKind(row, current.column); row = table.nextRow(row, step)) steps += step;
  return row ? steps : 0;
}

int Grid::Private::nextLine(int row, int column, int step) const {
  do row = table.nextRow(row, step);
  while (row && isPassedOver(row, column));
  return row;
}

void Grid::Private::goOn(int column, int step) {
  const int next = nextLine(current.row, column, step);
  const QScopedValueRollback leading(leadsOn, true);
  moveTo(next ? next : current.row, column);
  ensureVisible(current.row, current.column);
  ledOn = true;
  if (!next) endList();
}

void Grid::Private::enter(bool back) {
  const int step = back ? -1 : 1;
  const QScopedValueRollback leading(leadsOn, true);
  if (current.row == 0 || goInSelection(false, step)) return;
  if (current.column == tabColumn && !filled) tabColumn = 0;
  goOn(tabColumn ? tabColumn : current.column, step);
}

/// Whoever types on would replace what stands in the last row.
void Grid::Private::endList() {
  halt.isOn() ? halt.tell(halt.word() + u'\n' + endWord(), ui::Halt::elsewhere())
              : halt.tellWhoTypes(endWord(), ui::Halt::elsewhere());
}

int Grid::Private::endReached() const {
  if (current.row == 0 || !halt.isHidden() || !halt.word().endsWith(endWord())) return 0;
  return nextLine(current.row, current.column, 1) ? -1 : 1;
}

/// The first arrow back leads to the row in which the list has ended.
bool Grid::Private::waitAtEnd(const QKeyEvent& event) {
  const int end = endReached(), key = event.key();
  const int step = key == Qt::Key_Down || key == Qt::Key_PageDown ? 1
                   : key == Qt::Key_Up || key == Qt::Key_PageUp   ? -1
                                                                  : 0;
  if (end == 0 || step == 0 || event.modifiers() & ~Qt::KeypadModifier) return false;
  if (step == end)
    halt.repeat();
  else if (key == Qt::Key_Up || key == Qt::Key_Down)
    halt.end();
  else
    return false;
  return true;
}

/// When a chosen row has left the list, clearing and pasting still reach those who were selected with it.
bool Grid::Private::isForOthers(const QKeyEvent& event) const {
  return current.row > 0 && halt.isHidden() && halt.word() == lostWord() &&
         (event.key() == Qt::Key_Delete || event.matches(QKeySequence::Cut) ||
          event.matches(QKeySequence::Paste));
}

bool Grid::Private::tab(bool back) {
  const int step = back ? -1 : 1;
  const QScopedValueRollback leading(leadsOn, true);
  if (goInSelection(true, step)) return true;
  CellAt at = current;
  if (at.row == 0) return false;
  const int began = tabColumn || !filled ? tabColumn : current.column;
  int place = table.column(at.column).place;
  for (;;) {
    place = table.nextPlace(place, step);
    if (place == 0) {
      at.row = table.nextRow(at.row, step);
      const int first = began ? table.column(began).place - 1 : 0;
      place = table.nextPlace(back ? table.columnCount() + 1 : first, step);
      if (at.row == 0 || place == 0) return false;
    }
    at.column = table.columnAt(place);
    const bool covered = table.anchorOf({at.row, at.column}) != at;
    const bool passed =
        table.editable && (table.column(at.column).passedOver || table.isLocked(at.row, at.column) ||
                           isOtherKind(at.row, at.column));
    if (!covered && !passed) break;
  }
  moveTo(at.row, at.column);
  tabColumn = began;
  ensureVisible(at.row, at.column);
  return true;
}

/// With several cells selected, from the last to the first. False where none of them takes the cursor.
bool Grid::Private::goInSelection(bool alongRow, int step) {
  if (!selectsSeveral() || selectedSingly > 0 || selectsRows()) return false;
  const Block range = block();
  const std::vector<int> down = shownRows(range), across = shownColumns(range);
  const auto placeIn = [](const std::vector<int>& all, int one) {
    return int(std::ranges::find(all, one) - all.begin());
  };
  const int high = int(down.size()), wide = int(across.size()), count = high * wide;
  const int x = placeIn(across, current.column), y = placeIn(down, current.row);
  int place = alongRow ? y * wide + x : x * high + y;
  for (int left = count; left > 0; --left) {
    place = (place + step + count) % count;
    const CellAt cell = alongRow ? CellAt{down[place / wide], across[place % wide]}
                                 : CellAt{down[place % high], across[place / high]};
    const bool covered = table.anchorOf({cell.row, cell.column}) != cell;
    if (covered || isPassedOver(cell.row, cell.column) || (alongRow && table.isLocked(cell.row, cell.column)))
      continue;
    moveTo(cell.row, cell.column);
    typedInto = range;
    ensureVisible(cell.row, cell.column);
    return true;
  }
  return false;
}

bool Grid::Private::navigate(const QKeyEvent* event, bool mayExtend) {
  const bool extend = mayExtend && event->modifiers() & Qt::ShiftModifier;
  const bool far = event->modifiers() & Qt::ControlModifier;
  if (event->modifiers() & (Qt::AltModifier | Qt::MetaModifier)) return false;
  const int all = table.rowCount() + table.columnCount();
  const auto page = [this] {
    const int room = q->viewport()->height() - view.down.origin - view.down.frozenLength();
    return std::max(1, room / view.plainRowHeight() - 1);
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
  const QScopedValueRollback leading(leadsOn, std::abs(rowSteps) <= 1);
  const int lines = ledOn && !extend && std::abs(rowSteps) == 1 ? stepsPastHeadings(rowSteps) : 0;
  step(lines ? lines : rowSteps, placeSteps, extend);
  ledOn = lines != 0;
  return true;
}

void Grid::Private::findTyped(const QString& text, bool complete) {
  if (current.row == 0) return;
  // A longer text looks from the same row again: "hò" may have led past "hoà". Typing on must not write.
  if (sought.isEmpty()) soughtFrom = current.row;
  const sys::Search search(sought.add(text, complete));
  if (search.isEmpty()) return;
  int row = table.nextRow(soughtFrom, 1);
  for (int looked = 0; looked <= table.rowCount(); ++looked) {
    if (row == 0) row = table.nextRow(0, 1);
    if (row == 0) return;
    if (table.isLocked(row, current.column) &&
        search.fit(sys::Search::form(table.shownText(row, current.column))) == sys::Search::Fit::Start) {
      moveTo(row, current.column);
      ensureVisible(row, current.column);
      return;
    }
    row = table.nextRow(row, 1);
  }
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
    const int first = table.nextPlace(0, 1);
    dropSingleSelection();
    moveTo(table.nextRow(0, 1), first ? table.columnAt(first) : 0);
    if (current.row) moveTo(table.rowCount(), table.order().back(), true);
  } else {
    return false;
  }
  return true;
}

/// Whether values are typed in a column, and not only the codes of rows that aren't stored yet.
bool Grid::Private::takesValues(int column) const {
  const bool amongRecords = table.row(current.row).isRecord();
  for (int row = 1; row <= table.rowCount(); ++row)
    if (!table.isLocked(row, column) && (!amongRecords || table.row(row).isRecord())) return true;
  return false;
}

bool Grid::Private::typeBesideEditor(const QString& text, bool complete) {
  const auto [row, column] = current;
  const bool locked = table.isLocked(row, column);
  const Cell kind = table.column(column).kind;
  if (table.hasOutline() && table.isHeading(row) && locked && (text == u"+" || text == u"-")) {
    q->setFolded(row, text == u"-");
  } else if (kind == Cell::Button && text == u" ") {
    emit q->buttonClicked(row, column);
  } else if (locked && takesValues(column)) {
    tellRefusal(complaint(Refusal::Locked, table.column(column)), ui::Halt::elsewhere());
  } else if (kind == Cell::Check) {
    if (text == u" ")
      toggle(row, column);
    else if (!locked)
      give({{row, column, text}}), halt.freeOtherKeys();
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
  if (d->waitAtEnd(*event)) return;
  const bool wasOn = d->halt.isOn();
  if (!d->isForOthers(*event) && d->halt.stops(*event)) return;
  if (wasOn && !d->halt.isOn()) {
    if (d->lost) return d->moveToShown(d->besideLost(0));
    if (event->key() == Qt::Key_Escape || event->key() == Qt::Key_Backspace) return;
  }
  if (!event->matches(QKeySequence::Paste) && d->stopsAtNews(*event)) return;
  if (d->runCommand(event) || d->navigate(event)) return;
  const auto [row, column] = d->current;
  if (row == 0) return event->ignore();
  const bool back = event->modifiers() & Qt::ShiftModifier;
  const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (!back && !d->ledOn && d->table.isLocked(row, column))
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
      if (!d->selectsSeveral() && d->selectedSingly == 0) return event->ignore();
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
  // A grid that is being hidden gives the keyboard away.
  if (isHidden()) return QAbstractScrollArea::focusNextPrevChild(next);
  // Tab walks through the cells and leaves the grid behind the last one.
  // Who entered the last row's column may go on along the row; who entered it along the row has no more.
  const bool goesOn = d->endReached() != 0 && d->tabColumn == 0;
  if (!goesOn && d->halt.stops(QKeyEvent(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier))) return true;
  return (!d->editor.widget && d->tab(!next)) || QAbstractScrollArea::focusNextPrevChild(next);
}

}  // namespace grid
