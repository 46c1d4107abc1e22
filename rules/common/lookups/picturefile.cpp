#include "rules/common/lookups/picturefile.h"

#include <QFile>
#include <QFileInfo>

QString TimFileAnh(const QString& path) {
  for (const char* extension : {".gif", ".jpg", ".bmp", ".png", ".GIF", ".JPG", ".BMP", ".PNG"})
    if (const QString file = path + extension; QFileInfo(file).isFile()) return file;
  return {};
}

std::optional<QString> setPictureAside(const QString& file) {
  QString kept = file + ".bak";
  for (int earlier = 1; QFileInfo::exists(kept); ++earlier) kept = file + QString(".%1.bak").arg(earlier);
  return QFile::rename(file, kept) ? std::optional(kept) : std::nullopt;
}
