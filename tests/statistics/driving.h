#pragma once
#include <QAbstractButton>

#include "grid/grid.h"
#include "tests/support/choosing.h"

// A clerk's hands in the statistics windows.

inline void click(QWidget& window, const QString& caption) {
  for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
    if (button->text() == caption) return button->click();
  QFAIL(qPrintable("no button " + caption));
}

inline grid::Grid& listOf(QWidget& window, const char* name = "Grid") {
  return *window.findChild<grid::Grid*>(name);
}

inline void doubleClick(grid::Grid& list, int row) {
  list.setCurrentCell(row, 2);
  emit list.activated(row, 2);
}
