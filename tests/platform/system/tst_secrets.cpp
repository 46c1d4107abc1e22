#include <QtTest>
#include <ctime>

#include "system/secrets.h"

class TestSecrets : public QObject {
  Q_OBJECT
 private slots:
  void passwords() {
    const QString hash = sys::hashPassword("Mật khẩu 1");
    QVERIFY(hash.size() < 250);  // the column that keeps it
    QElapsedTimer timer;
    timer.start();
    QVERIFY(sys::checkPassword("Mật khẩu 1", hash));
    qInfo("checked in %lld ms", timer.elapsed());
    QVERIFY(sys::checkPassword(QString("Mật khẩu 1").normalized(QString::NormalizationForm_D), hash + "  "));
    QVERIFY(!sys::checkPassword("mật khẩu 1", hash));
    QVERIFY(!sys::checkPassword("", sys::hashPassword("")));
    const auto effort = [](const QString& stored) {
      const std::clock_t start = std::clock();
      return sys::checkPassword("x", stored) ? 0 : std::clock() - start;
    };
    QVERIFY(effort("") > effort(hash) / 4);  // who has no account waits as long
    QVERIFY(!sys::checkPassword("abc", "abc"));
    QVERIFY(sys::hashPassword("Mật khẩu 1") != hash);
    QCOMPARE(sys::randomPassword(12).size(), 12);
    QVERIFY(sys::randomPassword() != sys::randomPassword());
  }

  void sealedTexts() {
    QTemporaryDir folder;
    const QString keyFile = folder.filePath("velmoran.key");
    const sys::Sealer sealer = sys::Sealer::forMachine(keyFile);
    QCOMPARE(QFile::permissions(keyFile) & 0x0077, QFile::Permissions());  // nobody but the owner
    const QString plain = "sa/Mật khẩu của máy chủ";
    const QString sealed = sealer.seal(plain);
    QVERIFY(sealer.seal(plain) != sealed);
    QCOMPARE(sys::Sealer::forMachine(keyFile).open(sealed), std::optional(plain));
    QCOMPARE(sealer.open(sealer.seal("")), std::optional(QString("")));

    QVERIFY(!sys::Sealer::forMachine(folder.filePath("other.key")).open(sealed));
    QString changed = sealed;
    changed[40] = changed[40] == u'A' ? u'B' : u'A';
    for (const QString& wrong : {changed, sealed.left(20), sealed.chopped(4), plain, QString()})
      QVERIFY2(!sealer.open(wrong), qPrintable(wrong));

    const QString shared = sys::Sealer::fromPassword("chung").seal(plain);
    QCOMPARE(sys::Sealer::fromPassword("chung").open(shared), std::optional(plain));
    QVERIFY(!sys::Sealer::fromPassword("Chung").open(shared));
  }

  void damagedKeyIsAnError() {
    QTemporaryDir folder;
    const QString keyFile = folder.filePath("velmoran.key");
    QFile file(keyFile);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("short") == 5);
    file.close();
    QVERIFY_EXCEPTION_THROWN(sys::Sealer::forMachine(keyFile), std::runtime_error);
    QVERIFY_EXCEPTION_THROWN(sys::Sealer::forMachine("/nowhere/velmoran.key"), std::runtime_error);
  }
};

QTEST_APPLESS_MAIN(TestSecrets)
#include "tst_secrets.moc"
