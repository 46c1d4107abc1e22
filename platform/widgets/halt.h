#pragma once
#include <QLabel>
#include <functional>

namespace ui {

/// Stops somebody who types without looking up, as one does from paper: a word stands beside the place, and
/// until he has looked every key there only repeats it. He has when he presses Esc, F2 or F4, or clicks
/// there. A line that he has begun in vain takes an Esc of its own, as he may just mean to type it again.
class Halt : public QLabel {
  Q_OBJECT

 public:
  /// What somebody has to look at.
  enum class About : quint8 { Value, RowGone, RowsChanged, ListBegin, ListEnd };

  /// The word lies over `view`, below or above the part that `place` gives.
  Halt(QWidget* view, std::function<QRect()> place);

  static QString onward() { return QStringLiteral("Nhấn Esc rồi gõ tiếp"); }
  static QString elsewhere() { return QStringLiteral("Nhấn Esc rồi chọn ô khác"); }

  /// Below the word stands what goes on.
  void tell(const QString& word, const QString& help = onward(), About about = About::Value);
  /// Not before something is typed: other keys go on without a word.
  void tellWhoTypes(const QString& word, const QString& help = onward(), About about = About::Value);
  /// Other keys go on, too, and end the word, unless something is typed in vain first: whoever pastes, ticks
  /// or uses the mouse does look.
  void freeOtherKeys() { told_.isFree = true; }
  bool isFresh() const { return told_.isFresh; }  ///< nothing was typed in vain since it was told
  void end();
  void repeat();
  const QString& word() const { return told_.word; }
  bool isOn() const { return !told_.word.isEmpty(); }
  static bool isTyping(const QEvent& event);  ///< or takes something out
  /// Whether what happens at the place is stopped.
  bool stops(const QEvent& event);

  struct Told {
    QString word, help;
    About about = About::Value;
    bool isShown = false, isFresh = false, isFree = false;
    bool isBegun = false;  ///< a line was, in vain
  };
  const Told& told() const { return told_; }
  void tellAgain(const Told& told);  ///< after its place has changed

 private:
  const std::function<QRect()> place_;
  Told told_;
};

}  // namespace ui
