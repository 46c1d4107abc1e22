#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "rules/marksheet/columnlocks.h"

class QLabel;

/// "Quản lý khóa điểm": the locks of one class or study group in one course unit, with who changed them and
/// when.
class udeDiemNhap_KhoaCot : public QDialog {
  Q_OBJECT
 public:
  explicit udeDiemNhap_KhoaCot(QWidget* owner);
  void choose(const QString& owner, const QString& unit);
  void save();
  grid::Grid& grid() { return *grid_; }

 signals:
  void saved();

 private:
  void load();
  marksheet::LockState stored(int row, int column) const;
  void showState(int row, int column);
  void ticked(int row, int column);
  QList<grades::MarkLock> changedLocks() const;

  QString Malop_, MaHocPhan_;
  QLabel* lblCap_;
  grid::Grid* grid_;
  std::map<std::pair<QString, grades::Study>, marksheet::LockState> stored_;
  bool mayUnlock_ = false;
};
