#pragma once
#include <array>

#include "rules/exams/register/classregister.h"
#include "rules/grades/register/retakes.h"
#include "windows/shared/students/studentlistwindow.h"

/// What the register holds about a class, with a column for each course unit of a term, a year or the whole
/// course.
class ClassStatistics : public StudentListWindow {
  Q_OBJECT
 public:
  /// Takes a class; any other node leaves the window as it is.
  void choose(const TreeChoice& node) override;

 protected:
  ClassStatistics(const QString& caption, const QString& command);
  void takeClassFromTree();
  void refresh();
  /// Lays the list out and fills it.
  virtual void count(const grades::Period& period, const QList<ListedStudent>& students,
                     const grades::StudyRegister& entries) = 0;
  void layOutUnits(const QString& layoutName, const QList<exams::StudiedUnit>& units,
                   const QList<grid::Column>& totals);

  QString class_;
  ui::ComboList* periods_;
};

/// "Thống kê tiết vắng": the periods of theory and of practice that each student missed.
class udeCamThi_TK : public ClassStatistics {
  Q_OBJECT
 public:
  explicit udeCamThi_TK(const TreeChoice& node);

 private:
  void count(const grades::Period& period, const QList<ListedStudent>& students,
             const grades::StudyRegister& entries) override;
  void showMissed(int row, const QString& column, const grades::Absences& missed);

  static const ToolOf<udeCamThi_TK> kTools[];
  std::array<QCheckBox*, std::size(grades::kAbsenceKinds)> counted_;
};

/// "Thống kê số lượng thi lại, học lại": who repeats what, and who has paid for it.
class udeTK_ThiHocLai : public ClassStatistics {
  Q_OBJECT
 public:
  explicit udeTK_ThiHocLai(const TreeChoice& node);

 private:
  void countRetakes();
  void countRestudies();
  void count(const grades::Period& period, const QList<ListedStudent>& students,
             const grades::StudyRegister& entries) override;
  int addSummary(const QString& label, const QColor& colour);
  void add(int row, grid::Grid::Col column, double more);

  static const ToolOf<udeTK_ThiHocLai> kTools[];
  grades::Repetition repetition_ = grades::Repetition::Retake;
};
