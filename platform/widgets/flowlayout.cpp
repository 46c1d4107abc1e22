#include "widgets/flowlayout.h"

namespace ui {

FlowLayout::~FlowLayout() { qDeleteAll(items_); }

QLayoutItem* FlowLayout::takeAt(int index) {
  return index >= 0 && index < count() ? items_.takeAt(index) : nullptr;
}

QSize FlowLayout::largest() const {
  QSize largest(0, 0);
  for (const QLayoutItem* item : items_)
    if (!item->isEmpty()) largest = largest.expandedTo(item->sizeHint());
  return largest;
}

QSize FlowLayout::minimumSize() const { return largest().grownBy(contentsMargins()); }

QSize FlowLayout::sizeHint() const {
  int width = -spacing();
  for (const QLayoutItem* item : items_)
    if (!item->isEmpty()) width += item->sizeHint().width() + spacing();
  return QSize(std::max(width, 0), largest().height()).grownBy(contentsMargins());
}

void FlowLayout::setGeometry(const QRect& place) {
  QLayout::setGeometry(place);
  arrange(place, true);
}

int FlowLayout::arrange(const QRect& place, bool move) const {
  const QRect room = place.marginsRemoved(contentsMargins());
  const int lineHeight = largest().height();
  int x = room.x(), y = room.y();
  for (QLayoutItem* item : items_) {
    if (item->isEmpty()) continue;
    const int width = item->sizeHint().width();
    if (x > room.x() && x + width > room.x() + room.width()) {
      x = room.x();
      y += lineHeight + contentsMargins().top();
    }
    if (move) item->setGeometry({x, y, width, lineHeight});
    x += width + spacing();
  }
  return y + lineHeight + contentsMargins().bottom() - place.y();
}

}  // namespace ui
