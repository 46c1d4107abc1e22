#include <QCheckBox>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/session.h"
#include "rules/statistics/storedlists.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/base/childwindow.h"
#include "windows/printcentre/printcentre.h"
#include "windows/printcentre/printswitch.h"
#include "windows/printcentre/storedlistwindow.h"
#include "windows/printing/reportpreview.h"
#include "windows/shell/main/mainwindow.h"

namespace {

const QString kClass = "1010123A21";

}  // namespace

/// The ways into the print centre and out of it, through the real main window.
class PrintWays : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;
  std::unique_ptr<udeMain> main_;

  ChildWindow* front() const { return qobject_cast<ChildWindow*>(main_->area().current()); }
  grid::Grid& list() const { return *front()->findChild<grid::Grid*>("Grid"); }
  udeListReport* centre() const { return main_->findChild<udeListReport*>(); }
  void select(const char* item) const {
    centre()->catalogue().setCurrentCell(centre()->catalogue().findRow(item), "rpt");
  }

  /// The words of an item's paper, whose preview is closed again.
  QString printed(const char* item) {
    if (!centre()) return {};
    select(item);
    grab(*centre(), QString("printing-") + QTest::currentTestFunction());
    press(*centre(), "Xem trang &in");
    auto* preview = qobject_cast<udeRptPrev*>(main_->area().current());
    if (!preview) return {};
    const QString words = pages::texts(preview->document()).join(' ');
    main_->area().close(preview);
    return words;
  }
  static bool names(const QString& words, const QString& student) {
    return words.contains(GetHoSoSV(student).name, Qt::CaseInsensitive);
  }

 private slots:
  void initTestCase() {
    QStandardPaths::setTestModeEnabled(true);
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    addAllCommands();
  }
  void init() {
    useSmallSchool();
    db().exec("update udeHoSoSV set TrungTuyen = 1 where mahs like '2%'");  // or they get no letter
    logInAs("DAOTAO");
    main_ = std::make_unique<udeMain>();
    main_->resize(1366, 768);
    main_->show();
  }
  void cleanup() { main_.reset(); }

  void fromAListOfPersons_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QByteArray>("item");
    QTest::newRow("students") << "ql_sv" << QByteArray("CNQS");
    QTest::newRow("registered") << "xt_hs" << QByteArray("giaybao");
    QTest::newRow("selected") << "xt_xt" << QByteArray("giaybao");
  }
  void fromAListOfPersons() {
    QFETCH(QString, command);
    QFETCH(QByteArray, item);
    Answers answers;
    const QString group = db().value("select min(mahs) from udeHoSoSV where mahs like '2%'").text().left(10);
    runCommand(command, {"lo", command == "ql_sv" ? kClass : group});
    for (QCheckBox* filter : front()->findChildren<QCheckBox*>(QRegularExpression("^bmCheck")))
      filter->setChecked(true);
    QVERIFY(list().rowCount() > 1);
    // The second time it is open already, and must leave the first person.
    for (const int row : {1, 2}) {
      list().setCurrentCell(row, 2);
      const QString person = list().rowKey(row), other = list().rowKey(3 - row);
      front()->DoToolBar("inmau");
      const QString words = printed(item);
      QVERIFY2(names(words, person) && !names(words, other), qPrintable(answers.shown.join('|') + words));
    }
  }

  void fromTheClipboard() {
    Answers answers;
    gClipSV = {kClass + "02", kClass + "01"};
    runCommand("cc_clipboard", {});
    front()->DoToolBar("in");
    QString words = printed("CNQS");
    QVERIFY(names(words, gClipSV[0]) && names(words, gClipSV[1]));
    gClipSV = {kClass + "03"};
    runCommand("clip_in", {});
    words = printed("CNQS");
    QVERIFY(names(words, gClipSV[0]) && !names(words, kClass + "01"));
  }

  void fromAStoredSearch() {
    Answers answers;
    statistics::storeSearch("Một lớp", {.node = kClass});
    runCommand("rep_tke", {});
    front()->DoToolBar("mo");
    auto* stored = main_->findChild<udeBaoCao1*>();
    QVERIFY(stored);
    stored->list().setCurrentCell(stored->list().rowCount(), "tenBC");
    press(*stored, "Chọn");
    QVERIFY(list().rowCount() > 1 && list().rowKey(list().rowCount()).startsWith(kClass));
    const QString found = list().rowKey(2);
    front()->DoToolBar("in");
    QVERIFY(names(printed("CNQS"), found));
  }

  void toTheMarkSheet() {
    Answers answers;
    runCommand("ql_in", {"lo", kClass});
    const ui::ComboItem unit = LoadHocPhanLop(kClass).at(1);
    chooseIn(*centre(), printcentre::kUnitBox, unit.key);
    select("linkNhapdiem");
    press(*centre(), "Xem trang &in");
    grab(*main_, "printing-marksheet");
    QCOMPARE(front()->objectName(), "ql_ndiem");
    QVERIFY(list().findRow(kClass + "01") > 0);
    QVERIFY(std::ranges::any_of(front()->findChildren<ui::ComboList*>(), [&](const ui::ComboList* box) {
      return unitInKey(box->currentKey()) == unitInKey(unit.key);
    }));
  }

  void toTheAdmissionLetter() {
    Answers answers;
    const QString applicant = db().value("select min(mahs) from udeHoSoSV where mahs like '2%'").text();
    runCommand("rep_rpt", {.students = {applicant}, .print = "giaybao"});
    press(*centre(), "Tùy chọn");
    auto* letter = main_->findChild<ChildWindow*>("ql_tbao");
    QVERIFY(letter);
    letter->DoToolBar("xem");
    auto* preview = qobject_cast<udeRptPrev*>(main_->area().current());
    QVERIFY(preview && names(pages::texts(preview->document()).join(' '), applicant));
  }

  void aDesignerMakesWayForItsPreviewAndIsAskedAtTheEnd() {
    Answers answers;
    gClipSV = {db().value("select min(mahs) from udeVanBang").text()};
    runCommand("tn_in", {});
    auto* designer = main_->findChild<ChildWindow*>("tn_in");
    designer->DoToolBar("in");
    QTRY_VERIFY(designer->isHidden());
    main_->closeCurrentWindow();
    QTRY_VERIFY(designer->isVisible());

    designer->findChild<QCheckBox*>("bmCheck3")->click();
    answers.shown.clear();
    answers.give(false);
    QVERIFY(main_->close());
    QVERIFY(answers.shown.join(' ').contains("lưu lại"));
  }
};

QTEST_MAIN(PrintWays)
#include "tst_printways.moc"
