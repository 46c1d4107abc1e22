#include <QTest>
#include <stdexcept>

#include "rules/admissions/applicants.h"
#include "rules/attendance/conductstatistics.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/exams/entrants.h"
#include "rules/graduation/recognition.h"
#include "rules/statistics/classifications.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "windows/shared/dataupkeep.h"
#include "windows/shell/main/leftpanel.h"

class TestLeftPanel : public QObject {
  Q_OBJECT

  using Listed = qsizetype (*)();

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

  /// Perhaps it was chosen yesterday.
  void cohortsNarrowOnlyListsOfTheirMajor_data() {
    QTest::addColumn<QString>("chosen");  // a class of the cohort
    QTest::addColumn<Listed>("listed");
    QTest::addColumn<bool>("narrows");
    const auto row = [](const char* name, const char* chosen, bool narrows, Listed listed) {
      QTest::newRow(name) << chosen << listed << narrows;
    };
    constexpr char kStudents[] = "1010125A21", kApplicants[] = "2010225A23";
    row("its major", kStudents, true, [] { return listStudents("10101").size(); });
    row("another major's records", kStudents, false,
        [] { return qsizetype(records::loadStudents(listedIn("10102")).rowCount()); });
    row("an exam round", kStudents, false, [] { return exams::entrantsUnder({"1020125"}, {1}).size(); });
    row("graduates", kStudents, false, [] { return graduation::candidatesOf({"10101", "23", 2, 1}).size(); });
    row("conduct", kStudents, false,
        [] { return attendance::countConduct({.cohort = "24"}, grades::Period::all()).value("24").size(); });
    row("the school's results", kStudents, false,
        [] { return qsizetype(statistics::ThongKeTheoLop({}, {}, false).rows.last().counts.value("Sl")); });
    row("a study group", kStudents, false, [] {
      const QString group = db().value("select top 1 malopHP from udeLopHocPhanCT order by ID").text();
      return catalog::loadMembers(group.trimmed()).size();
    });
    row("the intake's records", kApplicants, false, [] { return admissions::idsOf({}).size(); });
    row("its latest applicants", kApplicants, true,
        [] { return admissions::idsOf(admissions::registeredIn("20102", {}, 1000)).size(); });
  }
  void cohortsNarrowOnlyListsOfTheirMajor() {
    QFETCH(QString, chosen);
    QFETCH(Listed, listed);
    useSmallSchool();
    gListChoice = {};
    const qsizetype all = listed();
    gListChoice.classes = {chosen};
    const qsizetype left = listed();
    gListChoice = {};
    QVERIFY(left > 0);
    QTEST(left < all, "narrows");
  }

  /// Who names a study group or the classes of an exam wants them whole.
  void tickedCohortsNarrowOnlyWholeMajors_data() {
    QTest::addColumn<Listed>("listed");
    QTest::addColumn<bool>("narrows");
    const auto row = [](const char* name, bool narrows, Listed listed) {
      QTest::newRow(name) << listed << narrows;
    };
    static const auto group = [] {
      return db().value("select top 1 malopHP from udeLopHocPhanCT order by ID").text();
    };
    row("a major", true, [] { return listStudents("10101").size(); });
    row("a major's graduates", true, [] { return listStudentsOfClasses({"10101"}).size(); });
    row("a common exam", false, [] { return listStudentsOfClasses({"1010123A21", "1010124A21"}).size(); });
    row("a study group", false, [] { return listStudents(group()).size(); });
    row("its members", false, [] { return catalog::loadMembers(group()).size(); });
    row("their records", false,
        [] { return qsizetype(records::loadStudents(listedIn(group())).rowCount()); });
  }
  void tickedCohortsNarrowOnlyWholeMajors() {
    QFETCH(Listed, listed);
    useSmallSchool();
    gListChoice = {};
    const qsizetype all = listed();
    gListChoice.cohorts = {{.number = 2001}};
    const qsizetype left = listed();
    gListChoice = {};
    QVERIFY(all > 0);
    QTEST(left < all, "narrows");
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
