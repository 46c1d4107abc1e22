#include <QtTest>

#include "app/subsystems.h"
#include "rules/catalog/unitlist.h"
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

  void whoMayMeanAnotherUnitChoosesIt_data() {
    QTest::addColumn<Opens>("open");
    QTest::addRow("roll") << Opens(on<udeDiemdanh>);
    QTest::addRow("register") << Opens(on<udeCamThi>);
  }
  /// In March the term has no plan yet. Then he is planned for one unit of the class, then for two.
  void whoMayMeanAnotherUnitChoosesIt() {
    QFETCH(Opens, open);
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    useSmallSchool();
    const Taught autumn;
    const QStringList spring = autumn.nextUnits();
    sys::setToday({2026, 3, 10});
    db().exec("delete from udeKehoach where idcode = '2025211'");
    logInAs(autumn.account);
    Answers answers;
    for (int planned = 0; planned < 3; ++planned) {
      const QString known = planned == 1 ? spring[0] : QString();
      const std::unique_ptr<QWidget> opened(open({"lo", autumn.classCode, "Lớp thử"}));
      auto& window = static_cast<StudentListWindow&>(*opened);
      window.show();
      QVERIFY(QTest::qWaitForWindowActive(&window));
      window.setFocus();
      auto& units = *window.findChild<ui::ComboList*>("cboHocPhan");
      QCOMPARE(unitInKey(units.currentKey()), known);
      QCOMPARE(window.grid().rowCount() > 0, !known.isEmpty());
      QCOMPARE(units.hasFocus(), known.isEmpty());
      if (known.isEmpty()) {
        for (const ui::Tool& tool : window.tools())
          if (QStringList{"xoasv", "xoa", "xoaall", "nhap", "excel"}.contains(tool.key)) {
            answers.expectError("Chọn một học phần.");
            window.DoToolBar(tool.key);
          }
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return}) QTest::keyClick(&units, key);
      }
      QVERIFY(window.grid().hasFocus() && window.grid().rowCount() > 0);
      if (planned == 0)
        db().exec("insert into udeKehoach (idcode, NgayBD, NgayKt) values ('2025211', ?, ?)",
                  {sys::today(), sys::today()});
      const qint64 plan =
          db().insert("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2025211', ?, ?, ?)",
                      {autumn.classCode, spring[planned], autumn.teacher});
      db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, autumn.teacher});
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
    chooseIn(window, "cboHocPhan", colleagues);
    for (const QString& next : {other, led.classCode}) {
      window.choose({"lo", next, "Lớp kế tiếp"});
      QCOMPARE(unit(), colleagues);  // which he has chosen
    }
  }
};

QTEST_MAIN(OpeningTerms)
#include "tst_openingterms.moc"
