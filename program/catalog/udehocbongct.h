#pragma once
#include <QLabel>

#include "program/catalog/lessons.h"
#include "program/common/childwindow.h"

/// "Chi tiết học phần": the planned lessons of a course unit for a class, or a major's template of them, and
/// beside them the lessons that were held.
class udeHocBongCT : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeHocBongCT(const TreeChoice& choice);
  grid::Grid& lessons() { return *grid_; }

 private:
  void selectUnit(const QString& unit);
  bool takeUnit();
  void open();
  void LoadBaiGiangCT();
  void LoadBaiGiangThucTe();
  void showHeld(bool held);
  void showHead(const QString& start, const QString& teaching = {});
  void addTotals(const QStringList& columns);
  void newLesson();
  void SaveBaiGiangCT();
  void copyPlan();
  void pastePlan();
  void moveUp();
  void moveDown();
  void move(int step);
  void removeLessons();
  void SaveBaiGiangNganh();
  void GetBaiGiangNganh();
  void importCells();
  bool save() override;
  bool isLesson(int row) const { return row >= 1 && row < grid_->rowCount(); }
  QString unitLine() const;

  static const ToolOf<udeHocBongCT> kTools[];
  grid::Grid* grid_;
  ui::ComboList* cboHocPhan_;
  QLabel* hours_;
  catalog::LessonPlan plan_;
  QString ownerText_;
};
