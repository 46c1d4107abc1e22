#include "rules/administration/updateinstaller.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "system/download.h"
#include "system/signature.h"

namespace administration {
namespace {

using Progress = std::function<bool(qint64, qint64)>;

bool fetch(const QString& address, const QString& file, const Progress& progress = {}) {
  if (address.startsWith("http", Qt::CaseInsensitive)) return sys::download(address, file, progress);
  if (!QFile::exists(address)) throw Refusal("Không tìm thấy file.");
  QFile source(address);
  if (!source.copy(file)) throw std::runtime_error(source.errorString().toStdString());
  return true;
}

}  // namespace

QString fetchInstaller(const QString& address, const QString& folder, const Progress& progress) {
  const QString publicKey = iniFile().read("Update", "PublicKey");
  if (publicKey.isEmpty())
    throw Refusal(
        "Máy này chưa có khóa công khai để kiểm tra bản nâng cấp (mục [Update], PublicKey trong "
        "Velmoran.ini).");
  const QString name = QFileInfo(QUrl(address).path()).fileName();
  const QString installer = QDir(folder).filePath(name.isEmpty() ? "VelmoranIns.exe" : name);
  const QString signatureFile = installer + ".sig";
  if (!fetch(address, installer, progress)) return {};

  QString signature;
  try {
    fetch(address + ".sig", signatureFile);
    QFile file(signatureFile);
    if (file.open(QIODevice::ReadOnly)) signature = QString::fromLatin1(file.read(1000)).trimmed();
  } catch (const std::runtime_error&) {
    // Told below: without its signature the installer is as good as a foreign one.
  }
  QFile::remove(signatureFile);
  if (sys::isSignedBy(publicKey, installer, signature)) return installer;
  QFile::remove(installer);
  throw Refusal("Bản nâng cấp không có chữ ký đúng của nhà trường, không được cài đặt.");
}

}  // namespace administration
