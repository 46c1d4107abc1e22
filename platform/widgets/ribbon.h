#pragma once
#include <QWidget>
#include <memory>

#include "widgets/commandbar.h"

namespace ui {

struct RibbonGroup {
  QString caption;
  QList<Tool> tools;
};
struct RibbonTab {
  QString caption;
  QList<RibbonGroup> groups;
};

/// Tabs of grouped buttons over the main window. Narrow windows draw groups smaller and fold them into a
/// button each. Alt shows key tips; Esc hands the focus back. A folded ribbon drops the page of a clicked tab
/// over the window.
class Ribbon : public QWidget {
  Q_OBJECT
 public:
  explicit Ribbon(QWidget* parent = nullptr);
  ~Ribbon() override;
  void setTabs(const QList<RibbonTab>& tabs);  ///< empty groups and tabs are left out
  const QList<RibbonTab>& tabs() const;
  void setFolded(bool folded);  ///< only the tab captions remain
  void setColour(const QColor& colour);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 signals:
  void triggered(const ui::Tool& tool);
  void escaped();

 protected:
  void resizeEvent(QResizeEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace ui
