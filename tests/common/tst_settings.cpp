#include <QTemporaryDir>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "sql/action.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"

class TestSettings : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { sys::setAppFolder(home_.path()); }
  void init() { useSmallSchool(); }

  void nearestValueCounts() {
    gMaHs = "1010001";
    SetConfig("khogiay", "A4", "trường");
    QString caption;
    QCOMPARE(GetConfig("khogiay", "A3", Scope::User, &caption), "A4");
    QCOMPARE(caption, "trường");
    SetConfig("khogiay", "A5", {}, Scope::User);
    QCOMPARE(GetConfig("khogiay", "A3", Scope::User), "A5");
    QCOMPARE(GetConfig("khogiay", "A3"), "A4");

    iniFile().write("IN", "mayin", "tầng 2");
    QCOMPARE(GetSettingDbIni("IN", "mayin", "chung"), "tầng 2");
    SetSettingDb("IN", "mayin", "chung");  // the preset lets the workstation's own speak
    QCOMPARE(GetSettingDbIni("IN", "mayin", "chung"), "tầng 2");
    SetSettingDb("IN", "mayin", QString(5000, 'x'));
    QCOMPARE(GetSettingDbIni("IN", "mayin", "chung").size(), 5000);
  }

  /// Whoever reads a setting more pays nothing for it.
  void anActionReadsThemOnce() {
    gMaHs = "1010001";
    SetConfig("khogiay", "A4");
    SetConfig("Canle", "2", {}, Scope::User);
    SetConfig("khogiay1010123A21", "A5");
    SetConfig("khogiay1010002", "A6");
    for (const int most : {3, 1}) {  // the first time the names are new
      const sql::Action action;
      const qint64 before = db().statementCount();
      QCOMPARE(GetConfig("KHOGIAY"), "A4");
      QCOMPARE(GetConfig("canle", "1", Scope::User), "2");
      QCOMPARE(GetConfig("canle", "1"), "1");
      QCOMPARE(GetConfig("khogiay1010123A21"), "A5");
      QCOMPARE(GetConfig("khogiay1010002"), "A6");
      QCOMPARE(StoredSettings({"khogiay", "mauchu"}).value("mauchu", "đen"), "đen");
      QVERIFY(db().statementCount() - before <= most);
    }
    const sql::Action action;
    QCOMPARE(GetConfig("khogiay"), "A4");
    SetConfig("khogiay", "A3");
    QCOMPARE(GetConfig("khogiay"), "A3");
  }

  void secretsAreSealedInTheTable() {
    SetSecretConfig("matkhauMail", "bí mật", "thư");
    QCOMPARE(GetSecretConfig("matkhauMail"), "bí mật");
    QString caption;
    QVERIFY(!GetConfig("matkhauMail", {}, Scope::School, &caption).contains("bí mật"));
    QCOMPARE(caption, "thư");

    SetConfig("matkhauCu", "mở");  // written by an older version
    QCOMPARE(GetSecretConfig("matkhauCu"), "mở");
    SealSecrets({"matkhauCu", "matkhauMail"});
    QVERIFY(!GetConfig("matkhauCu").contains("mở"));
    QCOMPARE(GetSecretConfig("matkhauCu"), "mở");
    QCOMPARE(GetSecretConfig("matkhauMail"), "bí mật");
    SetConfig("matkhauKhac", "sealed:c29tZXRoaW5n");  // under a key that is gone
    QCOMPARE(GetSecretConfig("matkhauKhac", "chưa có"), "chưa có");
  }

 private:
  QTemporaryDir home_;
};

QTEST_MAIN(TestSettings)
#include "tst_settings.moc"
