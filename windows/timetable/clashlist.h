#pragma once
#include "rules/timetable/lessons.h"
#include "windows/base/childwindow.h"

/// "Kiểm tra lịch trùng": rooms that are given to several teachers at once, with the lessons to choose from.
class FixTKB : public ChildWindow {
  Q_OBJECT
 public:
  FixTKB();
  grid::Grid& grid() { return *grid_; }

 private:
  static const ToolOf<FixTKB> kTools[];
  void offerWeeks();
  void load();
  void addLesson(const timetable::Lesson& lesson, int number);
  void removeLesson();
  void print();

  ui::ComboList *plans_, *weeks_;
  grid::Grid* grid_;
};
