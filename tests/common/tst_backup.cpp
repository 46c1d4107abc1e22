#include <QDirIterator>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include "rules/common/backup/backup.h"
#include "rules/common/messages.h"
#include "sql/driver.h"

namespace {

/// A server that has no shared folder, and whose login may neither shrink the database nor open a backup.
class PoorServer final : public sql::Driver {
 public:
  explicit PoorServer(bool here) : here_(here) {}
  sql::Effect run(const sql::Command& command, sql::RowBuffer*) override {
    const QString& sql = command.sql;
    const auto fail = [](const char* why, int number) {
      throw sql::Error(sql::Error::Kind::Failed, why, number);
    };
    if (sql.startsWith("DBCC")) fail("not the owner", 7983);
    if (sql.startsWith("RESTORE")) fail("CREATE DATABASE permission denied", 262);
    if (sql.startsWith("BACKUP")) {
      const QString path = command.params[1].text();
      if (path.startsWith("\\\\")) fail("Cannot open backup device", 3201);
      QFile file(path);
      if (here_ && (!file.open(QIODevice::WriteOnly) || file.write("school") < 0)) fail("disk full", 112);
    }
    return {};
  }
  void begin() override {}
  void commit() override {}
  void rollback() override {}
  bool inTransaction() override { return false; }
  QStringList tables() override { return {}; }
  QList<sql::ColumnInfo> columns(const QString&) override { return {}; }
  int schemaVersion() const override { return 0; }
  void forgetSchema() override {}
  void copyTo(const QString&) override {}

 private:
  bool here_;
};

/// Somebody who works until the machine fails.
int writeUntilKilled(const QString& path) {
  sql::Connection connection({.server = sql::kEmbeddedServer, .database = path});
  for (int i = 0;; ++i) {
    connection.exec("update marks set diem = ?", {i});
    std::printf("%d\n", i);
    std::fflush(stdout);
  }
}

/// The commands of the README's section, for the backup that was made here.
QString restoring(const QString& backup) {
  QFile readme(qEnvironmentVariable("VELMORAN_SOURCE") + "/README.md");
  if (!readme.open(QFile::ReadOnly)) return {};
  QString text =
      QString::fromUtf8(readme.readAll()).section("**To restore a backup**", 1).section("On a server", 0, 0);
  QStringList commands = text.split('\n').filter(QRegularExpression("^    "));
  return commands.join('\n').replace("school_20.11.2025_10.00.00.120", backup);
}

}  // namespace

class TestBackup : public QObject {
  Q_OBJECT
 private slots:
  void aServerBacksUpWhereItCan_data() {
    QTest::addColumn<bool>("here");
    QTest::newRow("on this machine") << true;
    QTest::newRow("on its own disk") << false;
  }

  /// Whoever asked hears where the backup lies, also when this machine doesn't see it.
  void aServerBacksUpWhereItCan() {
    QFETCH(bool, here);
    QTemporaryDir folder;
    sql::Connection connection({.server = "MAY1\\SQL", .database = "school"},
                               [&](const sql::Login&) { return std::make_unique<PoorServer>(here); });
    const Backup backup = BackupDatabase(connection, folder.path(), true);
    QCOMPARE(backup.zipped, here);
    QCOMPARE(backup.onServer, !here);
    QCOMPARE(QFile::exists(backup.path), here);
    QVERIFY(backup.path.startsWith(folder.filePath("school_")));
    QVERIFY2(backup.told().contains("not the owner"), qPrintable(backup.told()));
  }

  void eachBackupHasItsOwnFile() {
    QTemporaryDir folder;
    const sql::Login login{.server = sql::kEmbeddedServer, .database = folder.filePath("school.db")};
    sql::Connection::createFile(login.database);
    sql::Connection school(login);
    const QString first = BackupDatabase(school, folder.path(), false).path;
    QTest::qSleep(1);  // where /tmp is in memory, one takes less
    QVERIFY(BackupDatabase(school, folder.path(), false).path != first);
  }

  /// None of these is where its user means: each would be a new folder beside the program's.
  void onlyAFullPathIsAFolder() {
    QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    const sql::Login login{.server = sql::kEmbeddedServer, .database = folder.filePath("school.db")};
    sql::Connection::createFile(login.database);
    sql::Connection school(login);
    for (const char* typed : {"smb://may1/saoluu", "~/saoluu", "saoluu"})
      QVERIFY_THROWS_EXCEPTION(Refusal, BackupDatabase(school, typed, false));
    QCOMPARE(QDir().entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList());
  }

  void aBackupReplacesAFileThatWasInUse() {
    QTemporaryDir folder;
    const sql::Login login{.server = sql::kEmbeddedServer, .database = folder.filePath("school.db")};
    sql::Connection::createFile(login.database);
    QString backup;
    {
      sql::Connection school(login);
      school.exec("create table marks (ID int identity(1,1) primary key, diem int, ghichu nvarchar(250))");
      school.execMany("insert into marks (diem, ghichu) values (?, ?)",
                      QList<sql::Params>(3000, {-1, QString(200, 'x')}));
      backup = QFileInfo(BackupDatabase(school, folder.path(), true).path).completeBaseName();
    }
    QProcess program;
    program.start(QCoreApplication::applicationFilePath(), {"write", login.database});
    for (QByteArray said; !said.contains("20\n"); said += program.readAllStandardOutput())
      QVERIFY(program.waitForReadyRead(20'000));
    program.kill();
    program.waitForFinished();
    QVERIFY(QFileInfo(login.database + "-wal").size() > 0);
    const auto everybodys = QFile::permissions(login.database) | QFile::WriteGroup;
    QVERIFY(QFile::setPermissions(login.database, everybodys));

    const auto restore = [&] {
      QProcess shell;
      shell.setWorkingDirectory(folder.path());
      shell.start("bash", {"-ec", restoring(backup)});
      return shell.waitForFinished() && shell.exitCode() == 0 ? QByteArray("done")
                                                              : shell.readAllStandardError();
    };
    QCOMPARE(restore(), "done");
    QCOMPARE(QFile::permissions(login.database), everybodys);
    {
      sql::Connection school(login);
      QCOMPARE(school.value("select count(*) from marks where diem = -1 and len(ghichu) = 200").integer(),
               3000);
      school.exec("update marks set diem = 7");
    }

    QTest::qWait(1000);  // the old files' folder is named after the second
    QCOMPARE(restore(), "done");
    QStringList kept;
    QDirIterator files(folder.path(), {"school.db"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext())
      kept += sql::Connection({.server = sql::kEmbeddedServer, .database = files.next()})
                  .value("select min(diem) from marks")
                  .text();
    QCOMPARE(kept.size(), 3);
    QVERIFY(kept.contains("7"));
  }
};

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  if (argc == 3 && QByteArray(argv[1]) == "write") return writeUntilKilled(argv[2]);
  TestBackup test;
  return QTest::qExec(&test, argc, argv);
}
#include "tst_backup.moc"
