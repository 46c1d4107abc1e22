#pragma once
#include <QString>

class QWidget;

/// With VELMORAN_GRABS set to a folder, leaves a picture of a window there to look at.
void grab(QWidget& window, const QString& name);
