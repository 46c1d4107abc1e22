#include "rules/common/backup/backup.h"

#include <QDir>
#include <QFileInfo>
#include <QScopedValueRollback>

#include "rules/common/backup/backupzip.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "sql/waiting.h"
#include "system/clock.h"

namespace {

QString baseName(const sql::Login& login) {
  static const QRegularExpression unfit(R"([^\w.-])", QRegularExpression::UseUnicodePropertiesOption);
  QString database = login.isEmbedded() ? QFileInfo(login.database).completeBaseName() : login.database;
  return database.remove(unfit) + sys::now().toString("_dd.MM.yyyy_hh.mm.ss.zzz");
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
  try {
    connection.exec("RESTORE VERIFYONLY FROM DISK = ?", {path});
  } catch (const sql::Error& error) {
    constexpr int kMayNotRead = 262;  // many a login may back up its database, but open no backup
    if (error.number() != kMayNotRead) throw;
  }
}

}  // namespace

QString Backup::told() const {
  QString text = onServer ? "Đã sao lưu CSDL. Tệp nằm trên đĩa của máy chủ: "
                          : "Đã sao lưu thành công CSDL tại đường dẫn: ";
  text += path;
  return problem.isEmpty() ? text : text + '\n' + problem;
}

QString ShrinkDatabase(sql::Connection& connection) {
  if (connection.isEmbedded()) return {};
  try {
    connection.exec("DBCC SHRINKDATABASE (0)");  // the one that is in use
    return {};
  } catch (const sql::Error& error) {
    return "Không thu gọn được CSDL: " + error.message();
  }
}

QString sharedFolderOf(const QString& server) {
  static const QRegularExpression end(R"([\\,])");
  const qsizetype length = server.indexOf(end);
  return "\\\\" + (length > 0 ? server.left(length) : server) + "\\SharedDocs\\";
}

Backup BackupDatabase(sql::Connection& connection, const QString& folder, bool compress) {
  if (folder.trimmed().isEmpty()) throw Refusal("Không xác định được đường dẫn lưu trữ");
  const QString name = baseName(connection.login());
  QString shared = folder;
  QString written = QDir(folder).filePath(name + ".bak");
  QString problem;
  const QScopedValueRollback patience(sql::answerSeconds, 0);
  if (connection.isEmbedded()) {
    if (QDir::isRelativePath(folder))
      throw Refusal("Thư mục sao lưu phải là đường dẫn đầy đủ, bắt đầu bằng \"/\": " + folder);
    if (!QDir().mkpath(folder)) throw std::runtime_error("Không tạo được thư mục " + folder.toStdString());
    copyEmbedded(connection, written);
  } else {
    problem = ShrinkDatabase(connection);  // the backup is as good without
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
  problem = (problem + '\n' + packed.problem).trimmed();
  if (packed.path.isEmpty()) return {.path = written, .onServer = true, .problem = problem};
  return {.path = packed.path, .zipped = packed.zipped, .problem = problem};
}

void backUpOnExit() {
  if (iniFile().read("Option", "pathbackupAuto", "0") != "1") return;
  const QString folder = iniFile().read("Option", "pathbackup");
  if (folder.isEmpty()) throw Refusal("Phải chọn đường dẫn lưu trữ CSDL trong Tuỳ chọn hệ thống");
  BackupDatabase(db(), folder, false);
}
