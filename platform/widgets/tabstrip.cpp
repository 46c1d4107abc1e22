#include "widgets/tabstrip.h"

#include "widgets/commandbar.h"
#include "widgets/icons.h"

namespace ui {

TabStrip::TabStrip(QWidget* parent) : QTabBar(parent) {
  setDrawBase(false);
  setExpanding(false);
  connect(this, &QTabBar::currentChanged, this, [this](int tab) {
    if (tab >= 0) emit chosen(currentKey());
  });
}

int TabStrip::find(const QString& key) const {
  for (int tab = 0; tab < count(); ++tab)
    if (tabData(tab).toString() == key) return tab;
  return -1;
}

void TabStrip::addTab(const QString& key, const QString& caption, const QString& icon) {
  const QSignalBlocker quiet(this);  // the first tab comes to the front before its key is known
  setTabData(QTabBar::addTab(ui::icon(icon), plainCaption(caption)), key);
}

bool TabStrip::select(const QString& key) {
  const int tab = find(key);
  if (tab >= 0) setCurrentIndex(tab);
  return tab >= 0;
}

void TabStrip::setTabShown(const QString& key, bool shown) { setTabVisible(find(key), shown); }

}  // namespace ui
