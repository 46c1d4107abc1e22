#include "windows/printing/showreport.h"

#include <QMainWindow>

#include "grid/grid.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "system/machine.h"
#include "windows/base/commands.h"
#include "windows/printing/reportpreview.h"

void ShowReport(const grid::Grid& grid, GridTexts texts, const QString& sharedTemplate) {
  // Without the node of the tree that the window's caption names, too: the list says itself whose it is.
  if (texts.usualTitle.isEmpty()) texts.usualTitle = windowCaption(grid).section(" - ", 0, 0).toUpper();
  const QString file = sharedTemplate.isEmpty() ? gridTemplateFile(grid) : sharedTemplate + ".brt";
  ShowPrintout(gReport().GetTemplateReport(file, grid, texts));
}

void ShowPrintout(const Printout& printout, const QString& caption, bool mayExport) {
  if (!printout.remarks.isEmpty()) ShowInfoMsg(printout.remarks.join('\n'));
  ShowChildForm(new udeRptPrev(printout.document, caption, mayExport));
}

QString windowCaption(const grid::Grid& grid) {
  const QWidget* window = &grid;
  while (window->windowTitle().isEmpty() && window->parentWidget()) window = window->parentWidget();
  return qobject_cast<const QMainWindow*>(window) ? QString() : window->windowTitle();
}

QString gridTemplateFile(const grid::Grid& grid) { return sys::appFolder() + grid.layoutName() + ".brt"; }
