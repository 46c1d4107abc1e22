#include "widgets/designsurface.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <cmath>

namespace ui {
namespace {

constexpr double kSmallest = 2;  // millimetres of a field
constexpr int kGap = 10;         // pixels around the sheet
constexpr int kHandle = 7;
constexpr int kTremble = 3;  // a click that moves less is no drag

const Qt::Edges kHandles[] = {Qt::RightEdge | Qt::BottomEdge,
                              Qt::LeftEdge | Qt::TopEdge,
                              Qt::RightEdge | Qt::TopEdge,
                              Qt::LeftEdge | Qt::BottomEdge,
                              Qt::RightEdge,
                              Qt::LeftEdge,
                              Qt::TopEdge,
                              Qt::BottomEdge};

QRectF handleOf(const QRectF& frame, Qt::Edges edges) {
  const QPointF at(edges & Qt::LeftEdge    ? frame.left()
                   : edges & Qt::RightEdge ? frame.right()
                                           : frame.center().x(),
                   edges & Qt::TopEdge      ? frame.top()
                   : edges & Qt::BottomEdge ? frame.bottom()
                                            : frame.center().y());
  return {at - QPointF(kHandle, kHandle) / 2, QSizeF(kHandle, kHandle)};
}

Qt::CursorShape cursorOf(Qt::Edges edges) {
  if (edges == Qt::LeftEdge || edges == Qt::RightEdge) return Qt::SizeHorCursor;
  if (edges == Qt::TopEdge || edges == Qt::BottomEdge) return Qt::SizeVerCursor;
  return edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor
                                                                     : Qt::SizeBDiagCursor;
}

double tenths(double millimetres) { return std::round(millimetres * 10) / 10; }
/// The lower bound wins where a field is larger than the sheet.
double within(double low, double value, double high) { return tenths(std::max(low, std::min(value, high))); }

}  // namespace

DesignSurface::DesignSurface(QWidget* parent) : QAbstractScrollArea(parent) {
  setFrameShape(QFrame::NoFrame);
  setFocusPolicy(Qt::StrongFocus);
  viewport()->setMouseTracking(true);
}

void DesignSurface::setSheet(QSizeF size) {
  sheet_ = size;
  fitScrollBars();
  viewport()->update();
}

void DesignSurface::setBackdrop(std::function<void(QPainter&)> paint) {
  backdrop_ = std::move(paint);
  viewport()->update();
}

void DesignSurface::setField(int index, const Field& field) {
  if (index >= fields_.size()) fields_.resize(index + 1);
  fields_[index] = field;
  if (field.hidden && index == selected_) select(-1);
  viewport()->update();
}

void DesignSurface::select(int index) {
  if (std::exchange(selected_, index) == index) return;
  viewport()->update();
  emit selectionChanged();
}

// --- Places

double DesignSurface::scale() const { return logicalDpiX() / 25.4; }

int DesignSurface::rulerWidth() const { return fontMetrics().height() + 8; }

QPointF DesignSurface::toView(QPointF onSheet) const {
  const int corner = rulerWidth() + kGap;
  return onSheet * scale() +
         QPointF(corner - horizontalScrollBar()->value(), corner - verticalScrollBar()->value());
}

QPointF DesignSurface::toSheet(QPointF inView) const { return (inView - toView({})) / scale(); }

QRectF DesignSurface::viewOf(const QRectF& place) const {
  return {toView(place.topLeft()), place.size() * scale()};
}

int DesignSurface::fieldAt(QPointF inView) const {
  const auto holds = [&](int index) {
    return !fields_[index].hidden && fields_[index].place.contains(toSheet(inView));
  };
  if (selected_ >= 0 && holds(selected_)) return selected_;
  for (int index = int(fields_.size()) - 1; index >= 0; --index)
    if (holds(index)) return index;
  return -1;
}

Qt::Edges DesignSurface::handleAt(QPointF inView) const {
  if (selected_ < 0 || locked_) return {};
  for (const Qt::Edges edges : kHandles)
    if (handleOf(viewOf(fields_[selected_].place), edges).adjusted(-1, -1, 1, 1).contains(inView))
      return edges;
  return {};
}

/// No field leaves the sheet, where nobody could take hold of it again.
void DesignSurface::place(const QRectF& from, Qt::Edges edges, QPointF by) {
  QRectF to = from;
  if (!edges)
    to.moveTo(within(0, from.left() + by.x(), sheet_.width() - from.width()),
              within(0, from.top() + by.y(), sheet_.height() - from.height()));
  if (edges & Qt::LeftEdge) to.setLeft(within(0, from.left() + by.x(), from.right() - kSmallest));
  if (edges & Qt::TopEdge) to.setTop(within(0, from.top() + by.y(), from.bottom() - kSmallest));
  if (edges & Qt::RightEdge)
    to.setWidth(within(kSmallest, from.width() + by.x(), sheet_.width() - from.left()));
  if (edges & Qt::BottomEdge)
    to.setHeight(within(kSmallest, from.height() + by.y(), sheet_.height() - from.top()));
  if (std::exchange(fields_[selected_].place, to) == to) return;
  viewport()->update();
  emit placed(selected_, to);
}

/// Also as far as the fields that a smaller sheet has left outside.
void DesignSurface::fitScrollBars() {
  QRectF all({}, sheet_);
  for (const Field& field : std::as_const(fields_)) all |= field.place;
  const auto fit = [&](QScrollBar* bar, double length, int room) {
    bar->setRange(0, std::max(0, int(length * scale()) + rulerWidth() + 2 * kGap - room));
    bar->setPageStep(room);
    bar->setSingleStep(qRound(5 * scale()));
  };
  fit(horizontalScrollBar(), all.right(), viewport()->width());
  fit(verticalScrollBar(), all.bottom(), viewport()->height());
}

// --- Events

void DesignSurface::resizeEvent(QResizeEvent*) { fitScrollBars(); }

void DesignSurface::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  const Qt::Edges edges = handleAt(event->position());
  if (!edges) select(fieldAt(event->position()));
  if (selected_ >= 0) drag_ = {toSheet(event->position()), fields_[selected_].place, edges, false};
}

