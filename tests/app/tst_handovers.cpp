#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "rules/administration/webcounts.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/portallogin.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"
#include "windows/base/childwindow.h"
#include "windows/printing/reportpreview.h"
#include "windows/shell/main/mainwindow.h"

/// Windows that open those of another subsystem hand over the persons that the user was working on.
class HandOvers : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;
  std::unique_ptr<udeMain> main_;
  QString applicant_, name_;

  template <class Window = ChildWindow>
  Window& opened(const char* key = nullptr) const {
    if (Window* window = main_->findChild<Window*>(key)) return *window;
    throw std::runtime_error("the window is not open");
  }
 private slots:
  void initTestCase() {
    QStandardPaths::setTestModeEnabled(true);
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    addAllCommands();
    school::addSurroundings(useSmallSchool(), folder_.path());
    readPortalLogin();
    applicant_ = db().value("select max(mahs) from udeHoSoSV where mahs like '2%'").text();
    name_ = db().value("select Hoten from udeHoSoSV where mahs = ?", {applicant_}).text();
    main_ = std::make_unique<udeMain>();
    main_->show();
    QVERIFY(main_->begin());
  }
  void cleanupTestCase() { main_.reset(); }

  void fromTheBannerToAMail() {
    Answers answers;
    QCOMPARE(CountYeuCauMoi(), 3);
    press(*main_, "Yêu cầu mới trên web");
    ChildWindow& portal = opened("sys_web");
    portal.findChild<ui::TabStrip*>()->select("requests");
    QCOMPARE(CountYeuCauMoi(), 0);

    const auto grids = portal.findChildren<grid::Grid*>();
    grid::Grid& requests = **std::ranges::find(grids, "gridYeucau", &grid::Grid::layoutName);
    requests.setCurrentCell(2, 2);
    portal.findChildren<ChildWindow*>().last()->DoToolBar("mail");
    const grid::Grid& addressees = *opened<QWidget>("clip_email").findChild<grid::Grid*>();
    QCOMPARE(addressees.rowCount(), 1);
    QCOMPARE(addressees.text(1, "a2"), requests.text(2, "hoTen"));
  }

  void theClipboardFindsAnApplicant() {
    Answers answers;
    runCommand("clip_dotim", {"hs", applicant_});
    const grid::Grid& list = *opened("xt_hs").findChild<grid::Grid*>("Grid");
    QCOMPARE(list.rowCount(), 1);
    QCOMPARE(list.rowKey(1), applicant_);
  }

  void theGraduationListsGoOnToAnotherClass() {
    Answers answers;
    const sql::Recordset classes = db().query(
        "select min(left(mahs, 10)) from udeHoSoSV where mahs like '1%' and luu = 0 group by left(mahs, 5)");
    for (const int i : {0, 1}) {
      const QString code = classes.row(i).text(0);
      db().exec("delete from udeVanBang where MaHS like ?", {code + '%'});
      db().exec("insert into udeVanBang (MaHS) values (?)", {code + "01"});
      FindTreeNode(code);
      for (const char* key : {"ql_tot", "tn_ds"}) {
        runCommand(key, currentChoice());
        QVERIFY2(opened(key).findChild<grid::Grid*>("Grid")->findRow(code + "01") > 0, key);
      }
    }
  }

  void aSearchThatFoundNobodyPrintsForNobody() {
    Answers answers;
    runCommand("rep_tke", {});
    answers.expectError("Không có hồ sơ nào để in");
    opened("rep_tke").DoToolBar("in");
    QVERIFY(!main_->findChild<QWidget*>("rep_rpt"));
  }

  void theLettersWordingIsPreviewedOnThoseToPrint() {
    Answers answers;
    runCommand("rep_rpt", {.students = {applicant_}, .print = "giaybao"});
    press(opened<QWidget>("rep_rpt"), "Tùy chọn");
    opened("ql_tbao").DoToolBar("xem");
    QVERIFY(opened<udeRptPrev>().document().pageText(0).simplified().contains(name_, Qt::CaseInsensitive));
  }
};

QTEST_MAIN(HandOvers)
#include "tst_handovers.moc"
