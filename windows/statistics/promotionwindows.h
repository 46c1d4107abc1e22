#pragma once
#include "windows/statistics/statisticswindow.h"

/// How many students of each running class go on, and how many left for which reason.
class udeRepLenLop : public StatisticsWindow {
  Q_OBJECT
 public:
  udeRepLenLop();

 private:
  static const ToolOf<udeRepLenLop> kTools[];
  void load();
  void printList();

  grid::Grid* grid_;
  ui::ComboList *level_, *mode_;
};

/// The students of a major who go on, and below them those who repeat the year.
class udeXetLLop : public StatisticsWindow {
  Q_OBJECT
 public:
  udeXetLLop();

 private:
  static const ToolOf<udeXetLLop> kTools[];
  void load();
  void printList();

  grid::Grid *goingOn_, *repeating_;
  ui::ComboList* major_;
};
