#include "widgets/datebox.h"

#include <QCalendarWidget>
#include <QKeyEvent>

#include "system/clock.h"
#include "widgets/calendarpopup.h"
#include "widgets/icons.h"
#include "widgets/windowarea.h"

namespace ui {
namespace {

constexpr const char* kFormat = "dd/MM/yyyy";

/// Clerks type the births of decades ago more often than dates far ahead.
int fullYear(int year) {
  if (year >= 100) return year;
  const int latest = sys::today().year() + 10;
  return year + 2000 <= latest ? year + 2000 : year + 1900;
}

}  // namespace

DateBox::DateBox(QWidget* parent) : QLineEdit(parent) {
  setPlaceholderText("dd/mm/yyyy");
  setMinimumWidth(fontMetrics().horizontalAdvance("00/00/0000") + 3 * fontMetrics().height());
  QAction* calendar = addAction(icon("calendar"), TrailingPosition);
  calendar->setToolTip("Chọn ngày (F4)");
  connect(calendar, &QAction::triggered, this, &DateBox::openCalendar);
  connect(this, &QLineEdit::textEdited, this, [this] { setPalette({}); });
  // Nobody is told of a wrong date while he may go on typing: he has only opened the calendar, say, or looks
  // into another window.
  connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, const QWidget* now) {
    if (isVisible() && isBeside(now)) settle();
  });
}

QDate DateBox::read(const QString& typed) {
  static const QRegularExpression parts(R"(^(\d{1,2})[\s./-]+(\d{1,2})(?:[\s./-]+(\d{2}|\d{4}))?$)");
  static const QRegularExpression digits(R"(^(\d{2})(\d{2})(\d{2}|\d{4})$)");
  const QString text = typed.trimmed();
  QRegularExpressionMatch match = parts.match(text);
  if (!match.hasMatch()) match = digits.match(text);
  if (!match.hasMatch()) return QDate::fromString(text, Qt::ISODate);
  const int year = match.captured(3).isEmpty() ? sys::today().year() : fullYear(match.captured(3).toInt());
  return {year, match.captured(2).toInt(), match.captured(1).toInt()};
}

void DateBox::setDate(const QDate& date) {
  settled_ = date.toString(kFormat);
  setText(settled_);
  setPalette({});
}

/// Whether that is another part of the window in which the box stands. In the main window's area each has its
/// own, of which one is seen.
bool DateBox::isBeside(const QWidget* part) const {
  const QWidget* around = parentWidget();
  while (around && !around->isWindow() && !qobject_cast<const WindowArea*>(around->parentWidget()))
    around = around->parentWidget();
  return around && part != this && around->isAncestorOf(part);
}

void DateBox::settle(bool mayGoOn) {
  const QDate typed = date();
  if (typed.isValid()) {
    setText(typed.toString(kFormat));
  } else if (!isSound()) {
    QPalette wrong;
    wrong.setColor(QPalette::Text, QColor(0xcf, 0x40, 0x40));
    setPalette(wrong);
  }
  if (text() == settled_ || (mayGoOn && !isSound())) return;
  settled_ = text();
  emit dateChanged(typed);
}

void DateBox::choose(const QDate& date) {
  setText(date.toString(kFormat));
  setPalette({});
  settle();
}

void DateBox::openCalendar() {
  if (isReadOnly()) return;
  auto* popup = new CalendarPopup(this);
  QCalendarWidget* calendar = popup->calendar;
  calendar->setSelectedDate(date().isValid() ? date() : sys::today());
  auto* today = new QPushButton("Hôm nay", popup);
  auto* none = new QPushButton("Để trống", popup);
  auto* layout = new QGridLayout(popup);
  layout->setContentsMargins(4, 4, 4, 4);
  layout->addWidget(calendar, 0, 0, 1, 2);
  layout->addWidget(today, 1, 0);
  layout->addWidget(none, 1, 1);

  const auto take = [this, popup](const QDate& date) {
    popup->close();
    choose(date);
  };
  connect(calendar, &QCalendarWidget::clicked, this, take);
  connect(calendar, &QCalendarWidget::activated, this, take);
  connect(today, &QPushButton::clicked, this, [take] { take(sys::today()); });
  connect(none, &QPushButton::clicked, this, [take] { take({}); });

  popup->showBeside({mapToGlobal(QPoint()), size()});
}

void DateBox::keyPressEvent(QKeyEvent* event) {
  const bool alt = event->modifiers() & Qt::AltModifier;
  const int step = event->key() == Qt::Key_Up ? 1 : event->key() == Qt::Key_Down ? -1 : 0;
  if (event->key() == Qt::Key_F4 || (alt && step < 0)) {
    openCalendar();
  } else if (step != 0 && date().isValid() && !isReadOnly()) {
    choose(date().addDays(step));
  } else {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) settle();
    QLineEdit::keyPressEvent(event);
  }
}

/// Tab says that the date is typed, as Return does, also where it leads out of the window.
bool DateBox::focusNextPrevChild(bool next) {
  settle();
  return QLineEdit::focusNextPrevChild(next);
}

/// Whoever opens the calendar or the menu is still at the box, and a question would close them unfinished.
/// One that opens by itself is about the rows that are shown: others in their place would be deleted.
void DateBox::settleUnasked() {
  const QWidget* asking = QApplication::activeModalWidget();
  if (!QApplication::activePopupWidget() && (!asking || asking == window())) settle(true);
}

void DateBox::focusOutEvent(QFocusEvent* event) {
  settleUnasked();
  QLineEdit::focusOutEvent(event);
}

/// What was typed before such a menu or question counts once that is closed, and whatever asked is over.
void DateBox::focusInEvent(QFocusEvent* event) {
  QLineEdit::focusInEvent(event);
  if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason)
    QTimer::singleShot(0, this, &DateBox::settleUnasked);
}

}  // namespace ui
