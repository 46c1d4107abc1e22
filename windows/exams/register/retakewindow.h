#pragma once
#include "rules/exams/register/retakelist.h"
#include "windows/shared/students/studentlistwindow.h"

class QLabel;

/// "Danh sách Thi lại - Học lại": those of a faculty, major, class or study group who repeat a course unit or
/// its exam, with their marks and their fees. What is typed is stored at once.
class udeDiem_ThiLai : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeDiem_ThiLai(const TreeChoice& node);

 private:
  void unitChosen();
  void SetupGridThiLai();
  void showRetakes();
  void showRestudies();
  void LoadDanhSachThiLai();
  void showRegistration(int row, const grades::Registration& registration);
  grades::Registration registrationAt(int row) const;
  void showMarkColumns();
  void filter();
  void DanhSachThiLai();

  void fillEmptyCellsBelow(int row, int column);
  void LuuLePhiThiLai();
  void copyDown();
  void removeSelected();
  void makeExamList();
  void InDanhSachThiLai();
  void printList();
  void help();

  static const ToolOf<udeDiem_ThiLai> kTools[];
  const QString name_;
  const QStringList classes_;  ///< of the cohort that it was opened for
  exams::RetakeList list_;
  ui::ComboList *units_, *payments_;
  QCheckBox* showsMarks_;
  QLabel* heading_;
  QList<grades::MarkColumn> marks_;
  QHash<QString, exams::RegisteredStudent> students_;  ///< as they are stored
  QList<std::pair<int, int>> edited_;                  ///< cells of the action that is being typed or pasted
};
