#pragma once
#include <QString>

namespace sys {

QString computerName();
QString networkAddress();  ///< the first address of a real adapter, or ""
QString appFolder();       ///< the program's folder, or VELMORAN_HOME; ends with "/"
void setAppFolder(const QString& folder);
/// Opens a file or an http(s) address in its usual program; false when there is none.
bool openExternally(const QString& pathOrAddress);

}  // namespace sys
