#include <QtTest>

#include "app/subsystems.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/attendance/rollcall.h"
#include "windows/exams/register/eligibilitylist.h"
#include "windows/exams/register/registereditor.h"
#include "windows/marksheet/marksheet.h"

template <class Window>
QWidget* on(const TreeChoice& node) {
  return new Window(node);
}

/// A teacher has a unit of the class in each term. In March he looks up something of the autumn's.
class OpeningTerms : public QObject {
  Q_OBJECT
  using Opens = QWidget* (*)(const TreeChoice&);
  QTemporaryDir folder_;

 private slots:
  void initTestCase() {
    ui::applyStyle();
    sys::setAppFolder(folder_.path());
    addAllCommands();
  }

  void whatWasLookedUpIsNotOpenedAgain_data() {
    QTest::addColumn<Opens>("open");
    QTest::addColumn<bool>("ofSpring");
    QTest::addRow("roll") << Opens(on<udeDiemdanh>) << true;
    QTest::addRow("register") << Opens(on<udeCamThi>) << true;
    QTest::addRow("eligibility") << Opens(on<ude_DKDT>) << true;
    QTest::addRow("marks") << Opens(on<udeDiemNhap_QD22>) << false;
  }
  void whatWasLookedUpIsNotOpenedAgain() {
    QFETCH(Opens, open);
    QFETCH(bool, ofSpring);
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    useSmallSchool();
    const Taught autumn;
    const QString spring = db().value(
                                   "select min(p.mahp) from udeHocBong p join udeHocBong a on a.Malop = "
                                   "p.Malop and a.lanhb + 1 = p.lanhb where a.Malop = ? and a.mahp = ?",
                                   {autumn.classCode, autumn.unit})
                               .text();
    const qint64 plan =
        db().insert("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2025211', ?, ?, ?)",
                    {autumn.classCode, spring, autumn.teacher});
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, autumn.teacher});
    sys::setToday({2026, 3, 10});
    logInAs(autumn.account);
    Answers answers;
    const auto shown = [&] {
      const std::unique_ptr<QWidget> window(open({"lo", autumn.classCode, "Lớp thử"}));
      const QString term = window->findChild<ui::ComboList*>("cboHK")->currentKey(),
                    unit = window->findChild<ui::ComboList*>("cboHocPhan")->currentKey();
      chooseIn(*window, "cboHK", "20251");
      chooseIn(*window, "cboHocPhan", autumn.unit);
      return term + ' ' + unit.left(7);
    };
    const QString first = shown();
    QCOMPARE(first.left(5), ofSpring ? "20252" : " ");
    QVERIFY(!first.contains(autumn.unit));
    QCOMPARE(shown(), first);
  }
};

QTEST_MAIN(OpeningTerms)
#include "tst_openingterms.moc"
