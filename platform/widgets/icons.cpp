#include "widgets/icons.h"

namespace ui {

QIcon icon(const QString& name) {
  static QHash<QString, QIcon> known;
  const auto found = known.constFind(name);
  if (found != known.constEnd()) return *found;
  const QString file = ":/icons/" + name + ".svg";
  return *known.insert(name, !name.isEmpty() && QFile::exists(file) ? QIcon(file) : QIcon());
}

}  // namespace ui