void DesignSurface::mouseMoveEvent(QMouseEvent* event) {
  pointer_ = event->position();
  viewport()->update(0, 0, viewport()->width(), rulerWidth());
  viewport()->update(0, 0, rulerWidth(), viewport()->height());
  if (locked_) return;
  if (event->buttons() & Qt::LeftButton) {
    const QPointF by = toSheet(pointer_) - drag_.from;
    drag_.begun |= by.manhattanLength() * scale() >= kTremble;
    if (selected_ >= 0 && drag_.begun) place(drag_.place, drag_.edges, by);
  } else if (const Qt::Edges edges = handleAt(pointer_)) {
    viewport()->setCursor(cursorOf(edges));
  } else {
    viewport()->setCursor(fieldAt(pointer_) < 0 ? Qt::ArrowCursor : Qt::SizeAllCursor);
  }
}

void DesignSurface::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  const QPointF towards((key == Qt::Key_Right) - (key == Qt::Key_Left),
                        (key == Qt::Key_Down) - (key == Qt::Key_Up));
  if (towards.isNull() || selected_ < 0 || locked_) return QAbstractScrollArea::keyPressEvent(event);
  const bool sizes = event->modifiers() & Qt::ShiftModifier;
  place(QRectF(fields_[selected_].place), sizes ? Qt::RightEdge | Qt::BottomEdge : Qt::Edges(),
        towards * (event->modifiers() & Qt::ControlModifier ? 0.1 : 0.5));
}

// --- Painting

void DesignSurface::paintEvent(QPaintEvent*) {
  QPainter painter(viewport());
  painter.fillRect(viewport()->rect(), palette().color(QPalette::Window).darker(115));
  const QRectF sheet = viewOf({{}, sheet_});
  painter.fillRect(sheet.translated(2, 2), QColor(0, 0, 0, 50));
  painter.fillRect(sheet, Qt::white);
  if (backdrop_) {
    painter.save();
    painter.setClipRect(sheet);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.translate(sheet.topLeft());
    painter.scale(scale(), scale());
    backdrop_(painter);
    painter.restore();
  }
  for (int index = 0; index < fields_.size(); ++index)
    if (!fields_[index].hidden && index != selected_) paintField(painter, fields_[index]);
  if (selected_ >= 0) {
    paintField(painter, fields_[selected_]);
    const QRectF frame = viewOf(fields_[selected_].place);
    const QColor accent = palette().color(QPalette::Highlight);
    painter.setPen(accent);
    painter.drawRect(frame);
    if (!locked_)
      for (const Qt::Edges edges : kHandles) painter.fillRect(handleOf(frame, edges), accent);
  }
  paintRuler(painter, Qt::Horizontal);
  paintRuler(painter, Qt::Vertical);
  const QRect corner(0, 0, rulerWidth(), rulerWidth());
  painter.fillRect(corner, palette().window());
  painter.drawText(corner, Qt::AlignCenter, QStringLiteral("mm"));
}

void DesignSurface::paintField(QPainter& painter, const Field& field) const {
  const QRectF room = viewOf(field.place);
  QColor back = field.back;
  back.setAlpha(200);  // the lines of the blank shine through
  painter.fillRect(room, back);
  painter.setPen(QColor(0, 0, 0, 40));
  painter.drawRect(room);
  painter.setPen(field.fore);
  painter.setFont(field.font);
  painter.drawText(room, int(field.align | Qt::AlignTop), field.text);
}

/// With the extent of the selected field, and a line where the mouse is.
void DesignSurface::paintRuler(QPainter& painter, Qt::Orientation orientation) const {
  const bool across = orientation == Qt::Horizontal;
  const int width = rulerWidth();
  const auto along = [&](QPointF point) { return across ? point.x() : point.y(); };
  const auto strip = [&](double from, double to, int depth) {
    return across ? QRectF(from, width - depth, to - from, depth)
                  : QRectF(width - depth, from, depth, to - from);
  };
  const auto tick = [&](double at, int depth, const QColor& colour) {
    painter.fillRect(strip(std::floor(at), std::floor(at) + 1, depth), colour);
  };
  painter.fillRect(strip(0, along(viewport()->rect().bottomRight()) + 1, width), palette().window());
  QColor accent = palette().color(QPalette::Highlight);
  tick(along(pointer_), width, accent);
  if (selected_ >= 0) {
    const QRectF frame = viewOf(fields_[selected_].place);
    accent.setAlpha(60);
    painter.fillRect(strip(along(frame.topLeft()), along(frame.bottomRight()), width), accent);
  }
  QFont small = font();
  small.setPointSizeF(small.pointSizeF() * 0.8);
  painter.setFont(small);
  const QColor ink = palette().color(QPalette::WindowText);
  painter.setPen(ink);
  for (int mm = 0; mm <= (across ? sheet_.width() : sheet_.height()); ++mm) {
    const double at = along(toView(QPointF(mm, mm)));
    tick(at, mm % 10 == 0 ? 7 : mm % 5 == 0 ? 5 : 2, ink);
    if (mm % 10 != 0) continue;
    const QRectF label =
        across ? QRectF(at - width, 0, 2 * width, width - 7) : QRectF(0, at - width, width - 7, 2 * width);
    painter.drawText(label, Qt::AlignCenter | Qt::TextDontClip, QString::number(mm));
  }
}

}  // namespace ui
