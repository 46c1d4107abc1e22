#include <QKeyEvent>
#include <QKeySequence>

#include "grid/private.h"
#include "system/search.h"
#include "widgets/composing.h"

namespace grid {
namespace {

bool isOwnKey(const QKeyEvent* event) {
  static constexpr std::array kStandard{QKeySequence::Copy,      QKeySequence::Paste,  QKeySequence::Cut,
                                        QKeySequence::SelectAll, QKeySequence::Delete, QKeySequence::Undo};
  if (std::ranges::any_of(kStandard, [event](auto key) { return event->matches(key); })) return true;
  return event->key() == Qt::Key_F2 ||
         (event->modifiers() == Qt::NoModifier && event->key() < Qt::Key_Escape);
}

/// Whether values are typed in a column, and not only the codes of rows that aren't stored yet.
bool takesValues(const Table& table, int column, bool amongRecords) {
  for (int row = 1; row <= table.rowCount(); ++row)
    if (!table.isLocked(row, column) && (!amongRecords || table.row(row).isRecord())) return true;
  return false;
}

}  // namespace

void Grid::Private::goOn(int column, int step) {
  const int next = selection.nextLine(column, step);
  const QScopedValueRollback leading(selection.leadsOn, true);
  goTo({next ? next : selection.current.row, column});
  selection.ledOn = true;
  if (!next) endList(step);
}

void Grid::Private::enter(bool back) {
  const int step = back ? -1 : 1;
  const QScopedValueRollback leading(selection.leadsOn, true);
  if (selection.current.row == 0 || goInSelection(false, step)) return;
  if (selection.current.column == selection.tabColumn && !selection.filled) selection.tabColumn = 0;
  goOn(selection.tabColumn ? selection.tabColumn : selection.current.column, step);
}

bool Grid::Private::tab(bool back) {
  const int step = back ? -1 : 1;
  const QScopedValueRollback leading(selection.leadsOn, true);
  if (goInSelection(true, step)) return true;
  const CellAt next = selection.tabbed(step);
  if (next.row == 0) return false;
  const int began = selection.lineStart();
  goTo(next);
  selection.tabColumn = began;
  return true;
}

bool Grid::Private::goInSelection(bool alongRow, int step) {
  const CellAt next = selection.nextInside(alongRow, step);
  if (next.row == 0) return false;
  const auto corners = selection.corners();
  goTo(next);
  selection.typedInto = corners;
  return true;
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
  selection.tabColumn = 0;
  if (!extend) selection.dropPicked(), repaint();
  const QScopedValueRollback leading(selection.leadsOn, std::abs(rowSteps) <= 1);
  const bool goesOn = selection.ledOn && !extend && std::abs(rowSteps) == 1;
  const int lines = goesOn ? selection.stepsPastHeadings(rowSteps) : 0;
  if (lines) rowSteps = lines;
  if (selection.lost && selection.besideLost(rowSteps).row == 0)
    halt.repeat();
  else
    goTo(selection.stepped(rowSteps, placeSteps, extend), extend);
  selection.ledOn = lines != 0;
  return true;
}

void Grid::Private::findTyped(const QString& text, bool complete) {
  const auto [current, column] = selection.current;
  if (current == 0) return;
  // A longer text looks from the same row again: "hò" may have led past "hoà". Typing on must not write.
  if (sought.isEmpty()) soughtFrom = current;
  const sys::Search search(sought.add(text, complete));
  if (search.isEmpty()) return;
  int row = table.nextRow(soughtFrom, 1);
  for (int looked = 0; looked <= table.rowCount(); ++looked) {
    if (row == 0) row = table.nextRow(0, 1);
    if (row == 0) return;
    if (table.isLocked(row, column) &&
        search.fit(sys::Search::form(table.shownText(row, column))) == sys::Search::Fit::Start)
      return goTo({row, column});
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
    selection.dropPicked();
    moveTo(selection.first());
    if (selection.current.row) moveTo({table.rowCount(), table.order().back()}, true);
  } else {
    return false;
  }
  return true;
}

bool Grid::Private::typeBesideEditor(const QString& text, bool complete) {
  const auto [row, column] = selection.current;
  const bool locked = table.isLocked(row, column);
  const Cell kind = table.column(column).kind;
  if (table.hasOutline() && table.isHeading(row) && locked && (text == u"+" || text == u"-")) {
    q->setFolded(row, text == u"-");
  } else if (kind == Cell::Button && text == u" ") {
    emit q->buttonClicked(row, column);
  } else if (locked && takesValues(table, column, table.row(row).isRecord())) {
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

bool Grid::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::LayoutRequest: {
      const bool done = QAbstractScrollArea::event(event);
      d->arrangeAsked = false;
      if (!d->silent()) d->arrange();
      return done;
    }
    case QEvent::KeyPress:
      return d->handOn(static_cast<QKeyEvent*>(event)) || QAbstractScrollArea::event(event);
    case QEvent::ShortcutOverride:
      if (d->handOn(static_cast<QKeyEvent*>(event))) return true;
      // The program's menus use some of these keys, too; in a grid that has the focus they are the grid's.
      if (!isOwnKey(static_cast<QKeyEvent*>(event))) return QAbstractScrollArea::event(event);
      event->accept();
      return true;
    default:
      return QAbstractScrollArea::event(event);
  }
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
    if (d->selection.lost) return d->moveTo(d->selection.shownBeside(d->selection.besideLost(0)));
    if (event->key() == Qt::Key_Escape || event->key() == Qt::Key_Backspace) return;
  }
  if (!event->matches(QKeySequence::Paste) && d->stopsAtNews(*event)) return;
  if (event->key() == Qt::Key_Delete && d->refusesPad(*event)) return;  // with Shift it would cut
  if (d->runCommand(event) || d->navigate(event)) return;
  const auto [row, column] = d->selection.current;
  if (row == 0) return event->ignore();
  const bool back = event->modifiers() & Qt::ShiftModifier;
  const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (!back && !d->selection.ledOn && d->table.isLocked(row, column))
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
      if (!d->selection.isSeveral() && !d->selection.isPicked()) return event->ignore();
      d->selection.dropPicked();
      d->moveTo({row, column});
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
  const bool goesOn = d->endReached() != 0 && d->selection.tabColumn == 0;
  if (!goesOn && d->halt.stops(QKeyEvent(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier))) return true;
  return (!d->editor.widget && d->tab(!next)) || QAbstractScrollArea::focusNextPrevChild(next);
}

}  // namespace grid
