#include "rules/common/backup/backupzip.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <filesystem>

#include "system/savefile.h"
#include "ziplib/unzipfiles.h"
#include "ziplib/zipfiles.h"

bool ZipFile(const QString& archive, const QString& file, const ZipProgress& progress) {
  ZipFiles zip;
  zip.ZipFileName = archive;
  zip.Progress = progress;
  zip.AddFile(file);
  if (zip.MakeZipFile() != ArchiveCode::Ok) return false;
  UnzipFiles check;
  check.TestZip = true;
  if (check.Unzip(archive) == ArchiveCode::Ok) return true;
  QFile::remove(archive);
  return false;
}

namespace {

/// Copies a file and reads the copy again. Says what went wrong, and then leaves no copy.
QString copyChecked(const QString& from, const QString& to) {
  QFile source(from), copy(to);
  if (!source.open(QIODevice::ReadOnly)) return source.errorString();
  if (!copy.open(QIODevice::WriteOnly)) return copy.errorString();
  QCryptographicHash sent(QCryptographicHash::Blake2b_256), kept(QCryptographicHash::Blake2b_256);
  constexpr qint64 kAtOnce = 1 << 20;
  for (QByteArray part = source.read(kAtOnce); !part.isEmpty(); part = source.read(kAtOnce)) {
    sent.addData(part);
    if (copy.write(part) != part.size()) break;
  }
  const QString lost = sys::syncFile(copy);
  QString problem = source.error() != QFile::NoError ? source.errorString()
                    : copy.error() != QFile::NoError ? copy.errorString()
                                                     : lost;
  copy.close();
  if (problem.isEmpty() &&
      !(copy.open(QIODevice::ReadOnly) && kept.addData(&copy) && kept.result() == sent.result()))
    problem = "Bản sao không giống tệp sao lưu";
  if (!problem.isEmpty()) copy.remove();
  return problem;
}

}  // namespace

PackedBackup ZipBackup(const QString& sharedFolder, const QString& targetFolder, const QString& baseName,
                       const ZipProgress& progress, bool compress) {
  const QString unpacked = QDir(targetFolder).filePath(baseName + ".bak");
  const QString archive = QDir(targetFolder).filePath(baseName + ".zip");
  const QString shared = QDir(sharedFolder).filePath(baseName + ".bak");
  const QString source = QFile::exists(shared) ? shared : unpacked;
  if (!QFile::exists(source)) return {.problem = "Không thấy tệp sao lưu " + baseName + ".bak"};

  if (compress && ZipFile(archive, source, progress)) {
    QFile::remove(source);
    return {.zipped = true, .path = archive};
  }
  const QString problem = compress ? ZipFiles().GetLastMessage().trimmed() : QString();
  if (QFileInfo(source) == QFileInfo(unpacked)) return {.path = source, .problem = problem};

  // The copy gets its name when it is whole, so that it never spoils an older backup.
  const QString part = unpacked + ".part";
  std::error_code failure;
  if (const QString broken = copyChecked(source, part); !broken.isEmpty())
    return {.path = source, .problem = (problem + "\n" + broken).trimmed()};
  std::filesystem::rename(part.toStdU16String(), unpacked.toStdU16String(), failure);
  if (failure)
    return {.path = source,
            .problem = (problem + "\n" + QString::fromLocal8Bit(failure.message())).trimmed()};
  QFile::remove(source);
  return {.path = unpacked, .problem = problem};
}
