#include <QDir>
#include <QImage>
#include <QPainter>
#include <QPainterPath>

#include "data/school/websites.h"
#include "rules/common/borrowedconnection.h"
#include "rules/common/settings.h"

namespace school {
namespace {

/// Enough to see every card and record with one, and some without.
constexpr int kMostPhotos = 400;

/// Head and shoulders of nobody, 3 by 4.
QImage portrait(Sample& sample, bool male) {
  QImage photo(150, 200, QImage::Format_RGB32);
  photo.fill(QColor::fromHsv(200 + sample.number(20), 70 + sample.number(60), 235));
  QPainter painter(&photo);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  const QColor hair = QColor::fromHsv(20, 120, 30 + sample.number(40));
  const QColor skin = QColor::fromHsv(26, 60 + sample.number(50), 240);
  painter.setBrush(hair);
  painter.drawRoundedRect(QRect(38, 30, 74, male ? 70 : 125), 36, 36);
  painter.setBrush(QColor::fromHsv(sample.number(360), sample.number(110), 250));
  painter.drawEllipse(QPoint(75, 215), 68, 72);
  painter.setBrush(skin);
  painter.drawRoundedRect(QRect(63, 110, 24, 46), 10, 10);
  painter.drawEllipse(QPoint(75, 88), 31, 40);
  painter.setBrush(hair);
  painter.drawChord(QRect(41, 36, 68, 66), 0, 180 * 16);
  return photo;
}

void addPhotos(Sample& sample, const QDir& folder) {
  if (!folder.mkpath("photos")) throw std::runtime_error("cannot make the folder of the photos");
  const sql::Recordset people = sample.db.query(
      "select top (?) name, GioiTinh from (select mahs as name, GioiTinh, 0 as student from udeHosoGV union "
      "all "
      "select mahs, GioiTinh, 1 from udeHoSoSV where mahs like '1%' and isnull(luu, 0) = 0 and stt <> 4) p "
      "order by student, name",
      {kMostPhotos});
  for (const sql::Row person : people)
    if (!portrait(sample, person.flag(1)).save(folder.filePath("photos/" + person.text(0) + ".jpg")))
      throw std::runtime_error("cannot write a photo");
  SetConfig("pathanh", folder.absoluteFilePath("photos"));
}

/// An open book over a river. Cards look for it in the program folder, which is the sample's own.
void addLogo(const QDir& folder) {
  const QColor river(0, 120, 170);
  QImage logo(240, 240, QImage::Format_ARGB32_Premultiplied);
  logo.fill(Qt::transparent);
  QPainter painter(&logo);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(120, 120);
  painter.setPen(QPen(river, 10));
  painter.setBrush(Qt::white);
  painter.drawEllipse(QPoint(), 104, 104);
  for (const int top : {30, 54}) {
    QPainterPath wave(QPointF(-60, top));
    wave.cubicTo(-20, top - 30, 20, top + 30, 60, top);
    painter.strokePath(wave, QPen(river, 11, Qt::SolidLine, Qt::RoundCap));
  }
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(30, 140, 80));
  for (const int side : {-1, 1})
    painter.drawPolygon(QPolygon({{4 * side, -46}, {58 * side, -62}, {58 * side, -8}, {4 * side, 8}}));
  if (!logo.save(folder.filePath("LogoThe.png"))) throw std::runtime_error("cannot write the logo");
}

/// Makes the file of an outside database and gives its path.
QString addOutside(Sample& sample, const QDir& folder, const char* kind,
                   void (*fill)(Sample&, sql::Connection&)) {
  const QString path = folder.absoluteFilePath(QString(kind) + ".db");
  sql::Connection::createFile(path);
  sql::Connection outside({.server = sql::kEmbeddedServer, .database = path});
  sql::Transaction transaction(outside);
  createOutside(outside, kind);
  sample.begin(kind);
  fill(sample, outside);
  transaction.commit();
  return path;
}

void connectTo(const QString& suffix, const QString& path) {
  SetConfig("qelServerSql_Server" + suffix, sql::kEmbeddedServer);
  SetConfig("qelServerSql_Database" + suffix, path);
}

}  // namespace

void addSurroundings(sql::Connection& connection, const QString& folder) {
  const BorrowedConnection borrowed(connection);
  Sample sample(connection, 0, 1);
  sample.begin("photos");
  addPhotos(sample, folder);
  addUserReports(folder);
  addLogo(folder);
  SetConfig("dataTuyenSinh", addOutside(sample, folder, "admissions", addApplications));
  connectTo("DK", addOutside(sample, folder, "portal", addPortal));
  connectTo("TN", addOutside(sample, folder, "moodle", addOnlineTests));
}

}  // namespace school
