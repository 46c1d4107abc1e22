#pragma once
#include <QElapsedTimer>
#include <QFrame>

#include "widgets/halt.h"

class QLineEdit;
class QTreeView;

namespace ui {

class ComboList;
class ComboModel;

/// The open list of a `ComboList`. A line on top takes what is typed and narrows the list; short lists show
/// it when something is typed.
///
/// The combo keeps the keyboard and hands everything on: an input method wouldn't compose the first letters
/// in a new window. While the keyboard is elsewhere the list is hidden; a click beside it takes what was
/// typed.
class ComboPopup : public QFrame {
  Q_OBJECT
 public:
  ComboPopup(ComboList& combo, ComboModel& model);
  ~ComboPopup() override;

  /// Opens under the combo, or above it where there is more room.
  void open(int row);
  /// What was typed into the closed list. Digits there are mostly marks that were meant for another place, so
  /// they only choose a line with exactly this name, unless they are a year or a code.
  void typeAhead(QEvent& typed);
  bool takes(QEvent& event);  ///< what the combo gets from the keyboard
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

 signals:
  void picked(int row, int key);
  void ticked(int row);
  void closed();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  class Rows;
  QString typedWith(const QString& word) const;
  void narrow();
  bool hasNamesake(const QModelIndex& index) const;
  bool isUnseen() const;
  void take(const QModelIndex& index, int key = 0);
  void leave(int key = Qt::Key_unknown);
  bool handleKey(QKeyEvent* event);
  bool handleTyping(QEvent* event);
  bool handlePress(const QMouseEvent& event);
  QRect lastLine() const;
  void goTo(int row);
  int fitColumns();
  int wantedHeight() const;
  void lay();

  ComboList& combo_;
  ComboModel& model_;
  Rows* rows_;
  QLineEdit* search_;
  QTreeView* view_;
  Halt halt_;
  QString composed_, typed_;  ///< the word that is being composed; all that is looked for
  QElapsedTimer narrowed_;
  int lineHeight_ = 1;
  bool isUnder_ = true;  ///< under the combo
  bool typedAhead_ = false;
  bool moving_ = false;  ///< the arrows were used last, so a blank ticks, and the line is meant
};

}  // namespace ui
