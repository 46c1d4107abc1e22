#include <QCalendarWidget>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "grid/private.h"
#include "widgets/calendarpopup.h"
#include "widgets/composing.h"
#include "widgets/limitlength.h"

// The controls that lie over a cell while it is edited.

namespace grid {
namespace {

/// Whether a control belongs to another one, also through windows of its own such as a calendar.
bool belongsTo(const QWidget* control, const QWidget* owner) {
  for (; control; control = control->parentWidget())
    if (control == owner) return true;
  return false;
}

QString mendHelp() { return Grid::tr("Nhấn Esc để bỏ, hoặc F2 để sửa giá trị vừa gõ"); }

void sendKey(QWidget* to, const QString& text) {
  QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, text);
  QCoreApplication::sendEvent(to, &press);
}

}  // namespace

bool Grid::Private::openEditor(int row, int column, const std::optional<QString>& typed) {
  if (!leaveEditor() || !table.isCell(row, column)) return false;
  const Answer given = askToEdit(row, column);
  if (editor.widget) return true;  // the window has placed its own
  if (given.refusal != Refusal::None) {
    if (typed || given.word)
      tellRefusal(given.word.value_or(complaint(Refusal::Locked, table.column(column))),
                  ui::Halt::elsewhere());
    if (!typed) halt.freeOtherKeys();
    return false;
  }
  ensureVisible({row, column});
  switch (table.column(column).kind) {
    case Cell::RowNumber:
    case Cell::Check:
      return false;
    case Cell::List:
      return openList(row, column, typed);
    case Cell::Memo:
      openMemo(row, column, typed);
      break;
    default:
      openLine(row, column, typed);
  }
  return true;
}

void Grid::Private::openLine(int row, int column, const std::optional<QString>& typed) {
  auto* line = new QLineEdit(q->viewport());
  line->setFrame(false);
  line->setTextMargins(view.scaled(1), 0, view.scaled(1), 0);
  line->setAlignment(table.alignment(row, column) | Qt::AlignVCenter);
  // A code without its end would be another one: it is refused.
  if (const ColumnData& about = table.column(column); about.maxLength > 0 && about.names != RowName::Typed)
    ui::limitLength(*line, about.maxLength);
  editor.text = [line] { return line->text(); };
  editor.isTyped = [line] { return line->isModified(); };
  editor.replaces = typed.has_value();
  placeOver(line, row, column);
  if (typed) return sendKey(line, *typed);
  line->setText(table.row(row).text(column));  // the caret stands behind it
}

void Grid::Private::openMemo(int row, int column, const std::optional<QString>& typed) {
  auto* memo = new QPlainTextEdit(q->viewport());
  memo->setFrameShape(QFrame::Box);
  memo->setTabChangesFocus(true);
  memo->viewport()->installEventFilter(q);
  if (const int longest = table.column(column).maxLength; longest > 0) ui::limitLength(*memo, longest);
  editor.text = [memo] { return memo->toPlainText(); };
  editor.isTyped = [memo] { return memo->document()->isModified(); };
  placeOver(memo, row, column, QSize(view.scaled(220), 5 * view.lineHeight()));
  if (typed) return sendKey(memo, *typed);
  memo->setPlainText(table.row(row).text(column));
  memo->moveCursor(QTextCursor::End);
}

