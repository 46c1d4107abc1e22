#include "report/pageview.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace report {

namespace {

constexpr int kGap = 14;  // between sheets, in pixels
constexpr double kSmallest = 0.1, kLargest = 8;

}  // namespace

PageView::PageView(QWidget* parent) : QAbstractScrollArea(parent) {
  setBackgroundRole(QPalette::Dark);
  viewport()->setBackgroundRole(QPalette::Dark);
  viewport()->setCursor(Qt::OpenHandCursor);
  setFocusPolicy(Qt::StrongFocus);
}

void PageView::setDocument(const Document& document) {
  document_ = document;
  mark_.reset();
  lastPage_ = -1;
  arrange();
  showPage(0);
}

double PageView::dots() const { return scale_ * logicalDpiX() / 1440; }

void PageView::arrange() {
  const int old = page();
  const double part =
      old < 0 ? 0 : double(verticalScrollBar()->value() - tops_[old]) / std::max(1, sheet(old).height());

  QSize largest(1, 1);
  for (int i = 0; i < document_.pageCount(); ++i) largest = largest.expandedTo(document_.pageSize(i));
  scale_ = zoom_;
  if (zoom_ <= 0) {
    const double inch = logicalDpiX() / 1440.0;
    const QSize room =
        maximumViewportSize() - QSize(2 * kGap + verticalScrollBar()->sizeHint().width(), 2 * kGap);
    scale_ = room.width() / (largest.width() * inch);
    if (zoom_ == kFitPage) scale_ = std::min(scale_, room.height() / (largest.height() * inch));
    scale_ = std::clamp(scale_, kSmallest, kLargest);
  }

  tops_.clear();
  int top = kGap;
  for (int i = 0; i < document_.pageCount(); ++i) {
    tops_.push_back(top);
    top += int(document_.pageSize(i).height() * dots()) + kGap;
  }
  widest_ = int(largest.width() * dots());
  const QSize room = viewport()->size();
  verticalScrollBar()->setRange(0, std::max(0, top - room.height()));
  verticalScrollBar()->setPageStep(room.height());
  verticalScrollBar()->setSingleStep(40);
  horizontalScrollBar()->setRange(0, std::max(0, widest_ + 2 * kGap - room.width()));
  horizontalScrollBar()->setPageStep(room.width());
  horizontalScrollBar()->setSingleStep(40);
  if (old >= 0 && old < int(tops_.size()))
    verticalScrollBar()->setValue(tops_[old] + int(part * document_.pageSize(old).height() * dots()));
  viewport()->update();
  emit zoomChanged();
}

QRect PageView::sheet(int page) const {
  const QSize size = (QSizeF(document_.pageSize(page)) * dots()).toSize();
  const int free = std::max(viewport()->width(), widest_ + 2 * kGap) - size.width();
  return {{free / 2 - horizontalScrollBar()->value(), tops_[page] - verticalScrollBar()->value()}, size};
}

int PageView::pageAt(int y) const {
  const auto next = std::upper_bound(tops_.begin(), tops_.end(), y);
  return std::max(0, int(next - tops_.begin()) - 1);
}

int PageView::page() const {
  return tops_.empty() ? -1 : pageAt(verticalScrollBar()->value() + viewport()->height() / 2);
}

void PageView::showPage(int page) {
  if (page >= 0 && page < int(tops_.size())) verticalScrollBar()->setValue(tops_[page] - kGap);
}

void PageView::showPlace(const Document::Place& place) {
  mark_ = place;
  const QRect rect = sheet(place.page);
  const QPoint centre = (QPointF(place.rect.center()) * dots()).toPoint() + rect.topLeft();
  if (!viewport()->rect().adjusted(40, 40, -40, -40).contains(centre)) {
    const QPoint move = centre - viewport()->rect().center();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + move.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + move.y());
  }
  viewport()->update();
}

void PageView::clearMark() {
  mark_.reset();
  viewport()->update();
}

void PageView::setZoom(double factor) {
  zoom_ = factor <= 0 ? factor : std::clamp(factor, kSmallest, kLargest);
  arrange();
}

void PageView::paintEvent(QPaintEvent* event) {
  QPainter painter(viewport());
  if (tops_.empty()) {
    painter.setPen(palette().color(QPalette::BrightText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter, "Không có trang nào");
    return;
  }
  const int scrolled = verticalScrollBar()->value();
  const int last = pageAt(scrolled + event->rect().bottom());
  for (int page = pageAt(scrolled + event->rect().top()); page <= last; ++page) {
    const QRect rect = sheet(page);
    painter.fillRect(rect.translated(3, 3), palette().color(QPalette::Shadow));
    painter.fillRect(rect, Qt::white);
    painter.save();
    painter.setClipRect(rect.intersected(event->rect()));
    painter.translate(rect.topLeft());
    painter.scale(dots(), dots());
    document_.paint(painter, page);
    if (mark_ && mark_->page == page) painter.fillRect(mark_->rect, QColor(255, 200, 0, 110));
    painter.restore();
  }
}

void PageView::resizeEvent(QResizeEvent* event) {
  QAbstractScrollArea::resizeEvent(event);
  arrange();
}

void PageView::scrollContentsBy(int dx, int dy) {
  viewport()->scroll(dx, dy);
  if (const int now = page(); now != lastPage_) emit pageChanged(lastPage_ = now);
}

void PageView::wheelEvent(QWheelEvent* event) {
  if (!(event->modifiers() & Qt::ControlModifier)) return QAbstractScrollArea::wheelEvent(event);
  setZoom(scale_ * std::pow(1.2, event->angleDelta().y() / 120.0));
  event->accept();
}

void PageView::keyPressEvent(QKeyEvent* event) {
  switch (event->key()) {
    case Qt::Key_PageUp:
      return showPage(page() - 1);
    case Qt::Key_PageDown:
      return showPage(page() + 1);
    case Qt::Key_Home:
      return showPage(0);
    case Qt::Key_End:
      return showPage(int(tops_.size()) - 1);
    default:
      QAbstractScrollArea::keyPressEvent(event);
  }
}

void PageView::mousePressEvent(QMouseEvent* event) {
  grabbed_ = event->pos();
  viewport()->setCursor(Qt::ClosedHandCursor);
}

void PageView::mouseMoveEvent(QMouseEvent* event) {
  const QPoint move = event->pos() - grabbed_;
  grabbed_ = event->pos();
  horizontalScrollBar()->setValue(horizontalScrollBar()->value() - move.x());
  verticalScrollBar()->setValue(verticalScrollBar()->value() - move.y());
}

void PageView::mouseReleaseEvent(QMouseEvent*) { viewport()->setCursor(Qt::OpenHandCursor); }

}  // namespace report
