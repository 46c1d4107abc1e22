#include <QCheckBox>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"
#include "widgets/windowarea.h"
#include "windows/attendance/attendancestatistics.h"
#include "windows/exams/examlists.h"
#include "windows/exams/examplanwindow.h"
#include "windows/records/internshipwindow.h"

namespace {

const TreeChoice kClass{"lo", "1010124A21", "Lớp"};

struct List {
  const char* name;
  ChildWindow* (*open)();
};
const List kLists[] = {
    {"a teacher's lessons",
     []() -> ChildWindow* {
       auto* window = new udeDiemdanh_TK(kClass);
       window->findChild<ui::TabStrip*>()->select("gv");
       chooseIn(*window, "cboGV", db().value("select max(MaGV) from udeHocPhanCT").text());
       return window;
     }},
    {"exam lists", []() -> ChildWindow* { return new QL_DSThi; }},
    {"exam plan", []() -> ChildWindow* { return new udeKehoach_thi; }},
    {"internships", []() -> ChildWindow* { return new TT_ThucTap(kClass); }},
};

}  // namespace

/// A day that doesn't exist limits nothing, so the lists between two days refuse it.
class WrongDays : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }

  void areRefused_data() {
    QTest::addColumn<const List*>("list");
    for (const List& list : kLists) QTest::newRow(list.name) << &list;
  }
  void areRefused() {
    QFETCH(const List*, list);
    useSmallSchool();
    currentChoice = [] { return kClass; };
    Answers answers;
    ui::WindowArea area;
    ChildWindow* window = list->open();
    area.add(new QWidget);
    area.add(window);
    area.show();
    QVERIFY(QTest::qWaitForWindowActive(&area));
    if (auto* within = window->findChild<QCheckBox*>("bmCheck1")) within->click();
    auto* until = window->findChildren<ui::DateBox*>().last();
    const auto type = [&](const char* day) {
      until->selectAll();
      QTest::keyClicks(until, day);
      QTest::keyClick(until, Qt::Key_Return);
      window->DoToolBar("doclai");  // the exam plan is only read when it is asked for
    };
    const grid::Grid& rows = *window->findChild<grid::Grid*>("Grid");
    type("30/9/2025");
    const int count = rows.rowCount();
    answers.expectError("\"31/9/2025\" không phải là ngày/tháng/năm");
    type("31/9/2025");
    QVERIFY(rows.rowCount() <= count);
    type("30/9/2025");
    QCOMPARE(rows.rowCount(), count);
    until->setFocus();
    QTest::keyClicks(until, "1");
    QVERIFY(until->hasFocus() && area.close(window));  // still being typed
  }

  void theTreesNodeIsReadOnceTheyAreRight() {
    useSmallSchool();
    currentChoice = [] { return kClass; };
    TT_ThucTap window(kClass);
    window.findChild<QCheckBox*>("bmCheck1")->click();
    auto* until = window.findChildren<ui::DateBox*>().last();
    until->setText("31/9/2025");
    QVERIFY_THROWS_EXCEPTION(Refusal, window.followTree({"lo", "1010125A21", "Lớp"}));
    until->setText("30/9/2025");
    QTest::keyClick(until, Qt::Key_Return);
    QVERIFY(window.findChild<grid::Grid*>("Grid")->rowKey(1).startsWith("1010125A21"));
  }
};

QTEST_MAIN(WrongDays)
#include "tst_wrongdays.moc"
