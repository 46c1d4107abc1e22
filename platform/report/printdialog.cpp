#include "report/printdialog.h"

#include <QChildEvent>
#include <QComboBox>
#include <QLineEdit>
#include <QPrinter>
#include <QRadioButton>
#include <QSpinBox>

#include "widgets/dialogs.h"

namespace report {

PrintDialog::PrintDialog(QPrinter& printer, int pages, QWidget* parent) : QPrintDialog(&printer, parent) {
  setWindowTitle("In báo cáo");
  setMinMax(1, std::max(1, pages));
}

/// The toolkit refuses single pages, and leaves odd and even ones to the print server, which would count in
/// what it gets. So the document is told to print these pages only, and the server all that comes.
void PrintDialog::accept() {
  auto* all = findChild<QRadioButton*>("printAll");
  if (!all) return QPrintDialog::accept();  // another platform's dialog, which has no such choices
  auto* sides = findChild<QComboBox*>("pageSetCombo");
  const int side = sides->currentIndex();  // all, odd, even
  QRadioButton* choice = all;
  QPageRanges asked;
  if (auto* single = findChild<QRadioButton*>("pagesRadioButton"); single && single->isChecked()) {
    choice = single;
    asked = QPageRanges::fromString(findChild<QLineEdit*>("pagesLineEdit")->text());
  } else if (auto* range = findChild<QRadioButton*>("printRange"); range->isChecked()) {
    choice = range;
    const int from = findChild<QSpinBox*>("from")->value();
    asked.addRange(from, std::max(from, findChild<QSpinBox*>("to")->value()));
  } else {
    asked.addRange(1, maxPage());
  }
  QPageRanges pages;
  for (int page = 1; page <= maxPage(); ++page)
    if (asked.contains(page) && (side == 0 || page % 2 == side % 2)) pages.addPage(page);
  if (pages.isEmpty())
    return ui::dialogs().error(
        windowTitle(),
        QString("Báo cáo có %1 trang, không có trang nào như đã chọn. Ví dụ: 1,3,5-7").arg(maxPage()));

  all->setChecked(true);
  sides->setCurrentIndex(0);
  QPrintDialog::accept();
  choice->setChecked(true);  // it may have found something else to mend, and stay open
  sides->setCurrentIndex(side);
  printer()->setPageRanges(pages);
}

/// A report brings its paper, direction and margins, so the printer's properties don't offer others.
void PrintDialog::childEvent(QChildEvent* event) {
  QPrintDialog::childEvent(event);
  if (!event->polished()) return;
  for (const char* setting : {"pageSizeCombo", "portrait", "topMargin"})
    if (auto* widget = event->child()->findChild<QWidget*>(setting)) widget->parentWidget()->hide();
  if (auto* units = event->child()->findChild<QWidget*>("unitCombo")) units->hide();
}

}  // namespace report
