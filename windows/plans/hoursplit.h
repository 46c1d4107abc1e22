#pragma once
#include "rules/plans/shares.h"
#include "windows/base/childwindow.h"

/// "Danh sách giảng viên": divides one plan row among its teachers, and closes mark columns to them.
class udeKeHoach_Phantiet : public ChildWindow {
  Q_OBJECT
 public:
  /// A new teacher begins with this number of students.
  udeKeHoach_Phantiet(qint64 planRow, int students);
  grid::Grid& grid() { return *grid_; }

 signals:
  void stored();

 private:
  static const ToolOf<udeKeHoach_Phantiet> kTools[];
  void load(const QList<plans::TeacherShare>& shares);
  void showShare(const plans::TeacherShare& share);
  void showTeacher(int row, const QString& teacher);
  void addTeacher();
  void removeTeacher();
  void saveShares() { save(); }
  bool save() override;
  void finish() { close(); }

  plans::Split split_;
  const int students_;
  QHash<QString, QString> positions_;
  grid::Grid* grid_;
};
