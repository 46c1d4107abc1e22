#include <QTemporaryDir>
#include <QTest>

#include "rules/common/backup/backupzip.h"
#include "tests/support/lostdisk.h"

class TestBackupZip : public QObject {
  Q_OBJECT

 private slots:
  void packs_data() {
    QTest::addColumn<QString>("writtenTo");
    QTest::addColumn<QString>("target");
    QTest::addColumn<bool>("zipFails");
    QTest::addColumn<QStringList>("left");
    // clang-format off
    QTest::newRow("from the shared folder") << "shared"  << "target"  << false << QStringList("target/db.zip");
    QTest::newRow("where it lies")          << "shared"  << "shared"  << false << QStringList("shared/db.zip");
    QTest::newRow("written to the target")  << "target"  << "target"  << false << QStringList("target/db.zip");
    QTest::newRow("moved unpacked")         << "shared"  << "target"  << true  << QStringList("target/db.bak");
    QTest::newRow("stays unpacked")         << "target"  << "target"  << true  << QStringList("target/db.bak");
    QTest::newRow("target gone")            << "shared"  << "nowhere" << true  << QStringList("shared/db.bak");
    QTest::newRow("no backup")              << QString() << "target"  << true  << QStringList();
    // clang-format on
  }

  /// Whatever goes wrong, exactly one whole backup is left, and the result names it.
  void packs() {
    QFETCH(QString, writtenTo);
    QFETCH(QString, target);
    QFETCH(bool, zipFails);
    QFETCH(QStringList, left);
    QTemporaryDir folder;
    const QDir dir(folder.path());
    QVERIFY(dir.mkdir("shared") && dir.mkdir("target"));
    // A folder of the archive's name is in its way.
    if (zipFails) dir.mkpath(target == "nowhere" ? "." : target + "/db.zip");
    if (!writtenTo.isEmpty()) {
      QFile file(dir.filePath(writtenTo + "/db.bak"));
      QVERIFY(file.open(QIODevice::WriteOnly) && file.write("backup") == 6);
    }

    const PackedBackup packed = ZipBackup(dir.filePath("shared/"), dir.filePath(target), "db");
    QCOMPARE(packed.zipped, !zipFails);
    QCOMPARE(packed.problem.isEmpty(), !zipFails);
    QCOMPARE(packed.path, left.isEmpty() ? QString() : dir.filePath(left[0]));
    QStringList found;
    for (const char* place : {"shared/", "target/"})
      for (const QString& file : QDir(dir.filePath(place)).entryList(QDir::Files)) found << place + file;
    QCOMPARE(found, left);
  }

  void staysWhereThePackedOneWouldBeLost() {
    for (const bool compress : {true, false}) {
      const QTemporaryDir folder, target;
      const QString backup = folder.filePath("db.bak");
      QFile file(backup);
      QVERIFY(file.open(QIODevice::WriteOnly) && file.write("backup") == 6);
      file.close();
      diskFailure = ENOSPC;
      const PackedBackup packed = ZipBackup(folder.path(), target.path(), "db", {}, compress);
      diskFailure = 0;
      QCOMPARE(packed.path, backup);
      QVERIFY2(packed.problem.contains("No space left"), qPrintable(packed.problem));
      QVERIFY(QFile::exists(backup) && QDir(target.path()).isEmpty());
    }
  }
};

QTEST_GUILESS_MAIN(TestBackupZip)
#include "tst_backupzip.moc"
