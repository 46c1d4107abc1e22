#include "system/machine.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QNetworkInterface>
#include <QSysInfo>
#include <QUrl>
#include <algorithm>

namespace sys {
namespace {

QString chosenFolder;

QString withSlash(const QString& folder) {
  const QString clean = QDir::cleanPath(folder);
  return clean.endsWith(u'/') ? clean : clean + u'/';
}

/// Bridges of virtual machines and containers look like network cards.
bool isBridge(const QString& adapter) {
  constexpr const char* kBridges[] = {"docker", "br-", "virbr", "veth", "vmnet", "vboxnet"};
  return std::any_of(std::begin(kBridges), std::end(kBridges),
                     [&](const char* name) { return adapter.startsWith(QLatin1String(name)); });
}

}  // namespace

QString computerName() { return QSysInfo::machineHostName(); }

QString networkAddress() {
  for (const QNetworkInterface& adapter : QNetworkInterface::allInterfaces()) {
    const auto flags = adapter.flags();
    const bool real =
        adapter.type() == QNetworkInterface::Ethernet || adapter.type() == QNetworkInterface::Wifi;
    if (!real || !flags.testFlag(QNetworkInterface::IsRunning) || isBridge(adapter.name())) continue;
    for (const QNetworkAddressEntry& entry : adapter.addressEntries())
      if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol && !entry.ip().isLinkLocal())
        return entry.ip().toString();
  }
  return {};
}

QString appFolder() {
  if (!chosenFolder.isEmpty()) return chosenFolder;
  const QString home = qEnvironmentVariable("VELMORAN_HOME");
  return withSlash(home.isEmpty() ? QCoreApplication::applicationDirPath() : home);
}

void setAppFolder(const QString& folder) { chosenFolder = folder.isEmpty() ? QString() : withSlash(folder); }

bool openExternally(const QString& pathOrAddress) {
  const QUrl address(pathOrAddress);
  if (address.scheme() == u"http" || address.scheme() == u"https") return QDesktopServices::openUrl(address);
  const QFileInfo file(pathOrAddress);
  return file.exists() && QDesktopServices::openUrl(QUrl::fromLocalFile(file.absoluteFilePath()));
}

}  // namespace sys
