#pragma once
#include <QByteArray>
#include <QString>
#include <optional>

namespace sys {

/// Login passwords are kept as Argon2id hashes; they can be checked and replaced, never shown. An empty
/// password fits no hash, and a text that is no hash fits no password. To find that out takes as long as to
/// check one, so that the time of an answer doesn't tell which accounts exist.
QString hashPassword(const QString& password);
bool checkPassword(const QString& password, const QString& hash);
/// Readable letters and digits without look-alikes.
QString randomPassword(int length = 10);

/// Seals a secret so that only the holder of the same key opens it. The text is printable.
class Sealer {
 public:
  /// A key made at the first use and kept readable by this machine's user only, beside the settings file.
  /// Throws std::runtime_error when there is no usable key and none can be made.
  static Sealer forMachine(const QString& keyFile);
  /// A key derived from a password that all holders know.
  static Sealer fromPassword(const QString& password);

  QString seal(const QString& plain) const;
  /// Nothing when the text was sealed with another key or was changed.
  std::optional<QString> open(const QString& sealed) const;

 private:
  explicit Sealer(QByteArray key) : key_(std::move(key)) {}
  QByteArray key_;
};

}  // namespace sys
