#pragma once
#include "rules/attendance/conductstatistics.h"
#include "windows/shared/students/studentlistwindow.h"

/// "Thống kê điểm rèn luyện": how many students of each class have each rank, with the sums and shares of
/// each cohort. Where the classes follow both regulations, the ranks of both stand side by side.
class Rl_ThongKe : public StudentListWindow {
  Q_OBJECT
 public:
  Rl_ThongKe();

 private:
  void load();
  void layOutRanks(const QMap<QString, QList<attendance::ConductCount>>& cohorts);
  void addCohort(const QString& cohort, const QList<attendance::ConductCount>& classes);
  void takeClassFromTree();

  static const ToolOf<Rl_ThongKe> kTools[];
  ui::ComboList *periods_, *levels_, *modes_, *cohorts_;
};
