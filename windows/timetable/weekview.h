#pragma once
#include <array>

#include "rules/timetable/weektable.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QSpinBox;

/// The timetable of one week: a block of periods for each class, teacher or room that has lessons, and a
/// column for each day and part of the day. Every window keeps its own week.
class XemTKB_Lop : public ChildWindow {
  Q_OBJECT
 public:
  /// By course there is a block for each class and course unit.
  enum class By : quint8 { Class, Teacher, Room, Course };
  /// `site` narrows the rooms.
  XemTKB_Lop(By by, const QString& term, const timetable::Week& week, const QString& site = {});
  grid::Grid& grid() { return *grid_; }

  static QString keyOf(By by);  ///< of its command
  static QString captionOf(By by);

 private:
  static const ToolOf<XemTKB_Lop> kTools[];
  void addBoxes();
  ui::ComboItems blocks(const QString& site) const;
  QString blockOf(const timetable::Lesson& lesson) const;
  void reload();
  void draw();
  void showColumns();
  void drawBlock(const ui::ComboItem& block, int number, const QList<timetable::Lesson>& lessons);
  void drawCell(int top, const timetable::WeekCell& cell, const QColor& morning);
  QString textOf(const QList<timetable::Lesson>& lessons) const;
  void drawNote();

  void exportToExcel();
  void freezeColumns();
  void hideRow();
  void showRows();
  void hideColumn();
  void showAllColumns();
  void choosePrintOptions();
  void print();

  const By by_;
  const QString term_;
  const timetable::Week week_;
  const int periods_;  ///< of a part of the day
  QList<timetable::Lesson> lessons_;
  QString note_;

  ui::ComboList* chosen_;
  std::array<QCheckBox*, 3> parts_;
  QCheckBox *unitNames_, *rollCalls_;
  QSpinBox *width_, *height_;
  grid::Grid* grid_;
};
