#include <QMouseEvent>
#include <QPainter>

#include "grid/private.h"

namespace grid {

void Grid::Private::paintHeader(QPainter& painter) const {
  const Colours shades = colours();
  const int width = q->viewport()->width();
  painter.setClipRect(0, 0, width, view.down.origin);
  painter.fillRect(0, 0, width, view.down.origin, shades.header);

  QFont font = q->font();
  painter.setPen(shades.text);
  if (!view.title.isEmpty()) {
    QFont bold = font;
    bold.setBold(true);
    painter.setFont(bold);
    painter.fillRect(0, 0, width, view.titleBottom(), shades.base);
    painter.drawText(QRect(view.scaled(6), 0, width - view.scaled(12), view.titleBottom()), Qt::AlignVCenter,
                     view.title);
    painter.fillRect(0, view.titleBottom() - 1, width, 1, shades.line);
  }
  painter.setFont(font);

  const auto caption = [&](const QRect& cell, const QString& text) {
    const QRect room = cell.adjusted(2, 0, -3, 0);
    const QFontMetrics metrics = painter.fontMetrics();
    const int wrapped = Qt::AlignCenter | Qt::TextWordWrap;
    // Of a group that is partly out of sight the first words are enough.
    if (metrics.boundingRect(room, wrapped, text).height() <= room.height())
      painter.drawText(room, wrapped, text);
    else
      painter.drawText(room, Qt::AlignCenter,
                       metrics.elidedText(text.simplified(), Qt::ElideRight, room.width()));
    painter.fillRect(cell.right(), cell.top(), 1, cell.height(), shades.headerLine);
  };
  for (const Axis::Part& part : view.across.parts(width)) {
    if (part.from >= part.to) continue;
    painter.setClipRect(part.from, view.titleBottom(), part.to - part.from,
                        view.down.origin - view.titleBottom());
    for (int place = part.first; place <= part.last; ++place)
      if (table.isShownPlace(place))
        caption(view.captionRect(table.columnAt(place)), table.column(table.columnAt(place)).caption);
    for (const View::Group& group : view.groups()) {
      if (group.last < part.first || group.first > part.last) continue;
      const int left = std::max(view.across.start(std::max(group.first, part.first)), part.from),
                right = std::min(view.across.end(std::min(group.last, part.last)), part.to);
      const QRect band(left, view.titleBottom(), right - left, view.groupsBottom() - view.titleBottom());
      caption(band, group.caption);
      painter.fillRect(band.left(), band.bottom(), band.width(), 1, shades.headerLine);
    }
  }
  painter.setClipping(false);
  painter.fillRect(0, view.down.origin - 1, width, 1, shades.headerLine);

  if (drag == Drag::MoveColumn && dropPlace > 0) {
    const int x = dropPlace <= table.columnCount() ? view.across.start(dropPlace)
                                                   : view.across.end(table.columnCount());
    painter.fillRect(x - 2, view.titleBottom(), 3, q->viewport()->height(), shades.accent);
  }
}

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
