#pragma once
#include <QWidget>

#include "grid/grid.h"
#include "rules/statistics/storedlists.h"

/// "Danh sách lưu trữ tạm thời": the stored clipboards or the stored searches, to open, rename and delete.
class udeBaoCao1 : public QWidget {
  Q_OBJECT
 public:
  explicit udeBaoCao1(statistics::ListKind Initloai);
  grid::Grid& list() { return *grid_; }

 private:
  void run(void (udeBaoCao1::*action)());
  void saveTitles();
  void open();
  void remove();

  const statistics::ListKind kind_;
  grid::Grid* grid_;
};
