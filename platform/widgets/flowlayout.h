#pragma once
#include <QLayout>

namespace ui {

/// Sets its widgets in lines, as many in each as fit, like the words of a paragraph: boxes over a list stay
/// whole in a narrow window.
class FlowLayout : public QLayout {
 public:
  explicit FlowLayout(QWidget* parent) : QLayout(parent) {}
  ~FlowLayout() override;

  void addItem(QLayoutItem* item) override { items_.append(item); }
  int count() const override { return int(items_.size()); }
  QLayoutItem* itemAt(int index) const override { return items_.value(index); }
  QLayoutItem* takeAt(int index) override;

  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override;
  QSize sizeHint() const override;     ///< all in one line
  QSize minimumSize() const override;  ///< of the widest
  Qt::Orientations expandingDirections() const override { return {}; }
  void setGeometry(const QRect& place) override;

 private:
  QList<QLayoutItem*> items_;
};

}  // namespace ui
