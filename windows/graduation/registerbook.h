#pragma once
#include "rules/graduation/diplomaregister.h"
#include "windows/graduation/cohortwindow.h"

/// "Thống kê văn bằng - chứng chỉ": the register counted by year, decision and class, and listed as the book
/// that graduates sign in. Nothing is stored from here.
class TN_TKVanbang : public CohortWindow {
  Q_OBJECT
 public:
  TN_TKVanbang();

 private:
  void LoadThongKe();
  void addLine(const graduation::RegisterLine& line);
  QString title() const;

  ui::ComboList *years_, *decisions_, *ranks_;
  QLineEdit* search_;
};
