#pragma once
#include <QDialog>

#include "grid/grid.h"

/// "Danh sách các ngành": the majors that study a course unit, under their faculties.
class udeHocPhanKhoa : public QDialog {
  Q_OBJECT
 public:
  udeHocPhanKhoa(const QString& courseUnit, QWidget* parent);
  const grid::Grid& grid() const { return *grid_; }

 private:
  void LoadNganhHocPhan();
  const QString unit_;
  grid::Grid* grid_;
};
