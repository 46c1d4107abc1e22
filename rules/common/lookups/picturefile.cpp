#include "rules/common/lookups/picturefile.h"

#include <QFileInfo>

QString TimFileAnh(const QString& path) {
  for (const char* extension : {".gif", ".jpg", ".bmp", ".png", ".GIF", ".JPG", ".BMP", ".PNG"})
    if (const QString file = path + extension; QFileInfo(file).isFile()) return file;
  return {};
}
