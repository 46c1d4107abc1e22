#pragma once
#include "program/common/childwindow.h"

/// "Danh sách phòng học": the rooms as a list to edit, or as a diagram by site, type and floor.
class TKB_Phong : public ChildWindow {
  Q_OBJECT
 public:
  TKB_Phong();
  void LoadPhong();
  grid::Grid& rooms() { return *grid_; }

 private:
  void loadDiagram();
  void SavePhong();
  void copyRoom();
  void importCells();
  void DelPhong();
  void moveUp();
  void moveDown();
  void tinhSoGhe();
  bool save() override;

  static const ToolOf<TKB_Phong> kTools[];
  grid::Grid* grid_;
};
