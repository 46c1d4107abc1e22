#include <QTest>

#include "rules/administration/accounts.h"
#include "rules/administration/activity.h"
#include "rules/administration/notices.h"
#include "rules/administration/onlineregistrations.h"
#include "rules/administration/schooloptions.h"
#include "rules/administration/staffrights.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/lessons.h"
#include "rules/common/database.h"
#include "rules/common/lookups/addresses.h"
#include "rules/common/lookups/fielddictionary.h"
#include "rules/common/lookups/places.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "tests/support/smallschool.h"
#include "windows/shell/settings/optionsdialog.h"

namespace {

const QString kClass = "1010123A21";

const administration::Option& option(const char* key) {
  return *std::ranges::find(administration::schoolOptions(), QString(key), &administration::Option::key);
}

void setRight(const QString& command, int bits) {
  db().exec("delete from udeRights where mahs = ? and menukey = ?", {gMaHs, command});
  db().exec("insert into udeRights (mahs, menukey, quyen) values (?, ?, ?)", {gMaHs, command, bits});
}

}  // namespace

/// A window that stayed open is no way around a right that was taken away.
class Refusals : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void rulesTestTheRightThemselves_data() {
    using Rule = std::function<void()>;
    QTest::addColumn<QString>("command");
    QTest::addColumn<Rule>("rule");
    const auto add = [](const char* command, const char* name, const Rule& rule) {
      QTest::newRow(name) << command << rule;
    };
    using namespace administration;
    using namespace lookups;
    add("sys_gs", "trail", [] { deleteActivities({1}); });
    add("sys_gs", "days of the trail", [] { deleteActivities({kSmallSchoolDay, kSmallSchoolDay}); });
    add("sys_format", "fields", [] {
      QList<Edited<Field>> none;
      saveFields(none, Records::Students);
    });
    add("sys_format", "rights on fields", [] { saveFieldRights({}, {"1010003"}); });
    add("sys_dp", "new place", [] { addPlace(PlaceKind::Locality, "99", "Mới"); });
    add("sys_dp", "place's name", [] { renamePlace("01", "Mới"); });
    add("sys_dp", "schools", [] { takeSchoolsFromCategories(false); });
    add("sys_option", "school's options", [] { writeOption(option("DonVi"), "Mới"); });
    add("dbzip", "backup at exit", [] { writeOption(option("pathbackupAuto"), "0"); });
    add("ql_kh", "plan of a class", [] { catalog::saveClassPlan(kClass, {}, false, {}); });
    add("ql_kh", "lessons", [] { catalog::deleteLessons({lessonOf(kClass)}); });
    // Nobody but ADMIN has a right on these.
    add("", "accounts", [] {
      QList<Account> accounts = loadAccounts("1010003");
      saveAccounts(accounts);
    });
    add("", "passwords", [] { replacePasswords({"1010003"}, PasswordFor::WebPortal); });
    add("", "rights", [] { saveRights("1010003", {}, loadRights("1010003")); });
    add("", "rights of another", [] { copyRights("1010003", "1010004"); });
    add("", "notice", [] { sendNotice("Họp", {}); });
    add("", "hidden classes", [] { writeOption(option("locdulieuloc"), "1"); });
  }
  void rulesTestTheRightThemselves() {
    QFETCH(const QString, command);
    QFETCH(const std::function<void()>, rule);
    logInAs("DAOTAO");
    setRight(command, 0);
    QVERIFY_THROWS_EXCEPTION(Refusal, rule());
    if (command.isEmpty()) logInAs("ADMIN");
    setRight(command, Right::All);
    rule();
  }

  /// Whoever teaches one class of a major has no hand in the plan of them all.
  void planOfAMajorIsForItsKeeper() {
    lessonOf(kClass);
    const qint64 lesson = lessonOf("10101");
    db().exec(
        "update udeLop set MaGV = (select mahs from udeHosoGV where account = 'GIAOVU2') where Malop = ?",
        {kClass});
    logInAs("GIAOVU2");
    catalog::replaceLessons({"", kClass}, {"", "10101"});
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::replaceLessons({"", "10101"}, {"", kClass}));
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteLessons({lesson}));
    logInAs("GIAOVU1");
    catalog::deleteLessons({lesson});
    QVERIFY(db().query("select ID from udeHocPhanCT where ID = ?", {lesson}).isEmpty());
  }

  void addressesGetTheirPlaces() {
    logInAs("GIAOVU1");
    setRight("sys_dp", 0);
    const QString province = db().value("select min(madp) from udeDiaPhuong where len(madp) = 2").text();
    QVERIFY(!lookups::addPlaceBelow(province, "Huyện Mới").isEmpty());
  }

  void optionsOfTheBackupAreForWhoMayMakeOne() {
    logInAs("DAOTAO");
    for (const int bits : {0, int(Right::Edit)}) {
      setRight("dbzip", bits);
      const udeOption dialog;
      QCOMPARE(dialog.control("pathbackupAuto")->isEnabled(), bits != 0);
    }
  }

 private:
  static qint64 lessonOf(const QString& owner) {
    return db().insert("insert into udeHocPhanCT (Malop, mahp, TieuDe) values (?, '1010001', 'A')", {owner});
  }
};

QTEST_MAIN(Refusals)
#include "tst_refusals.moc"
