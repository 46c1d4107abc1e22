#pragma once
#include "windows/base/childwindow.h"
#include "windows/shared/exams/examparts.h"

class QCheckBox;
namespace ui {
class DateBox;
}

/// "Quản lý danh sách thi": the exams of the classes under the tree's node with their rooms, and beside them
/// the candidates of one room.
class QL_DSThi : public ChildWindow {
  Q_OBJECT
 public:
  QL_DSThi();
  void choose(const TreeChoice&) override { LoadCayDST(); }

  grid::Grid& tree() { return *tree_; }
  grid::Grid& candidates() { return *candidates_; }

 private:
  void LoadCayDST();
  void addExam(const exams::Exam& exam, const QList<exams::ExamRoom>& rooms);
  void showSchedule(int row, const exams::Exam& exam);
  void LoadPhongThiDST();
  /// Nothing unless the cursor stands on a room.
  std::optional<exams::Papers> currentRoom() const;
  exams::Papers chosenRoom() const;  ///< for a tool that needs one
  bool save() override;

  void LuuKhoaThiDST() { save(); }
  void clipSelected();
  void clipAll();
  void setUpPrints();
  void InDanhSachDST();
  void InPhachDST();
  void InPhachDiemDST();

  static const ToolOf<QL_DSThi> kTools[];
  QHash<qint64, exams::Exam> exams_;  ///< as they were read or saved
  grid::Grid *tree_, *candidates_;
  ui::DateBox *from_, *to_;
  QCheckBox* onlyComing_;
};
