#include <QTest>
#include <stdexcept>

#include "program/common/database.h"
#include "program/shell/leftpanel.h"
#include "tests/support/smallschool.h"

class TestLeftPanel : public QObject {
  Q_OBJECT

 private slots:
  void findsWherePeopleBelong() {
    useSmallSchool();
    LeftPanel panel;
    panel.UpdateTree();
    const auto firstStudent = [](const char* codes) {
      return db().value("select min(mahs) from udeHoSoSV where mahs like ?", {codes}).text();
    };
    for (const char* codes : {"1%", "2%"}) {
      const QString student = firstStudent(codes);
      db().exec("update udeLop set ketthuc = 0 where Malop = ?", {student.left(10)});
      panel.UpdateTree();
      panel.FindTreeNode(student);
      QCOMPARE(panel.choice().code, student.left(10));
      QCOMPARE(panel.isAdmissionsShown(), student.startsWith('2'));
    }
    panel.FindTreeNode("1010001");
    QCOMPARE(panel.choice().code, "101");

    const QString student = firstStudent("1%");
    db().exec("update udeLop set ketthuc = 1 where Malop = ?", {student.left(10)});
    panel.UpdateTree();
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, panel.FindTreeNode(student));
  }
};

QTEST_MAIN(TestLeftPanel)
#include "tst_leftpanel.moc"
