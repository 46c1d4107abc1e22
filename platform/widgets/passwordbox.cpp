#include "widgets/passwordbox.h"

#include <QFocusEvent>

#include "widgets/icons.h"

namespace ui {

PasswordBox::PasswordBox(QWidget* parent)
    : QLineEdit(parent), look_(addAction(icon("eye"), TrailingPosition)) {
  setEchoMode(Password);
  look_->setCheckable(true);
  look_->setToolTip("Xem mật khẩu vừa gõ");
  connect(look_, &QAction::toggled, this, [this](bool open) {
    setEchoMode(open ? Normal : Password);
    look_->setIcon(icon(open ? "eye-off" : "eye"));
  });
}

void PasswordBox::focusOutEvent(QFocusEvent* event) {
  if (event->reason() != Qt::PopupFocusReason) look_->setChecked(false);
  QLineEdit::focusOutEvent(event);
}

}  // namespace ui
