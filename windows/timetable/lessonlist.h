#pragma once
#include "windows/base/childwindow.h"

/// "Chi tiết giờ giảng theo TKB": the lessons of a term, for the classes of a node, a unit and a teacher.
class TK_GV_CT : public ChildWindow {
  Q_OBJECT
 public:
  explicit TK_GV_CT(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override {
    Init(choice.plan, choice.code, choice.courseUnit, choice.teacher);
  }
  /// What is empty doesn't narrow the list; without a plan it is the one that runs today.
  void Init(const QString& plan, const QString& classes, const QString& unit, const QString& teacher);

 private:
  static const ToolOf<TK_GV_CT> kTools[];
  void load();
  void print();

  ui::ComboList *plans_, *units_, *teachers_;
  grid::Grid* grid_;
  QString classes_;
};
