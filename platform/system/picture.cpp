#include "system/picture.h"

#include <QFile>
#include <QImageReader>

namespace sys {

QImage readPicture(QIODevice& file, QSize most, QString* problem) {
  QImageReader reader(&file);
  reader.setDecideFormatFromContent(true);
  reader.setAutoTransform(true);
  // It is scaled as it lies in the file, and turned afterwards.
  if (reader.transformation() & QImageIOHandler::TransformationRotate90) most.transpose();
  if (const QSize whole = reader.size(); whole.width() > most.width() || whole.height() > most.height())
    reader.setScaledSize(whole.scaled(most, Qt::KeepAspectRatio));
  const QImage picture = reader.read();
  if (picture.isNull() && problem) *problem = reader.errorString();
  return picture;
}

QImage readPicture(const QString& path, QSize most, QString* problem) {
  QFile file(path);
  return readPicture(file, most, problem);
}

}  // namespace sys
