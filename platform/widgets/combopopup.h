#pragma once
#include <QFrame>

#include "widgets/halt.h"

class QLineEdit;
class QTreeView;

namespace ui {

class ComboList;
class ComboModel;

/// The open list of a `ComboList`. A line on top takes what is typed and narrows the list; short lists show
/// it when something is typed.
class ComboPopup : public QFrame {
  Q_OBJECT
 public:
  ComboPopup(ComboList& combo, ComboModel& model);
  ~ComboPopup() override;

  /// Opens under the combo, or above it where there is more room.
  void open(int row);
  /// What was typed into the closed list. Digits there are mostly marks that were meant for another place, so
  /// they only choose a line with exactly this name, unless they are a year or a code.
  void setTyped(const QString& letters);

 signals:
  void picked(int row, int key);
  void ticked(int row);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;

 private:
  class Rows;
  void narrow(const QString& typed);
  bool hasNamesake(const QModelIndex& index) const;
  void take(const QModelIndex& index, int key = 0);
  void leave(int key = Qt::Key_unknown);
  bool handleKey(QKeyEvent* event);
  QRect lastLine() const;
  void goTo(int row);
  int fitColumns();
  int wantedHeight() const;
  void fitHeight();

  ComboList& combo_;
  ComboModel& model_;
  Rows* rows_;
  QLineEdit* search_;
  QTreeView* view_;
  Halt halt_;
  int lineHeight_ = 1;
  bool isUnder_ = true;  ///< under the combo
  bool typedAhead_ = false;
  bool moving_ = false;  ///< the arrows were used last, so a blank ticks, and the line is meant
};

}  // namespace ui
