#pragma once
#include <QSet>

#include "windows/base/childwindow.h"

namespace ui {
class DateBox;
}

/// "Khóa điểm danh theo ngày": the days on which nobody may change the roll, week by week.
class udeDiemDanh_lock : public ChildWindow {
  Q_OBJECT
 public:
  udeDiemDanh_lock();
  grid::Grid& grid() { return *grid_; }

 private:
  void open();
  void saveList() { save(); }
  bool save() override;

  static const ToolOf<udeDiemDanh_lock> kTools[];
  grid::Grid* grid_;
  ui::DateBox *from_, *to_;
  QSet<QDate> locked_;  ///< as they were read
};
