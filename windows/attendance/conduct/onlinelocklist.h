#pragma once
#include "rules/attendance/onlinelocks.h"
#include "windows/base/childwindow.h"

class QRadioButton;

/// "Quản lý nhập điểm rèn luyện online": faculties, majors, cohorts and classes against the terms. A date in
/// a heading goes to every class under it.
class RL_QuanlyNhapDiem : public ChildWindow {
  Q_OBJECT
 public:
  explicit RL_QuanlyNhapDiem(const TreeChoice& node);
  void choose(const TreeChoice& node) override;
  grid::Grid& grid() { return *grid_; }

 private:
  void open() { choose(currentChoice()); }
  void load();
  int addHeading(int level, const QString& number, const QString& text);
  int addLine(int level, const QString& number, const QString& text);
  void addMajor(const attendance::LockedMajor& major, int number);
  void saveList() { save(); }
  bool save() override;

  static const ToolOf<RL_QuanlyNhapDiem> kTools[];
  grid::Grid* grid_;
  QRadioButton *byCohort_, *byYear_;
  QString node_;
  QHash<QString, attendance::LockDates> seen_;
};
