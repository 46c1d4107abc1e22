#pragma once
#include "windows/attendance/conduct/conductwindow.h"

/// "Tổng hợp điểm rèn luyện kỳ": what the student, the class and the council gave in one term, side by side.
class RL_NhapDiem_Sum : public ConductWindow {
  Q_OBJECT
 public:
  explicit RL_NhapDiem_Sum(const TreeChoice& theClass);
  void choose(const TreeChoice& theClass) override;

 private:
  void takeClassFromTree();
  void LoaddiemRenLuyen();

  static const ToolOf<RL_NhapDiem_Sum> kTools[];
  QString class_;
};

/// "Tổng hợp điểm rèn luyện": the scores and ranks of a class in a term, a school year or the whole course.
class RL_Tonghop : public ConductWindow {
  Q_OBJECT
 public:
  explicit RL_Tonghop(const TreeChoice& theClass);
  void choose(const TreeChoice& theClass) override;

 private:
  void refresh();
  void layOutPeriod(const grades::Period& period);
  void LoaddiemRenLuyen(int row, const grades::StudentMarks& student, int term);
  void Loaddiemnam(int row, const grades::StudentMarks& student, int year);
  void LoaddiemKhoa(int row, const grades::StudentMarks& student);
  void showScore(int row, const QString& scoreColumn, const QString& rankColumn,
                 const grades::StudentMarks& student, const grades::Period& period);

  static const ToolOf<RL_Tonghop> kTools[];
  QString class_;
  ui::ComboList* periods_;
};
