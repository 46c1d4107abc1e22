#pragma once
#include "sql/connection.h"
#include "system/settingsfile.h"

namespace administration {

/// The main connection as a settings file keeps it. The password is sealed for this machine; one sealed
/// elsewhere, as in a copied file, reads as empty.
sql::Login readLogin(const sys::SettingsFile& file);
void writeLogin(sys::SettingsFile& file, const sql::Login& login);

/// Names the connection in use, as the start form and the status bar show it.
QString connectionLine(const sql::Login& login);

/// What the owner of a server should still set there; empty when all is well.
QString serverAdvice();

/// The settings file that the administrator leaves in the shared folder of the database server's machine.
QString referenceFile(const QString& server);

}  // namespace administration
