#pragma once
#include "program/common/windows/childwindow.h"
#include "program/common/windows/commands.h"
#include "widgets/combolist.h"

class QCheckBox;

/// "Du lieu TKB": deletes the timetable of the class chosen in the tree, for one course unit or for all.
class ChiNhanh : public ChildWindow {
  Q_OBJECT
 public:
  explicit ChiNhanh(const TreeChoice& choice);
  ui::ComboList& units() { return *units_; }

 private:
  void remove();
  void finish() { close(); }

  static const ToolOf<ChiNhanh> kTools[];
  TreeChoice choice_;
  ui::ComboList* units_;
  QCheckBox* withPlans_;
};
