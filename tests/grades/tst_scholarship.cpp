#include <QTest>

#include "rules/common/database.h"
#include "rules/grades/standing/scholarship.h"
#include "tests/support/smallschool.h"

class TestScholarship : public QObject {
  Q_OBJECT

 private slots:
  void levels_data() {
    useSmallSchool();
    db().exec("delete from udeTieuthuc where left(ma, 2) = 'HB' and len(ma) > 2");
    db().exec(
        "insert into udeTieuthuc (ma, ten, trongso) values ('HB01', N'Khá', 7), ('HB02', N'Giỏi', 8.5)");
    QTest::addColumn<double>("average");
    QTest::addColumn<double>("conduct");
    QTest::addColumn<QString>("failures");
    QTest::addColumn<int>("classification");
    QTest::addColumn<QString>("level");
    QTest::addColumn<int>("reward");
    QTest::addColumn<int>("emulation");
    QTest::newRow("rounded up to a level") << 8.46 << 92.0 << "" << 6 << "Giỏi" << 6 << 6;
    QTest::newRow("below it") << 8.44 << 75.0 << "0" << 6 << "Khá" << 5 << 5;
    QTest::newRow("a failure") << 8.6 << 92.0 << "Toán" << 7 << "" << 8 << 7;
    QTest::newRow("conduct") << 8.6 << 69.0 << "" << 7 << "" << 8 << 8;
    QTest::newRow("average") << 6.99 << 92.0 << "" << 5 << "" << 8 << 5;
  }
  void levels() {
    QFETCH(double, average);
    QFETCH(double, conduct);
    QFETCH(QString, failures);
    QFETCH(int, classification);
    const grades::Scholarship result =
        grades::FillMucHocBong(average, conduct, {"", failures}, grades::Rank(classification));
    QTEST(result.level, "level");
    QTEST(int(result.reward), "reward");
    QTEST(int(result.emulation), "emulation");
  }
};

QTEST_GUILESS_MAIN(TestScholarship)
#include "tst_scholarship.moc"
