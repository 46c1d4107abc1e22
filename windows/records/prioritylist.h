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
  /// The class, or one of a cohort, by which terms are counted; empty for a whole major.
  QString countedBy() const;
  void offerTerms();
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
  int term_ = 1;    ///< whose rows are shown
  QString chosen_;  ///< by the user, "20251": the next class counts it in its own way
  QStringList groups_;
  QHash<QString, QMap<int, records::Reduction>> seen_;  ///< by student and term
};
