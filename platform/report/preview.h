#pragma once
#include <QWidget>
#include <memory>

#include "report/document.h"

namespace report {

/// Shows a document: zoom, page moves, search, print, and saving as PDF, Excel or Word file.
class Preview : public QWidget {
  Q_OBJECT
 public:
  explicit Preview(QWidget* parent = nullptr);
  ~Preview() override;
  void setDocument(const Document& document);
  const Document& document() const;
  void showPage(int page);
  void setExportAllowed(bool allowed);

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace report
