#pragma once
#include "windows/base/childwindow.h"

class QLineEdit;
namespace ui {
class ComboList;
}

/// Finds records by number, code or name and lists them.
class udeFind : public ChildWindow {
  Q_OBJECT
 public:
  udeFind();
  void find();

 private:
  void toClipboard();
  void showInTree();
  void openRecord();
  static const ToolOf<udeFind> kTools[];

  ui::ComboList* field_;
  QLineEdit* text_;
  grid::Grid* grid_;
};
