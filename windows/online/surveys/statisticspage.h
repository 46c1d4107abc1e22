#pragma once
#include "windows/online/sitewindow.h"

/// "Thống kê khảo sát": the rounds of a year, and what was answered in one.
class SurveyStatisticsPage : public SitePage {
  Q_OBJECT
 public:
  SurveyStatisticsPage();
  void enter() override { LoadDotGrid(); }

 private:
  static const ToolOf<SurveyStatisticsPage> kTools[];
  void LoadDotGrid();
  void showResults();

  grid::Grid *rounds_, *results_;
  ui::ComboList *years_, *teachers_;
};
