#include "windows/printing/reportpreview.h"

#include "rules/common/audit.h"

udeRptPrev::udeRptPrev(const report::Document& document, const QString& caption, bool mayExport) {
  setAttribute(Qt::WA_DeleteOnClose);
  setDocument(document);
  setExportAllowed(mayExport);
  const QString title = document.title().section('\n', 0, 0);
  setWindowTitle(caption == title || title.isEmpty() ? caption : caption + " - " + title);
  resize(1000, 750);  // where it stands by itself
}

void udeRptPrev::closeEvent(QCloseEvent* event) {
  WriteAudit(windowTitle() + " -> Đóng cửa sổ");
  Preview::closeEvent(event);
}
