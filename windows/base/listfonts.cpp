#include "windows/base/listfonts.h"

#include <QApplication>

#include "rules/common/session.h"

namespace {
QString keyOf(ListFont which) { return "font" + QString::number(int(which)); }
}  // namespace

QFont listFont(ListFont which) {
  QFont font = QApplication::font();
  font.setBold(which == ListFont::Heading);
  return FontFromText(iniFile().read("Option", keyOf(which)), font);
}

QFont FontFromText(const QString& text, QFont font) {
  const QStringList parts = text.split(',');
  if (const QString family = parts[0].trimmed(); !family.isEmpty()) font.setFamily(family);
  if (const double size = parts.value(1).toDouble(); size > 0) font.setPointSizeF(size);
  if (parts.size() > 2) font.setBold(parts[2].toInt() == 1);
  if (parts.size() > 3) font.setItalic(parts[3].toInt() == 1);
  return font;
}

QString textOfFont(const QFont& font) {
  return QString("%1,%2,%3,%4")
      .arg(font.family(), QString::number(font.pointSizeF()), QString::number(font.bold()),
           QString::number(font.italic()));
}
