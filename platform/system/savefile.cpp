#include "system/savefile.h"

#include <QDir>
#include <QSaveFile>

namespace sys {

namespace {

QString reason(const QSaveFile& file) {
  const QFileInfo target(file.fileName());
  if (!target.dir().exists()) return "thư mục không tồn tại.";
  if (target.isDir()) return "đó là một thư mục.";
  if (file.error() == QFileDevice::PermissionsError) return "không có quyền ghi vào đây.";
  return QStringLiteral("ổ đĩa đầy hoặc bị lỗi (%1).").arg(file.errorString());
}

}  // namespace

void saveFile(const QString& path, const std::function<void(QIODevice&)>& write) {
  QSaveFile file(path);
  bool written = file.open(QIODevice::WriteOnly);
  if (written) {
    write(file);
    written = file.flush() && file.commit();  // `commit` itself overlooks that the last piece found no room
  }
  if (!written)
    throw std::runtime_error(QStringLiteral("Không ghi được tập tin \"%1\": %2")
                                 .arg(QDir::toNativeSeparators(path), reason(file))
                                 .toStdString());
}

}  // namespace sys
