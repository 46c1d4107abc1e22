#pragma once
#include "program/common/windows/childwindow.h"
#include "widgets/combolist.h"

/// "Báo cáo tham gia lớp học": the students of the node chosen in the tree, with a column for each study
/// group of a course unit.
class Nhom_TK : public ChildWindow {
  Q_OBJECT
 public:
  explicit Nhom_TK(const TreeChoice& group);
  void choose(const TreeChoice& group) override;
  grid::Grid& students() { return *grid_; }

 private:
  void LoadThamGia();
  void SetupThamGiaGrid(const QStringList& groups);
  void filter();
  QStringList shownStudents() const;  ///< codes
  void clipSelected();
  void clipAll();
  void printExamList();
  void print();

  static const ToolOf<Nhom_TK> kTools[];
  grid::Grid* grid_;
  QString unit_;
  ui::ComboList* cbo_;
};