bool Grid::Private::openList(int row, int column, const std::optional<QString>& typed) {
  const ui::ComboItems choices = table.column(column).itemsFor(row);
  if (choices.isEmpty()) return false;
  auto* list = new ui::ComboList(q->viewport());
  list->setItems(choices);
  list->setHeader(table.column(column).listCaptions);
  const Row& here = table.row(row);
  const CellExtra* extra = here.extra(column);
  const bool found = extra && ((!extra->code.isEmpty() && list->selectKey(extra->code.toString())) ||
                               (extra->hasNumber && list->selectNumber(int(extra->number))));
  if (!found) list->selectText(here.text(column));
  QObject::connect(list, &ui::ComboList::chosen, &alive, [this, row, column](const ui::ComboItem& item) {
    const ui::ComboItem chosen = item;  // the list goes before its item is written
    closeEditor(Close::Drop);
    give(row, column, [&] { return takeItem(row, column, chosen, Same::Counts); });
  });
  // Enter and Tab go on as behind a typed text.
  QObject::connect(list, &ui::ComboList::picked, &alive, [this, row, column, before = refills](int key) {
    if (key == 0) halt.freeOtherKeys();
    if ((halt.isOn() && !remarked) || (selection.current != CellAt{row, column} && before == refills)) return;
    if (key == Qt::Key_Return || key == Qt::Key_Enter) enter(false);
    const bool goesBack = key == Qt::Key_Backtab;
    if ((key == Qt::Key_Tab || goesBack) && !tab(goesBack)) endList(goesBack ? -1 : 1);
  });
  // Closed without a choice, the list has nothing more to do here.
  const auto closed = [this, list] {
    if (editor.widget == list) closeEditor(Close::Drop);
  };
  QObject::connect(list, &ui::ComboList::closed, &alive, closed, Qt::QueuedConnection);
  placeOver(list, row, column);
  list->showPopup();
  if (typed) sendKey(list, *typed);
  return true;
}

void Grid::Private::openChooser() {
  const auto [row, column] = selection.current;
  if (!table.isCell(row, column)) return;
  if (table.column(column).kind == Cell::Date)
    openCalendar(row, column);
  else
    openEditor(row, column, {});
}

void Grid::Private::openCalendar(int row, int column) {
  if (!mayEdit(row, column) || editor.widget) return;
  auto* popup = new ui::CalendarPopup(q);
  calendar = popup;
  QCalendarWidget* days = popup->calendar;
  auto* layout = new QVBoxLayout(popup);
  layout->setContentsMargins(1, 1, 1, 1);
  layout->addWidget(days);
  const QDate date = QDate::fromString(table.row(row).text(column), u"dd/MM/yyyy");
  if (date.isValid()) days->setSelectedDate(date);
  const auto choose = [this, row, column, popup](QDate chosen) {
    popup->close();
    give(row, column, [&] { return take(row, column, chosen.toString(u"dd/MM/yyyy"), {}, Same::Counts); });
    halt.freeOtherKeys();
  };
  QObject::connect(days, &QCalendarWidget::clicked, q, choose);
  QObject::connect(days, &QCalendarWidget::activated, q, choose);

  const QRect cell = view.cellRect(row, column);
  popup->showBeside({q->viewport()->mapToGlobal(cell.topLeft()), cell.size()});
}

void Grid::Private::placeOver(QWidget* widget, int row, int column, QSize least) {
  halt.end();
  editor.widget = widget;
  editor.row = row;
  editor.column = column;
  editor.least = least;
  if (!editor.foreign) {
    widget->setFont(view.font(row, column));
    widget->setFocusPolicy(Qt::NoFocus);
    widget->installEventFilter(q);
    QFocusEvent caret(QEvent::FocusIn);
    QCoreApplication::sendEvent(widget, &caret);
  }
  layEditor();
  widget->show();
  widget->raise();
  (editor.foreign ? widget : q)->setFocus();
  repaint();
}

void Grid::Private::layEditor() {
  arrange();
  const QRect inside(QPoint(0, view.down.origin),
                     QPoint(q->viewport()->width() - 1, q->viewport()->height() - 1));
  QRect room = view.cellRect(editor.row, editor.column).adjusted(2, 2, -3, -3);
  room.setSize(room.size().expandedTo(editor.least));
  if (room.right() > inside.right())
    room.moveRight(std::max(inside.right(), inside.left() + room.width() - 1));
  if (room.bottom() > inside.bottom())
    room.moveBottom(std::max(inside.bottom(), inside.top() + room.height() - 1));
  editor.widget->setGeometry(room);
}

