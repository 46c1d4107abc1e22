#include "widgets/sidesplitter.h"

namespace ui {

SideSplitter::SideSplitter(QWidget* panel, QWidget* main, Side side, QWidget* parent)
    : QSplitter(Qt::Horizontal, parent), panel_(panel), width_(32 * fontMetrics().averageCharWidth()) {
  addWidget(side == Side::Left ? panel : main);
  addWidget(side == Side::Left ? main : panel);
  setCollapsible(indexOf(main), false);
  handle(1)->installEventFilter(this);
  handle(1)->setToolTip("Kéo để đổi độ rộng, bấm đúp để ẩn hoặc hiện");
  connect(this, &QSplitter::splitterMoved, this, [this] {
    shown_ = sizes()[indexOf(panel_)] > 0;
    if (shown_) width_ = sizes()[indexOf(panel_)];
    panel_->setEnabled(shown_);
    emit panelChanged();
  });
}

void SideSplitter::place() {
  const int panel = shown_ ? std::min(width_, width() / 2) : 0, rest = width() - handleWidth() - panel;
  setSizes(indexOf(panel_) == 0 ? QList<int>{panel, rest} : QList<int>{rest, panel});
  panel_->setEnabled(shown_);  // Tab would lead into a hidden one, too, and keys get lost there
}

void SideSplitter::setPanelWidth(int width) {
  width_ = width;
  place();
}

void SideSplitter::setPanelShown(bool shown) {
  shown_ = shown;
  place();
}

bool SideSplitter::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::MouseButtonDblClick && watched == handle(1)) {
    setPanelShown(!shown_);
    emit panelChanged();
    return true;
  }
  return QSplitter::eventFilter(watched, event);
}

void SideSplitter::resizeEvent(QResizeEvent* event) {
  QSplitter::resizeEvent(event);
  place();
}

}  // namespace ui
