#pragma once
#include "windows/statistics/statisticswindow.h"

class QRadioButton;

/// Students and staff, counted along the school's organisation.
class udeTK_NganhLop : public StatisticsWindow {
  Q_OBJECT
 public:
  udeTK_NganhLop();

 private:
  static const ToolOf<udeTK_NganhLop> kTools[];
  template <bool detailed>
  void countStudents();
  template <bool detailed>
  void countStaff();
  void countAgain() { (this->*shown_)(); }

  void (udeTK_NganhLop::*shown_)() = nullptr;
  grid::Grid* grid_;
  QRadioButton* byYear_;
};
