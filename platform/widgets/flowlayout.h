#pragma once
#include <QLayout>

namespace ui {

/// Places widgets side by side, and below each other where the width runs out. So a line of boxes never asks
/// for more room than its widest one.
class FlowLayout : public QLayout {
 public:
  explicit FlowLayout(QWidget* owner) : QLayout(owner) {}
  ~FlowLayout() override;

  void addItem(QLayoutItem* item) override { items_.append(item); }
  int count() const override { return int(items_.size()); }
  QLayoutItem* itemAt(int index) const override { return items_.value(index); }
  QLayoutItem* takeAt(int index) override;
  Qt::Orientations expandingDirections() const override { return {}; }
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override { return arrange({0, 0, width, 0}, false); }
  QSize minimumSize() const override;
  QSize sizeHint() const override;
  void setGeometry(const QRect& place) override;

 private:
  QSize largest() const;  ///< room for any of the widgets
  /// Gives the height that is needed.
  int arrange(const QRect& place, bool move) const;
  QList<QLayoutItem*> items_;
};

}  // namespace ui
