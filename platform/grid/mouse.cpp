#include <QContextMenuEvent>
#include <QEvent>
#include <QHelpEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScrollBar>
#include <QToolTip>

#include "grid/private.h"

namespace grid {

void Grid::mousePressEvent(QMouseEvent* event) {
  d->arrange();
  const QPoint at = event->position().toPoint();
  if (!d->leaveEditor()) return;
  if (at.y() < d->view.down.origin) return d->pressHeader(event);
  const auto [row, column] = d->view.cellAt(at);
  if (row == 0) return;

  if (event->button() != Qt::LeftButton) {
    // The menu is for what is selected; outside of it, for the cell under the mouse.
    if (!isRowSelected(row)) setCurrentCell(row, column);
    return;
  }
  if (event->modifiers() & Qt::ControlModifier) {
    if (!d->selection.isPicked() && currentRow() > 0 && currentRow() != row)
      setRowSelected(currentRow(), true);
    setRowSelected(row, !d->table.row(row).selected);
    d->moveTo({row, column});
    return;
  }
  d->selection.dropPicked();
  d->selection.tabColumn = 0;
  const bool extend = event->modifiers() & Qt::ShiftModifier;
  d->moveTo({row, column}, extend);
  if (!d->table.isCell(row, column)) return;  // the window took it away when it became the current one
  if (d->selection.isWholeRows()) d->selection.corner.column = d->table.order().back();
  if (extend || !d->pressInside(row, column, at)) d->drag = Private::Drag::Select;
  d->ensureVisible({row, column});
}

bool Grid::Private::pressInside(int row, int column, QPoint at) {
  const ColumnData& about = table.column(column);
  const QRect cell = view.cellRect(row, column);
  if (table.hasOutline() && about.place == table.outlinePlace() && table.isHeading(row) &&
      view.foldMark(row, cell).contains(at)) {
    q->setFolded(row, !q->isFolded(row));
    return true;
  }
  if (about.kind == Cell::Check) {
    const int reach = view.scaled(4);
    if (!view.tickRect(cell).adjusted(-reach, -reach, reach, reach).contains(at)) return false;
    toggle(row, column);
    return true;
  }
  if (!view.buttonRect(cell).contains(at)) return false;
  if (about.kind == Cell::Button) {
    emit q->buttonClicked(row, column);
    return true;
  }
  if (!selection.opensList(row, column)) return false;
  openChooser();
  return true;
}

void Grid::mouseMoveEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  // A box about what the press has left, such as a wrong date, took its release.
  if (!(event->buttons() & Qt::LeftButton)) d->drag = Private::Drag::None;
  switch (d->drag) {
    case Private::Drag::None:
      viewport()->setCursor(d->view.columnEdgeAt(at) ? Qt::SplitHCursor : Qt::ArrowCursor);
      break;
    case Private::Drag::Select:
      d->dragSelection(at);
      break;
    default:
      d->dragHeader(at);
  }
}

void Grid::Private::dragSelection(QPoint at) {
  dragAt = at;
  const QRect inside(0, view.down.origin, q->viewport()->width(), q->viewport()->height() - view.down.origin);
  if (inside.contains(at))
    dragScroll.stop();
  else if (!dragScroll.isActive())
    dragScroll.start(40, q);
  const int row = view.down.itemAt(std::clamp(at.y(), inside.top(), inside.bottom()));
  const int place = view.across.itemAt(std::clamp(at.x(), inside.left(), inside.right()));
  CellAt reached{row ? row : table.nextRow(table.rowCount() + 1, -1),
                 table.columnAt(place ? place : table.nextPlace(table.columnCount() + 1, -1))};
  if (selection.isWholeRows()) reached.column = table.order().back();
  if (reached != selection.corner) moveTo(reached, true);
}

void Grid::timerEvent(QTimerEvent* event) {
  if (event->timerId() != d->dragScroll.timerId()) return QAbstractScrollArea::timerEvent(event);
  const auto scroll = [](QScrollBar* bar, int at, int from, int to) {
    if (at < from) bar->setValue(bar->value() - std::min(from - at, 4 * bar->singleStep()));
    if (at >= to) bar->setValue(bar->value() + std::min(at - to + 1, 4 * bar->singleStep()));
  };
  scroll(verticalScrollBar(), d->dragAt.y(), d->view.down.origin, viewport()->height());
  scroll(horizontalScrollBar(), d->dragAt.x(), 0, viewport()->width());
  d->dragSelection(d->dragAt);
}

void Grid::mouseReleaseEvent(QMouseEvent* event) {
  d->dragScroll.stop();
  if (event->button() != Qt::LeftButton) return;
  if (d->drag == Private::Drag::Select)
    d->drag = Private::Drag::None;
  else if (d->drag != Private::Drag::None)
    d->releaseHeader();
}

