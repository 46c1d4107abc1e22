#pragma once
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"
#include "windows/base/commands.h"

class QCheckBox;
class QLabel;

/// "Du lieu TKB": deletes the timetable of the class chosen in the tree, for one course unit or for all.
class ChiNhanh : public ChildWindow {
  Q_OBJECT
 public:
  explicit ChiNhanh(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  ui::ComboList& units() { return *units_; }

 private:
  void readChosenClass() { choose(currentChoice()); }
  void remove();
  void finish() { close(); }

  static const ToolOf<ChiNhanh> kTools[];
  TreeChoice choice_;
  QLabel* class_;
  ui::ComboList* units_;
  QCheckBox* withPlans_;
};
