#pragma once
#include "windows/shared/students/studentlistwindow.h"

/// "Danh sách diện ưu tiên": the students' priority groups term by term, and what they are worth.
class udeUuTien : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeUuTien(const TreeChoice& node);

 private:
  void refresh();
  void offerTerms();
  void load();
  void printList();

  static const ToolOf<udeUuTien> kTools[];
  ui::ComboList* periods_;
  QCheckBox* onlyReduced_;
  TreeChoice node_;
  int terms_ = 0;
};
