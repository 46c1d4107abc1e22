#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>

#include "grid/picturecolumn.h"
#include "grid/private.h"

namespace grid {
namespace {

constexpr QRgb kNoteMark = qRgb(217, 72, 15);
constexpr Qt::Edges kAllEdges = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;

QColor mixed(const QColor& a, const QColor& b, int percentOfB) {
  const auto part = [percentOfB](int x, int y) { return (x * (100 - percentOfB) + y * percentOfB) / 100; };
  return {part(a.red(), b.red()), part(a.green(), b.green()), part(a.blue(), b.blue())};
}

QColor withAlpha(QColor colour, int alpha) {
  colour.setAlpha(alpha);
  return colour;
}

/// Only looks at what it paints.
class Painter {
 public:
  Painter(QPainter& painter, const Table& table, const View& view, const Selection& selection,
          const QPalette& palette, const PictureColumn* pictures, bool isActive)
      : p(painter),
        table(table),
        view(view),
        selection(selection),
        pictures(pictures),
        isActive(isActive),
        colours(coloursOf(palette)),
        font(view.font()),
        metrics(font),
        padding(view.scaled(View::kTextPadding)) {
    p.setFont(font);
  }

  void paintBody(const QSize& room, const QRect& dirty);
  void paintHeader(int width);
  void paintDropMark(int place, int height);  ///< where a column is moved to

 private:
  struct Colours {
    QColor base, text, dim, line, header, headerLine, locked, accent;
  };
  Colours coloursOf(const QPalette& palette) const;
  void paintPart(const Axis::Part& rows, const Axis::Part& places, const QRect& dirty);
  void paintCell(int row, int place, const QRect& cell);
  void noteBorders(const Row& row, int place, const QRect& cell, Qt::Edges edges);
  Qt::Edges outerEdges(const Span& span, int place) const;
  void paintContent(int row, int column, QRect room);
  void paintText(const QRect& room, const QString& text, Qt::Alignment align, bool number = false);
  void paintTick(const QRect& room, bool on, bool locked);
  void paintArrow(const QRect& room, bool down);
  void paintBorders(const QRect& cell, const CellLook& look, Qt::Edges edges);
  void paintSelection(const Axis::Part& rows, const Axis::Part& places);
  void use(const QFont& wanted) {
    if (wanted == font) return;
    font = wanted;
    metrics = QFontMetrics(font);
    p.setFont(font);
  }

