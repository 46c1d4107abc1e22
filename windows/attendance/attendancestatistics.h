#pragma once
#include "rules/attendance/absencestatistics.h"
#include "windows/shared/students/studentlistwindow.h"

class QLineEdit;
namespace ui {
class DateBox;
class TabStrip;
}  // namespace ui

/// "Thống kê điểm danh": the absences of a term by student, by lesson and as one matrix, and the lessons of a
/// teacher.
class udeDiemdanh_TK : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeDiemdanh_TK(const TreeChoice& node);
  void choose(const TreeChoice& node) override;

 private:
  void addBoxes();
  void listPlans(const QString& plan);
  void listUnits();
  void LoadSinhVien();
  void findStudent();
  void takeNode(const TreeChoice& node);
  void followTab();
  enum class Asked : bool { No, Yes };
  /// Shows the view of the tab in front, as far as the choices allow one. The absences of more than one class
  /// take long, so they wait until the user asks for them.
  void showWhatIsChosen(Asked asked);

  void byLesson();
  void byStudent();
  void ofTeacher();
  void wholeTerm();
  /// Brings a tab to the front; false, with the user told, without a term.
  bool begin(const QString& tab);
  void requireClass() const;
  QString termTitle() const;
  QString title(bool withUnit) const;
  void layOutAbsences(const QString& first, const QString& second);
  int addGroup(int level, const QString& number, const QString& text);
  void addAbsence(const attendance::AbsenceLine& line, const QString& text, const QList<int>& sums);
  void addTotal(const QList<attendance::AbsenceLine>& lines);

  static const ToolOf<udeDiemdanh_TK> kTools[];
  TreeChoice node_;
  ui::ComboList *years_, *plans_, *units_, *students_, *teachers_;
  QLineEdit* sought_;
  QCheckBox* withinDates_;
  ui::DateBox *from_, *to_;
  ui::TabStrip* tabs_;
  QWidget *unitLine_, *teacherLine_;
};
