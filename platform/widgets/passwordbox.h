#pragma once
#include <QLineEdit>

namespace ui {

/// A box for a secret: masked, with a button to see what one typed. It masks itself again when it is left. No
/// input method makes words of it: "truongs" stays what it is.
class PasswordBox : public QLineEdit {
  Q_OBJECT
 public:
  explicit PasswordBox(QWidget* parent = nullptr);
  using QLineEdit::inputMethodQuery;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
    return query == Qt::ImEnabled ? false : QLineEdit::inputMethodQuery(query);
  }

 protected:
  void focusOutEvent(QFocusEvent* event) override;

 private:
  QAction* look_;
};

}  // namespace ui
