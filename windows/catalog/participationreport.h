#pragma once
#include "widgets/combolist.h"
#include "windows/shared/students/studentlistwindow.h"

/// "Báo cáo tham gia lớp học": the students of the node chosen in the tree, with a column for each study
/// group of a course unit.
class Nhom_TK : public StudentListWindow {
  Q_OBJECT
 public:
  explicit Nhom_TK(const TreeChoice& group);
  void choose(const TreeChoice& group) override;

 private:
  void LoadThamGia();
  void SetupThamGiaGrid(const QStringList& groups);
  void filter();
  void printExamList();

  static const ToolOf<Nhom_TK> kTools[];
  QString unit_;
  ui::ComboList* cbo_;
};
