#pragma once
#include <QLineEdit>

namespace ui {

/// A box for a secret: masked, with a button to see what one typed. It masks itself again when it is left.
class PasswordBox : public QLineEdit {
  Q_OBJECT
 public:
  explicit PasswordBox(QWidget* parent = nullptr);

 protected:
  void focusOutEvent(QFocusEvent* event) override;

 private:
  QAction* look_;
};

}  // namespace ui
