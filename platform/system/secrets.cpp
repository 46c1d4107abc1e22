#include "system/secrets.h"

#include <sodium.h>

#include <QFile>
#include <QTemporaryFile>
#include <stdexcept>

namespace sys {
namespace {

// A login takes some tenths of a second on an office machine; whoever tries a million passwords needs days.
constexpr unsigned long long kRounds = 3;
constexpr size_t kMemory = size_t(64) << 20;

void start() {
  if (sodium_init() < 0) throw std::runtime_error("Không khởi động được thư viện mã hóa");
}

/// Keyboards write the same Vietnamese letter in one sign or in several.
QByteArray bytesOf(const QString& password) {
  return password.normalized(QString::NormalizationForm_C).toUtf8();
}

const unsigned char* raw(const QByteArray& bytes) {
  return reinterpret_cast<const unsigned char*>(bytes.constData());
}
unsigned char* raw(QByteArray& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

QByteArray randomBytes(int count) {
  QByteArray bytes(count, Qt::Uninitialized);
  randombytes_buf(bytes.data(), size_t(count));
  return bytes;
}

}  // namespace

QString hashPassword(const QString& password) {
  start();
  const QByteArray plain = bytesOf(password);
  char hash[crypto_pwhash_STRBYTES];
  if (crypto_pwhash_str(hash, plain.constData(), size_t(plain.size()), kRounds, kMemory) != 0)
    throw std::runtime_error("Không đủ bộ nhớ để mã hóa mật khẩu");
  return QString::fromLatin1(hash);
}

bool checkPassword(const QString& password, const QString& hash) {
  if (password.isEmpty()) return false;
  if (!hash.startsWith(crypto_pwhash_STRPREFIX)) {
    hashPassword(password);
    return false;
  }
  start();
  const QByteArray plain = bytesOf(password);
  return crypto_pwhash_str_verify(hash.trimmed().toLatin1().constData(), plain.constData(),
                                  size_t(plain.size())) == 0;
}

QString randomPassword(int length) {
  start();
  constexpr char kSigns[] = "abcdefghjkmnpqrstuvwxyz23456789";
  QString password;
  for (int i = 0; i < length; ++i) password += QLatin1Char(kSigns[randombytes_uniform(sizeof kSigns - 1)]);
  return password;
}

Sealer Sealer::forMachine(const QString& keyFile) {
  start();
  constexpr auto kOwnerOnly = QFile::ReadOwner | QFile::WriteOwner;
  if (!QFile::exists(keyFile)) {
    // Written beside and renamed without replacing: of two programs that start together, one makes the key.
    QTemporaryFile fresh(keyFile + ".XXXXXX");
    const bool written = fresh.open() && fresh.setPermissions(kOwnerOnly) &&
                         fresh.write(randomBytes(crypto_secretbox_KEYBYTES)) == crypto_secretbox_KEYBYTES &&
                         fresh.flush();
    if (written && fresh.rename(keyFile)) fresh.setAutoRemove(false);
  }
  QFile file(keyFile);
  const QByteArray key = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  if (key.size() != crypto_secretbox_KEYBYTES)
    throw std::runtime_error(("Không đọc được tệp khóa của máy: " + keyFile).toStdString());
  file.setPermissions(kOwnerOnly);  // a copied folder may have opened it to others
  return Sealer(key);
}

Sealer Sealer::fromPassword(const QString& password) {
  start();
  // All holders must come to the same key from the password alone, so the salt is the same everywhere.
  constexpr unsigned char kSalt[crypto_pwhash_SALTBYTES] = {'v', 'e', 'l', 'm', 'o', 'r', 'a', 'n',
                                                            '-', 's', 'h', 'a', 'r', 'e', 'd', '1'};
  const QByteArray plain = bytesOf(password);
  QByteArray key(crypto_secretbox_KEYBYTES, Qt::Uninitialized);
  if (crypto_pwhash(raw(key), size_t(key.size()), plain.constData(), size_t(plain.size()), kSalt, kRounds,
                    kMemory, crypto_pwhash_ALG_ARGON2ID13) != 0)
    throw std::runtime_error("Không đủ bộ nhớ để tạo khóa từ mật khẩu");
  return Sealer(key);
}

QString Sealer::seal(const QString& plain) const {
  const QByteArray text = plain.toUtf8();
  const QByteArray nonce = randomBytes(crypto_secretbox_NONCEBYTES);
  QByteArray box(text.size() + crypto_secretbox_MACBYTES, Qt::Uninitialized);
  crypto_secretbox_easy(raw(box), raw(text), size_t(text.size()), raw(nonce), raw(key_));
  return QString::fromLatin1((nonce + box).toBase64());
}

std::optional<QString> Sealer::open(const QString& sealed) const {
  const auto decoded =
      QByteArray::fromBase64Encoding(sealed.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
  const qsizetype length = decoded.decoded.size() - crypto_secretbox_NONCEBYTES - crypto_secretbox_MACBYTES;
  if (!decoded || length < 0) return {};
  const QByteArray nonce = decoded.decoded.first(crypto_secretbox_NONCEBYTES);
  const QByteArray box = decoded.decoded.sliced(crypto_secretbox_NONCEBYTES);
  QByteArray text(length, Qt::Uninitialized);
  if (crypto_secretbox_open_easy(raw(text), raw(box), size_t(box.size()), raw(nonce), raw(key_)) != 0)
    return {};
  return QString::fromUtf8(text);
}

}  // namespace sys
