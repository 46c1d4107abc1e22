#pragma once
#include <QDoubleSpinBox>

namespace ui {

/// A number with decimals, which may be typed behind a point or a comma, whatever the machine's language. It
/// shows a point, as lists do.
class DecimalBox : public QDoubleSpinBox {
 public:
  explicit DecimalBox(QWidget* parent = nullptr) : QDoubleSpinBox(parent) { setLocale(QLocale::c()); }

 protected:
  QValidator::State validate(QString& text, int& cursor) const override {
    text.replace(u',', u'.');
    return QDoubleSpinBox::validate(text, cursor);
  }
};

}  // namespace ui
