#pragma once
#include <QImage>

#include "rules/common/settings.h"

namespace cards {

/// The photos of one print.
class Photos {
 public:
  /// The person's file, else what the record holds; upright, and read with no more than `dots`, however large
  /// a camera made it. A null picture for one that is missing or damaged, and for a card without a photo.
  QImage LoadAnhTheImage(const QString& code, const QByteArray& inRecord, QSize dots) const;

 private:
  QString folder_ = GetConfig("pathanh");
};

/// "LogoThe.Gif" of the program folder, or a picture of that name in another format.
QImage cardLogo();
/// The picture of a file that the user chose; a pale wash where there is none to be read.
QImage cardBackground(const QString& path);
/// A graduate's cap, for the models that don't print the school's logo.
QImage emblem(const QColor& colour);

}  // namespace cards
