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

  /// Whoever reads a setting more pays nothing for it, unless it belongs to one class or to a colleague.
  void anActionReadsThemOnce() {
    gMaHs = "1010001";
    const std::pair<const char*, const char*> usual[] = {{"khogiay", "A4"},
                                                         {"1010001Canle", "2"},
                                                         {"dauSBD1010001", "K"}},
                                              apart[] = {{"khogiay1010123A21", "A5"},
                                                         {"khogiay1010002", "A6"},
                                                         {"1010002Canle", "3"},
                                                         {"7InNgang", "1"}};
    for (const auto& [key, value] : usual) SetConfig(key, value);
    for (const auto& [key, value] : apart) SetConfig(key, value);

    const sql::Action action;
    const qint64 before = db().statementCount();
    for (const int again : {0, 1}) {
      for (const auto& [key, value] : usual) QCOMPARE(GetConfig(QString(key).toUpper()), value);
      QCOMPARE(GetConfig("canle", "1", Scope::User), "2");
      QCOMPARE(GetConfig("canle", "1"), "1");
      QCOMPARE(StoredSettings({"khogiay", "mauchu"}).value("mauchu", "đen"), "đen");
      QCOMPARE(db().statementCount() - before, 1 + again * std::ssize(apart));
      for (const auto& [key, value] : apart) QCOMPARE(GetConfig(key), value);
    }
    SetConfig("khogiay", "A3");
    QCOMPARE(GetConfig("khogiay"), "A3");
  }

  /// What a colleague changes is seen in the next action, and in a transaction at once.
  void aColleaguesChangeIsSeen() {
    QTemporaryDir folder;
    db().copyTo(folder.filePath("school.db"));
    const sql::Login file{sql::kEmbeddedServer, folder.filePath("school.db")};
    useConnection(std::make_unique<sql::Connection>(file));
    sql::Connection colleague(file);
    const auto change = [&](const char* value) {
      colleague.exec("update udeConfig set VarValue = ? where VarName = 'khogiay'", {value});
    };
    SetConfig("khogiay", "A4");
    {
      const sql::Action action;
      QCOMPARE(GetConfig("khogiay"), "A4");
      change("A5");
      QCOMPARE(GetConfig("khogiay"), "A4");
      const sql::Transaction transaction(db());
      QCOMPARE(GetConfig("khogiay"), "A5");
    }
    change("A6");
    const sql::Action next;
    QCOMPARE(GetConfig("khogiay"), "A6");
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
