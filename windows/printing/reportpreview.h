#pragma once
#include "report/preview.h"

/// "Xem trang in": the pages of one report among the main window's other windows.
class udeRptPrev : public report::Preview {
  Q_OBJECT
 public:
  udeRptPrev(const report::Document& document, const QString& caption, bool mayExport = true);

 protected:
  void closeEvent(QCloseEvent* event) override;
};
