#include "tests/support/grabs.h"

#include <QApplication>
#include <QWidget>

void grab(QWidget& window, const QString& name) {
  const QString folder = qEnvironmentVariable("VELMORAN_GRABS");
  if (folder.isEmpty()) return;
  QApplication::processEvents();
  window.grab().save(folder + '/' + name + ".png");
}
