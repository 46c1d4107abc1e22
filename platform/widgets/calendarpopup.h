#pragma once
#include <QFrame>

class QCalendarWidget;

namespace ui {

/// The calendar that drops down from a box or a cell. It deletes itself when it closes. The owner lays it
/// out.
class CalendarPopup : public QFrame {
 public:
  explicit CalendarPopup(QWidget* owner);
  /// Below a rectangle of the screen, or above it where there is no room.
  void showBeside(const QRect& anchor);

  QCalendarWidget* const calendar;
};

}  // namespace ui
