#include <QCheckBox>
#include <QLineEdit>
#include <QTest>

#include "app/subsystems.h"
#include "rules/administration/staffrights.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "sql/columntexts.h"
#include "system/secrets.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "windows/base/commands.h"
#include "windows/shell/accounts/accountdialog.h"
#include "windows/shell/accounts/accountlist.h"
#include "windows/shell/accounts/passworddialog.h"
#include "windows/shell/accounts/rightseditor.h"
#include "windows/shell/start/login.h"

namespace {

const QString kTeacher = "1010003", kClerk = "1010001";

QString storedPassword(const QString& staff) {
  return db().value("select matkhau from udeHosoGV where mahs = ?", {staff}).text();
}

/// Takes the list of new passwords: account and password of each.
auto readPasswords(QHash<QString, QString>& passwords) {
  return [&passwords](QDialog& list) {
    const auto* grid = list.findChild<grid::Grid*>();
    for (int row = 1; row <= grid->rowCount(); ++row)
      passwords.insert(grid->text(row, "account"), grid->text(row, "password"));
    return true;
  };
}

}  // namespace

class TestAccounts : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    addAllCommands();
    currentChoice = [] { return TreeChoice{"ko", "101", "Khoa"}; };
  }
  void init() { useSmallSchool(); }

  void aNewAccountGetsAPasswordThatMustBeChanged() {
    db().exec("update udeHosoGV set account = '', matkhau = '' where mahs = ?", {kTeacher});
    sysGV window("101");
    window.DoToolBar("init");
    const int row = window.accounts().findRow(kTeacher);
    QCOMPARE(window.accounts().text(row, "account"), kTeacher);

    Answers answers;
    QHash<QString, QString> made;
    answers.giveDialog(readPasswords(made));
    window.DoToolBar("save");
    QCOMPARE(made.keys(), QStringList{kTeacher});
    QCOMPARE(window.accounts().text(row, "matkhau"), QString("*****"));
    QVERIFY(!window.hasChanges());

    const QString first = made[kTeacher];
    shell::logIn(kTeacher, first);
    QVERIFY(administration::mustChangePassword());
    sysPass dialog;
    const auto refused = [&](const QString& old, const QString& fresh, const QString& repeated) {
      dialog.type(old, fresh, repeated);
      dialog.accept();
      return dialog.result() != QDialog::Accepted;
    };
    QVERIFY(refused(first, "Mới-2026", "mới-2026"));
    QVERIFY(refused("sai", "Mới-2026", "Mới-2026"));
    QVERIFY(refused(first, "", ""));
    QVERIFY(refused(first, "Mới-202", "Mới-202"));
    QVERIFY(refused(first, first, first));
    QVERIFY(!refused(first, "Mới-2026", "Mới-2026"));
    QCOMPARE(answers.shown.mid(answers.shown.size() - 6),
             QStringList({"Mật khẩu mới gõ bị sai", "Mật khẩu cũ không đúng", "Phải có mật khẩu mới",
                          "Mật khẩu mới phải có ít nhất 8 ký tự", "Mật khẩu mới phải khác mật khẩu cũ",
                          "Mật khẩu đã được thay đổi"}));
    QVERIFY(!administration::mustChangePassword());
    shell::logIn(kTeacher, "Mới-2026");
  }

  void savingTouchesOnlyWhatTheUserChanged() {
    db().exec("update udeHosoGV set matkhau = ? where mahs = ?", {sys::hashPassword("cũ"), kTeacher});
    sysGV window("102");
    window.DoToolBar("refresh");
    grid::Grid& grid = window.accounts();
    const int row = grid.findRow(kTeacher);
    const QString before = storedPassword(kTeacher);

    // Somebody else gives the right meanwhile; a save that is about other things keeps it.
    db().exec("update udeRights set quyen = 0 where mahs = ? and menukey = 'nhapdiem'", {kTeacher});
    QVERIFY(grid.editCell(row, "TKB", "1"));
    window.DoToolBar("save");
    QCOMPARE(storedPassword(kTeacher), before);
    QCOMPARE(administration::loadRights(kTeacher).enteredMarks.contains(EntryRight::kOwnClasses), false);

    Answers answers;
    answers.expectError("Mật khẩu do chương trình tạo");
    QVERIFY(!grid.editCell(row, "matkhau", "typed"));
    QVERIFY(grid.editCell(row, "account", ""));
    window.DoToolBar("save");
    QCOMPARE(storedPassword(kTeacher), QString());
  }

  void anAccountBelongsToOnePerson() {
    sysGV window("101");
    grid::Grid& grid = window.accounts();
    Answers answers;
    answers.expectError("Trùng Account: ");
    QVERIFY(!grid.editCell(grid.findRow(kTeacher), "account", "giaovu1"));
    answers.expectError("Tài khoản 'DAOTAO' đã có người sử dụng");
    QVERIFY(grid.editCell(grid.findRow(kTeacher), "account", "daotao"));
    window.DoToolBar("save");
    QVERIFY(window.hasChanges());
    QCOMPARE(db().value("select count(*) from udeHosoGV where account = 'DAOTAO'").integer(), 1);
  }

  void somebodyKeepsTheAccountOfTheAdministrator() {
    db().exec("update udeHosoGV set account = '' where account = 'ADMIN'");
    db().exec("update udeHosoGV set account = 'ADMIN' where mahs = ?", {kTeacher});
    logInAs("ADMIN");
    const auto holders = [] {
      return sql::textsIn(db().query("select mahs from udeHosoGV where account = 'ADMIN'"));
    };
    sysGV window("101");
    grid::Grid& grid = window.accounts();
    Answers answers;
    for (const char* account : {"SEP", ""}) {
      QVERIFY(grid.editCell(grid.findRow(kTeacher), "account", account));
      answers.expectError("giữ tài khoản ADMIN");
      window.DoToolBar("save");
      QCOMPARE(holders(), QStringList{kTeacher});
    }
    QVERIFY(grid.editCell(grid.findRow(kClerk), "account", "ADMIN"));
    answers.giveDialog([](QDialog&) { return true; });  // the teacher's first password
    window.DoToolBar("save");
    QCOMPARE(holders(), QStringList{kClerk});
  }

  void anotherUnitTakesTheListAfterItsChangesAreSaved() {
    sysGV window("101");
    grid::Grid& grid = window.accounts();
    QVERIFY(grid.editCell(grid.findRow(kTeacher), "TKB", "1"));
    Answers answers;
    answers.give(true);
    answers.giveDialog([](QDialog&) { return true; });  // the teacher's first password
    window.choose({"ko", "102", "Khoa"});
    QCOMPARE(grid.findRow(kTeacher), 0);
    QVERIFY(grid.rowKey(1).startsWith("102"));
    QVERIFY(db().value("select TKB from udeHosoGV where mahs = ?", {kTeacher}).flag());
  }

  void namesakesOfOtherUnitsGetAccountsOfTheirOwn() {
    db().exec("update udeHosoGV set Hoten = N'Lê An', account = '' where mahs = ?", {kTeacher});
    db().exec("update udeHosoGV set account = 'LAN' where mahs like '102%' and account like 'GV%01'");
    sysGV window("101");
    window.DoToolBar("initten");
    QCOMPARE(window.accounts().text(window.accounts().findRow(kTeacher), "account"), QString("LAN2"));
  }

  void rightsComeBackAsTheyWereSaved() {
    db().exec("insert into udeRights (mahs, menukey, quyen) values (?, 'ql_khac', 6)", {kClerk});
    db().exec("delete from udeRights where menukey = 'ql_lap'");
    sysRights window(nullptr);
    window.CheckUser(kClerk, "GIAOVU1", "Giáo vụ");
    grid::Grid& grid = window.commands();
    const auto rowOf = [&](const char* key) { return grid.findRow(key); };
    QVERIFY(grid.isChecked(rowOf("sys_phong|n"), "value"));
    QVERIFY(grid.editCell(rowOf("sys_phong"), "value", "0"));  // takes its three rights with it
    QVERIFY(grid.editCell(rowOf("ql_lap|p"), "value", "1"));
    window.markOption(EntryRight::kExams).setChecked(false);
    window.markOption(EntryRight::kGraduation).setChecked(true);
    QString scope;
    connect(&window, &sysRights::Phamvi, this, [&](const QString&, const QString& saved) { scope = saved; });
    press(window, "Lưu");
    QCOMPARE(scope, QString("101"));

    const administration::StaffRights stored = administration::loadRights(kClerk);
    QVERIFY(!stored.bits.contains("sys_phong"));
    QCOMPARE(stored.bits.value("ql_lap"), Right::Print);
    QCOMPARE(stored.bits.value("ql_khac"), 6);  // of a window that this version doesn't have
    QCOMPARE(stored.enteredMarks, QSet<QString>({"nhapdiem", "nhapdiemTN", "nhapdiemVPK"}));

    // A failure in between leaves what was there.
    administration::StaffRights broken = stored;
    broken.bits.insert(QString(60, 'x'), 2);
    broken.bits.insert(QString(60, 'X'), 2);
    QVERIFY_THROWS_EXCEPTION(sql::Error, administration::saveRights(kClerk, broken, stored));
    QCOMPARE(administration::loadRights(kClerk).bits, stored.bits);

    administration::copyRights(kClerk, kTeacher);
    const administration::StaffRights copied = administration::loadRights(kTeacher);
    QCOMPARE(copied.bits, stored.bits);
    QCOMPARE(copied.scope, stored.scope);
    QCOMPARE(copied.printItems, stored.printItems);
    QCOMPARE(copied.enteredMarks, stored.enteredMarks);
  }

  void unsavedRightsAreAskedFor() {
    sysRights window(nullptr);
    window.CheckUser(kClerk, "GIAOVU1", "Giáo vụ");
    window.show();
    Answers answers;
    press(window, "Xóa tất");
    answers.give(true);
    QVERIFY(window.CheckUser(kTeacher, "GV10103", "Giảng viên"));
    QVERIFY(administration::loadRights(kClerk).bits.isEmpty());
    window.markOption(EntryRight::kLocked).click();
    answers.give(false);
    press(window, "Xong");
    QVERIFY(!window.isVisible());
    QVERIFY(!administration::loadRights(kTeacher).enteredMarks.contains(EntryRight::kLocked));
  }

  void scopesOfSeveralUnits() {
    db().exec("update udeHosoGV set accountRight = '101,2023' where mahs = ?", {kClerk});
    sysRights window(nullptr);
    window.CheckUser(kClerk, "GIAOVU1", "Giáo vụ");
    QCOMPARE(window.scopes().tickedKeys(), QStringList({"2023", "101"}));
    window.scopes().setTickedKeys({"102", "101", "0"});
    press(window, "Lưu");
    QCOMPARE(administration::loadRights(kClerk).scope, QString("101,102"));
    // A head of faculty also teaches, which takes nothing from him.
    const auto rights = administration::loadRights(kClerk).bits;
    window.scopes().setTickedKeys({"8888", "101"});
    emit window.scopes().ticksChanged();
    press(window, "Lưu");
    QCOMPARE(administration::loadRights(kClerk).scope, QString("101"));
    QCOMPARE(administration::loadRights(kClerk).bits, rights);
    QCOMPARE(window.scopes().tickedKeys(), QStringList("101"));
  }

  void whatSomebodyHoldsIsOffered() {
    db().exec("update udeHosoGV set accountRight = '8888,101, 102,2009' where mahs = ?", {kClerk});
    db().exec("update udeDonvi set IsDaotao = 0 where madv = '102'");
    sysRights window(nullptr);
    window.CheckUser(kClerk, "GIAOVU1", "Giáo vụ");
    window.markOption(EntryRight::kLocked).click();
    press(window, "Lưu");
    QCOMPARE(AccountScope(administration::loadRights(kClerk).scope).codes(),
             QStringList({"101", "102", "2009"}));
  }

  void teachersHoldOnlyTeachingRights() {
    sysRights window(nullptr);
    window.CheckUser(kTeacher, "GV10103", "Giảng viên");
    grid::Grid& grid = window.commands();
    QVERIFY(!grid.isRowVisible(grid.findRow("sys_phong|n")));
    grid.editCell(grid.findRow("QI:CNQS"), "value", "1");
    grid.editCell(grid.findRow("QI:dsthi"), "value", "0");
    press(window, "Lưu");
    const administration::StaffRights stored = administration::loadRights(kTeacher);
    QVERIFY(stored.bits.value("ql_ndiem") & Right::Edit);
    QVERIFY(stored.printItems.contains(QSet<QString>{"CNQS", "diemdanh"}) &&
            !stored.printItems.contains("dsthi"));
    QCOMPARE(stored.scope, QString("8888"));
    QVERIFY(stored.enteredMarks.contains(EntryRight::kOwnClasses));
  }

  void theStaffListOpensOneAccount() {
    udeUserRight dialog(kClerk);
    dialog.account().setText("giaovu9");
    Answers answers;
    QHash<QString, QString> made;
    answers.giveDialog(readPasswords(made));
    dialog.accept();
    QCOMPARE(dialog.result(), int(QDialog::Accepted));
    shell::logIn("giaovu9", made["GIAOVU9"]);
    QCOMPARE(gAccountRight, QString("101"));
  }

 private:
};

QTEST_MAIN(TestAccounts)
#include "tst_accounts.moc"
