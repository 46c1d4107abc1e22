#pragma once
#include "rules/records/reductions.h"
#include "windows/shared/students/studentlistwindow.h"

/// "Danh sách chế độ ưu tiên": the priority group of each student in one term, a column of ticks for each
/// group.
class UdeListUuTien : public StudentListWindow {
  Q_OBJECT
 public:
  explicit UdeListUuTien(const TreeChoice& node);
  void choose(const TreeChoice& node) override;

 private:
  void refresh();
  void chooseTerm();
  void LoadHoSoMienGiam();
  void showReduction(int row, const records::Reduction& reduction);
  bool isGroupColumn(int column) const;
  void keepOneGroup(int row, int column);
  bool save() override;
  void saveList() { save(); }
  void copyDown();
  void carryOver();

  static const ToolOf<UdeListUuTien> kTools[];
  ui::ComboList* terms_;
  TreeChoice node_;
  int term_ = 1;  ///< whose rows are shown
  QStringList groups_;
  QHash<QString, QMap<int, records::Reduction>> seen_;  ///< by student and term
};
