#pragma once
#include <QString>

namespace sql {
class Connection;
}

/// A finished backup, which was opened and checked.
struct Backup {
  QString path;
  bool onServer = false;  ///< `path` is on the server's own disk; this workstation doesn't see the file
  bool zipped = false;
  QString problem;       ///< why it is not packed, or not in the chosen folder
  QString told() const;  ///< all of it, for the user
};

/// Backs up a connection's database into a folder, as "<database>_dd.MM.yyyy_hh.mm.ss.zzz": several
/// workstations may close at once. Nobody has to stop working meanwhile. Throws when there is no sound backup
/// at the end; nothing is deleted before.
///
/// A SQL Server writes into the shared folder of its machine, from where the file is fetched. When it can't,
/// it writes into the folder itself, as the server sees that path.
Backup BackupDatabase(sql::Connection& connection, const QString& folder, bool compress);

/// Gives room that a database no longer needs back to the server's disk. Says why when it can't.
QString ShrinkDatabase(sql::Connection& connection);

/// Backs up when the program ends and this workstation's settings ask for it. Throws without a
/// folder: who relies on these backups has to know.
void backUpOnExit();

/// "\\machine\SharedDocs\" of a server named "machine\instance" or "machine,port".
QString sharedFolderOf(const QString& server);
