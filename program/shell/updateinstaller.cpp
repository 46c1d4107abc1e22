#include "program/shell/updateinstaller.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "program/common/session.h"
#include "system/download.h"
#include "system/signature.h"

namespace shell {

QString fetchInstaller(const QString& address, const QString& folder,
                       const std::function<bool(qint64, qint64)>& progress) {
  const QString publicKey = iniFile().read("Update", "PublicKey");
  if (publicKey.isEmpty())
    throw std::runtime_error(
        "Máy này chưa có khóa công khai để kiểm tra bản nâng cấp (mục [Update], PublicKey trong "
        "Velmoran.ini).");
  const QString name = QFileInfo(QUrl(address).path()).fileName();
  const QString installer = QDir(folder).filePath(name.isEmpty() ? "VelmoranIns.exe" : name);
  const QString signatureFile = installer + ".sig";
  if (!sys::download(address, installer, progress)) return {};

  QString signature;
  try {
    sys::download(address + ".sig", signatureFile);
    QFile file(signatureFile);
    if (file.open(QIODevice::ReadOnly)) signature = QString::fromLatin1(file.read(1000)).trimmed();
  } catch (const std::runtime_error&) {
    // Told below: without its signature the installer is as good as a foreign one.
  }
  QFile::remove(signatureFile);
  if (sys::isSignedBy(publicKey, installer, signature)) return installer;
  QFile::remove(installer);
  throw std::runtime_error("Bản nâng cấp không có chữ ký đúng của nhà trường, không được cài đặt.");
}

}  // namespace shell
