#pragma once
#include "rules/plans/planrows.h"
#include "windows/base/childwindow.h"

namespace plans {
class PlanBoxes;
}

/// "Tiến độ đào tạo": the months in which the classes of a node study their units.
class udeKeHoach_TienDo : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeKeHoach_TienDo(const TreeChoice& node);
  void choose(const TreeChoice& node) override;

 private:
  static const ToolOf<udeKeHoach_TienDo> kTools[];
  void refresh();
  void showTitle(const QString& lastClass);
  void showRow(int row, const plans::PlanRow& planned);

  plans::PlanBoxes* boxes_;
  grid::Grid* grid_;
  TreeChoice node_;
};
