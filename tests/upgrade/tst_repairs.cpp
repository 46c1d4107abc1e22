#include <QTest>

#include "rules/common/database.h"
#include "rules/upgrade/birthdates.h"
#include "rules/upgrade/lessonplans.h"
#include "rules/upgrade/markcleanup.h"
#include "rules/upgrade/timetableremoval.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"

using upgrade::Cleanup;

class TestRepairs : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }
  void soundMarksStay();
  void rubbishGoes_data();
  void rubbishGoes();
  void birthDates_data();
  void birthDates();
  void unreadableBirthDatesStay();
  void lessonPlansComeFromOneClass();
  void timetableGoesWithItsLessons();
};

namespace {
constexpr char kClass[] = "1010124A21";
constexpr char kStudent[] = "1010124A2101";
}  // namespace

void TestRepairs::soundMarksStay() {
  const upgrade::CleanupAccount account = upgrade::cleanMarkTables(db(), Cleanup::Trial);
  QCOMPARE(account.text(), QString());
  db().exec("update udeHocPhan set macongthuc = ''");  // since they were taught
  db().exec("delete from udeCongThuc");
  QCOMPARE(upgrade::cleanMarkTables(db(), Cleanup::Trial).text(), QString());
  db().exec("delete from udeTieuthuc where ma = 'KD10'");
  QCOMPARE(upgrade::cleanMarkTables(db(), Cleanup::Trial).text(), QString());
  db().exec("update udediem10101 set maheso = '' where maheso = 'KD10'");
  QCOMPARE(upgrade::cleanMarkTables(db(), Cleanup::Trial).text(), QString());
}

void TestRepairs::rubbishGoes_data() {
  QTest::addColumn<QString>("student");
  QTest::addColumn<QString>("unit");
  QTest::addColumn<QString>("component");
  QTest::addColumn<QVariant>("lan");
  QTest::addColumn<QVariant>("mark");
  QTest::addColumn<int>("removed");
  const QString unit = "@";  // stands for a unit that the student has marks in
  // clang-format off
  QTest::newRow("final mark without component") << kStudent        << unit      << ""                    << QVariant(100) << QVariant(5.0) << 1;
  QTest::newRow("nobody's mark")                << ""              << unit      << "KD01"                << QVariant(1)   << QVariant(5.0) << 1;
  QTest::newRow("empty test")                   << kStudent        << unit      << "KDZZ0"               << QVariant(4)   << QVariant()    << 1;
  QTest::newRow("test of a missing column")     << kStudent        << unit      << "KDZZ7"               << QVariant(4)   << QVariant(5.0) << 0;
  QTest::newRow("column without lan")           << kClass          << unit      << "HS1KDZZ8"            << QVariant()    << QVariant()    << 1;
  QTest::newRow("component of no formula")      << kStudent        << unit      << "KDXX"                << QVariant(4)   << QVariant(5.0) << 1;
  QTest::newRow("student without record")       << "1010124A2199"  << unit      << "KD01"                << QVariant(1)   << QVariant(5.0) << 1;
  QTest::newRow("set aside for nothing")        << kStudent        << "LAN1"    << "KD01 1019999"        << QVariant(1)   << QVariant(5.0) << 0;
  QTest::newRow("the same mark twice")          << kStudent        << unit      << "KD10"                << QVariant(100) << QVariant(1.5) << 1;
  QTest::newRow("another sitting's mark")       << kStudent        << unit      << "KD01"                << QVariant(2)   << QVariant(5.0) << 0;
  QTest::newRow("a new column of the class")    << kClass          << unit      << "HS1KDZZ8"            << QVariant(5)   << QVariant()    << 0;
  // clang-format on
}

void TestRepairs::rubbishGoes() {
  QFETCH(QString, student);
  QFETCH(QString, unit);
  QFETCH(QString, component);
  QFETCH(QVariant, lan);
  QFETCH(QVariant, mark);
  QFETCH(int, removed);
  if (unit == "@")
    unit = db().value("select top 1 mahp from udediem10101 where mahs = ? and maheso = 'KD10' order by mahp",
                      {kStudent})
               .text();
  const qint64 before = count("udediem10101");
  db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
            {student, unit, component, lan.isNull() ? sql::Value() : lan.toInt(),
             mark.isNull() ? sql::Value() : mark.toDouble()});

  QCOMPARE(upgrade::cleanMarkTables(db(), Cleanup::Trial).removedRows(), removed);
  QCOMPARE(count("udediem10101"), before + 1);
  QCOMPARE(upgrade::cleanMarkTables(db(), Cleanup::Real).removedRows(), removed);
  QCOMPARE(count("udediem10101"), before + 1 - removed);
  QCOMPARE(count("udediem10101 where diem = 1.5 and maheso = 'KD10' and mahs = ?", {kStudent}), 0);
}

