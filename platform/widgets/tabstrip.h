#pragma once
#include <QTabBar>

namespace ui {

/// A row of tabs that are known by key. What a tab shows is the window's own affair.
class TabStrip : public QTabBar {
  Q_OBJECT
 public:
  explicit TabStrip(QWidget* parent = nullptr);

  void addTab(const QString& key, const QString& caption, const QString& icon = {});
  QString currentKey() const { return tabData(currentIndex()).toString(); }
  /// False when there is no such tab.
  bool select(const QString& key);
  void setTabShown(const QString& key, bool shown);

 signals:
  void chosen(const QString& key);  ///< whenever another tab comes to the front

 private:
  int find(const QString& key) const;
};

}  // namespace ui
