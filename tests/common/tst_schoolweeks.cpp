#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/settings.h"
#include "tests/support/smallschool.h"

class SchoolWeeks : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void yearsBeginWithTheirFirstMonday() {
    TaoTuanNamHoc(2024);
    TaoTuanNamHoc(2025);
    QString monday;
    QCOMPARE(GetConfig("Tuan202401", {}, Scope::School, &monday), "01 (01/01/24 - 07/01/24)");
    QCOMPARE(monday, "1   01/01/2024");
    QCOMPARE(GetConfig("Tuan202501"), "01 (30/12/24 - 05/01/25)");
    QVERIFY(GetConfig("Tuan2024053").isEmpty());
    QCOMPARE(GetConfig("Tuan2025053"), "53 (29/12/25 - 04/01/26)");
  }

  void yearsAreMadeOnceAndOnlyWhereWanted() {
    const auto weeks = [] {
      return db().value("select count(*) from udeConfig where VarName like 'Tuan20%0_'").integer();
    };
    const qint64 before = weeks();
    prepareYearWeeks(QDate(2030, 5, 1));
    QCOMPARE(weeks(), before);
    SetConfig("xemlichhoctheotime", "1");
    prepareYearWeeks(QDate(2030, 5, 1));
    QCOMPARE(GetConfig("Tuan203101").left(2), "01");
    QCOMPARE(GetConfig("Tuan202701").left(2), "01");

    db().exec("delete from udeConfig where VarName = 'Tuan203101'");
    prepareYearWeeks(QDate(2030, 6, 1));
    QVERIFY(GetConfig("Tuan203101").isEmpty());
  }
};

QTEST_MAIN(SchoolWeeks)
#include "tst_schoolweeks.moc"
