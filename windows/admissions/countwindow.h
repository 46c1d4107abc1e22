#pragma once
#include "windows/admissions/boxes.h"
#include "windows/admissions/countsheet.h"
#include "windows/base/childwindow.h"

/// "Thống kê %": the records of an intake counted by source, province, school or major. A double click opens
/// what lies behind a count.
class ts_Tke_SoLuong : public ChildWindow {
  Q_OBJECT
 public:
  ts_Tke_SoLuong();

 private:
  static const ToolOf<ts_Tke_SoLuong> kTools[];
  void addBoxes();
  void addGrids();
  QWidget* closable(grid::Grid* grid);
  QString daysText(const QString& format) const;
  void showSheet(grid::Grid& grid, const admissions::CountSheet& sheet, const QString& layoutName,
                 const QString& title);

  void runKind();
  void openCount(int row, int column);
  void showSchools(const admissions::CountRow& province);
  void ShowApplicants(const grid::Grid& grid, const admissions::CountSheet& sheet, int row, int column);
  void refreshRecords();

  admissions::IntakeBoxes* intake_;
  admissions::DayBoxes earlier_, later_;
  admissions::TickPair handedIn_, paidFee_, paidTuition_;
  QCheckBox* yearsOnly_;
  grid::Grid *Grid_, *GridMau_, *GridTruong_, *GridCT_;

  int kind_ = 0;
  QString days_;  ///< that were counted, for the titles
  admissions::CountSheet sheet_, schools_;
};
