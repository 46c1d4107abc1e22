#include <QTest>

#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "tests/support/smallschool.h"

class TestStudentRows : public QObject {
  Q_OBJECT

 private slots:
  void readsJustTheirRowsInOneStatement_data() {
    QTest::addColumn<int>("strangers");
    QTest::addColumn<QString>("stranger");
    QTest::newRow("few") << 5 << "1010124X%1";
    QTest::newRow("more than a statement takes") << 3000 << "1010124X%1";
    QTest::newRow("and some that are no codes") << 3000 << "~'%1";
  }
  void readsJustTheirRowsInOneStatement() {
    QFETCH(int, strangers);
    QFETCH(QString, stranger);
    useSmallSchool();
    QStringList asked, expected;
    for (const sql::Row row : db().query("select mahs, GioiTinh from udeHoSoSV order by mahs")) {
      if (row.index() % 2 == 1) continue;
      asked.prepend(row.text(0).toLower());
      if (row.flag(1)) expected += row.text(0);
    }
    for (int i = 0; i < strangers; ++i) asked += stranger.arg(i);

    const qint64 before = db().statementCount();
    QStringList found;
    for (const sql::Row row : StudentRows(
             asked, "select mahs from udeHoSoSV where GioiTinh = ? and mahs %1 order by mahs", {true}))
      found += row.text(0);
    QCOMPARE(found, expected);
    QCOMPARE(db().statementCount() - before, 1);
  }
};

QTEST_MAIN(TestStudentRows)
#include "tst_studentrows.moc"
