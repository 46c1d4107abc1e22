#pragma once
#include <QToolButton>

#include "widgets/ribbon.h"

namespace ui {

/// One group of the ribbon. It is drawn in three ways, from the roomiest to the narrowest.
class RibbonPanel : public QWidget {
  Q_OBJECT
 public:
  enum class Look : quint8 { Large, Small, Folded };

  RibbonPanel(const RibbonGroup& group, QWidget* parent);
  int widthFor(Look look) const { return widths_[size_t(look)]; }
  void setLook(Look look);
  /// The buttons that can be seen now, for the key tips.
  QList<QToolButton*> buttons() const;

  static int heightFor(const QFontMetrics& metrics);

 signals:
  void triggered(const ui::Tool& tool);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QToolButton* makeButton(const Tool& tool);
  void dress(QToolButton* button, const QString& caption, bool large) const;
  int arrange(Look look, bool measureOnly);

  RibbonGroup group_;
  QList<QToolButton*> tools_;
  QToolButton* folded_;
  std::array<int, 3> widths_;
};

}  // namespace ui
