#include "program/common/backup.h"

#include <QDir>
#include <QFileInfo>

#include "program/common/backupzip.h"
#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/common/session.h"

namespace {

QString baseName(const sql::Login& login) {
  static const QRegularExpression unfit(R"([^\w.-])", QRegularExpression::UseUnicodePropertiesOption);
  QString database = login.isEmbedded() ? QFileInfo(login.database).completeBaseName() : login.database;
  return database.remove(unfit) + QDateTime::currentDateTime().toString("_dd.MM.yyyy_hh.mm.ss");
}

/// Reads something of every table, so that a copy that broke off is found out.
void checkCopy(const QString& path, const QStringList& tables) {
  sql::Connection copy({.server = sql::kEmbeddedServer, .database = path});
  for (const QString& table : tables) copy.value("select count(*) from " + copy.table(table));
}

void copyEmbedded(sql::Connection& connection, const QString& path) {
  connection.copyTo(path);
  try {
    checkCopy(path, connection.tables());
  } catch (...) {
    QFile::remove(path);
    throw;
  }
}

void backUpOnServer(sql::Connection& connection, const QString& path) {
  connection.exec(
      "BACKUP DATABASE ? TO DISK = ? WITH NOFORMAT, NOINIT, NAME = N'Velmoran-Full Database Backup', SKIP, "
      "NOREWIND, NOUNLOAD, STATS = 10",
      {connection.login().database, path});
  connection.exec("RESTORE VERIFYONLY FROM DISK = ?", {path});
}

}  // namespace

QString sharedFolderOf(const QString& server) {
  static const QRegularExpression end(R"([\\,])");
  const qsizetype length = server.indexOf(end);
  return "\\\\" + (length > 0 ? server.left(length) : server) + "\\SharedDocs\\";
}

Backup BackupDatabase(sql::Connection& connection, const QString& folder, bool compress) {
  if (folder.trimmed().isEmpty()) throw std::runtime_error("Không xác định được đường dẫn lưu trữ");
  const QString name = baseName(connection.login());
  QString shared = folder;
  QString written = QDir(folder).filePath(name + ".bak");
  if (connection.isEmbedded()) {
    if (!QDir().mkpath(folder)) throw std::runtime_error("Không tạo được thư mục " + folder.toStdString());
    copyEmbedded(connection, written);
  } else {
    shared = sharedFolderOf(connection.login().server);
    try {
      backUpOnServer(connection, shared + name + ".bak");
      written = shared + name + ".bak";
    } catch (const sql::Error& error) {
      if (error.kind() != sql::Error::Kind::Failed) throw;
      backUpOnServer(connection, written);  // the server can't write into its shared folder
    }
  }
  const PackedBackup packed = ZipBackup(shared, folder, name, {}, compress);
  if (packed.path.isEmpty()) return {.path = written, .onServer = true, .problem = packed.problem};
  return {.path = packed.path, .zipped = packed.zipped, .problem = packed.problem};
}

void backUpOnExit() {
  if (iniFile().read("Option", "pathbackupAuto", "0") != "1") return;
  const QString folder = iniFile().read("Option", "pathbackup");
  if (folder.isEmpty()) throw Refusal("Phải chọn đường dẫn lưu trữ CSDL trong Tuỳ chọn hệ thống");
  BackupDatabase(db(), folder, false);
}
