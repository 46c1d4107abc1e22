#pragma once
#include "rules/plans/planediting.h"
#include "rules/plans/planviews.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QLabel;
class QPlainTextEdit;
namespace ui {
class DateBox;
}
namespace plans {
class PlanBoxes;
}

/// "Kế hoạch giảng dạy": the rows of a plan by course unit or by class. What is typed is stored at once; what
/// is typed into the row of a unit or class goes to all rows under it.
///
/// A plan row has its ID as the grid row's id. A group row has its unit or class as key and its plan behind
/// its number; a plan's heading has neither.
class udeKehoach : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeKehoach(const TreeChoice& node);
  void choose(const TreeChoice& node) override;
  /// The rows are stored while they are typed; only the note waits.
  bool hasChanges() const override { return isEntryChanged(); }
  grid::Grid& grid() { return *grid_; }

  void MyHocPhan_DataSelect(const QString& unit);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  using By = plans::PlanView::By;
  static const ToolOf<udeKehoach> kTools[];

  // planeditor.cpp: the views
  void addNotePanel();
  template <By by, bool completed = false, bool admission = false>
  void open() {
    if (!mayLeaveRows()) return;
    view_ = {by, completed, admission};
    takeNode();
    load();
  }
  void takeNode();
  bool save() override;
  void showNote(const Edited<QString>& note);
  void refresh();
  void load();
  void showTitle();
  int addGroup(const QString& code, const QString& plan, int number);
  void showRow(int row, const plans::ListedRow& planned);
  void showUnit(int row, const QString& unit);
  void hideFinished();
  void switchNote();
  void print();
  void XemTienDo();
  void showLessons();

  // planeditortools.cpp: what changes plans
  bool isGroup(int row) const;
  /// A plan row itself, or those under a group.
  QList<int> planRowsAt(int row) const;
  const plans::ListedRow& currentPlanRow() const;
  void noteOld(int row, int column);
  void noteEdit(int row, int column);
  void noteChange(int row, grid::Grid::Col column, const sql::Value& seen);
  void storeEdits();
  void pickUnits();
  void addClass();
  void removeRows();
  QString planToMove() const;
  void takeClassPlans();
  void giveToClasses();
  void splitHours();
  void copyTeachers();
  void pasteTeachers();
  void showTeacher(qint64 id);

  plans::PlanBoxes* boxes_;
  QCheckBox *byDates_, *hideTaught_, *hidePaid_;
  ui::DateBox *from_, *to_;
  grid::Grid* grid_;
  QWidget* notePanel_ = nullptr;
  QLabel* noteSubject_ = nullptr;
  QPlainTextEdit* note_ = nullptr;
  QString readNote_;

  TreeChoice node_;  ///< whose rows are shown
  plans::PlanView view_;
  QHash<qint64, plans::ListedRow> rows_;
  sql::Value typedOver_;             ///< what the cell held that is being changed
  QList<plans::FieldChange> edits_;  ///< of the action that is going on
  QList<grid::Grid::Edit> given_;    ///< of the same, to the rows of a unit or class
  /// Single rows as they were before it gave them another teacher, or none.
  QList<plans::PlanRow> replaced_, emptied_;
  plans::PlanRow copied_;
};
