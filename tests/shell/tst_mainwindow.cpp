#include <QCheckBox>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "grid/grid.h"
#include "reportlib/core/clsreport.h"
#include "rules/administration/clipboardlist.h"
#include "rules/administration/notices.h"
#include "rules/administration/onlineregistrations.h"
#include "rules/administration/summaries.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/printoptions.h"
#include "rules/records/archive.h"
#include "rules/records/archivelists.h"
#include "sql/columntexts.h"
#include "system/clock.h"
#include "system/machine.h"
#include "system/secrets.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "widgets/limitlength.h"
#include "widgets/tabstrip.h"
#include "windows/base/childwindow.h"
#include "windows/base/commands.h"
#include "windows/base/listfonts.h"
#include "windows/base/memo.h"
#include "windows/shell/access.h"
#include "windows/shell/dispatcher.h"
#include "windows/shell/main/banner.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/main/placeanddate.h"
#include "windows/shell/menu.h"
#include "windows/shell/settings/optionsdialog.h"
#include "windows/shell/start/login.h"
#include "windows/shell/tools/about.h"
#include "windows/shell/tools/recordfinder.h"

using lookups::OrganisationTree;

namespace {

/// Until the next thing that the window does each minute.
void letAMinutePass(const udeMain& window) {
  for (QTimer* timer : window.findChildren<QTimer*>())
    if (timer->isActive() && timer->intervalAsDuration() == std::chrono::minutes(1)) timer->setInterval(0);
}

/// Codes of the classes that a tree holds.
QStringList classesOf(const OrganisationTree& tree) {
  QStringList classes;
  QList<ui::Node> open{tree.root()};
  while (!open.isEmpty()) {
    const ui::Node node = open.takeFirst();
    if (node.key.startsWith("lo")) classes += node.key.mid(2);
    open += tree.children(node);
  }
  return classes;
}

int studentsOf(const QString& caption) { return caption.section('(', -1).chopped(1).toInt(); }

}  // namespace

