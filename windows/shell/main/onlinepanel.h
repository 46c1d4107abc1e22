#pragma once
#include <QTimer>
#include <QWidget>

class QCheckBox;
class QLabel;
class QLineEdit;
class QSpinBox;
class QToolButton;
namespace grid {
class Grid;
}
namespace ui {
class ComboList;
class DateBox;
}  // namespace ui

/// Applications from the outside admissions site, beside the windows. While it is open it reads them again
/// every few minutes, if the user wants that.
class OnlinePanel : public QWidget {
  Q_OBJECT
 public:
  OnlinePanel();
  /// The panel was opened: lists, the user's choices and the applications are read.
  void open();
  void refresh();
  /// Leaves room for the windows again.
  void narrow();

 signals:
  void closed();
  /// The user wants the panel over the whole width, or beside the windows again.
  void widened(bool wide);

 private:
  QWidget* buildFilters();
  void fillLists();
  void takeOver();
  void remove();
  void savePeriod();
  void startClock();
  void tick();
  void saveCells();
  QList<qint64> selectedIds() const;

  int rights_ = 0;
  QCheckBox *chkMoi_, *chkDa_, *bmCheck2_;
  ui::ComboList *cboNganh_, *CboDot_;
  ui::DateBox *bmNgay1_, *bmNgay2_;
  QLineEdit* txtseach_;
  QSpinBox* txtGio_;
  QLabel* time_;
  QToolButton* wide_;
  grid::Grid* GridTSonline_;
  QList<std::pair<int, int>> changed_;  ///< cells of the action that is going on
  QDate read_;                          ///< the day of the last reading, which "đến" follows
  QTimer clock_;
  int seconds_ = 0;
};
