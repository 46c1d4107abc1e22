#include "system/savefile.h"

#include <QDir>
#include <QSaveFile>

namespace sys {

namespace {

/// A disk that fills takes the first part of a large piece without a word; asked for the rest, it says so.
class WholeFile : public QSaveFile {
  using QSaveFile::QSaveFile;
  qint64 writeData(const char* data, qint64 length) override {
    for (qint64 done = 0; done < length;) {
      const qint64 part = QSaveFile::writeData(data + done, length - done);
      if (part <= 0) return -1;
      done += part;
    }
    return length;
  }
};

QString reason(const QSaveFile& file) {
  const QFileInfo target(file.fileName());
  if (!target.dir().exists()) return "thư mục không tồn tại.";
  if (target.isDir()) return "đó là một thư mục.";
  if (file.error() == QFileDevice::PermissionsError) return "không có quyền ghi vào đây.";
  return QStringLiteral("ổ đĩa đầy hoặc bị lỗi (%1).").arg(file.errorString());
}

}  // namespace

void saveFile(const QString& path, const std::function<void(QIODevice&)>& write) {
  WholeFile file(path);
  bool written = file.open(QIODevice::WriteOnly);
  if (written) {
    write(file);
    // `commit` alone overlooks a piece that found no room.
    written = file.error() == QFileDevice::NoError && file.flush() && file.commit();
  }
  if (!written)
    throw std::runtime_error(QStringLiteral("Không ghi được tập tin \"%1\": %2")
                                 .arg(QDir::toNativeSeparators(path), reason(file))
                                 .toStdString());
}

}  // namespace sys