void Grid::mouseDoubleClickEvent(QMouseEvent* event) {
  d->arrange();
  const QPoint at = event->position().toPoint();
  if (at.y() < d->view.down.origin) {
    if (const int place = d->view.columnEdgeAt(at)) return fitColumn(d->table.columnAt(place));
    return d->pressHeader(event);
  }
  const auto [row, column] = d->view.cellAt(at);
  if (event->button() != Qt::LeftButton || row == 0 || !d->leaveEditor()) return;
  d->moveTo({row, column});
  if (!d->table.isCell(row, column)) return;
  // The second press of two quick clicks on a tick or a button is a click of its own.
  if (d->pressInside(row, column, at)) return;
  const QPointer<Grid> alive(this);
  emit activated(row, column);
  if (!alive || !hasFocus() || d->selection.current != CellAt{row, column} || !d->openEditor(row, column, {}))
    return;
  // A number is seldom mended letter by letter.
  const Cell kind = columnAt(column).kind;
  auto* line = qobject_cast<QLineEdit*>(d->editor.widget);
  if (line && (kind == Cell::Number || kind == Cell::Date)) line->selectAll();
}

void Grid::contextMenuEvent(QContextMenuEvent* event) {
  d->arrange();
  if (event->reason() != QContextMenuEvent::Mouse) {
    const QRect cell = cellRect(currentRow(), currentColumn());
    emit menuRequested(currentRow(), currentColumn(), viewport()->mapToGlobal(cell.bottomLeft()));
    return;
  }
  const QPoint at = event->pos();
  const int place = d->view.across.itemAt(at.x());
  const int row = at.y() < d->view.down.origin ? 0 : d->view.down.itemAt(at.y());
  emit menuRequested(row, place ? d->table.columnAt(place) : 0, event->globalPos());
}

bool Grid::viewportEvent(QEvent* event) {
  if (event->type() != QEvent::ToolTip) return QAbstractScrollArea::viewportEvent(event);
  const auto* help = static_cast<QHelpEvent*>(event);
  d->arrange();
  const auto [row, column] = d->view.cellAt(help->pos());
  QString hint = note(row, column);
  if (hint.isEmpty() && row > 0 && d->view.isCut(row, column)) hint = shownText(row, column);
  QToolTip::showText(help->globalPos(), hint, viewport());
  return true;
}

// --- Over the header ------------------------------------------------------------------------------------

void Grid::Private::pressHeader(const QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (event->button() != Qt::LeftButton || at.y() < view.titleBottom()) return;
  dragAt = at;
  dragPlace = view.columnEdgeAt(at);
  if (dragPlace) {
    drag = Drag::Resize;
    dragWidth = view.across.length(dragPlace);
  } else if ((dragPlace = view.across.itemAt(at.x()))) {
    drag = Drag::PressHeader;
  }
}

void Grid::Private::dragHeader(QPoint at) {
  if (drag == Drag::Resize) {
    table.changeColumn(table.columnAt(dragPlace), [&](ColumnData& column) {
      column.width = std::max(4, view.unscaled(dragWidth + at.x() - dragAt.x()));
      column.sized = true;
    });
    askArrange(true);
    return;
  }
  if (drag == Drag::PressHeader && std::abs(at.x() - dragAt.x()) >= QApplication::startDragDistance())
    drag = Drag::MoveColumn;
  if (drag != Drag::MoveColumn) return;
  const int under = view.across.itemAt(at.x());
  if (under == 0)
    dropPlace = at.x() < view.across.origin ? 1 : table.columnCount() + 1;
  else
    dropPlace = at.x() < view.across.start(under) + view.across.length(under) / 2 ? under : under + 1;
  repaint();
}

/// To its first row in view that takes typing, or else along the row.
void Grid::Private::goToColumn(int column) {
  if (table.column(column).kind == Cell::RowNumber) return;
  const auto openRow = [&] {
    for (const Axis::Part& part : view.down.parts(q->viewport()->height()))
      for (int row = part.first; row <= part.last; ++row)
        if (table.isShown(row) && view.down.start(row) >= part.from && !table.isLocked(row, column) &&
            !table.isOpenHeading(row, column))
          return row;
    return selection.current.row;
  };
  selection.tabColumn = 0;
  moveTo({openRow(), column});
}

void Grid::Private::releaseHeader() {
  const int column = table.columnAt(dragPlace);
  switch (std::exchange(drag, Drag::None)) {
    case Drag::Resize:
      setWidth(column, table.column(column).width);
      break;
    case Drag::PressHeader:
      goToColumn(column);
      emit q->headerClicked(column);
      break;
    case Drag::MoveColumn:
      if (dropPlace != dragPlace && dropPlace != dragPlace + 1)
        q->moveColumn(column, dropPlace <= table.columnCount() ? table.columnAt(dropPlace) : 0);
      repaint();
      break;
    default:
      break;
  }
}

}  // namespace grid
