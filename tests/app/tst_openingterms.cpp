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

/// A teacher has a unit of his own class in each term. In March he looks up something of the autumn's.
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
    QTest::addColumn<QString>("term");
    QTest::addColumn<bool>("hasUnit");
    QTest::addRow("roll") << Opens(on<udeDiemdanh>) << "20252" << true;
    QTest::addRow("register") << Opens(on<udeCamThi>) << "20252" << true;
    QTest::addRow("eligibility") << Opens(on<ude_DKDT>) << "20252" << false;
    QTest::addRow("marks") << Opens(on<udeDiemNhap_QD22>) << "" << false;
  }
  void whatWasLookedUpIsNotOpenedAgain() {
    QFETCH(Opens, open);
    QFETCH(QString, term);
    QFETCH(bool, hasUnit);
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    useSmallSchool();
    const Taught autumn;
    const QStringList units = autumn.nextUnits();
    const QString colleagues = units.first(), spring = units.last();
    const qint64 plan =
        db().insert("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2025211', ?, ?, ?)",
                    {autumn.classCode, spring, autumn.teacher});
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, autumn.teacher});
    db().exec("update udeLop set MaGV = ? where Malop = ?", {autumn.teacher, autumn.classCode});
    sys::setToday({2026, 3, 10});
    db().exec(
        "insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) values (?, ?, ?, 1, 'KLT', 3)",
        {autumn.students[0], colleagues, sys::today()});
    logInAs(autumn.account);
    Answers answers;
    for (int time = 0; time < 2; ++time) {
      const std::unique_ptr<QWidget> window(open({"lo", autumn.classCode, "Lớp thử"}));
      QCOMPARE(window->findChild<ui::ComboList*>("cboHK")->currentKey(), term);
      QCOMPARE(window->findChild<ui::ComboList*>("cboHocPhan")->currentKey().left(kCourseUnitCode),
               hasUnit ? spring : "");
      chooseIn(*window, "cboHK", "20251");
      chooseIn(*window, "cboHocPhan", autumn.unit);
    }
  }

  /// What he teaches in one class a colleague teaches in the one that he leads.
  void theNextClassOpensWithAUnitOfHisOwn() {
    useSmallSchool();
    const Taught led;
    const sql::Recordset shared = db().query(
        "select o.Malop, o.mahp from udeTKB o join udeTKB p on p.mahp = o.mahp and p.idcode = o.idcode "
        "where p.Malop = ? and o.Malop <> p.Malop and o.mahp <> ? and o.Tuan is null and p.Tuan is null",
        {led.classCode, led.unit});
    const QString other = shared.first().text(0), colleagues = shared.first().text(1);
    const qint64 plan =
        db().insert("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2025111', ?, ?, ?)",
                    {other, colleagues, led.teacher});
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, led.teacher});
    db().exec("update udeLop set MaGV = ? where Malop = ?", {led.teacher, led.classCode});
    logInAs(led.account);
    Answers answers;
    udeCamThi window({"lo", other, "Lớp khác"});
    const auto unit = [&] {
      return window.findChild<ui::ComboList*>("cboHocPhan")->currentKey().left(kCourseUnitCode);
    };
    QCOMPARE(unit(), colleagues);
    window.choose({"lo", led.classCode, "Lớp thử"});
    QCOMPARE(unit(), led.unit);
  }
};

QTEST_MAIN(OpeningTerms)
#include "tst_openingterms.moc"
