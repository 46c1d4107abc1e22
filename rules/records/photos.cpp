#include "rules/records/photos.h"

#include <QBuffer>
#include <QDir>
#include <QPainter>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/picturefile.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/photofiles.h"
#include "rules/records/access.h"
#include "rules/records/personalrecord.h"
#include "system/picture.h"
#include "system/savefile.h"

namespace records {
namespace {

constexpr QSize kLargest(800, 1200);
constexpr int kQuality = 90;

/// Without its ending; empty when the photo has no place in the folder.
QString fileOf(const QString& code) {
  const QString folder = GetConfig("pathanh"), place = photoPlaces(code).value(0);
  if (folder.isEmpty() || place.isEmpty()) return {};
  const QFileInfo found(GetHinhPath(code));
  // One that lies beside the folder of an applicant's group may be of another year.
  return found.exists() && !place.contains('/') ? found.dir().filePath(found.completeBaseName())
                                                : QDir(folder).filePath(place);
}

/// A JPEG would have black where a picture is transparent.
QImage onWhite(const QImage& picture) {
  QImage whole(picture.size(), QImage::Format_RGB32);
  whole.fill(Qt::white);
  QPainter(&whole).drawImage(0, 0, picture);
  return whole;
}

}  // namespace

QImage photoOf(const QString& code) {
  if (const QString file = GetHinhPath(code); !file.isEmpty()) return sys::readPicture(file, kLargest);
  return QImage::fromData(db().value("select anh from " + tableOf(code) + " where mahs = ?", {code}).blob());
}

QImage readPhoto(const QString& path) {
  const QImage photo = sys::readPicture(path, kLargest);
  if (photo.isNull()) throw Refusal("Không đọc được ảnh, tệp bị hỏng hoặc không phải là ảnh: " + path);
  return photo;
}

void storePhoto(const QString& code, const QImage& photo) {
  QBuffer picture;
  if (!onWhite(photo).save(&picture, "JPG", kQuality)) throw Refusal("Không lưu được ảnh.");
  sql::Transaction transaction(db());
  requireRecord(code);
  commandOf(code) == kStudentList ? holdStudents({code}) : refuseWithout(kStaffTable, "mahs", code);
  const QString file = fileOf(code);
  if (file.isEmpty()) {
    db().exec("update " + tableOf(code) + " set anh = ? where mahs = ?", {picture.data(), code});
    transaction.commit();
    return;
  }
  const QString old = TimFileAnh(file);
  if (!old.isEmpty() && isPhotoOfOthers(code, GetConfig("pathanh"), old))
    throw Refusal("Ảnh này là của người khác có cùng số hồ sơ. Hãy sửa số hồ sơ trước.");
  QDir().mkpath(QFileInfo(file).path());
  const std::optional<QString> kept = old.isEmpty() ? std::nullopt : setPictureAside(old);
  if (!old.isEmpty() && !kept) throw Refusal("Không thay được ảnh " + old);
  try {
    sys::saveFile(file + ".jpg", [&](QIODevice& out) { out.write(picture.data()); });
  } catch (...) {
    if (kept) QFile::rename(*kept, old);
    throw;
  }
}

void removePhoto(const QString& code) {
  sql::Transaction transaction(db());
  requireRecord(code);
  db().exec("update " + tableOf(code) + " set anh = null where mahs = ?", {code});
  transaction.commit();
}

}  // namespace records
