#pragma once
#include "rules/attendance/roll.h"
#include "system/clock.h"
#include "windows/shared/students/studentlistwindow.h"
#include "windows/shared/students/unitchoice.h"

class LessonContents;
class QLabel;
class QSpinBox;
namespace ui {
class DateBox;
}

/// "Điểm danh": the students of a class or study group against the days, or the timetabled lessons, of one
/// course unit. The first row chooses the column to work in; what is clicked or typed is stored at once.
class udeDiemdanh : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeDiemdanh(const TreeChoice& classOrGroup);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void addBoxes();
  void byDay() { changeLayout(false); }
  void byTimetable() { changeLayout(true); }
  void changeLayout(bool byTimetable);
  void LoadDiemDanh();
  void layOutSittings(const QList<attendance::Sitting>& sittings);
  void offerDeletion(const QList<ListedStudent>& students);
  void showRecords();

  /// Nothing for the other columns.
  const attendance::Sitting* sittingOf(int column) const;
  bool IsNgayKhoa(int column) const;
  bool mayEnter(int row, int column) const;
  QSet<QString> leftOut(const QStringList& columns) const override;
  void chooseColumn(int column);
  void markChosen(bool chosen);
  void followDay();
  int lessonOf(int column) const;
  QString lockText(int column) const;
  void followColumn(int column);
  void clicked(int row, int column);
  void enter(const QList<grid::Grid::Edit>& edits);
  void checkCell(int column, QString& text) const;
  void SaveDiemDanhCell();

  QString auditSubject() const override;
  void DeleteDiemDanhSV();
  void deleteAll();
  void remove(const QString& student);
  void clearColumn() { fillColumn({}); }
  void fillWithPeriods();
  void fillColumn(const QString& text);
  void toggleContents();
  void printRoll();
  void help();

  static const ToolOf<udeDiemdanh> kTools[];
  const QString name_;
  attendance::Roll roll_;  ///< without a unit until one is loaded
  UnitChoice choice_;
  ui::DateBox *from_, *to_;
  QSpinBox* periods_;
  QCheckBox *hidesPractice_, *allColumns_, *hidesPassed_;
  QLabel* lockLabel_;
  LessonContents* contents_;

  bool byTimetable_ = false;
  QList<attendance::Sitting> sittings_;  ///< each has a column, from `firstSitting_` on
  int firstSitting_ = 0;
  QList<attendance::AbsenceRecord> records_;
  QSet<QDate> locked_;
  QDate today_ = sys::today();  ///< whose column is green
  attendance::Excused excused_;
  QSet<QString> offered_;  ///< students whose records the user was asked about
  int chosen_ = 0;         ///< column
  bool entersByItself_ = false, pressed_ = false, changeAudited_ = false;
  bool seen_ = false;                  ///< the list has been drawn since it was read
  QList<attendance::RollEdit> edits_;  ///< of the action that is being typed or pasted
};