void Grid::placeEditor(int row, Col column, QWidget* editor) {
  const int number = d->columnNumber(column);
  if (d->manyAtOnce || !editor || !d->table.isRow(row) || number == 0) return;
  d->closeEditor(Private::Close::Take);
  d->ensureVisible({row, number});
  editor->setParent(viewport());
  d->editor.foreign = true;
  d->placeOver(editor, row, number, {0, editor->minimumSizeHint().height()});
}

void Grid::closeEditor() {
  if (d->calendar) d->calendar->close();
  d->closeEditor(Private::Close::Drop);
}
bool Grid::isCellOpen() const { return d->editor.widget; }

bool Grid::Private::closeEditor(Close how) {
  if (!editor.widget) {
    editor = {};
    return true;
  }
  halt.end();
  const Editor closing = std::exchange(editor, {});
  const bool hadFocus = belongsTo(QApplication::focusWidget(), closing.widget);
  auto removal = qScopeGuard([&] {
    if (hadFocus) q->setFocus();
    if (!closing.widget) return;
    closing.widget->hide();
    if (!closing.foreign) closing.widget->deleteLater();
    q->updateMicroFocus();
    repaint();
  });
  if (how == Close::Drop || !closing.text || !table.isCell(closing.row, closing.column)) return true;
  const QString text = closing.text(), key = table.row(closing.row).key;
  const Same same = closing.isTyped() ? Same::Counts : Same::IsNoEdit;
  const Answer given = answerToHand(closing.row, closing.column,
                                    [&] { return take(closing.row, closing.column, text, {}, same); });
  if (given.refusal == Refusal::None) {
    if (given.word) tell(*given.word, given.refusal);
    return true;
  }
  const QString why = *given.word;
  const bool stands = table.isCell(closing.row, closing.column) && table.row(closing.row).key == key;
  if (how == Close::Take || why.isEmpty() || !stands || !closing.widget || editor.widget) {
    tellRefusal(why);
    return false;
  }
  editor = closing;
  editor.replaces = false;
  removal.dismiss();
  halt.tellWhoTypes(why);  // or the list, which may scroll as the editor is laid, would close it
  layEditor();
  QMetaObject::invokeMethod(editor.widget, "selectAll");
  halt.tell(why, mendHelp());
  return false;
}

bool Grid::Private::leaveEditor() {
  if (!editor.widget || !halt.isOn()) return closeEditor(Close::TakeOrStay);
  q->setFocus();
  halt.repeat();
  return false;
}

bool Grid::takeTyped() { return !isVisible() || d->leaveEditor(); }

void Grid::Private::focusMoved(const QWidget* now) {
  // Nothing has the focus while another program does: the editor waits, as a refused text does.
  const QWidget* typedIn = editor.foreign ? editor.widget.get() : q;
  if (editor.widget && now && !belongsTo(now, typedIn) && !halt.isOn()) closeEditor(Close::TakeOrStay);
  repaint();
}

// --- The keyboard of an open editor ---------------------------------------------------------------------

// It stays with the grid, which hands everything on. An input method ends its word when the keyboard moves,
// and the next keys may be on their way by then.

/// A refused text takes no word, and a click into it shows that somebody has looked.
bool Grid::eventFilter(QObject* object, QEvent* event) {
  return (d->editor.widget && d->halt.stops(*event)) || QAbstractScrollArea::eventFilter(object, event);
}

bool Grid::Private::handOn(QKeyEvent* event) {
  if (!editor.widget || editor.foreign) return false;
  QObject* widget = editor.widget;
  if (event->type() == QEvent::ShortcutOverride) {
    event->ignore();
    widget->event(event);
    return event->isAccepted();
  }
  if (!halt.stops(*event) && !editorKey(event)) widget->event(event);
  event->accept();
  return true;
}

