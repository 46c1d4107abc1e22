#include "system/signature.h"

#include <sodium.h>

#include <QFile>

namespace sys {

bool isSignedBy(const QString& publicKey, const QString& file, const QString& signature) {
  const QByteArray key = QByteArray::fromBase64(publicKey.toLatin1());
  const QByteArray mark = QByteArray::fromBase64(signature.toLatin1());
  if (key.size() != crypto_sign_PUBLICKEYBYTES || mark.size() != crypto_sign_BYTES || sodium_init() < 0)
    return false;
  QFile content(file);
  if (!content.open(QIODevice::ReadOnly)) return false;
  const uchar* bytes =
      content.size() > 0 ? content.map(0, content.size()) : reinterpret_cast<const uchar*>("");
  return bytes && crypto_sign_verify_detached(reinterpret_cast<const uchar*>(mark.constData()), bytes,
                                              quint64(content.size()),
                                              reinterpret_cast<const uchar*>(key.constData())) == 0;
}

}  // namespace sys
