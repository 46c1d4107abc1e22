#include <QTemporaryDir>
#include <QTest>

#include "program/common/database.h"
#include "program/common/settings.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"

class TestSettings : public QObject {
  Q_OBJECT

 private slots:
  void init() { useSmallSchool(); }

  void secretsAreSealedInTheTable() {
    QTemporaryDir home;
    sys::setAppFolder(home.path());
    SetSecretConfig("matkhauMail", "bí mật", "thư");
    QCOMPARE(GetSecretConfig("matkhauMail"), "bí mật");
    QString caption;
    QVERIFY(!GetConfig("matkhauMail", {}, Scope::School, &caption).contains("bí mật"));
    QCOMPARE(caption, "thư");

    SetConfig("matkhauCu", "mở");  // written by an older version
    QCOMPARE(GetSecretConfig("matkhauCu"), "mở");
    SetConfig("matkhauKhac", "sealed:c29tZXRoaW5n");  // under a key that is gone
    QCOMPARE(GetSecretConfig("matkhauKhac", "chưa có"), "chưa có");
  }
};

QTEST_MAIN(TestSettings)
#include "tst_settings.moc"
