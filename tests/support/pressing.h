#pragma once
#include <QAbstractButton>
#include <QtTest>

/// Clicks the window's button that has this caption, with or without its "&", or this tooltip.
inline void press(QWidget& window, QString caption) {
  caption.remove('&');
  for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
    if (button->text().remove('&') == caption || button->toolTip() == caption) return button->click();
  QFAIL(qPrintable("no button " + caption));
}
