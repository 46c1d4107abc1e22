#pragma once
#include <QImage>

class QIODevice;

namespace sys {

/// A picture upright and no larger than `most`, however large a camera made it. A null one when it can't be
/// read; `problem` then tells why.
QImage readPicture(QIODevice& file, QSize most, QString* problem = nullptr);
QImage readPicture(const QString& path, QSize most, QString* problem = nullptr);

}  // namespace sys
