#pragma once
#include <QColor>
#include <QVariant>

namespace ui {

struct Node {
  QString key;
  QString caption;
  QString icon;
  QColor colour;
  bool bold = false;
  QVariant tag;
  bool hasChildren = false;  ///< asked for when the node is opened the first time
};

}  // namespace ui
