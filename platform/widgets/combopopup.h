#pragma once
#include <QFrame>
#include <QTimer>

class QLineEdit;
class QTreeView;

namespace ui {

class ComboList;
class ComboModel;

/// The open list of a `ComboList`. Long lists have a line on top that takes what is typed and narrows the
/// list.
class ComboPopup : public QFrame {
  Q_OBJECT
 public:
  ComboPopup(ComboList& combo, ComboModel& model);
  ~ComboPopup() override;

  /// Opens under the combo, or above it where there is more room.
  void open(int row);
  void setTyped(const QString& letters);

 signals:
  void picked(int row);
  void ticked(int row);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;

 private:
  class Rows;
  void narrow(const QString& typed);
  void take(const QModelIndex& index);
  bool handleKey(QKeyEvent* event);
  void goTo(int row);
  int fitColumns();

  ComboList& combo_;
  ComboModel& model_;
  Rows* rows_;
  QLineEdit* search_;
  QTreeView* view_;
  QTimer pause_;
  bool narrows_;         ///< a long list: only what fits is shown
  bool moving_ = false;  ///< the arrows were used last, so a blank ticks
};

}  // namespace ui
