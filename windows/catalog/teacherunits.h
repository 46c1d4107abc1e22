#pragma once
#include <QCheckBox>

#include "sql/recordset.h"
#include "windows/base/childwindow.h"

/// "Kế hoạch giảng dạy": the course units and classes that a teacher has, with the ticks for finished units
/// and marks handed in.
class udeGV : public ChildWindow {
  Q_OBJECT
 public:
  udeGV();
  grid::Grid& plan() { return *grid_; }

 private:
  void LoadKeHoachGV();
  bool save() override;

  static const ToolOf<udeGV> kTools[];
  grid::Grid* grid_;
  QCheckBox* finished_;
  sql::Recordset plan_;
};
