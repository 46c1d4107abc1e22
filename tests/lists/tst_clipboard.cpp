#include <QTest>

#include "program/common/database.h"
#include "program/common/lookups/catalogue.h"
#include "program/common/session.h"
#include "program/grid/clipboardwindow.h"
#include "tests/program/grid/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"

class TestClipboard : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { useSmallSchool(); }

  void listsTheGatheredRecords() {
    QStringList codes;
    for (const sql::Row row : db().query("select top 40 mahs from udehososv order by mahs desc"))
      codes << row.text(0);
    gClipSV = codes;
    gClipSV.insert(1, "nobody");
    gClipGV = {db().value("select top 1 mahs from udehosogv").text()};

    Answers answers;
    udeClipboard window;
    QCOMPARE(shownTexts(window.records(), "mahs"), codes);
    const QString place = db().value("select NoiSinh from udehososv where mahs = ?", {codes[0]}).text();
    QCOMPARE(window.records().text(1, "NoiSinh"), GetTenDiaPhuong(place));
    QCOMPARE(window.records().code(1, "NoiSinh"), place);

    const qint64 before = db().statementCount();
    window.load();
    QVERIFY(db().statementCount() - before < 10);  // however many records there are

    window.records().setCurrentCell(1, "mahs");
    window.DoToolBar("del");
    QVERIFY(!gClipSV.contains(codes[0]));
    window.show(gridservices::Records::Staff);
    QCOMPARE(shownTexts(window.records(), "mahs"), gClipGV);
    window.DoToolBar("delall");
    QVERIFY(gClipGV.isEmpty() && gClipSV.contains(codes[1]));
  }
};

QTEST_MAIN(TestClipboard)
#include "tst_clipboard.moc"
