#pragma once
#include "rules/plans/planviews.h"
#include "rules/plans/teacherweeks.h"
#include "windows/base/childwindow.h"

class QCheckBox;

/// "Kế hoạch giảng viên": what each teacher takes of a plan, and under it the week of one of them, in which
/// lessons are placed with a click or the space bar.
class udeKeHoach_GV : public ChildWindow {
  Q_OBJECT
 public:
  udeKeHoach_GV();
  grid::Grid& list() { return *list_; }
  grid::Grid& week() { return *weekGrid_; }

  /// Of the teacher who is chosen, or of all.
  void LoadKeHoach(bool completed);
  /// Empties a cell of the week, or gives it the list's current row.
  void switchLesson(int row, int column);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  static const ToolOf<udeKeHoach_GV> kTools[];
  template <bool completed>
  void open() {
    if (!mayLeaveWeek()) return;
    offerTeachers();
    LoadKeHoach(completed);
    LoadTKBGV(teacher_);
  }
  void takePlan();
  void offerTeachers();
  void showAssignment(int row, const plans::Assignment& assignment);
  void LoadTKBTatCa();

  void showChosenWeek();
  void LoadTKBGV(const QString& teacher);
  void readWeek();
  void drawWeek();
  void saveWeek() { save(); }
  bool save() override;
  bool mayLeaveWeek();
  void switchCopying();
  QStringList weeksToKeep(const ui::ComboItems& weeks) const;
  void copyIntoTickedWeeks();
  void closeWeek();

  ui::ComboList *plans_, *teachers_, *weeks_;
  QCheckBox* editing_;
  grid::Grid *list_, *weekGrid_;
  QHash<qint64, plans::PlanRow> rows_;  ///< of the list, by ID
  bool listsWeeks_ = false;             ///< the list shows the week of all teachers

  // The week as it is shown, which the boxes may have left already.
  QString plan_, teacher_;
  plans::YearWeek week_;
  QList<plans::PlannedLesson> lessons_, read_;
  bool copying_ = false;
  QStringList copiedInto_;
};