class TestMainWindow : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    QStandardPaths::setTestModeEnabled(true);
    sys::setAppFolder(folder_.path());
    addAllCommands();
  }
  void init() {
    QFile::remove(folder_.filePath("Velmoran.ini"));
    useSmallSchool();
    gListChoice = {};
    gClipSV.clear();
  }

  void login() {
    db().exec("update udeHosoGV set matkhau = ? where account = 'DAOTAO'", {sys::hashPassword("Mùa thu 7")});
    db().exec("update udeHosoGV set matkhau = '' where account = 'GIAOVU1'");
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, shell::logIn("", "x"));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, shell::logIn("daotao", "mùa thu 7"));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, shell::logIn("GIAOVU1", ""));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, shell::logIn("nobody' or 1=1 --", "Mùa thu 7"));
    QCOMPARE(sql::textsIn(db().query("select Nguoidung + ': ' + NoiDung from udeGiamSat where NoiDung like "
                                     "N'Đăng nhập sai%' order by ID")),
             QStringList({"DAOTAO: Đăng nhập sai mật khẩu", "GIAOVU1: Đăng nhập sai mật khẩu"}));
    shell::logIn(" daotao ", "Mùa thu 7");
    QCOMPARE(gNhanVien, "DAOTAO");
    QVERIFY(!gIsAdmin);
    QCOMPARE(gAccountRight, "9999");
  }

  void session() {
    SetConfig("cuoibc" + gMaHs, "Buôn Ma Thuột, Đắk Lắk, ngày 1 tháng 2 năm 2020");
    SetConfig("cuoibcHT" + gMaHs, "1");
    shell::openSession();
    const QString today = sys::today().toString("'ngày' dd 'tháng' MM 'năm' yyyy");
    QCOMPARE(gReport().names().CuoiBC, "Buôn Ma Thuột, Đắk Lắk, " + today);
    sys::setToday(QDate(2026, 1, 1));  // it stays open overnight
    shell::renewPlaceAndDate();
    QCOMPARE(gReport().names().CuoiBC, "Buôn Ma Thuột, Đắk Lắk, ngày 01 tháng 01 năm 2026");
    sys::setToday(kSmallSchoolDay);
    QCOMPARE(GetConfig("cuoibc" + gMaHs), "Buôn Ma Thuột, Đắk Lắk, ngày 1 tháng 2 năm 2020");
    QCOMPARE(GetConfig("BatDauADMIN"), "1");
    gClipSV = {"x"};
    shell::closeSession();
    QCOMPARE(GetConfig("BatDauADMIN"), "0");
    QVERIFY(gClipSV.isEmpty());
    QCOMPARE(db().value("select NoiDung from udeGiamSat where ID = (select max(ID) from udeGiamSat)").text(),
             "Kết thúc chương trình");
  }

  /// A new command has to be put into the menu. These are given by other windows, but for "udeGV", which
  /// nothing opens.
  void everyCommandHasItsPlace() {
    QSet<QString> reached{"ql_tdonline",     "cc_xoatkb", "udeGV", "udeHoso",   "udePhanLop", "TK_GV_CT",
                          "QuydinhTietVang", "the_gv",    "dong",  "frmGhiChu", "sysaccount"};
    const auto place = [&](const QList<ui::Tool>& tools) {
      for (const ui::Tool& tool : tools) reached += tool.key;
    };
    for (const ui::RibbonTab& tab : shell::ribbonTabs())
      for (const ui::RibbonGroup& group : tab.groups) place(group.tools);
    for (const shell::TreeKind tree : {shell::TreeKind::Organisation, shell::TreeKind::Admissions})
      for (const char* node : {"ro", "ks", "hp", "ng", "lo"}) place(shell::treePopup(tree, node));
    for (const auto popup : {shell::studyGroupPopup, shell::clipboardPopup, shell::commandBand})
      place(popup());
    for (const Command& command : CommandRegistry::instance().all())
      QVERIFY2(reached.contains(command.key), qPrintable(command.key));
  }

  void buttonsOpenTheRepairWindows() {
    gIsAdmin = true;
    QStringList opened;
    const auto before = std::exchange(runCommand, [&](const QString& key, const TreeChoice&) {
      if (CommandRegistry::instance().find(key)) opened += key;
    });
    about window;
    Banner banner;
    for (QWidget* place : {static_cast<QWidget*>(&window), static_cast<QWidget*>(&banner)})
      for (QPushButton* button : place->findChildren<QPushButton*>()) button->click();
    runCommand = before;
    QVERIFY(opened.contains("cc_xoatkb"));
    QVERIFY(opened.contains("ql_tdonline"));
  }

  /// Those of its capitals stand higher than a line, and two lines nearly fill the strip.
  void theSchoolsNameKeepsItsAccents() {
    SetConfig("tengoitruong", "Trường Cao đẳng Kỹ thuật Ấp Ẩn|và Du lịch Thành phố Hồ Chí Minh");
    Banner banner;
    banner.setFont(QFont("Arimo", 9));  // the program's own
    banner.showSchool();
    for (int width = 450; width < 1200; width += 30) {
      banner.resize(width, banner.sizeHint().height());
      const QImage name = banner.findChild<QLabel*>()->grab().toImage();
      for (int x = 0; x < name.width(); ++x) QVERIFY(qGray(name.pixel(x, 0)) > 200);
    }
  }

  void theStartPageHasEachNameInOneLine() {
    udeMain window;
    const auto page = [&](const QString& name) {
      gDonViCapTren = gDonVi = name;
      return window.grab().toImage();
    };
    QCOMPARE(page("Trường A|Phân hiệu B"), page("Trường A Phân hiệu B"));
  }

  void placeAndDate_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<bool>("fillIn");
    QTest::addColumn<QString>("line");
    QTest::newRow("room for the date")
        << "TPHCM, ngày   tháng   năm 20..." << false << "TPHCM, ngày ... tháng ... năm 2026";
    QTest::newRow("today") << "TPHCM, ngày ... tháng ... năm 2025" << true
                           << "TPHCM, ngày 05 tháng 03 năm 2026";
    QTest::newRow("no comma") << "Huế" << true << "Huế, ngày 05 tháng 03 năm 2026";
    QTest::newRow("no place") << "" << true << "ngày 05 tháng 03 năm 2026";
  }
  void placeAndDate() {
    QFETCH(QString, typed);
    QFETCH(bool, fillIn);
    QTEST(shell::placeAndDate(typed, QDate(2026, 3, 5), fillIn), "line");
  }

  void eachVariantOfAWindowOpensOnce() {
    Answers answers;
    udeMain window;
    for (const char* code : {"1010124A21", "1010324A37", "1010125A21"}) runCommand("ql_nam", {"lo", code});
    answers.expectError("Không áp dụng cho lớp này.");
    runCommand("ql_nam", {"lo", "1010224A23"});
    QCOMPARE(window.area().windows().size(), 2);
    QVERIFY(window.area().windows().first()->findChild<grid::Grid*>()->title().contains("CNTT 25A"));
  }

  /// The window shows the major that it showed, and so does the tree, which other commands follow.
  void whoCancelsStaysAtHisNode() {
    Answers answers;
    udeMain window;
    window.begin();
    ui::Tree& tree = window.left().tree(OrganisationTree::What::Classes);
    const auto choose = [&](const char* code) {
      window.left().FindTreeNode(code);
      runCommand("ql_loplist", window.choice());
    };
    runCommand("sys_phong", {});
    choose("1010124A21");
    QWidget* list = window.area().current();
    auto* classes = list->findChild<grid::Grid*>();
    const QString title = classes->title();
    QVERIFY(classes->editCell(1, "tenlop", "Lớp mới"));
    answers.give({});
    choose("1010324A37");
    QCOMPARE(tree.currentNode()->key, "lo1010124A21");
    QCOMPARE(classes->text(1, "tenlop"), "Lớp mới");
    QCOMPARE(classes->title(), title);

    window.area().activate(window.area().windows().first());
    answers.give({});
    QVERIFY(!window.close());
    QCOMPARE(window.area().windows().size(), 2);
    QCOMPARE(window.area().current(), list);  // it is the one that asked
    answers.give(false);
    choose("1010324A37");
    QCOMPARE(tree.currentNode()->key, "lo1010324A37");
    QVERIFY(classes->title() != title);
  }

  /// Or no desktop maximizes it there.
  void fitsOnASmallScreen() {
    const udeMain window;
    const QSize screen = window.screen()->size();  // 800 pixels wide
    QCOMPARE(window.minimumSize().boundedTo(screen * 0.75), window.minimumSize());
  }

  /// The question may come from a form above the others, too.
  void whoCancelsTheEndKeepsHisWindows() {
    Answers answers;
    udeMain window;
    window.begin();
    window.show();
    for (const char* command : {"sys_phong", "thongbao"}) runCommand(command, {});
    auto* notice = window.findChild<QWidget*>("thongbao");
    notice->findChild<QPlainTextEdit*>()->insertPlainText("Họp lúc 8 giờ");
    answers.give({});
    QVERIFY(!window.close());
    QCOMPARE(window.area().windows().size(), 1);
    answers.give(false);
    QVERIFY(notice->close());
  }

  /// A desktop asks its programs before it ends.
  void whoLogsOffIsAsked() {
    Answers answers;
    udeMain window;
    window.begin();
    window.show();
    runCommand("sys_phong", {});
    QMessageBox message(&window);
    message.open();
    QVERIFY(window.mayLogOff());  // whether he has read it or not
    QVERIFY(window.area().current()->findChild<grid::Grid*>()->editCell(1, "ghichu", "Tầng 2"));
    QVERIFY(!window.mayLogOff());
    message.close();
    answers.give({});
    QVERIFY(!window.mayLogOff());
    QCOMPARE(window.area().windows().size(), 1);
    answers.give(false);
    QVERIFY(window.mayLogOff());
    QVERIFY(!window.isVisible());
  }

  /// Wherever else the keyboard is.
  void keysMeanTheWindowInFront() {
    Answers answers;
    udeMain window;
    window.begin();
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    window.toggleClipboard();
    const auto press = [](QWidget& panel, Qt::Key key) {
      const QList<QWidget*> parts = panel.findChildren<QWidget*>();
      const auto part = std::ranges::find_if(parts, [](QWidget* one) {
        return one->isVisible() && one->isEnabled() && one->focusPolicy() != Qt::NoFocus;
      });
      (*part)->setFocus();
      QVERIFY(panel.isAncestorOf(QApplication::focusWidget()));
      QTest::keyClick(QApplication::focusWidget(), key, Qt::ControlModifier);
    };
    for (QWidget* panel : {static_cast<QWidget*>(&window.left()), static_cast<QWidget*>(&window.right()),
                           static_cast<QWidget*>(window.findChild<ui::Ribbon*>())}) {
      runCommand("ql_tcdt", {});
      runCommand("sys_phong", {});
      auto* rooms = qobject_cast<ChildWindow*>(window.area().current());
      QVERIFY(rooms->findChild<grid::Grid*>()->editCell(1, "ghichu", panel->metaObject()->className()));
      press(*panel, Qt::Key_S);
      QVERIFY(!rooms->hasChanges());
      press(*panel, Qt::Key_F);
      QTRY_COMPARE(QApplication::activeWindow()->windowTitle(), "Tìm trong lưới");
      QApplication::activeWindow()->close();
      window.activateWindow();
      QVERIFY(QTest::qWaitForWindowActive(&window));
      press(*panel, Qt::Key_Tab);
      QVERIFY(window.area().current() != rooms);
      press(*panel, Qt::Key_F4);
      QCOMPARE(window.area().current(), rooms);
      window.left().setFocus();
      runCommand("sys_phong", {});  // for what is chosen there now
      QVERIFY(rooms->isAncestorOf(QApplication::focusWidget()));
    }
  }

  void theLastWindowLeavesTheKeysToTheLeftPanel() {
    Answers answers;
    udeMain window;
    window.begin();
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    for (const char* tab : {"tree", "groups"}) {
      window.left().findChild<ui::TabStrip*>()->select(tab);
      runCommand("sys_phong", {});
      window.closeCurrentWindow();
      const QWidget* focus = QApplication::focusWidget();
      QVERIFY2(focus && focus->isVisible() && window.left().isAncestorOf(focus), tab);
    }
  }

  void papersHaveTheNewDayAfterANight() {
    administration::sendNotice("Họp lúc 8 giờ", {});
    const auto backToToday = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    for (const char* account : {"ADMIN", "DAOTAO"}) {
      logInAs(account);
      SetConfig("cuoibcHT" + gMaHs, "1");
      sys::setToday(kSmallSchoolDay);
      udeMain window;
      window.begin();
      QVERIFY(gReport().names().CuoiBC.contains("ngày 20 tháng 11"));
      sys::setToday(kSmallSchoolDay.addDays(1));
      letAMinutePass(window);
      QTRY_VERIFY(gReport().names().CuoiBC.contains("ngày 21 tháng 11"));
      QCOMPARE(bool(window.findChild<QWidget*>("thongbao")), !gIsAdmin);
    }
  }

  void memoryOfALargePaperIsGivenBack() {
    logInAs("ADMIN");
    udeMain window;
    window.begin();
    const auto pagesInUse = [] {
      QFile sizes("/proc/self/statm");
      return sizes.open(QFile::ReadOnly) ? sizes.readAll().split(' ').value(1).toInt() : 0;
    };
    const int before = pagesInUse();
    QByteArray last;  // which keeps what lies before it
    {
      QList<QByteArray> paper;
      for (int i = 0; i < 100'000; ++i) paper += QByteArray(1000, 'x');
      last = paper.last();
    }
    QVERIFY(pagesInUse() - before > 20'000);
    letAMinutePass(window);
    QTRY_VERIFY(pagesInUse() - before < 5000);
  }

  void versions() {
    QVERIFY(shell::versionAdvice("11.1.2", "11.1.2").isEmpty());
    QVERIFY(shell::versionAdvice("11.1.2", "11.1.10").contains("liên hệ ADMIN"));
    QVERIFY(shell::versionAdvice("11.1.2", "9.9").contains("cùng phiên bản"));
  }

  void treeByScope_data() {
    QTest::addColumn<QString>("scope");
    QTest::addColumn<QString>("pattern");  // of all class codes in the tree
    // clang-format off
    QTest::newRow("whole school") << "9999" << "1.*";
    QTest::newRow("faculty")      << "101"  << "101.*";
    QTest::newRow("cohort year")  << "2025" << "1....25.*";
    // clang-format on
  }
  void treeByScope() {
    QFETCH(QString, scope);
    QFETCH(QString, pattern);
    logInAs("KETOAN");  // teaches nothing
    const QRegularExpression fits(QRegularExpression::anchoredPattern(pattern));
    QStringList expected;
    for (const sql::Row row : db().query("select Malop from udeLop where isnull(ketthuc, 0) = 0"))
      if (fits.match(row.text(0)).hasMatch()) expected += row.text(0);
    gAccountRight = scope;
    QStringList classes = classesOf(OrganisationTree(OrganisationTree::What::Classes));
    classes.sort();
    expected.sort();
    QVERIFY(!expected.isEmpty());
    QCOMPARE(classes, expected);
  }

  void teachersTreeHoldsTheirClasses() {
    logInAs("GV10103");
    const OrganisationTree tree(OrganisationTree::What::Classes);
    QList<ui::Node> open = tree.children(tree.root());
    QVERIFY(!open.isEmpty());
    while (!open.isEmpty()) {
      const ui::Node node = open.takeFirst();
      QVERIFY2(node.hasChildren || node.key.startsWith("lo"), qPrintable(node.caption));
      open += tree.children(node);
    }
  }

  void treeCountsStudents() {
    const OrganisationTree tree(OrganisationTree::What::Classes);
    int students = 0;
    for (const ui::Node& unit : tree.children(tree.root())) students += studentsOf(unit.caption);
    QCOMPARE(students,
             db().value("select count(*) from udeHoSoSV inner join udeLop on Malop = left(MaHS, 10) "
                        "where MaHS like '1%' and isnull(luu, 0) = 0 and isnull(ketthuc, 0) = 0")
                 .integer());
  }

  /// What changes is counted without reading the whole school again.
  void treeFollowsChanges() {
    const auto captions = [](const OrganisationTree& tree) {
      QStringList texts;
      for (QList<ui::Node> open = tree.children(tree.root()); !open.isEmpty();) {
        const ui::Node node = open.takeFirst();
        texts += node.key + ' ' + node.caption;
        open += tree.children(node);
      }
      return texts;
    };
    const auto fresh = [&] { return captions(OrganisationTree(OrganisationTree::What::Classes)); };
    const QString running =
        db().value("select min(Malop) from udeLop where Malop like '1%' and isnull(ketthuc, 0) = 0").text();
    db().exec("update udeLop set ketthuc = 1 where Malop = ?", {running});
    OrganisationTree tree(OrganisationTree::What::Classes);

    db().exec("update udeLop set ketthuc = 0 where Malop = ?", {running});
    tree.reread();
    QCOMPARE(captions(tree), fresh());
    const QString student =
        db().value("select min(mahs) from udeHoSoSV where mahs like ?", {running + '%'}).text();
    db().exec("delete from udeHoSoSV where mahs = ?", {student});
    QVERIFY(tree.recount({student}));
    QCOMPARE(captions(tree), fresh());
    QVERIFY(!tree.recount({"1010003", "2"}));
  }

  void whoIsArchivedOrComesBackIsCounted() {
    udeMain window;
    window.begin();
    const QString student = db().value("select min(mahs) from udeHoSoSV where mahs like '1010125%'").text();
    window.left().FindTreeNode(student.left(10));
    const auto students = [&] {
      return studentsOf(window.left().tree(OrganisationTree::What::Classes).currentNode()->caption);
    };
    const int before = students();
    records::archiveStudents({student}, {.reason = "LD01", .day = kSmallSchoolDay});
    QCOMPARE(students(), before - 1);
    records::XepLop({student}, student.left(10));
    QCOMPARE(students(), before);
  }

  void oneCohortHasOneNode() {
    const QString typed = "1010125A21", second = "1010125Z21";
    db().exec("update udeLop set khoa = N'Khóa 2025' where Malop = ?", {typed});
    db().exec("insert into udeLop (Malop, tenLop) values (?, 'Z')", {second});
    const OrganisationTree tree(OrganisationTree::What::Classes);
    QCOMPARE(tree.pathTo("lo" + typed).at(3), tree.pathTo("lo" + second).at(3));
  }

  void rightsOfScopes() {
    const auto may = [](const char* key) { return shell::mayGive(*CommandRegistry::instance().find(key)); };
    logInAs("GV10103");
    const Command forTeachers{.audience = Audience::Teachers};
    QVERIFY(shell::mayGive(forTeachers) && may("sys_pass") && may("clip_dotim"));
    QVERIFY(!may("ql_khung") && !may("sys_option"));
    gAccountRight = "0";
    QVERIFY(may("ql_khung") && !may("xt_online"));
    gAccountRight.clear();
    QVERIFY(may("sys_pass") && !shell::mayGive(forTeachers));
    QVERIFY(!may("sys_user"));
  }

  /// From login to a main window that can be used, with five times as many classes.
  void startCostsTheSameInLargeSchools() {
    const auto start = [] {
      udeMain window;
      const auto before = db().statementCount();
      window.begin();
      return db().statementCount() - before;
    };
    start();  // fills what is kept in memory
    const auto small = start();
    const sql::Recordset classes = db().query("select Malop, tenLop, khoa from udeLop where Malop like '1%'");
    QList<sql::Params> more;
    for (const sql::Row row : classes)
      for (char letter = 'M'; letter < 'R'; ++letter) {
        QString code = row.text(0);
        code[7] = QChar(letter);
        more.append({code, row.text(1) + letter, row.text(2)});
      }
    db().execMany("insert into udeLop (Malop, tenLop, khoa) values (?, ?, ?)", more);
    start();
    QCOMPARE(start(), small);
    QVERIFY2(small < 90, qPrintable(QString::number(small)));
  }

  void layoutComesBack() {
    {
      udeMain window;
      window.begin();
      QVERIFY(window.left().isVisibleTo(&window));
      window.resize(1000, 700);
      window.toggleTree();
      window.left().showAdmissions(true);
      iniFile().write("Option", "pathbackupAuto", "1");  // a backup that can't be made stops nothing else
      Answers answers;
      answers.expectError("Phải chọn đường dẫn lưu trữ");
      window.close();
    }
    QCOMPARE(GetConfig("BatDauADMIN"), "0");
    QCOMPARE(iniFile().read("Position", "leftpan"), "-1");
    QCOMPARE(iniFile().read("Position", "Rightpan"), "-1");
    udeMain window;
    QCOMPARE(window.size(), QSize(1000, 700));
    QVERIFY(window.left().isAdmissionsShown());
  }

  void windowsLeaveThePanelsTheirWidth() {
    udeMain window;
    window.resize(1280, 800);
    window.toggleTree();
    window.toggleClipboard();
    window.begin();
    window.show();
    const int left = window.left().width(), right = window.right().width();
    window.left().FindTreeNode(
        db().value("select min(Malop) from udeLop where isnull(ketthuc, 0) = 0").text());
    runCommand("ql_loplist", window.choice());  // has a long line of boxes
    QCOMPARE(window.area().windows().size(), 1);
    QCoreApplication::processEvents();
    QCOMPARE(window.left().width(), left);
    QCOMPARE(window.right().width(), right);
  }

  void savedRecordKindsAreWholeKeys() {
    db().exec("insert into udetieuthuc (ma, ten) values ('LD0', N'Khác')");
    iniFile().write("Option", "LocKetQua", "HT,LD01");
    LeftPanel panel;
    panel.UpdateTree();
    QCOMPARE(gListChoice.recordKinds, (QStringList{"HT", "LD01"}));
  }

  void floatingWindowsCloseWithEscape() {
    udeMain window;
    runCommand("help_help", {});
    QPointer<QWidget> help = window.findChild<QWidget*>("help_help");
    QVERIFY(help && help->isVisible());
    QTest::keyClick(help->findChild<QListWidget*>(), Qt::Key_Escape);
    QTRY_VERIFY(!help);

    // Also those that other windows open.
    runCommand("ql_tt", {"ro", "1"});
    auto* internships = qobject_cast<ChildWindow*>(window.area().current());
    internships->DoToolBar("congty");
    auto* companies = internships->findChild<ChildWindow*>({}, Qt::FindDirectChildrenOnly);
    QVERIFY(companies && companies->isVisible());
    QTest::keyClick(companies->findChild<grid::Grid*>(), Qt::Key_Escape);
    QVERIFY(!companies->isVisible());
  }

  void theStudyGroupInFrontIsMeant() {
    udeMain window;
    window.left().UpdateTree();
    const QString classCode = db().value("select min(Malop) from udeLop where isnull(ketthuc, 0) = 0").text();
    window.left().FindTreeNode(classCode);
    auto* tabs = window.left().findChild<ui::TabStrip*>();
    const auto meant = [&](const char* command) { return window.left().choiceFor(command).code; };
    tabs->select("groups");
    auto* groups = window.left().findChild<grid::Grid*>("GridNhom");
    groups->setCurrentCell(2, 2);
    for (const char* command : {"ql_ndiem", "ql_dd", "ql_sv", "ql_tl"})
      QCOMPARE(meant(command), groups->rowKey(2));
    QCOMPARE(meant("ql_bdiem"), classCode);
    groups->setCurrentCell(1, 2);  // a year
    QCOMPARE(meant("ql_ndiem"), "");
    tabs->select("tree");
    QCOMPARE(meant("ql_ndiem"), classCode);
  }

  void aTeacherIsAskedForAClassToEnterMarks() {
    const TreeChoice cohort{"no", "1010125", "Khoá 2025"};
    const Command& sheet = *CommandRegistry::instance().find("ql_ndiem");
    logInAs("GV10103");
    QVERIFY(!shell::missingChoice(sheet, cohort).isEmpty());
    QVERIFY(shell::missingChoice(*CommandRegistry::instance().find("ql_sv"), cohort).isEmpty());
    logInAs("GIAOVU1");
    QVERIFY(shell::missingChoice(sheet, cohort).isEmpty());
  }

  void helpNamesCommandsAsTheRibbonDoes() {
    QStringList commands;
    for (const ui::RibbonTab& tab : shell::ribbonTabs())
      for (const ui::RibbonGroup& group : tab.groups)
        for (const ui::Tool& tool : group.tools) commands += tab.caption + " → " + tool.caption;
    QFile help(":/help.md");
    QVERIFY(help.open(QIODevice::ReadOnly));
    static const QRegularExpression way(R"(\*\*([^*]+ → [^*]+)\*\*)");
    auto ways = way.globalMatch(QString::fromUtf8(help.readAll()));
    QVERIFY(ways.hasNext());
    while (ways.hasNext()) {
      const QString named = ways.next().captured(1);
      QVERIFY2(commands.contains(named), qPrintable(named));
    }
  }

  void quickSearchKeepsToTheScope() {
    const sql::Recordset two = db().query(
        "select max(HoTen), max(MaHS) from udeHoSoSV where MaHS like '102%' and isnull(luu, 0) = 0");
    const QString code = two.first().text(1);
    QCOMPARE(administration::findRecords("MaHS", code), QStringList{code});
    logInAs("GIAOVU1");
    QVERIFY(administration::findRecords("MaHS", code).isEmpty());
  }

  void recordsAreFoundWhateverTheAccents() {
    const QStringList two = administration::findRecords("MaHS", "1010123A21").mid(0, 2);
    QCOMPARE(two.size(), 2);
    for (const QString& code : two)
      db().exec("update udeHoSoSV set HoTen = ? where MaHS = ?",
                {code == two[0] ? "Xa Bình Ðạt" : "Xa Binh Dat", code});  // the Icelandic letter
    for (const char* typed : {"xa binh dat", "XA BÌNH", "bi\u0300nh đạt"})
      QCOMPARE(administration::findRecords("HoTen", typed), two);
    QVERIFY(administration::findRecords("HoTen", "xa_binh").isEmpty());

    QString opened;
    const QScopedValueRollback running(runCommand);
    runCommand = [&](const QString& key, const TreeChoice& choice) { opened = key + ' ' + choice.code; };
    udeFind finder;
    finder.findChild<QLineEdit*>()->setText("xa binh dat");
    finder.DoToolBar("find");
    finder.findChild<grid::Grid*>()->setCurrentCell(2, 1);
    finder.DoToolBar("edit");
    QCOMPARE(opened, "udeHoso " + two[1]);
  }

  void applicantsAreFoundByTheirFileNumber() {
    const QString code = db().value("select min(MaHS) from udeHoSoSV where MaHS like '2%'").text();
    db().exec("update udeHoSoSV set sohs = null");
    QCOMPARE(administration::readClipRecords({code}).records.first().number, "");
    db().exec("update udeHoSoSV set sohs = 42 where MaHS = ?", {code});
    QCOMPARE(administration::findRecords("sohs", "00042"), QStringList{code});
    QVERIFY(administration::findRecords("sohs", "42a").isEmpty());
    QCOMPARE(administration::readClipRecords({code}).records.first().number, "00042");
  }

  void clipboardShowsManyWithOneStatement() {
    for (const sql::Row row : db().query("select top 100 MaHS from udeHoSoSV where MaHS like '1%'"))
      gClipSV += row.text(0);
    administration::readClipRecords(gClipSV);
    gClipSV.insert(1, "gone");
    const auto before = db().statementCount();
    const administration::ClipRecords clip = administration::readClipRecords(gClipSV);
    QCOMPARE(db().statementCount() - before, 1);
    QCOMPARE(clip.records.size(), 100);
    QCOMPARE(clip.missing, QStringList{"gone"});
  }

  void registrationsAreFound() {
    const QString file = folder_.filePath("admissions.db");
    sql::Connection::createFile(file);
    {
      sql::Connection site({.server = sql::kEmbeddedServer, .database = file});
      school::createOutside(site, "admissions");
      site.execMany(
          "insert into rozedor_Registration (mahs, firstname, LastName, Phone, CreatedDate) values "
          "(?, ?, ?, ?, ?)",
          {{nullptr, "Lê Thị", "Hoa", nullptr, QDateTime(QDate(2026, 3, 5), QTime(17, 30))},
           {"201012612A01", "Trần", "Hoà", "0905", QDate(2026, 3, 6)}});
    }
    gSqlLogin = {.server = sql::kEmbeddedServer, .database = folder_.filePath("school.db")};
    gDataTuyenSinh = "admissions.db";
    const auto found = [](const administration::RegistrationFilter& filter) {
      QStringList names;
      for (const sql::Row row : administration::readRegistrations(filter)) names += row.text("LastName");
      return names;
    };
    QCOMPARE(found({}), (QStringList{"Hoa", "Hoà"}));
    QCOMPARE(found({.text = "Thị Hoa"}), QStringList{"Hoa"});  // who left the telephone empty, too
    QCOMPARE(found({.from = QDate(2026, 3, 5), .to = QDate(2026, 3, 5)}), QStringList{"Hoa"});
    QCOMPARE(found({.taken = true}), QStringList{"Hoà"});
    dbTuyenSinh().exec("update rozedor_Registration set mahs = 'xxxxxxxxxx12' where ID = 2");  // was deleted
    QCOMPARE(found({.waiting = true}), QStringList{"Hoa"});

    sys::setToday({2026, 4, 1});
    OnlinePanel panel;
    panel.open();
    auto* grid = panel.findChild<grid::Grid*>();
    panel.findChild<ui::DateBox*>()->clear();  // from the first day on
    panel.refresh();
    QCOMPARE(grid->rowCount(), 2);
    QCOMPARE(grid->text(2, "MaHS"), "Đã xóa");
    QVERIFY(grid->editCell(1, "zalo", "hoa.le"));
    QCOMPARE(dbTuyenSinh().value("select zalo from rozedor_Registration where ID = 1").text(), "hoa.le");

    // Where a colleague was faster, only that field isn't stored, and notes stand below each other.
    Answers answers;
    const auto pasted = [&](const QString& zalo, const QString& call, const QString& other) {
      grid->editCells({{1, "zalo", zalo}, {1, "Lienhe1", call}, {2, "zalo", other}});
      const sql::Recordset rows = dbTuyenSinh().query("select zalo, Lienhe1 from rozedor_Registration");
      QStringList texts;
      for (const sql::Row row : rows) texts += {row.text(0), row.text(1)};
      return texts.join('|');
    };
    dbTuyenSinh().exec("update rozedor_Registration set zalo = 'hoa', Lienhe1 = N'Bận' where ID = 1");
    answers.expectError("Thị Hoa - Zalo: \"hoa\" (bạn đã nhập: \"hoa2\")");
    QCOMPARE(pasted("hoa2", "Gọi lại", "hoà"), "hoa|Bận\nGọi lại|hoà|");
    QCOMPARE(grid->text(1, "Lienhe1"), "Bận\nGọi lại");
    QCOMPARE(pasted("hoa3", "Đến", "hoà3"), "hoa3|Đến|hoà3|");
    dbTuyenSinh().exec("delete from rozedor_Registration where ID = 2");
    answers.expectError("vừa bị xóa ở máy khác");
    QCOMPARE(pasted("hoa4", "Đến", "hoà4"), "hoa4|Đến");
    QCOMPARE(grid->text(2, "zalo"), "hoà3");  // no other one under a text that waits there

    // The last day is today's, unless another was chosen.
    ui::DateBox& last = *panel.findChildren<ui::DateBox*>().last();
    for (const int chosen : {0, 3}) {
      if (chosen) last.setDate({2026, 4, chosen});
      sys::setToday(sys::today().addDays(1));
      panel.refresh();
      QCOMPARE(last.date(), chosen ? QDate(2026, 4, chosen) : sys::today());
    }
    last.setText("3/4");  // somebody is typing "3/4/2025"
    panel.refresh();
    QCOMPARE(last.text(), "3/4");
    closeConnections();
  }

  void noticesComeAgain() {
    administration::sendNotice("Họp lúc 8 giờ", {});
    logInAs("DAOTAO");
    QVERIFY(administration::CheckThongBao());
    const administration::Notice read = administration::readNotice();
    administration::acknowledge(read);
    QVERIFY(!administration::CheckThongBao());
    SetConfig("daguithongbao", sys::now().addSecs(5).toString("dd/MM/yyyy HH:mm:ss"));
    QVERIFY(administration::CheckThongBao());  // a second one on the same day
    administration::acknowledge(read);         // late, while the second one waits
    QVERIFY(administration::CheckThongBao());
    logInAs("ADMIN");
    administration::sendNotice({}, {});  // taken back
    logInAs("DAOTAO");
    QVERIFY(!administration::CheckThongBao());
  }

  void optionsWriteWhatChanged() {
    udeOption options;
    options.control("DonVi")->setProperty("text", "Trường A|Phân hiệu B");
    options.control("ma58")->setProperty("checked", true);
    SetConfig("qeldienthoai", "0123");  // another workstation, meanwhile
    options.save();
    QCOMPARE(gDonVi, "Trường A|Phân hiệu B");
    QVERIFY(::options().ma58);
    QCOMPARE(GetConfig("qeldienthoai"), "0123");
    options.control("pathbackupAuto")->setProperty("checked", true);
    QCOMPARE(iniFile().read("Option", "pathbackupAuto"), "1");  // without saving

    logInAs("DAOTAO");
    udeOption own;
    own.findChild<QCheckBox*>("cuoibcHT")->setChecked(true);
    own.save();
    QCOMPARE(GetConfig("cuoibcHT" + gMaHs), "1");
    QCOMPARE(GetConfig("cuoibc" + gMaHs, "follows the school"), "follows the school");
  }

  /// Or nobody could leave them while the server is away.
  void optionsCloseWithoutTheDatabase() {
    udeOption options;
    options.show();
    const qint64 before = db().statementCount();
    QVERIFY(options.close());
    QCOMPARE(db().statementCount(), before);
  }

  void ctrlSSavesTheOptions() {
    udeOption options;
    options.show();
    options.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&options));
    options.control("DonVi")->setProperty("text", "Trường A");
    QTest::keyClick(&options, Qt::Key_S, Qt::ControlModifier);
    QCOMPARE(gDonVi, "Trường A");
    QVERIFY(options.isHidden());
  }

  void theFirstPasswordOfStudentsIsADMINsSecret() {
    logInAs("DAOTAO");
    QVERIFY(!udeOption().control(kWebPasswordSetting));
    logInAs("ADMIN");
    udeOption options;
    options.control(kWebPasswordSetting)->setProperty("text", "Mùa thu 7");
    options.save();
    QCOMPARE(proposedWebPassword(), "Mùa thu 7");
    QVERIFY(!GetConfig(kWebPasswordSetting).contains("thu"));
  }

  void optionsKeepWhatTheyCannotShow() {
    SetConfig("idcodeweb", "1999111");  // a plan that is no longer offered
    udeOption().save();
    QCOMPARE(GetConfig("idcodeweb"), "1999111");
  }

  void optionsHoldWithoutANewLogin() {
    gSqlLogin = {.server = sql::kEmbeddedServer, .database = folder_.filePath("school.db")};
    for (const char* name : {"old.db", "new.db"}) {
      sql::Connection::createFile(folder_.filePath(name));
      udeOption options;
      options.control("dataTuyenSinh")->setProperty("text", name);
      options.save();
      QCOMPARE(dbTuyenSinh().login().database, folder_.filePath(name));
    }

    exams::saveCodeOptions({.random = true, .block = 9});
    udeOption options;
    QCOMPARE(options.control("OptionsSoDoan")->property("value"), 9);
    options.control("OptionsSoDoan")->setProperty("value", 3);
    options.control("xemlichhoctheotime")->setProperty("checked", true);
    options.save();
    QCOMPARE(exams::loadCodeOptions().block, 3);
    QCOMPARE(GetConfig("namTKB2025"), "1");  // the year's weeks are made
    closeConnections();
  }

  void fontOfListsIsChosen() {
    Answers answers;
    answers.give(QFont("Arial", 14));
    udeOption options;
    options.control("font3")->parentWidget()->findChild<QToolButton*>()->click();
    QCOMPARE(listFont(ListFont::Rows).pointSize(), 14);
    options.control("font3")->setProperty("text", "");
    QCOMPARE(listFont(ListFont::Rows), QApplication::font());
  }

  void graduatesCountOnce() {
    db().exec("update udeLop set ketthuc = 1");
    db().exec("delete from udeVanbang");
    const QString student =
        db().query("select top 1 mahs from udeHoSoSV where mahs like '1%'").first().text(0);
    for (int diploma = 0; diploma < 2; ++diploma)
      db().exec("insert into udeVanbang (mahs) values (?)", {student});
    db().exec("insert into udeVanbang (mahs, xeploai) select max(mahs), N'Không đạt' from udeHoSoSV");
    QStringList totals;
    for (const administration::SummaryRow& row : administration::recordSummary())
      if (row.kind == administration::SummaryRow::Kind::Total) totals += row.second + '/' + row.third;
    QCOMPARE(totals.value(1), QString("%1/1").arg(count("udeHoSoSV where mahs like '1%'")));
  }

  void memoCanBeCleared() {
    Answers answers;
    answers.giveDialog([](QDialog& memo) {
      memo.findChild<QPlainTextEdit*>()->clear();
      return true;
    });
    QCOMPARE(editMemo("Đã gọi điện\n"), QString());
    answers.giveDialog([](QDialog&) { return true; });
    QCOMPARE(editMemo("Đã gọi điện\n"), "Đã gọi điện");
  }

  void longNotesLoseOnlyWhatIsTooMuch() {
    QPlainTextEdit notes("Việc một");
    ui::limitLength(notes, 12);
    notes.textCursor().insertText("12345678");
    QCOMPARE(notes.toPlainText(), "1234Việc một");
  }

 private:
  QTemporaryDir folder_;
};

QTEST_MAIN(TestMainWindow)
#include "tst_mainwindow.moc"
