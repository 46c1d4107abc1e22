#include "rules/records/photos.h"

#include <QBuffer>
#include <QImageReader>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/texts/texts.h"
#include "rules/records/access.h"
#include "rules/records/personalrecord.h"
#include "system/savefile.h"

namespace records {
namespace {

constexpr QSize kLargest(800, 1200);
constexpr int kQuality = 90;
constexpr char kKept[] = ".bak";

/// Without its ending; empty when the photo has no place in the folder.
QString fileOf(const QString& code) {
  if (const QFileInfo found(GetHinhPath(code)); found.exists())
    return found.dir().filePath(found.completeBaseName());
  const QString folder = GetConfig("pathanh", {}, Scope::User);
  const QString name = code.size() != kStudentCode ? code
                       : isApplicant(code)         ? GetHoSoSV(code).fileNumber
                                                   : StripAccents(GetMaSV(code));
  // A student number is whatever somebody typed: it must not lead out of the folder.
  static const QRegularExpression plain(R"(^\w[\w.-]*$)");
  return folder.isEmpty() || !plain.match(name).hasMatch() ? QString() : QDir(folder).filePath(name);
}

/// Keeps a file, if there is one, as ".bak".
bool setAside(const QString& file) {
  if (file.isEmpty()) return true;
  QFile::remove(file + kKept);
  return QFile::rename(file, file + kKept);
}

}  // namespace

QImage photoOf(const QString& code) {
  if (const QString file = GetHinhPath(code); !file.isEmpty()) return QImage(file);
  return QImage::fromData(db().value("select anh from " + tableOf(code) + " where mahs = ?", {code}).blob());
}

QImage readPhoto(const QString& path) {
  QImageReader reader(path);
  reader.setAutoTransform(true);
  const QImage photo = reader.read();
  if (photo.isNull()) throw Refusal("Không đọc được ảnh, tệp bị hỏng hoặc không phải là ảnh: " + path);
  return photo.width() > kLargest.width() || photo.height() > kLargest.height()
             ? photo.scaled(kLargest, Qt::KeepAspectRatio, Qt::SmoothTransformation)
             : photo;
}

void storePhoto(const QString& code, const QImage& photo) {
  QBuffer picture;
  if (!photo.save(&picture, "JPG", kQuality)) throw Refusal("Không lưu được ảnh.");
  sql::Transaction transaction(db());
  requireRecord(code);
  commandOf(code) == kStudentList ? holdStudents({code}) : refuseWithout(kStaffTable, "mahs", code);
  const QString file = fileOf(code);
  if (file.isEmpty()) {
    db().exec("update " + tableOf(code) + " set anh = ? where mahs = ?", {picture.data(), code});
    transaction.commit();
    return;
  }
  const QString old = GetHinhPath(code);
  if (!setAside(old)) throw Refusal("Không thay được ảnh " + old);
  try {
    sys::saveFile(file + ".jpg", [&](QIODevice& out) { out.write(picture.data()); });
  } catch (...) {
    if (!old.isEmpty()) QFile::rename(old + kKept, old);
    throw;
  }
}

void removePhoto(const QString& code) {
  sql::Transaction transaction(db());
  requireRecord(code);
  db().exec("update " + tableOf(code) + " set anh = null where mahs = ?", {code});
  transaction.commit();
}

MovingPhotos::MovingPhotos(const QStringList& codes) {
  const QString folder = GetConfig("pathanh", {}, Scope::User);
  for (const QString& code : codes)
    if (const QString file = GetHinhPath(code, folder); !file.isEmpty()) files_.insert(code, file);
}

QStringList MovingPhotos::follow(const QHash<QString, QString>& newCodes) const {
  QStringList stayed;
  for (const auto& [from, file] : files_.asKeyValueRange()) {
    if (!newCodes.contains(from)) continue;
    const QString to = newCodes[from], found = GetHinhPath(to), place = fileOf(to);
    if (found == file || place.isEmpty()) continue;
    // Whoever gets a freed code must not get the face too.
    const bool freed = QFileInfo(file).completeBaseName() == from && GetHoSoSV(from).code.isEmpty();
    const QString target = place + '.' + QFileInfo(file).suffix();
    if (!setAside(found) || !(freed ? QFile::rename(file, target) : QFile::copy(file, target)))
      stayed += "Chưa chuyển được ảnh " + file + " sang mã " + to;
  }
  return stayed;
}

}  // namespace records
