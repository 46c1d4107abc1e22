#pragma once
#include <QAbstractButton>
#include <QTest>

#include "grid/grid.h"

// A clerk's hands in the statistics windows.

inline void click(QWidget& window, const QString& caption) {
  for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
    if (button->text() == caption) return button->click();
  QFAIL(qPrintable("no button " + caption));
}

inline void pick(QWidget& window, const char* box, const QString& text) {
  auto* list = window.findChild<ui::ComboList*>(box);
  QVERIFY2(list->selectText(text), qPrintable(text));
  emit list->chosen(list->current());
}

inline grid::Grid& listOf(QWidget& window, const char* name = "Grid") {
  return *window.findChild<grid::Grid*>(name);
}

inline void doubleClick(grid::Grid& list, int row) {
  list.setCurrentCell(row, 2);
  emit list.activated(row, 2);
}
