#include <QScopedValueRollback>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/recordfilters.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/admissions/intakelist.h"
#include "windows/attendance/rollcall.h"
#include "windows/catalog/groupmembers.h"
#include "windows/marksheet/marksheet.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/reportpreview.h"
#include "windows/records/studentlist.h"
#include "windows/statistics/recordcounts.h"

namespace {

using Opened = std::unique_ptr<QWidget>;
using Open = std::function<Opened()>;

const QString kGroup = "10100192501", kForeigner = "1020224A2301";

template <class Window>
Opened ofGroup() {
  return std::make_unique<Window>(TreeChoice{"nh", kGroup, "An toàn lao động điện"});
}

bool saysPart(const QWidget& window) {
  const QList<grid::Grid*> lists = window.findChildren<grid::Grid*>();
  return std::ranges::any_of(lists, [](auto* list) { return list->title().count(kNotEverybody) == 1; });
}

/// How often the first page of what a window prints says so.
int timesOnPaper(QWidget& window) {
  Opened preview;
  const QScopedValueRollback showing(
      ShowChildForm, std::function<void(QWidget*)>([&](QWidget* shown) { preview.reset(shown); }));
  static_cast<ChildWindow&>(window).DoToolBar("in");
  auto* paper = qobject_cast<udeRptPrev*>(preview.get());
  if (!paper) return -1;
  grab(*preview, QString("part-paper-") + window.metaObject()->className());
  return int(paper->document().pageText(0).count(kNotEverybody));
}

}  // namespace

Q_DECLARE_METATYPE(Open)

/// What somebody sees who works with a part of the school says so, and a complete list doesn't.
class PartOfSchool : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    gListChoice = {};
  }
  void cleanup() { gListChoice = {}; }

  void aGroupOfTwoFaculties_data() {
    QTest::addColumn<Open>("open");
    QTest::addColumn<QString>("designed");  // the tool that prints a list of the school's own
    QTest::newRow("marks") << Open(ofGroup<udeDiemNhap_QD22>) << "inthilai";
    QTest::newRow("roll") << Open(ofGroup<udeDiemdanh>) << "";
    QTest::newRow("members") << Open(ofGroup<Nhom_QuaTrinh>) << "inthilai";
    QTest::newRow("records") << Open(ofGroup<udeListHosoSV>) << "inthi";
  }
  void aGroupOfTwoFaculties() {
    QFETCH(Open, open);
    QFETCH(QString, designed);
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {kGroup, kForeigner});
    Answers answers;
    for (const char* whole : {"ADMIN", "GV10114"}) {  // who teaches them sees them all
      logInAs(whole);
      QVERIFY(!saysPart(*open()));
    }
    logInAs("GIAOVU1");
    Opened window = open();
    QVERIFY(saysPart(*window));
    QVERIFY(!window->findChild<grid::Grid*>()->title().contains("bộ lọc"));
    grab(*window, QString("part-") + QTest::currentDataTag());

    QCOMPARE(timesOnPaper(*window), 1);
    if (!designed.isEmpty()) {
      static_cast<ChildWindow&>(*window).DoToolBar(designed);
      window->findChild<InChung*>()->print(true);
      QCOMPARE(answers.shown.value(0), kNotEverybody);
    }

    gListChoice.recordKinds = {"HT"};
    db().exec("update udeHoSoSV set luu = 1 where mahs = ?", {kForeigner});
    QVERIFY(!saysPart(*open()));
  }

  /// A cohort's node has the code of its major.
  void statisticsOfRecords() {
    TreeChoice node{"ng", "10101", "Công nghệ thông tin"};
    const QScopedValueRollback choosing(currentChoice, std::function<TreeChoice()>([&] { return node; }));
    const auto saysAs = [](const char* account) {
      logInAs(account);
      return saysPart(udeTK_Hoso());
    };
    QVERIFY(!saysAs("ADMIN") && !saysAs("GIAOVU1") && saysAs("KHOA2025"));
    gListChoice.classes = {"1010125A21"};
    QVERIFY(!saysAs("KHOA2025"));
    gListChoice.classes.clear();
    for (const auto& [chosen, isPart] :
         {std::pair(TreeChoice{"ro", "1", "Trường"}, true), {{"ko", "101", "Khoa"}, false}}) {
      node = chosen;
      QVERIFY(!saysAs("ADMIN"));
      QCOMPARE(saysAs("GIAOVU1"), isPart);
      udeTK_Hoso ofStaff;
      press(ofStaff, "Giảng viên");
      chooseIn(ofStaff, "cboFind", "GioiTinh");
      QCOMPARE(saysPart(ofStaff), isPart);
    }
  }

  /// Everybody sees applicants; who has been placed is his faculty's.
  void statisticsOfAnIntake() {
    logInAs("GIAOVU1");
    Answers answers;
    ts_Tke window;
    for (const auto& [year, isPart] : {std::pair("2026", false), {"2025", true}}) {
      chooseIn(window, "CboNam", year);
      window.DoToolBar("refresh");
      QCOMPARE(saysPart(window), isPart);
      QCOMPARE(timesOnPaper(window), int(isPart));
    }
  }
};

QTEST_MAIN(PartOfSchool)
#include "tst_partofschool.moc"
