#pragma once
#include "rules/exams/examplan.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QComboBox;
namespace ui {
class DateBox;
}

/// "Kế hoạch thi": how far every class has come in its course units, and when their exams are to be.
class udeKehoach_thi : public ChildWindow {
  Q_OBJECT
 public:
  udeKehoach_thi();
  grid::Grid& grid() { return *grid_; }

 private:
  void makeChoices();
  void listGroups(const QString& chosen);
  void LoadDanhSachKeHoachThi(exams::PlanChoice choice);
  void addPair(const exams::PlannedExam& pair, qsizetype place);
  void showPlanned(int row, const exams::PlannedExam& pair);
  void applyTicks();
  void applyLimit();
  const exams::PlannedExam& chosenPair() const;
  bool save() override;

  void load();
  void openByUnits();
  void openByClasses();
  void savePlan() { save(); }
  void openMarkSheet();
  void openLessons();
  void moveUp() { move(true); }
  void moveDown() { move(false); }
  void move(bool up);
  void print();

  static const ToolOf<udeKehoach_thi> kTools[];
  QList<exams::PlannedExam> pairs_;  ///< a row's id is its place here
  bool byUnits_ = false;
  bool moved_ = false;

  grid::Grid* grid_;
  QComboBox *groups_, *limit_;
  ui::DateBox *from_, *to_;
  QCheckBox *hideListed_, *hideOverrun_;
};
