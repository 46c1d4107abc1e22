#pragma once
#include <QString>
#include <functional>

namespace administration {

/// Brings an update's installer and its signature (the same address with ".sig" after it) into a folder, from
/// the web or, where the address is a path, from the school's own network, and checks that it comes from the
/// holder of the key in this machine's settings file ("Update", "PublicKey"). Only then its path is given
/// back; otherwise nothing stays and std::runtime_error tells why. An empty path: cancelled by `progress`.
QString fetchInstaller(const QString& address, const QString& folder,
                       const std::function<bool(qint64 done, qint64 total)>& progress = {});

}  // namespace administration
