#include <QMouseEvent>
#include <QPainter>

#include "grid/private.h"

namespace grid {

void Grid::Private::paintHeader(QPainter& painter) const {
  const Colours shades = colours();
  const int width = q->viewport()->width();
  painter.setClipRect(0, 0, width, down.origin);
  painter.fillRect(0, 0, width, down.origin, shades.header);

  QFont font = q->font();
  painter.setPen(shades.text);
  if (!title.isEmpty()) {
    QFont bold = font;
    bold.setBold(true);
    painter.setFont(bold);
    painter.fillRect(0, 0, width, titleBottom, shades.base);
    painter.drawText(QRect(scaled(6), 0, width - scaled(12), titleBottom), Qt::AlignVCenter, title);
    painter.fillRect(0, titleBottom - 1, width, 1, shades.line);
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
  for (const Axis::Part& part : across.parts(width)) {
    if (part.from >= part.to) continue;
    painter.setClipRect(part.from, titleBottom, part.to - part.from, down.origin - titleBottom);
    for (int place = part.first; place <= part.last; ++place)
      if (table.isShownPlace(place)) caption(captionRect(place), table.column(table.columnAt(place)).caption);
    for (const CaptionGroup& group : captionGroups) {
      if (group.last < part.first || group.first > part.last) continue;
      const int left = std::max(across.start(std::max(group.first, part.first)), part.from),
                right = std::min(across.end(std::min(group.last, part.last)), part.to);
      const QRect band(left, titleBottom, right - left, groupsBottom - titleBottom);
      caption(band, group.caption);
      painter.fillRect(band.left(), band.bottom(), band.width(), 1, shades.headerLine);
    }
  }
  painter.setClipping(false);
  painter.fillRect(0, down.origin - 1, width, 1, shades.headerLine);

  if (drag == Drag::MoveColumn && dropPlace > 0) {
    const int x =
        dropPlace <= table.columnCount() ? across.start(dropPlace) : across.end(table.columnCount());
    painter.fillRect(x - 2, titleBottom, 3, q->viewport()->height(), shades.accent);
  }
}

int Grid::Private::resizeHandleAt(QPoint at) const {
  if (at.y() < titleBottom || at.y() >= down.origin) return 0;
  // From the right: a column that was drawn nearly shut can be drawn open again.
  for (int place = table.columnCount(); place >= 1; --place) {
    const bool covered = place > across.frozen && across.end(place) <= across.origin + across.frozenLength();
    if (table.isShownPlace(place) && !covered && std::abs(across.end(place) - at.x()) <= scaled(4))
      return place;
  }
  return 0;
}

void Grid::Private::pressHeader(const QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (event->button() != Qt::LeftButton || at.y() < titleBottom) return;
  dragAt = at;
  dragPlace = resizeHandleAt(at);
  if (dragPlace) {
    drag = Drag::Resize;
    dragWidth = across.length(dragPlace);
  } else if ((dragPlace = across.itemAt(at.x()))) {
    drag = Drag::PressHeader;
  }
}

void Grid::Private::dragHeader(QPoint at) {
  if (drag == Drag::Resize) {
    table.changeColumn(table.columnAt(dragPlace), [&](ColumnData& column) {
      column.width = std::max(4, unscaled(dragWidth + at.x() - dragAt.x()));
      column.sized = true;
    });
    askArrange(true);
    return;
  }
  if (drag == Drag::PressHeader && std::abs(at.x() - dragAt.x()) >= QApplication::startDragDistance())
    drag = Drag::MoveColumn;
  if (drag != Drag::MoveColumn) return;
  const int under = across.itemAt(at.x());
  if (under == 0)
    dropPlace = at.x() < across.origin ? 1 : table.columnCount() + 1;
  else
    dropPlace = at.x() < across.start(under) + across.length(under) / 2 ? under : under + 1;
  repaint();
}

/// To its first row in view that takes typing, or else along the row.
void Grid::Private::goToColumn(int column) {
  if (table.column(column).kind == Cell::RowNumber) return;
  const auto openRow = [&] {
    for (const Axis::Part& part : down.parts(q->viewport()->height()))
      for (int row = part.first; row <= part.last; ++row)
        if (table.isShown(row) && down.start(row) >= part.from && !table.isLocked(row, column) &&
            !standsForRows(row, column))
          return row;
    return current.row;
  };
  tabColumn = 0;
  moveTo(openRow(), column);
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
