#pragma once
#include <QStackedWidget>

#include "rules/catalog/classplan.h"
#include "rules/catalog/schoolyearplan.h"
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"

/// "Kế hoạch học tập thực tế của lớp": in which of its terms a class studies the units of its major's
/// curriculum, and beside that what the school's training plans hold for it in a school year.
class udeHocBong : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeHocBong(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  grid::Grid& plan() { return *grid_; }
  grid::Grid& schoolYear() { return *yearGrid_; }

 private:
  void open();
  void Loaddata();
  void setupColumns();
  void ChuyenKhungNganh();
  void SaveData();
  void followPlan();
  void showLessons();
  void importCells();
  void showTerms(int row, const QSet<int>& terms);
  QSet<int> termsIn(int row) const;
  void showCommonExam(int row, const QString& classes);
  void LoadKeHoachNam();
  void showPlannedUnit(int row, const catalog::PlannedUnit& unit);
  void showSchoolYear(bool on);
  void tickTerm(int row, int column);
  void chooseCommonExam(int row, int column);
  bool save() override;
  int termOf(int column) const;

  static const ToolOf<udeHocBong> kTools[];
  grid::Grid *grid_, *yearGrid_;
  QStackedWidget* views_;
  QWidget* yearChoice_;
  ui::ComboList* cboNam_;
  QString Malop_, HoTen_;
  QList<catalog::PlanUnit> read_;  ///< as stored
  int terms_ = 0;
};
