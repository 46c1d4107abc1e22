#pragma once
#include <QAbstractScrollArea>

#include "report/document.h"

namespace report {

/// The sheets of a document one below the other.
class PageView : public QAbstractScrollArea {
  Q_OBJECT
 public:
  explicit PageView(QWidget* parent = nullptr);

  void setDocument(const Document& document);
  const Document& document() const { return document_; }

  int page() const;  ///< the one that most of the window shows; -1 when there is none
  void showPage(int page);
  void showPlace(const Document::Place& place);  ///< marks it and brings it into view
  void clearMark();

  static constexpr double kFitWidth = 0, kFitPage = -1;
  void setZoom(double factor);  ///< 1: as large as on paper; or one that follows the window
  double zoom() const { return zoom_; }
  double scale() const { return scale_; }  ///< what the zoom comes to

 signals:
  void pageChanged(int page);
  void zoomChanged();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  void arrange();
  double dots() const;          ///< pixels of a twip
  QRect sheet(int page) const;  ///< in the window
  int pageAt(int y) const;      ///< counted from the top of the first sheet

  Document document_;
  std::vector<int> tops_;
  int widest_ = 0;
  double zoom_ = kFitWidth, scale_ = 1;
  int lastPage_ = -1;
  std::optional<Document::Place> mark_;
  QPoint grabbed_;
};

}  // namespace report
