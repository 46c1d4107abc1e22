#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/session.h"
#include "tests/lists/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/shared/clipboard/clipboardwindow.h"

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
    db().exec("update udehosogv set ngayvaoCQ = '2004-09-01'");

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
    window.show(clipboard::Records::Staff);
    QCOMPARE(shownTexts(window.records(), "mahs"), gClipGV);
    QCOMPARE(window.records().text(1, "ngayvaoCQ"), "01/09/2004");
    window.DoToolBar("delall");
    QVERIFY(gClipGV.isEmpty() && gClipSV.contains(codes[1]));
  }
};

QTEST_MAIN(TestClipboard)
#include "tst_clipboard.moc"
