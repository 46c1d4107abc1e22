#pragma once
#include <QPrintDialog>

namespace report {

/// Chooses a printer and what it prints of a document. Every choice that it offers is one that
/// `Document::print` follows.
class PrintDialog : public QPrintDialog {
 public:
  PrintDialog(QPrinter& printer, int pages, QWidget* parent);
  void accept() override;

 protected:
  void childEvent(QChildEvent* event) override;
};

}  // namespace report
