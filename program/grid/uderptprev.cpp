#include "program/grid/uderptprev.h"

#include "program/common/audit.h"

udeRptPrev::udeRptPrev(const report::Document& document, const QString& caption, bool mayExport) {
  setAttribute(Qt::WA_DeleteOnClose);
  setDocument(document);
  setExportAllowed(mayExport);
  setWindowTitle(caption == document.title() || document.title().isEmpty()
                     ? caption
                     : caption + " - " + document.title());
  resize(1000, 750);  // where it stands by itself
}

void udeRptPrev::closeEvent(QCloseEvent* event) {
  WriteAudit(windowTitle() + " -> Đóng cửa sổ");
  Preview::closeEvent(event);
}
