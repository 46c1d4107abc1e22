#include "rules/common/persons/photofiles.h"

#include <QDir>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/picturefile.h"

namespace {

/// Without a number the photo belongs in the record.
bool putIntoRecord(const QString& student, const QString& file) try {
  QFile picture(file);
  if (!picture.open(QFile::ReadOnly)) return false;
  db().exec("update udeHoSoSV set anh = ? where mahs = ?", {picture.readAll(), student});
  return setPictureAside(file).has_value();
} catch (const sql::Error&) {
  return false;
}

/// For the record that somebody leaves behind with another number, when his own took the photo along.
void leaveCopy(const QString& person, const QString& folder, const QString& file) {
  const QString place = GetHoSoSV(person).code.isEmpty() ? QString() : photoPlaces(person).value(0);
  if (!place.isEmpty() && GetHinhPath(person, folder).isEmpty())
    QFile::copy(file, QDir(folder).filePath(place) + '.' + QFileInfo(file).suffix());
}

bool putInto(const QString& folder, const QString& place, const QString& person, const QString& file,
             const QString& ending) {
  const QString target = QDir(folder).filePath(place), old = TimFileAnh(target);
  if (!old.isEmpty() && (isPhotoOfOthers(person, folder, old) || !setPictureAside(old))) return false;
  QDir().mkpath(QFileInfo(target).path());
  return QFile::rename(file, target + '.' + ending);
}

}  // namespace

bool isPhotoOfOthers(const QString& person, const QString& folder, const QString& file) {
  const double number = QFileInfo(file).completeBaseName().toDouble();
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where mahs <> ? and sohs > 0 and sohs = ?", {person, number}))
    if (GetHinhPath(row.text(0).trimmed(), folder) == file) return true;
  return false;
}

PhotoFiles::PhotoFiles(const QStringList& people) {
  for (const QString& person : people)
    if (const QStringList places = photoPlaces(person); !places.isEmpty()) places_.insert(person, places);
  const QString chosen = GetConfig("pathanh"), folder = QDir(chosen).canonicalPath();
  if (places_.isEmpty() || chosen.isEmpty()) return;
  if (folder.isEmpty()) {
    outOfReach_ = chosen;
    return;
  }
  for (const QString& person : places_.keys())
    if (const QString file = GetHinhPath(person, folder); !file.isEmpty())
      photos_.append({person, folder, file});
}

QString PhotoFiles::unreached() const {
  return "Máy này không mở được thư mục ảnh " + outOfReach_ + ": ảnh cũ có thể còn ở đó.";
}

QSet<QString> PhotoFiles::sharedFiles(const QStringList& owners) const {
  QHash<double, QStringList> files;  // by file number
  for (const Photo& photo : photos_)
    if (const QFileInfo file(photo.file); file.path() == photo.folder)
      files[file.completeBaseName().toDouble()] += photo.file;
  files.remove(0);
  const QList<double> numbers = files.keys();
  QSet<QString> shared;
  for (const sql::InList& some : sql::inLists(sql::Params(numbers.begin(), numbers.end())))
    for (const sql::Row row :
         db().query("select mahs, masv, sohs from udeHoSoSV where sohs in " + some.sql, some.values))
      if (const QString code = row.text(0).trimmed();
          !owners.contains(code) && (isApplicant(code) || GetMaSVFromRs(row).isEmpty()))
        for (const QString& file : files.value(row.number(2))) shared += file;
  return shared;
}

QStringList PhotoFiles::follow(const QHash<QString, QString>& newCodes) const {
  QStringList problems;
  const auto isRenamed = [&](const QString& person) {
    return newCodes.contains(person) && photoPlaces(newCodes[person]) != places_[person];
  };
  if (!outOfReach_.isEmpty() && std::ranges::any_of(places_.keys(), isRenamed)) problems += unreached();

  struct Step {
    Photo photo;
    QString parked, place;
  };
  QList<Step> steps;
  const QSet<QString> shared = sharedFiles(newCodes.values());
  const auto stayed = [&](const Photo& photo) {
    problems += "Chưa chuyển được ảnh " + photo.file + " sang mã " + newCodes[photo.person];
  };
  // All leave their places before the first one takes a new place: numbers may move on from one to the next.
  for (const Photo& photo : photos_) {
    if (!isRenamed(photo.person)) continue;
    const QString to = newCodes[photo.person], place = photoPlaces(to).value(0);
    if (GetHinhPath(to, photo.folder) == photo.file) {
      leaveCopy(photo.person, photo.folder, photo.file);
      continue;
    }
    // Whoever moves to another major leaves a record behind.
    const bool isNeeded =
        shared.contains(photo.file) ||
        (!GetHoSoSV(photo.person).code.isEmpty() && GetHinhPath(photo.person, photo.folder) == photo.file);
    const QString parked = photo.file + ".moving";
    if (isNeeded ? QFile::copy(photo.file, parked) : QFile::rename(photo.file, parked))
      steps.append({photo, parked, place});
    else
      stayed(photo);
  }
  for (const auto& [photo, parked, place] : std::as_const(steps)) {
    if (place.isEmpty()
            ? putIntoRecord(newCodes[photo.person], parked)
            : putInto(photo.folder, place, newCodes[photo.person], parked, QFileInfo(photo.file).suffix()))
      continue;
    QFile::rename(parked, photo.file);
    stayed(photo);
  }
  return problems;
}

QStringList PhotoFiles::setAside(const QStringList& heirs) const {
  QStringList problems;
  if (!outOfReach_.isEmpty()) problems += unreached();
  const QSet<QString> shared = sharedFiles({});
  const auto isInherited = [&](const Photo& photo) {
    return std::ranges::any_of(
        heirs, [&](const QString& heir) { return GetHinhPath(heir, photo.folder) == photo.file; });
  };
  for (const Photo& photo : photos_)
    if (!shared.contains(photo.file) && !isInherited(photo) && !setPictureAside(photo.file))
      problems += "Chưa cất được ảnh của hồ sơ đã xoá: " + photo.file;
  return problems;
}
