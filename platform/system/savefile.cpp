#include "system/savefile.h"

#include <unistd.h>

#include <QDir>
#include <QSaveFile>
#include <QStorageInfo>
#include <cerrno>

namespace sys {

namespace {

/// A disk that fills takes the first part of a large piece without a word; asked for the rest, it says so.
class WholeFile : public QSaveFile {
 public:
  using QSaveFile::QSaveFile;
  /// The first failure to write, which what is tried afterwards would hide.
  QString failure;

  /// Writes what still waits, which may fail as well.
  bool seek(qint64 place) override { return noted(QSaveFile::seek(place)); }

 private:
  qint64 writeData(const char* data, qint64 length) override {
    for (qint64 done = 0; done < length;) {
      const qint64 part = QSaveFile::writeData(data + done, length - done);
      if (!noted(part > 0)) return -1;
      done += part;
    }
    return length;
  }

  bool noted(bool done) {
    if (!done && failure.isEmpty()) failure = errorString();
    return done;
  }
};

QString reason(const WholeFile& file) {
  const QFileInfo target(file.fileName());
  if (!target.dir().exists()) return "thư mục không tồn tại.";
  if (target.isDir()) return "đó là một thư mục.";
  if (!QFileInfo(target.path()).isWritable() || (target.exists() && !target.isWritable()))
    return "không có quyền ghi vào đây.";
  if (QStorageInfo(target.path()).bytesAvailable() == 0) return "ổ đĩa đã đầy.";
  return QStringLiteral("ổ đĩa đầy hoặc bị lỗi (%1).")
      .arg(file.failure.isEmpty() ? file.errorString() : file.failure);
}

}  // namespace

void saveFile(const QString& path, const std::function<void(QIODevice&)>& write) {
  WholeFile file(path);
  bool written = file.open(QIODevice::WriteOnly);
  if (written) {
    try {
      write(file);
    } catch (...) {
      if (file.failure.isEmpty()) throw;
      // Whoever packs a file only sees that it can't go on; the disk knows why.
    }
    if (file.failure.isEmpty()) file.failure = syncFile(file);
    written = file.failure.isEmpty() && file.commit();
  }
  if (!written)
    throw std::runtime_error(QStringLiteral("Không ghi được tập tin \"%1\": %2")
                                 .arg(QDir::toNativeSeparators(path), reason(file))
                                 .toStdString());
}

QString syncFile(QFileDevice& file) {
  if (!file.flush()) return file.errorString();
  int failure = 0;
  do failure = fdatasync(file.handle()) == 0 ? 0 : errno;
  while (failure == EINTR);
  // Some places can't sync. EROFS isn't their answer: it comes from a disk that was closed after a fault.
  const bool cant = failure == EINVAL || failure == ENOSYS || failure == EOPNOTSUPP;
  return failure == 0 || cant ? QString() : qt_error_string(failure);
}

}  // namespace sys
