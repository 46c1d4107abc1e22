#include <QTest>

#include "rules/common/database.h"
#include "rules/upgrade/studentrefresh.h"
#include "tests/support/smallschool.h"

class TestStudentRefresh : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }
  void refreshFillsWhatStatisticsCount();
  void brokenCodesGoWithTheirRows();
};

void TestStudentRefresh::refreshFillsWhatStatisticsCount() {
  db().exec("update udeHoSoSV set DiaChiMa = null, khoa = null, HocPhi = null");
  db().exec("delete from udeConfig where VarName = 'UPDATE_10.10.16'");
  db().exec("update udeNganh set MaNganhDT = '' where manganh = '10102'");
  db().exec("insert into udeChiTietHP (mahs, Khoan, Thu) values ('1010125A2101', '0', 1)");
  db().exec(
      "insert into udeTKB (idcode, mahp, Malop) select idcode, mahp, Malop from udeTKB where Malop = "
      "'1010125A21' and Tuan is null");
  const qint64 plans =
      db().value("select count(*) from udeTKB where Malop = '1010125A21' and Tuan is null").integer();

  QCOMPARE(upgrade::refreshStudentRecords(db()), QStringList{"Điện công nghiệp - Ma: 10102"});

  const sql::Recordset students = db().query(
      "select khoa, HocPhi, LePhi, MaNganhDT, len(DiaChiMa) as place from udeHoSoSV where mahs = "
      "'1010125A2101'");
  const sql::Row student = students.first();
  QCOMPARE(student.text("khoa"), QString("Khóa 2025"));
  QCOMPARE(student.text("HocPhi") + student.text("LePhi"), QString("10"));
  QCOMPARE(student.text("MaNganhDT"), QString("6480201"));
  QCOMPARE(student.integer("place"), 6);
  QCOMPARE(
      db().value("select count(*) from udeTKB where Malop = '1010125A21' and Tuan is null").integer() * 2,
      plans);
}

void TestStudentRefresh::brokenCodesGoWithTheirRows() {
  db().exec(
      "insert into udeHoSoSV (mahs, Hoten) values ('', 'w'), ('1010125A2', 'x'), ('1010125A21', 'y'), "
      "('10101', 'z')");
  db().exec("insert into udeRenluyen (mahs, lydo) values ('1010125A2', 'x'), ('', 'w'), ('1010125A21', 'y')");
  db().exec("insert into udeChiTietHP (mahs, sotien) values ('10101', 5)");
  const qint64 testColumns =
      db().value("select count(*) from udediem10101 where mahs = '1010125A21'").integer();

  const QStringList broken = upgrade::shortStudentCodes(db());
  QCOMPARE(broken, (QStringList{"", "1010125A2", "1010125A21"}));
  upgrade::removeStudents(db(), broken);

  QVERIFY(db().value("select top 1 ID from udeRenluyen where mahs = '1010125A2'").isNull());
  QCOMPARE(db().value("select count(*) from udeRenluyen where mahs in ('', '1010125A21')").integer(), 2);
  QCOMPARE(upgrade::shortStudentCodes(db()), QStringList());
  QCOMPARE(db().value("select Hoten from udeHoSoSV where len(mahs) < 12").text(), QString("z"));
  QCOMPARE(db().value("select count(*) from udediem10101 where mahs = '1010125A21'").integer(), testColumns);
  QVERIFY(db().value("select NoiDung from udeGiamSat").text().contains("1010125A21"));
}

QTEST_MAIN(TestStudentRefresh)
#include "tst_studentrefresh.moc"
