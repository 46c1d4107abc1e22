#pragma once
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"
#include "windows/base/commands.h"

class QLabel;

/// "Cập nhật kết quả xếp loại": computes the stored results of a term, a school year or the whole course anew
/// for the class or unit chosen in the tree.
class udeUpdate : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeUpdate(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  ui::ComboList& periods() { return *periods_; }

 private:
  void update();
  void finish() { close(); }

  static const ToolOf<udeUpdate> kTools[];
  TreeChoice choice_;
  QLabel* scope_;
  ui::ComboList* periods_;
};
