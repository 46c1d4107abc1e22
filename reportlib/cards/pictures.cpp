#include "reportlib/cards/pictures.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

#include "report/report.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/picturefile.h"
#include "system/machine.h"

namespace cards {

QImage Photos::LoadAnhTheImage(const QString& code, const QByteArray& inRecord, QSize dots) const {
  if (dots.isEmpty()) return {};
  QFile file(GetHinhPath(code, folder_));
  const bool hasFile = !file.fileName().isEmpty();
  if (!hasFile && inRecord.isEmpty()) return {};
  QBuffer stored;
  stored.setData(inRecord);
  QImageReader reader(hasFile ? static_cast<QIODevice*>(&file) : &stored);
  reader.setDecideFormatFromContent(true);
  reader.setAutoTransform(true);
  // It is scaled as it lies in the file, and turned afterwards.
  if (reader.transformation() & QImageIOHandler::TransformationRotate90) dots.transpose();
  if (const QSize whole = reader.size(); whole.isValid()) reader.setScaledSize(whole.boundedTo(dots));
  const QImage photo = reader.read();
  if (photo.isNull())
    qWarning("Không đọc được ảnh của %s: %s", qUtf8Printable(code), qUtf8Printable(reader.errorString()));
  return photo;
}

QImage cardLogo() {
  const QString name = sys::appFolder() + "LogoThe";
  return report::loadPicture(QFile::exists(name + ".Gif") ? name + ".Gif" : TimFileAnh(name));
}

QImage cardBackground(const QString& path) {
  if (const QImage chosen = report::loadPicture(path); !chosen.isNull()) return chosen;
  QImage wash(500, 214, QImage::Format_RGB32);
  QLinearGradient colours(0, 0, wash.width(), wash.height());
  colours.setColorAt(0, Qt::white);
  colours.setColorAt(1, QColor(220, 234, 246));
  QPainter(&wash).fillRect(wash.rect(), colours);
  return wash;
}

QImage emblem(const QColor& colour) {
  QImage cap(200, 160, QImage::Format_ARGB32_Premultiplied);
  cap.fill(Qt::transparent);
  QPainter painter(&cap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setBrush(colour);
  painter.setPen(QPen(Qt::white, 4));
  painter.drawRoundedRect(QRect(54, 70, 92, 62), 40, 18);
  painter.drawPolygon(QPolygon({{100, 26}, {192, 64}, {100, 102}, {8, 64}}));
  painter.setPen(QPen(colour, 5, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(172, 68, 172, 112);
  painter.drawEllipse(QPoint(172, 118), 4, 7);
  return cap;
}

}  // namespace cards
