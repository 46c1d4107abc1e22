#pragma once
#include <QTimer>

namespace ui {

/// What somebody types to find a line of a list, letter by letter or composed by an input method. After a
/// pause, a click or an arrow he begins anew.
class SoughtText : public QObject {
 public:
  SoughtText();
  /// All of it so far. A word that isn't complete comes again, longer.
  QString add(const QString& text, bool complete);
  bool isEmpty() const { return text_.isEmpty() && !composing_; }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void forget();

  QString text_;
  bool composing_ = false;
  QTimer pause_;
};

}  // namespace ui
