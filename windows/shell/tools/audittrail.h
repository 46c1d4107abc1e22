#pragma once
#include "rules/administration/activity.h"
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QLineEdit;
namespace ui {
class DateBox;
}

/// "Giám sát tiến trình làm việc": the audit trail of a day, or of several while the frame of days is open.
class udeGiamSat : public ChildWindow {
  Q_OBJECT
 public:
  udeGiamSat();
  grid::Grid& activities() { return *grid_; }

 private:
  QWidget* buildFilters();
  QWidget* buildDays();
  administration::ActivityFilter chosen() const;
  void LoadGiamSat();
  void offerUsers(const QList<administration::Activity>& activities);
  void showPrograms();
  void highlight();
  void deleteRows();
  void openDays();
  void deleteDays();
  void run(void (udeGiamSat::*action)());

  static const ToolOf<udeGiamSat> kTools[];
  ui::ComboList* user_;
  ui::DateBox* day_;
  QLineEdit* text_;
  QLineEdit* marked_;
  QCheckBox* school_;
  QCheckBox* timetable_;
  QWidget* days_;
  ui::DateBox* from_;
  ui::DateBox* to_;
  grid::Grid* grid_;
};
