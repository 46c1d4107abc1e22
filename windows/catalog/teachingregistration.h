#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "widgets/combolist.h"

/// "Đăng ký giảng dạy": which course units of a faculty a teacher can teach. A tick is stored at once.
class udeHocPhanGV : public QDialog {
  Q_OBJECT
 public:
  udeHocPhanGV(const QString& faculty, QWidget* parent);
  ui::ComboList& teachers() { return *teachers_; }
  grid::Grid& grid() { return *grid_; }

 private:
  void load();
  void store(int row);
  const QString faculty_;
  ui::ComboList* teachers_;
  grid::Grid* grid_;
};
