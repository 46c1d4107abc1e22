#pragma once
#include <QTimer>

namespace ui {

/// What somebody types to find a line of a list, letter by letter or composed by an input method. After a
/// pause he begins anew.
class SoughtText {
 public:
  SoughtText();
  /// All of it so far. A word that isn't complete comes again, longer.
  QString add(const QString& text, bool complete);
  bool isEmpty() const { return text_.isEmpty() && !composing_; }

 private:
  QString text_;
  bool composing_ = false;
  QTimer pause_;
};

}  // namespace ui
