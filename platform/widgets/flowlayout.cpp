#include "widgets/flowlayout.h"

namespace ui {
namespace {

struct Line {
  QList<QLayoutItem*> items;
  int width = 0, height = 0;
};

/// Hidden items take no place.
QList<Line> linesOf(const QList<QLayoutItem*>& items, int room, int spacing) {
  QList<Line> lines;
  for (QLayoutItem* item : items) {
    if (item->isEmpty()) continue;
    const QSize size = item->sizeHint();
    if (lines.isEmpty() || lines.last().width + spacing + size.width() > room) lines.append(Line());
    Line& line = lines.last();
    line.width += (line.items.isEmpty() ? 0 : spacing) + size.width();
    line.height = std::max(line.height, size.height());
    line.items.append(item);
  }
  return lines;
}

/// Lines stand closer than the items in them.
int gapOf(int spacing) { return spacing / 4; }

}  // namespace

FlowLayout::~FlowLayout() { qDeleteAll(items_); }

QLayoutItem* FlowLayout::takeAt(int index) {
  return index >= 0 && index < count() ? items_.takeAt(index) : nullptr;
}

int FlowLayout::heightForWidth(int width) const {
  const QMargins edge = contentsMargins();
  int height = edge.top() + edge.bottom();
  const QList<Line> lines = linesOf(items_, width - edge.left() - edge.right(), spacing());
  for (const Line& line : lines) height += line.height + gapOf(spacing());
  return lines.isEmpty() ? height : height - gapOf(spacing());
}

QSize FlowLayout::sizeHint() const {
  const QList<Line> lines = linesOf(items_, QLAYOUTSIZE_MAX, spacing());
  const QSize size = lines.isEmpty() ? QSize(0, 0) : QSize(lines.first().width, lines.first().height);
  return size.grownBy(contentsMargins());
}

QSize FlowLayout::minimumSize() const {
  QSize size(0, 0);
  for (const QLayoutItem* item : items_)
    if (!item->isEmpty()) size = size.expandedTo(item->minimumSize());
  return size.grownBy(contentsMargins());
}

void FlowLayout::setGeometry(const QRect& place) {
  QLayout::setGeometry(place);
  const QRect room = place.marginsRemoved(contentsMargins());
  int top = room.top();
  for (const Line& line : linesOf(items_, room.width(), spacing())) {
    int left = room.left();
    for (QLayoutItem* item : line.items) {
      const QSize size = item->sizeHint();
      const int width = std::min(size.width(), room.width());
      item->setGeometry({left, top + (line.height - size.height()) / 2, width, size.height()});
      left += width + spacing();
    }
    top += line.height + gapOf(spacing());
  }
}

}  // namespace ui
