#include <QTest>
#include <stdexcept>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "windows/shared/dataupkeep.h"
#include "windows/shell/main/leftpanel.h"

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
      QCOMPARE(panel.choice().name, GetThongTinLop(student).name);
      QCOMPARE(panel.isAdmissionsShown(), student.startsWith('2'));
    }
    panel.FindTreeNode("1010001");
    QCOMPARE(panel.choice().code, "101");

    const QString student = firstStudent("1%");
    db().exec("update udeLop set ketthuc = 1 where Malop = ?", {student.left(10)});
    panel.UpdateTree();
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, panel.FindTreeNode(student));
  }

  /// A cohort stays chosen, and its classes narrow the lists, after a class was added to it.
  void cohortsStayChosen() {
    useSmallSchool();
    gListChoice = {};
    LeftPanel panel;
    panel.UpdateTree();
    const QString classCode =
        db().value("select min(Malop) from udeLop where Malop like '1%' and isnull(ketthuc, 0) = 0").text();
    panel.FindTreeNode(classCode);
    ui::Tree& tree = panel.tree(lookups::OrganisationTree::What::Classes);
    tree.select(tree.parentKey("lo" + classCode));
    const QStringList before = panel.choice().classes;
    QVERIFY(before.contains(classCode));
    QCOMPARE(gListChoice.classes, before);

    QString added = classCode;
    added.replace(7, 3, "A00");
    db().exec(
        "insert into udeLop (Malop, Tenlop, khoa) select ?, N'Lớp mới', khoa from udeLop where Malop = ?",
        {added, classCode});
    panel.UpdateTree();
    QCOMPARE(panel.choice().classes, QStringList(added) + before);
    QCOMPARE(gListChoice.classes, panel.choice().classes);
    QVERIFY(tree.openKeys().contains(tree.parentKey(tree.currentNode()->key)));

    panel.showAdmissions(true);
    QVERIFY(gListChoice.classes.isEmpty());
  }

  /// Who has said no to an upgrade of marks reads the tree in peace until he logs in again.
  void refreshingAsksNothing() {
    useSmallSchool();
    logInAs("ADMIN");
    db().exec("delete from udeConfig where VarName = 'UPDATE_11.1.2_ketqua'");
    Answers answers;
    answers.give(false);
    UpdateCSDL(UpgradeWarning);
    LeftPanel panel;
    press(panel, "Đọc lại cây");
    QCOMPARE(answers.shown.size(), 1);
  }
};

QTEST_MAIN(TestLeftPanel)
#include "tst_leftpanel.moc"
