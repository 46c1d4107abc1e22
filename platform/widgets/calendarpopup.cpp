#include "widgets/calendarpopup.h"

#include <QCalendarWidget>
#include <QScreen>

namespace ui {

CalendarPopup::CalendarPopup(QWidget* owner) : QFrame(owner, Qt::Popup), calendar(new QCalendarWidget(this)) {
  setAttribute(Qt::WA_DeleteOnClose);
  setFrameShape(QFrame::StyledPanel);
  calendar->setLocale(QLocale(QLocale::Vietnamese, QLocale::Vietnam));
  calendar->setFirstDayOfWeek(Qt::Monday);
  calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
}

void CalendarPopup::showBeside(const QRect& anchor) {
  adjustSize();
  const QRect room = parentWidget()->screen()->availableGeometry();
  QPoint place = anchor.bottomLeft() + QPoint(0, 1);
  if (place.y() + height() > room.bottom()) place.setY(anchor.top() - height());
  place.setX(std::max(room.left(), std::min(place.x(), room.right() - width())));
  move(place);
  show();
  calendar->setFocus();
}

}  // namespace ui
