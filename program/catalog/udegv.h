#pragma once
#include <QCheckBox>

#include "program/catalog/records.h"
#include "program/common/childwindow.h"

/// "Kế hoạch giảng dạy": the course units and classes that a teacher has, with the ticks for finished units
/// and marks handed in.
class udeGV : public ChildWindow {
  Q_OBJECT
 public:
  udeGV();
  grid::Grid& plan() { return *grid_; }

 private:
  void LoadKeHoachGV();
  void saveChanges();

  static const ToolOf<udeGV> kTools[];
  grid::Grid* grid_;
  QCheckBox* finished_;
  QHash<qint64, catalog::Record> loaded_;
};
