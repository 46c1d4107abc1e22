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

/// Tabs of grouped buttons over the main window. Narrow windows fold groups into a button each. Alt shows key
/// tips; Esc hands the focus back.
class Ribbon : public QWidget {
  Q_OBJECT
 public:
  explicit Ribbon(QWidget* parent = nullptr);
  ~Ribbon() override;
  void setTabs(const QList<RibbonTab>& tabs);  ///< empty groups and tabs are left out
  const QList<RibbonTab>& tabs() const;
  void setCurrentTab(int index);
  void setFolded(bool folded);  ///< only the tab captions remain
  void setColour(const QColor& colour);

 signals:
  void triggered(const ui::Tool& tool);
  void foldedChanged(bool folded);
  void escaped();

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace ui