bool Grid::Private::editorKey(const QKeyEvent* event) {
  if (qobject_cast<ui::ComboList*>(editor.widget)) return false;  // has its own
  const bool back = event->modifiers() & Qt::ShiftModifier;
  const bool memo = qobject_cast<QPlainTextEdit*>(editor.widget);
  // A window that led the cursor elsewhere when it took the text knows better.
  const auto leave = [this](auto move) {
    const CellAt from = selection.current;
    const int before = refills;
    if (!leaveEditor() || (halt.isOn() && !remarked) || (selection.current != from && before == refills))
      return true;
    Answer next{.grid = q, .row = table.writable(selection.current.row)};
    next.hear(move);
    if (next.word) halt.tell(*next.word);
    return true;
  };
  switch (event->key()) {
    case Qt::Key_Escape:
      return closeEditor(Close::Drop);
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (memo && event->modifiers() & ~Qt::KeypadModifier) {
        static_cast<QPlainTextEdit*>(editor.widget.get())->insertPlainText(QStringLiteral("\n"));
        return true;
      }
      return leave([&] { enter(back); });
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
      return leave([&] {
        const bool goesBack = event->key() == Qt::Key_Backtab;
        if (!tab(goesBack)) endList(goesBack ? -1 : 1);
      });
    case Qt::Key_F2:
      editor.replaces = false;
      if (auto* line = qobject_cast<QLineEdit*>(editor.widget)) line->deselect();
      return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
      // Shift is often still down from a capital letter; with cells selected, the next value would replace
      // this one.
      return !memo && leave([&] {
        selection.tabColumn = 0;
        if (event->modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier))
          navigate(event, false);
        else
          goOn(selection.current.column, event->key() == Qt::Key_Up ? -1 : 1);
      });
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
      return !memo && leave([&] { navigate(event, false); });
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Home:
    case Qt::Key_End:
      return editor.replaces && !back && leave([&] { navigate(event); });
    case Qt::Key_Delete:
      return refusesPad(*event);
    default:
      return false;
  }
}

/// With Num Lock off, "8.5" is Up and Delete there: the cell above would be emptied.
bool Grid::Private::refusesPad(const QKeyEvent& deletion) {
  if (!(deletion.modifiers() & Qt::KeypadModifier)) return false;
  tellRefusal(tr("Nhấn Num Lock hoặc thả phím Shift để gõ số"),
              editor.widget ? mendHelp() : ui::Halt::elsewhere());
  return true;
}

void Grid::inputMethodEvent(QInputMethodEvent* event) {
  if (!d->editor.widget) {
    const QString text = event->commitString() + event->preeditString();
    const auto [row, column] = d->selection.current;
    if (text.isEmpty() || d->halt.stops(*event) || d->stopsAtNews(*event) || row == 0 ||
        d->typeBesideEditor(text, event->preeditString().isEmpty()))
      return;
    if (!d->openEditor(row, column, QString())) ui::dropComposed();
  }
  if (!d->editor.widget || d->editor.foreign) return;
  QCoreApplication::sendEvent(d->editor.widget, event);
  updateMicroFocus();
}

QVariant Grid::inputMethodQuery(Qt::InputMethodQuery query) const {
  const QWidget* editor = d->editor.widget;
  const Cell kind = d->table.column(editor ? d->editor.column : currentColumn()).kind;
  if (query == Qt::ImEnabled && kind == Cell::Number && ui::isBesideFcitx()) return false;
  const QVariant answer = editor ? editor->inputMethodQuery(query) : ui::aroundNewWord(query);
  if (answer.isValid() && !answer.canConvert<QRectF>()) return answer;
  if (query == Qt::ImCursorRectangle && d->table.isRow(currentRow()))
    return cellRect(currentRow(), currentColumn());
  return QAbstractScrollArea::inputMethodQuery(query);
}

}  // namespace grid
