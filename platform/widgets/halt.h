#pragma once
#include <QLabel>
#include <functional>

namespace ui {

/// Stops somebody who types without looking up, as one does from paper: a word stands beside the place, and
/// whatever is typed there only repeats it. Any other key, and a click, shows that he has looked; Backspace
/// does once it has taken back the letters of the line that he types in vain.
class Halt : public QLabel {
 public:
  /// The word lies over `view`, below or above the part that `place` gives.
  Halt(QWidget* view, std::function<QRect()> place);

  static QString onward() { return QStringLiteral("Nhấn Esc rồi gõ tiếp"); }

  void tell(const QString& word, const QString& key = onward());  ///< below the word stands what goes on
  void tellWhoTypes(const QString& word);                         ///< not before something is typed
  void end();
  void repeat();
  const QString& word() const { return word_; }
  bool isOn() const { return !word_.isEmpty(); }
  /// Whether what happens at the place is typing that is stopped. Anything else that the user does ends it.
  bool stops(const QEvent& event);

 private:
  const std::function<QRect()> place_;
  QString word_;
  qsizetype inVain_ = 0;  ///< letters since the last Enter
};

}  // namespace ui
