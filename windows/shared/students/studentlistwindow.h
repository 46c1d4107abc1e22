#pragma once
#include <QSet>

#include "rules/common/persons/listedstudents.h"
#include "rules/grades/standing/averages.h"
#include "windows/base/childwindow.h"

class QCheckBox;

/// The number of the column behind those that all lists of students begin with.
inline constexpr int kFirstFurther = 5;

/// A window around one list with a row for each student, whose key is the student's code. Its columns begin
/// with the running number, the student number, the name and the date of birth.
class StudentListWindow : public ChildWindow {
  Q_OBJECT
 public:
  grid::Grid& grid() { return *grid_; }

 protected:
  StudentListWindow(const QString& caption, int rights);

  /// Turns a tool that stays down, and tells whether it is down now.
  bool toggle(const QString& tool);
  void setTicked(const QString& tool, bool ticked);
  bool isToolDown(const QString& tool) const { return ticked_.contains(tool); }

  /// A drop-down list, and what choosing in it does.
  ui::ComboList* makeList(const char* name, std::function<void()> chosen = {});
  QCheckBox* makeBox(const char* name, const QString& caption, std::function<void()> clicked = {});

  static QList<grid::Column> studentColumns();
  /// Empties the list and gives it the student's columns and these behind them.
  void layOut(const QString& layoutName, const QList<grid::Column>& further);
  void layOutAll(const QString& layoutName, const QList<grid::Column>& columns);
  int addStudent(const ListedStudent& student, const char* nameColumn = "hoten");
  /// A count, where 0 is left blank.
  void showCount(int row, grid::Grid::Col column, double count);
  /// A mark in its column's format; a failed one stands out.
  void showMark(int row, grid::Grid::Col column, std::optional<double> mark);

  /// In a list that keeps something of students, the rows of closed records (closedrecords.h) take nothing.
  void lockClosedRecords();
  bool isLocked(const QString& student) const { return locksClosed_ && closed_.contains(student); }

  /// Those who are shown, but whom a list may lack from which somebody pastes into these columns: who has
  /// left.
  virtual QSet<QString> leftOut(const QStringList& columns) const;

  /// Empty for headings and sums.
  QString studentAt(int row) const;
  QStringList shownStudents() const;
  QStringList selectedStudents() const;
  /// Shows the students that pass, hides the others, and counts anew. Other rows stay as they are.
  void showOnly(const std::function<bool(int row)>& passes);
  /// False once others are shown beside them, by hand or since something has changed.
  bool showsOnly(const std::function<bool(int row)>& passes) const;
  void renumber() override;
  /// Who types at once begins in the first cell that takes something, unless he has been in the list already.
  void goToOpenCell();
  /// Turns a tool that asks below which mark of the current column students are to be listed.
  void toggleMarkFilter(const QString& tool);
  /// By that column, or by another one.
  bool passesMarkFilter(int row, int column = 0) const;

  /// The course unit that is chosen in the window, if any is.
  virtual QString openUnit() const { return {}; }

  void clipSelected();
  void clipAll();
  void importCells();
  void print();
  void print(const QString& title, const QString& footer);

  grid::Grid* grid_;

 private:
  QSet<QString> ticked_;
  QSet<QString> closed_;  ///< students
  bool locksClosed_ = false;
  struct MarkFilter {
    QString tool, column;
    double limit = 0;
  } markFilter_;
};

/// The name of somebody in the archive stands on yellow, and in grey unless he has graduated.
void showArchived(grid::Grid& grid, int row, grid::Grid::Col name, bool closed);
/// "Lớp: ", the class's name and what it studies.
QString classTitle(const QString& classCode);
/// "Học phần: " or what the class's study mode calls a unit, and its name.
QString unitTitle(const QString& classCode, const QString& unitName);
/// Offers the terms, years and whole course of a class. The choice stays; at first it is the whole course.
void listPeriods(ui::ComboList& list, const QString& classCode);
/// What an item of such a list stands for.
grades::Period periodOf(const ui::ComboItem& item);
