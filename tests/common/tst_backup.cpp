#include <QTemporaryDir>
#include <QTest>

#include "rules/common/backup/backup.h"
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
};

QTEST_GUILESS_MAIN(TestBackup)
#include "tst_backup.moc"
