#pragma once
#include "windows/base/childwindow.h"

/// "Phân lớp tự động": places the applicants that the choice hands over, in their order, into the ticked
/// classes of a major.
class udePhanLop : public ChildWindow {
  Q_OBJECT
 public:
  explicit udePhanLop(const TreeChoice& applicants);
  void choose(const TreeChoice& applicants) override;
  grid::Grid& grid() { return *grid_; }

 private:
  void LoadLopPhanLop();
  void tinhSoGhe();
  void TuDongXepLop();
  void finish() { close(); }

  static const ToolOf<udePhanLop> kTools[];
  QStringList ListSV_;
  ui::ComboList *majors_, *years_;
  grid::Grid* grid_;
};