void TestRepairs::birthDates_data() {
  QTest::addColumn<QString>("typed");
  QTest::addColumn<QString>("mended");
  // clang-format off
  QTest::newRow("short")                  << "5.3.85"     << "05/03/1985";
  QTest::newRow("year first")             << "1985-03-12" << "12/03/1985";
  QTest::newRow("month and year")         << "3/85"       << "03/1985";
  QTest::newRow("year")                   << "1985"       << "1985";
  QTest::newRow("unknown day")            << "00/00/1985" << "00/00/1985";
  QTest::newRow("not born yet")           << "12/3/2028"  << "";
  QTest::newRow("no day of the calendar") << "31/2/1985"  << "";
  QTest::newRow("three slashes")          << "5/3/19/85"  << "";
  QTest::newRow("words")                  << "tháng ba"   << "";
  // clang-format on
}

void TestRepairs::birthDates() {
  QFETCH(QString, typed);
  QTEST(upgrade::mendedBirthDate(typed).value_or(QString()), "mended");
}

void TestRepairs::unreadableBirthDatesStay() {
  upgrade::repairBirthDates(db(), "10101");
  db().exec("update udeHoSoSV set ngaysinh = '5/3/19/85' where mahs = ?", {kStudent});
  db().exec("update udeHoSoSV set ngaysinh = '5-3-2007' where mahs = '1010124A2102'");
  QCOMPARE(upgrade::repairBirthDates(db(), "10101", {"1010125A21"}).changed, 0);  // another cohort
  const upgrade::BirthDateRepair repair = upgrade::repairBirthDates(db(), "10101");
  QCOMPARE(repair.changed, 1);
  QCOMPARE(repair.unreadable.size(), 1);
  QCOMPARE(count("udeHoSoSV where ngaysinh in ('5/3/19/85', '05/03/2007') and mahs like ?",
                 {QString(kClass) + '%'}),
           2);
}

void TestRepairs::lessonPlansComeFromOneClass() {
  const QString unit =
      db().value("select top 1 mahp from udeHocBong where Malop = ? order by mahp", {kClass}).text();
  db().exec("delete from udeHocPhanCT");
  for (const char* owner : {"1010125A21", "1010123A21", "10102"})
    for (int lesson = 1; lesson <= 2; ++lesson)
      db().exec("insert into udeHocPhanCT (Malop, mahp, stt, TieuDe) values (?, ?, ?, ?)",
                {owner, unit, lesson, owner});

  const QList<upgrade::LessonPlanCopy> missing = upgrade::missingLessonPlans(db());
  upgrade::copyLessonPlans(db(), missing);
  QCOMPARE(upgrade::copyLessonPlans(db(), missing), 0);  // as a colleague whose question stood open
  const sql::Recordset lessons =
      db().query("select TieuDe from udeHocPhanCT where Malop = ? and mahp = ?", {kClass, unit});
  QCOMPARE(lessons.rowCount(), 2);
  QCOMPARE(lessons.row(0).text(0) + lessons.row(1).text(0), QString("1010125A21").repeated(2));
  QVERIFY(upgrade::missingLessonPlans(db()).isEmpty());
}

void TestRepairs::timetableGoesWithItsLessons() {
  const QString unit =
      db().value("select top 1 mahp from udeTKB where Malop = ? order by mahp", {kClass}).text();
  const qint64 week =
      db().insert("insert into udeTKB (idcode, mahp, Malop, Tuan) values ('20251', ?, ?, 3)", {unit, kClass});
  db().exec("insert into udeTKBCT (TkbID, Thu, DonGia) values (?, 2, 50000)", {week});
  db().exec("insert into udeTKBCT (TkbID, Thu) values (?, 3)", {week});
  const qint64 rows = count("udeTKB"), lessons = count("udeTKBCT");

  const upgrade::TimetablePart weeks{.classCode = kClass, .unit = unit};
  const upgrade::TimetableRows found = upgrade::countTimetable(db(), weeks);
  QCOMPARE(found.weeks, 1);
  QCOMPARE(found.lessons, 2);
  QCOMPARE(found.paidLessons, 1);
  QCOMPARE(upgrade::removeTimetable(db(), weeks), 1);
  QCOMPARE(count("udeTKB"), rows - 1);
  QCOMPARE(count("udeTKBCT"), lessons - 2);

  QVERIFY(upgrade::removeTimetable(db(), {.classCode = kClass, .withPlans = true}) > 2);
  QCOMPARE(count("udeTKB where Malop = ?", {kClass}), 0);
  QCOMPARE(count("udeTKB_GV where makh not in (select ID from udeTKB)"), 0);
}

QTEST_MAIN(TestRepairs)
#include "tst_repairs.moc"
