#pragma once
#include <QtTest>

#include "widgets/combolist.h"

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
