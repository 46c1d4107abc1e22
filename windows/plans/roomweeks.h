#pragma once
#include "windows/base/childwindow.h"

/// "Sử dụng phòng theo tuần": which classes the teachers have planned in each room, by day and period.
class udeKeHoach_Phong : public ChildWindow {
  Q_OBJECT
 public:
  udeKeHoach_Phong();

 private:
  static const ToolOf<udeKeHoach_Phong> kTools[];
  void load();
  void print();

  ui::ComboList *plans_, *weeks_;
  grid::Grid* grid_;
};
