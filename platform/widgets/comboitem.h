#pragma once
#include <QList>
#include <QStringList>

namespace ui {

/// One line of a drop-down list: what is shown, the key and the number behind it, more columns when it has
/// them.
struct ComboItem {
  QString text;
  QString key;
  int number = 0;
  QStringList more;      ///< texts of the further columns
  bool heading = false;  ///< names a group; cannot be chosen
  int level = 0;         ///< lines of a higher level belong to the line above them; -1 stands over all others
};
using ComboItems = QList<ComboItem>;

}  // namespace ui