  QPainter& p;
  const Table& table;
  const View& view;
  const Selection& selection;
  const PictureColumn* const pictures;
  const bool isActive;  ///< takes the keyboard
  const Colours colours;
  QFont font;
  QFontMetrics metrics;
  const int padding;
  struct Bordered {
    QRect cell;
    const CellLook* look;
    Qt::Edges edges;
  };
  std::vector<Bordered> bordered;  ///< drawn last, over the neighbours' lines
};

Painter::Colours Painter::coloursOf(const QPalette& palette) const {
  const QColor base = palette.color(QPalette::Base), text = palette.color(QPalette::Text);
  return {.base = base,
          .text = text,
          .dim = mixed(base, text, 60),
          .line = mixed(base, text, 14),
          .header = view.headerColour.isValid() ? view.headerColour : mixed(base, text, 6),
          .headerLine = mixed(base, text, 24),
          .locked = mixed(base, text, 3),
          .accent = palette.color(QPalette::Highlight)};
}

void Painter::paintBody(const QSize& room, const QRect& dirty) {
  for (const Axis::Part& rows : view.down.parts(room.height()))
    for (const Axis::Part& places : view.across.parts(room.width()))
      if (rows.from < rows.to && places.from < places.to) paintPart(rows, places, dirty);
}

void Painter::paintPart(const Axis::Part& rows, const Axis::Part& places, const QRect& dirty) {
  const QRect part(QPoint(places.from, rows.from), QPoint(places.to - 1, rows.to - 1));
  if (!part.intersects(dirty)) return;
  p.setClipRect(part & dirty);
  p.fillRect(part, colours.base);

  bordered.clear();
  std::vector<CellAt> merged;
  for (int row = rows.first; row <= rows.last; ++row) {
    const int height = view.down.length(row), top = view.down.start(row);
    if (height == 0 || top > dirty.bottom() || top + height <= dirty.top()) continue;
    const Row& here = table.row(row);
    for (int place = places.first; place <= places.last; ++place) {
      const int width = view.across.length(place);
      if (width == 0) continue;
      if (const Span* span = here.spans.empty() ? nullptr : table.spanAt(row, place)) {
        const CellAt anchor{row - span->above, span->left};
        if (std::ranges::find(merged, anchor) == merged.end()) merged.push_back(anchor);
        // The top left cell's lines go round the whole; the others add theirs where they lie on its outside.
        if (anchor != CellAt{row, table.columnAt(place)})
          noteBorders(here, place, {view.across.start(place), top, width, height}, outerEdges(*span, place));
      } else {
        const QRect cell(view.across.start(place), top, width, height);
        paintCell(row, place, cell);
        noteBorders(here, place, cell, kAllEdges);
      }
    }
  }
  for (const CellAt& anchor : merged) {
    const int place = table.column(anchor.column).place;
    const QRect cell = view.cellRect(anchor.row, anchor.column);
    paintCell(anchor.row, place, cell);
    noteBorders(table.row(anchor.row), place, cell, kAllEdges);
  }
  for (const Bordered& each : bordered) paintBorders(each.cell, *each.look, each.edges);
  paintSelection(rows, places);

  p.setClipping(false);
  const QColor edge = mixed(colours.base, colours.text, 40);
  if (view.down.frozen > 0 && rows.first > view.down.frozen)
    p.fillRect(part.left(), part.top() - 1, part.width(), 1, edge);
  if (view.across.frozen > 0 && places.first > view.across.frozen)
    p.fillRect(part.left() - 1, part.top(), 1, part.height(), edge);
}

void Painter::paintCell(int row, int place, const QRect& cell) {
  const int column = table.columnAt(place);
  const Row& here = table.row(row);
  const CellLook* look = here.cellLook(column);

  if (view.verticalLines) p.fillRect(cell.right(), cell.top(), 1, cell.height(), colours.line);
  p.fillRect(cell.left(), cell.bottom(), cell.width(), 1, colours.line);
  const QRect inside = cell.adjusted(0, 0, view.verticalLines ? -1 : 0, -1);
  if (const auto back = table.colour(row, column, &Look::back, &Column::back))
    p.fillRect(inside, *back);
  else if (table.column(column).kind == Cell::RowNumber)
    p.fillRect(inside, colours.header);
  else if (table.editable && table.isLocked(row, column))
    p.fillRect(inside, colours.locked);
  else if (!here.spans.empty())
    p.fillRect(inside, colours.base);
  if (look && look->bar > 0)
    p.fillRect(inside.left(), inside.top() + 1, qRound(inside.width() * look->bar), inside.height() - 2,
               QColor(look->barColour));

  paintContent(row, column, inside);

  if (!look) return;
  if (!look->note.isEmpty()) {
    const int size = view.scaled(6);
    const QPoint corner = inside.topRight() + QPoint(1, 0);
    p.setPen(Qt::NoPen);
    p.setBrush(QColor(kNoteMark));
    p.drawPolygon(QPolygon({corner, corner - QPoint(size, 0), corner + QPoint(0, size)}));
  }
}

void Painter::noteBorders(const Row& row, int place, const QRect& cell, Qt::Edges edges) {
  const CellLook* look = row.cellLook(table.columnAt(place));
  if (look && look->borders != decltype(look->borders){}) bordered.push_back({cell, look, edges});
}

/// The edges of a covered cell that lie on the outside of the merged one; lines inside of it are not drawn.
Qt::Edges Painter::outerEdges(const Span& span, int place) const {
  const int first = table.column(span.left).place;
  Qt::Edges edges;
  edges.setFlag(Qt::TopEdge, span.above == 0);
  edges.setFlag(Qt::BottomEdge, span.above == span.rows - 1);
  edges.setFlag(Qt::LeftEdge, place == first);
  edges.setFlag(Qt::RightEdge, place == first + span.columns - 1);
  return edges;
}

void Painter::paintContent(int row, int column, QRect room) {
  const Row& here = table.row(row);
  const ColumnData& about = table.column(column);
  const QString text = table.shownText(row, column);

  if (table.hasOutline() && about.place == table.outlinePlace()) {
    const QRect mark = view.foldMark(row, room);
    if (table.isHeading(row)) paintArrow(mark, !here.folded);
    // A running number that doesn't fit beside the indentation takes some of its room.
    use(view.font(row, column));
    const int spare = std::max(room.width() - 2 * padding - metrics.horizontalAdvance(text), 0);
    const bool isName = table.isHeading(row) || table.alignment(row, column) == Qt::AlignLeft;
    room.setLeft(isName ? mark.right() : std::min(mark.right(), room.left() + spare));
  }
  if (const QImage picture = pictures ? pictures->at(row, column) : QImage(); !picture.isNull()) {
    QRect place({}, picture.size().scaled(room.size(), Qt::KeepAspectRatio));
    place.moveCenter(room.center());
    p.setRenderHint(QPainter::SmoothPixmapTransform);
    p.drawImage(place, picture);
    return;
  }
  if (about.kind == Cell::Check) {
    const bool locked = table.isLocked(row, column);
    if (!locked || !text.isEmpty()) paintTick(room, text == u"1", locked);
    return;
  }
  if (about.kind == Cell::Button) {
    const QRect button = view.buttonRect(room);
    p.fillRect(button, mixed(colours.base, colours.text, 10));
    p.setPen(colours.dim);
    use(view.font());
    p.drawText(button, Qt::AlignCenter, QStringLiteral("…"));
    room.setRight(button.left() - 1);
  } else if (selection.opensList(row, column)) {
    const QRect arrow = view.buttonRect(room);
    paintArrow(arrow, true);
    room.setRight(arrow.left() - 1);
  }

  const CellLook* look = here.cellLook(column);
  const QString second = look ? look->secondLine : QString();
  if (text.isEmpty() && second.isEmpty()) return;
  use(view.font(row, column));
  const Qt::Alignment align = table.alignment(row, column);
  if (!second.isEmpty()) {
    const int middle = room.top() + room.height() / (2 + int(second.count(u'\n')));
    p.setPen(colours.dim);
    paintText(QRect(QPoint(room.left(), middle), room.bottomRight()), second, align);
    room.setBottom(middle);
  }
  p.setPen(table.colour(row, column, &Look::fore, &Column::fore).value_or(colours.text));
  paintText(room, text, align, about.kind == Cell::Number);
}

void Painter::paintText(const QRect& room, const QString& text, Qt::Alignment align, bool number) {
  const QRect inside = room.adjusted(padding, 0, -padding + 1, 0);
  if (inside.width() <= 0) return;
  if (inside.height() >= 2 * metrics.lineSpacing()) {
    // A text that is too long is cut at its end, not at both ends.
    const int flags = int(align) | Qt::TextWordWrap;
    const bool fits = metrics.boundingRect(inside, flags, text).height() <= inside.height();
    p.drawText(inside, flags | (fits ? Qt::AlignVCenter : Qt::AlignTop), text);
    return;
  }
  // One line is what nearly every cell is: placed by hand, which is several times quicker than the general
  // call.
  QString line = text;
  if (const qsizetype end = line.indexOf(u'\n'); end >= 0) line = line.left(end) + QStringLiteral(" …");
  int left = inside.left();
  const bool surelyFits = line.size() * metrics.maxWidth() <= inside.width();
  if (!surelyFits || align != Qt::AlignLeft) {
    int width = metrics.horizontalAdvance(line);
    if (width > inside.width()) {
      // The first digits of a cut number would read as another number.
      line = number ? QString(inside.width() / metrics.horizontalAdvance(u'#'), u'#')
                    : metrics.elidedText(line, Qt::ElideRight, inside.width());
      width = metrics.horizontalAdvance(line);
    }
    if (align == Qt::AlignRight) left = inside.right() + 1 - width;
    if (align == Qt::AlignHCenter) left += (inside.width() - width) / 2;
  }
  p.drawText(left, inside.top() + (inside.height() - metrics.height()) / 2 + metrics.ascent(), line);
}

void Painter::paintTick(const QRect& room, bool on, bool locked) {
  const QRectF box = QRectF(view.tickRect(room)).adjusted(0.5, 0.5, -0.5, -0.5);
  const QColor colour = locked ? mixed(colours.base, colours.text, 35) : colours.accent;
  p.save();
  p.setRenderHint(QPainter::Antialiasing);
  p.setPen(on ? colour : mixed(colours.base, colours.text, locked ? 20 : 45));
  p.setBrush(on ? colour : colours.base);
  p.drawRoundedRect(box, 2, 2);
  if (on) {
    const qreal unit = box.width() / 12;
    QPainterPath tick(box.topLeft() + QPointF(2.5, 6) * unit);
    tick.lineTo(box.topLeft() + QPointF(5, 8.7) * unit);
    tick.lineTo(box.topLeft() + QPointF(9.7, 3.5) * unit);
    p.setPen(QPen(colours.base, 1.7 * unit, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    p.setBrush(Qt::NoBrush);
    p.drawPath(tick);
  }
  p.restore();
}

void Painter::paintArrow(const QRect& room, bool down) {
  const qreal size = view.scaled(4);
  const QPointF centre = QRectF(room).center();
  p.save();
  p.setRenderHint(QPainter::Antialiasing);
  p.setPen(QPen(colours.dim, 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  const QPointF wing(size, size / 2), turned(size / 2, size);
  if (down)
    p.drawPolyline(
        QPolygonF({centre - wing, centre + QPointF(0, size / 2), centre + QPointF(size, -size / 2)}));
  else
    p.drawPolyline(
        QPolygonF({centre - turned, centre + QPointF(size / 2, 0), centre + QPointF(-size / 2, size)}));
  p.restore();
}

void Painter::paintBorders(const QRect& cell, const CellLook& look, Qt::Edges edges) {
  // Lines lie on the cell's own right and bottom edge and on those of the neighbours before it, so that two
  // cells that share an edge draw the same line.
  const int left = cell.left() > view.across.origin ? -1 : 0, top = cell.top() > view.down.origin ? -1 : 0;
  const QRect frame = cell.adjusted(left, top, 0, 0);
  const std::array<QLine, kEdges.size()> lines{
      QLine(frame.topLeft(), frame.topRight()), QLine(frame.topLeft(), frame.bottomLeft()),
      QLine(frame.topRight(), frame.bottomRight()), QLine(frame.bottomLeft(), frame.bottomRight())};
  for (size_t i = 0; i < lines.size(); ++i) {
    if (look.borders[i] == Border::None || !(edges & kEdges[i])) continue;
    const bool thick = look.borders[i] == Border::Thick;
    p.setPen(QPen(colours.text, thick ? 2 : 1,
                  look.borders[i] == Border::Dotted ? Qt::DotLine : Qt::SolidLine, Qt::FlatCap));
    p.drawLine(lines[i]);
  }
}

void Painter::paintSelection(const Axis::Part& rows, const Axis::Part& places) {
  const auto [currentRow, currentColumn] = selection.current;
  if (!table.isCell(currentRow, currentColumn)) return;
  const auto stretch = [](const Axis& axis, const Axis::Part& part, int first, int last) {
    first = std::max(first, part.first);
    last = std::min(last, part.last);
    return first > last ? std::pair(0, 0) : std::pair(axis.start(first), axis.end(last));
  };
  const auto rectOf = [&](int top, int bottom, int firstPlace, int lastPlace) {
    const auto [from, to] = stretch(view.down, rows, top, bottom);
    const auto [left, right] = stretch(view.across, places, firstPlace, lastPlace);
    return QRect(left, from, right - left, to - from);
  };
  const int place = table.column(currentColumn).place;
  // A cell that has scrolled under the frozen ones doesn't show through them.
  const bool covered = place > places.last || currentRow > rows.last;
  const QRect current = covered ? QRect() : view.cellRect(currentRow, currentColumn);
  const auto tint = [&](const QRect& area, int alpha) {
    for (const QRect& piece : QRegion(area).subtracted(current))
      p.fillRect(piece, withAlpha(colours.accent, alpha));
  };

  const Selection::Block block = selection.block();
  const bool singly = selection.isPicked();
  if (singly || selection.isSeveral())
    for (int row = rows.first; row <= rows.last; ++row)
      if (selection.isSelected(row))
        tint(singly ? rectOf(row, row, 1, table.columnCount())
                    : rectOf(row, row, block.firstPlace, block.lastPlace),
             60);
  if (!selection.isSeveral()) tint(rectOf(currentRow, currentRow, 1, table.columnCount()), 22);

  if (covered || !table.isShown(currentRow) || !table.isShownPlace(place)) return;
  p.setPen(QPen(isActive ? colours.accent : mixed(colours.base, colours.accent, 50), 2, Qt::SolidLine,
                Qt::SquareCap, Qt::MiterJoin));
  p.setBrush(Qt::NoBrush);
  p.drawRect(current.adjusted(1, 1, -1, -1));
}

void Painter::paintHeader(int width) {
  p.setClipRect(0, 0, width, view.down.origin);
  p.fillRect(0, 0, width, view.down.origin, colours.header);

  p.setPen(colours.text);
  if (!view.title.isEmpty()) {
    QFont bold = view.font();
    bold.setBold(true);
    use(bold);
    p.fillRect(0, 0, width, view.titleBottom(), colours.base);
    QRect room(view.scaled(6), 0, width - view.scaled(12), view.titleBottom());
    if (const int hidden = table.hiddenLines()) {
      // A filtered list looks like the whole one.
      const QString word = Grid::tr("Đang ẩn %1 dòng").arg(hidden);
      p.drawText(room, Qt::AlignRight | Qt::AlignVCenter, word);
      room.setRight(room.right() - metrics.horizontalAdvance(word) - view.scaled(12));
    }
    QStringList lines = view.title.split(u'\n');
    for (QString& line : lines) line = metrics.elidedText(line, Qt::ElideRight, room.width());
    p.drawText(room, Qt::AlignVCenter, lines.join(u'\n'));
    p.fillRect(0, view.titleBottom() - 1, width, 1, colours.line);
  }
  use(view.font());

  const auto caption = [&](const QRect& cell, const QString& text) {
    const QRect room = cell.adjusted(2, 0, -3, 0);
    const int wrapped = Qt::AlignCenter | Qt::TextWordWrap;
    // Of a group that is partly out of sight the first words are enough.
    if (metrics.boundingRect(room, wrapped, text).height() <= room.height())
      p.drawText(room, wrapped, text);
    else
      p.drawText(room, Qt::AlignCenter, metrics.elidedText(text.simplified(), Qt::ElideRight, room.width()));
    p.fillRect(cell.right(), cell.top(), 1, cell.height(), colours.headerLine);
  };
  for (const Axis::Part& part : view.across.parts(width)) {
    if (part.from >= part.to) continue;
    p.setClipRect(part.from, view.titleBottom(), part.to - part.from, view.down.origin - view.titleBottom());
    for (int place = part.first; place <= part.last; ++place)
      if (table.isShownPlace(place))
        caption(view.captionRect(table.columnAt(place)), table.column(table.columnAt(place)).caption);
    for (const View::Group& group : view.groups()) {
      if (group.last < part.first || group.first > part.last) continue;
      const int left = std::max(view.across.start(std::max(group.first, part.first)), part.from),
                right = std::min(view.across.end(std::min(group.last, part.last)), part.to);
      const QRect band(left, view.titleBottom(), right - left, view.groupsBottom() - view.titleBottom());
      caption(band, group.caption);
      p.fillRect(band.left(), band.bottom(), band.width(), 1, colours.headerLine);
    }
  }
  p.setClipping(false);
  p.fillRect(0, view.down.origin - 1, width, 1, colours.headerLine);
}

void Painter::paintDropMark(int place, int height) {
  const int x = place <= table.columnCount() ? view.across.start(place) : view.across.end(place - 1);
  p.fillRect(x - 2, view.titleBottom(), 3, height, colours.accent);
}

}  // namespace

void Grid::paintEvent(QPaintEvent* event) {
  d->repaintAsked = false;
  d->seen = true;
  d->arrange();
  QPainter painter(viewport());
  painter.fillRect(event->rect(), palette().color(QPalette::Base));
  Painter paint(painter, d->table, d->view, d->selection, palette(), PictureColumn::of(*this),
                hasFocus() || d->editor.widget);
  if (columnCount() > 0) paint.paintBody(viewport()->size(), event->rect());
  paint.paintHeader(viewport()->width());
  if (d->drag == Private::Drag::MoveColumn && d->dropPlace > 0)
    paint.paintDropMark(d->dropPlace, viewport()->height());
}

}  // namespace grid
