#pragma once
#include "rules/plans/planunits.h"
#include "windows/base/childwindow.h"

/// "Kế hoạch đào tạo": the course units that a plan offers each cohort, and the study groups for them.
class udeListKH : public ChildWindow {
  Q_OBJECT
 public:
  udeListKH();
  grid::Grid& grid() { return *grid_; }
  /// The code of the plan that the boxes name; refuses what is missing.
  QString DetectDK() const;

 private:
  static const ToolOf<udeListKH> kTools[];
  void open();
  void load();
  void showUnit(int row, const plans::OfferedUnit& unit);
  void summarise();
  QString shownPlan() const;
  void renew();
  void addUnits();
  void removeUnit();
  void saveUnits() { save(); }
  bool save() override;
  void addGroups();
  void groupByClass();
  void countRegistrations();
  void showGroups();

  ui::ComboList *terms_, *years_, *systems_;
  grid::Grid* grid_;
  QString plan_;                                             ///< whose units are shown
  QHash<std::pair<int, QString>, plans::OfferedUnit> seen_;  ///< these, by cohort and code
};
