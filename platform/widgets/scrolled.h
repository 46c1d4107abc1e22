#pragma once
#include <QScrollArea>

namespace ui {

/// Shows boxes that need more height than a small screen may have room for.
inline QScrollArea* scrolled(QWidget* boxes) {
  auto* area = new QScrollArea;
  area->setFrameShape(QFrame::NoFrame);
  area->setWidgetResizable(true);
  area->setWidget(boxes);
  return area;
}

}  // namespace ui
