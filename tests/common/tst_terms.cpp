#include <QtTest>

#include "rules/common/lookups/regulation.h"
#include "rules/common/lookups/terms.h"

class TestTerms : public QObject {
  Q_OBJECT
 private slots:
  void termOfClass_data() {
    QTest::addColumn<QString>("yearAndTerm");
    QTest::addColumn<int>("term");
    QTest::newRow("first") << "20141" << 1;
    QTest::newRow("second") << "20142" << 2;
    QTest::newRow("a third term counts as the second") << "20143" << 2;
    QTest::newRow("a fifth, too") << "20145" << 2;
    QTest::newRow("next year") << "20152" << 4;
    QTest::newRow("no term") << "20140" << 0;
    QTest::newRow("before the class began") << "20122" << 0;
  }
  void termOfClass() {
    QFETCH(QString, yearAndTerm);
    QTEST(GetHocKyLop(yearAndTerm, "1020114A33"), "term");
  }

  void schoolYearOfTerm() {
    const QList<std::pair<QString, int>> expected{{"2014", 1}, {"2014", 2}, {"2015", 1}, {"2015", 2}};
    for (int term = 1; term <= 4; ++term) {
      const SchoolTerm found = GetNamHocTuHocKy(term, "1020114A33");
      QCOMPARE(std::pair(found.year, found.term), expected[term - 1]);
    }
  }

  void regulations_data() {
    QTest::addColumn<QString>("levelAndMode");
    QTest::addColumn<bool>("isNew");
    QTest::addColumn<int>("number");
    QTest::addColumn<QPointF>("pass");  // exam, continuous assessment
    QTest::newRow("11") << "11" << false << 1 << QPointF(0, 0);
    QTest::newRow("22") << "22" << false << 5 << QPointF(0, 0);
    QTest::newRow("26") << "26" << false << 3 << QPointF(5, 5);
    QTest::newRow("26 new") << "26" << true << 9 << QPointF(0, 5);
    QTest::newRow("32") << "32" << false << 4 << QPointF(0, 0);
    QTest::newRow("32 new") << "32" << true << 9 << QPointF(0, 5);
    QTest::newRow("36 new keeps its number") << "36" << true << 6 << QPointF(0, 5);
    QTest::newRow("37") << "37" << true << 7 << QPointF(4, 4);
    QTest::newRow("43") << "43" << true << 42 << QPointF(0, 5);
    QTest::newRow("41") << "41" << false << 3 << QPointF(5, 5);
    QTest::newRow("30 is none") << "30" << false << 0 << QPointF(5, 5);
  }
  void regulations() {
    QFETCH(QString, levelAndMode);
    QFETCH(bool, isNew);
    const Regulation regulation = regulationOf("1020114A" + levelAndMode, isNew);
    QTEST(int(regulation.number), "number");
    const PassMarks pass = passMarks(regulation, isNew);
    QTEST(QPointF(pass.exam, pass.process), "pass");
  }
};

QTEST_GUILESS_MAIN(TestTerms)
#include "tst_terms.moc"
