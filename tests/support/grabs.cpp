#include "tests/support/grabs.h"

#include <QApplication>
#include <QDir>
#include <QWidget>

void grab(QWidget& window, const QString& name) {
  const QString folder = qEnvironmentVariable("VELMORAN_GRABS");
  if (folder.isEmpty()) return;
  QDir().mkpath(folder);
  QApplication::processEvents();
  window.grab().save(folder + '/' + name + ".png");
}
