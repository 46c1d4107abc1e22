#pragma once
#include <QString>

namespace sys {

/// True when `signature` is the Ed25519 signature of the file's whole content by the owner of `publicKey`.
/// Both are the plain 64 and 32 bytes in Base64. Whatever was downloaded is checked with it before it runs.
bool isSignedBy(const QString& publicKey, const QString& file, const QString& signature);

}  // namespace sys
