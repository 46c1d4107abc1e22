#pragma once
#include <QAbstractButton>
#include <QtTest>

#include "widgets/combolist.h"
#include "widgets/datebox.h"

/// Chooses in a window's drop-down list as the user does: the item with this key, else the one with this
/// text, else the first whose key begins so.
inline void chooseIn(QWidget& window, const char* list, const QString& item) {
  auto* box = window.findChild<ui::ComboList*>(list);
  QVERIFY2(box, list);
  if (!box->selectKey(item) && !box->selectText(item)) {
    const auto found =
        std::ranges::find_if(box->items(), [&](auto& one) { return one.key.startsWith(item); });
    QVERIFY2(found != box->items().end(), qPrintable(item));
    box->setCurrentIndex(int(found - box->items().begin()));
  }
  emit box->chosen(box->current());
}

/// Something else than a box shows, chosen as the user does; false where there is nothing.
inline bool chooseOther(QWidget& box) {
  if (auto* list = qobject_cast<ui::ComboList*>(&box)) {
    for (int i = 0; i < list->count(); ++i)
      if (i != list->currentIndex() && !list->items()[i].heading) {
        list->setCurrentIndex(i);
        emit list->activated(i);
        return true;
      }
    return false;
  }
  if (auto* date = qobject_cast<ui::DateBox*>(&box)) {
    if (!date->date().isValid() || date->isReadOnly()) return false;
    QTest::keyClick(date, Qt::Key_Up);
    return true;
  }
  auto* button = qobject_cast<QAbstractButton*>(&box);
  if (!button || !button->isCheckable() || (button->autoExclusive() && button->isChecked())) return false;
  button->click();
  return true;
}
