#pragma once
#include <span>

#include "grid/grid.h"
#include "rules/attendance/roll.h"
#include "rules/timetable/lessonlog.h"

/// The planned lessons under a roll. One of them is the current one, which new absences are tied to; a
/// lesson's teacher and date are stored as they are entered.
class LessonContents : public QObject {
  Q_OBJECT
 public:
  static std::span<const grid::Column> columns();
  /// Lives as long as the grid, which has those columns.
  explicit LessonContents(grid::Grid* grid);

  grid::Grid& grid() { return *grid_; }
  void LoadNoiDungBaiGiang(const attendance::Roll& roll, const QList<attendance::AbsenceRecord>& records);
  int current() const { return current_; }
  /// Makes the lesson current that is recorded for the day, else the one after the last recorded.
  void chooseFor(QDate day, const QList<attendance::AbsenceRecord>& records);
  /// Only shows which lesson the timetable has on the day.
  void pointTo(QDate day);

 private:
  void showLessons();
  void setCurrent(int lesson);
  void store(int row, int column);

  grid::Grid* grid_;
  attendance::Roll roll_;
  timetable::LessonLog log_;
  int current_ = 0;
  QString typedOver_;  ///< what the cell held that is being changed: the teacher's code, or the date
};
