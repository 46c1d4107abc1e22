#pragma once
#include <QString>

namespace sys {

QString computerName();
QString networkAddress();  ///< the first address of a real adapter, or ""

/// The folder of settings, layouts, templates and the machine's key: VELMORAN_HOME, which the installed
/// program sets for each user, else the program's own. Ends with "/".
QString appFolder();
void setAppFolder(const QString& folder);
/// Opens a file or an http(s) address in its usual program; false when there is none.
bool openExternally(const QString& pathOrAddress);

}  // namespace sys
