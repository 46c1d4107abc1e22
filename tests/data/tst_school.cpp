#include <QTest>
#include <ctime>

#include "data/school/school.h"
#include "rules/common/session.h"
#include "system/secrets.h"
#include "tests/support/smallschool.h"

/// The sample is what every other test stands on, so its marks must be what the program would compute.
class TestSchool : public QObject {
  Q_OBJECT
 private slots:
  void marksAgreeWithTheirFormulas();
  void copiesAreQuickAndSeparate();
  void ownersOfOldDatabasesGetIn();
};

void TestSchool::marksAgreeWithTheirFormulas() {
  sql::Connection& school = useSmallSchool();
  QVERIFY(gIsAdmin);
  for (const sql::Row major : school.query("select manganh from udeNganh where manganh like '1%'")) {
    const QString table = school.table("udediem" + major.text(0));
    // Test mean and best sitting by the formula's shares; a half is rounded up.
    const sql::Recordset wrong =
        school.query("select f.mahs, f.mahp, f.diem, t.diem as kt, e.diem as thi, u.macongthuc from " +
                     table + " f inner join " + table +
                     " t on t.mahs = f.mahs and t.mahp = f.mahp and t.maheso = 'KD98' inner join (select "
                     "mahs, mahp, max(diem) as diem from " +
                     table +
                     " where lan in (1, 2) group by mahs, mahp) e on e.mahs = f.mahs and e.mahp = f.mahp "
                     "inner join udeHocPhan u on u.mahp = f.mahp where f.maheso = 'KD10' and u.macongthuc in "
                     "('KC01', 'KC02') and "
                     "abs(f.diem - case u.macongthuc when 'KC01' then t.diem * 0.4 + e.diem * 0.6 else "
                     "(t.diem + e.diem) / 2 end) > 0.0501");
    QCOMPARE(wrong.rowCount(), 0);
  }
  QVERIFY(school.value("select count(*) from udediem10101 where lan = 100").integer() > 500);
}

void TestSchool::copiesAreQuickAndSeparate() {
  smallSchool();
  const std::clock_t begun = std::clock();  // its own time, whatever else the machine does
  const auto one = smallSchool(), two = smallSchool();
  QVERIFY2(std::clock() - begun < CLOCKS_PER_SEC / 2, "two copies in half a second");
  one->exec("delete from udeLop");
  QVERIFY(two->value("select count(*) from udeLop").integer() > 20);
}

void TestSchool::ownersOfOldDatabasesGetIn() {
  const auto old = smallSchool();
  old->exec("update udeHosoGV set matkhau = 'x'");
  old->exec("alter table udeHosoGV alter column matkhau nvarchar(50)");
  school::setPassword(*old, "ADMIN", "một hai ba");
  QVERIFY(sys::checkPassword("một hai ba",
                             old->value("select matkhau from udeHosoGV where account = 'ADMIN'").text()));

  sql::Connection none({sql::kEmbeddedServer, ":memory:"});
  QVERIFY_THROWS_EXCEPTION(std::exception, school::setPassword(none, "ADMIN", "một hai ba"));
  school::createEmpty(none);  // nothing stands in its way
}

QTEST_MAIN(TestSchool)
#include "tst_school.moc"
