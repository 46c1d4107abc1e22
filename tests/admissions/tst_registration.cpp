#include <QCheckBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QToolButton>

#include "data/school/school.h"
#include "rules/admissions/transfer.h"
#include "rules/common/codechanges.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/recordnews.h"
#include "rules/records/filenumbers.h"
#include "tests/admissions/intake.h"
#include "tests/support/choosing.h"
#include "tests/support/importing.h"
#include "widgets/style.h"
#include "windows/admissions/commands.h"
#include "windows/admissions/packagelist.h"
#include "windows/admissions/registrationlist.h"
#include "windows/lists/files/importpreview.h"
#include "windows/shared/students/webapplications.h"

using namespace intake;

/// How applicants get into the school: typed, imported, or from the outside site.
class Registration : public QObject {
  Q_OBJECT
  static int type(udeListHoSoSV_DK& list, const QString& name, const QString& fileNumber = {}) {
    list.DoToolBar("new");
    const int row = list.grid().rowCount();
    list.grid().editCell(row, "soHS", fileNumber);
    list.grid().editCell(row, "Hoten", name);
    return row;
  }
  static void letTheMinutePass(udeListHoSoSV_DK& list) {
    auto* timer = list.findChild<QTimer*>("Timer1");
    QVERIFY(timer->isActive());
    QCOMPARE(timer->interval(), 60000);
    timer->start(0);
    QTRY_VERIFY(!timer->isActive());
  }
  static void search(udeListHoSoSV_DK& list, const char* field, const QString& text) {
    chooseIn(list, "cboTim", field);
    list.findChild<QLineEdit*>("txtTim")->setText(text);
    press(list, "Tìm");
  }
  /// Which is a file beside the school's.
  static void openSite(const QTemporaryDir& folder) {
    school::addSurroundings(db(), folder.path());
    db().copyTo(folder.filePath("school.db"));
    gSqlLogin = {sql::kEmbeddedServer, folder.filePath("school.db")};
    gDataTuyenSinh = GetConfig("dataTuyenSinh");
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { beginTest(); }

  /// The list has stored an empty record before he gets his name.
  void whoIsTypedIsCountedInTheTree() {
    QStringList counted;
    const QScopedValueRollback<std::function<void(const QStringList&)>> counting(
        recountInTrees, [&](const QStringList& codes) { counted = codes; });
    const TreeChoice group = newGroup();
    udeListHoSoSV_DK list(group);
    type(list, "Lê An");
    list.DoToolBar("save");
    QCOMPARE(counted, QStringList{group.code + "01"});
  }

  void twoClerksTypeIntoOneGroup() {
    const TreeChoice group = newGroup();
    Answers answers;
    logInAs("DAOTAO");
    udeListHoSoSV_DK first(group), second(group);
    showAsOnScreen(first);
    type(first, "lê  văn an", "901");
    type(second, "Trần Bình", "901");
    type(first, "Võ Chi");
    first.DoToolBar("new");
    first.findChild<QCheckBox*>("cTT2")->setChecked(false);  // hides every row
    letTheMinutePass(first);

    answers.expectError("Trùng số hồ sơ: 901, của Lê Văn An (" + group.code + "01) ở TS");
    letTheMinutePass(second);
    QVERIFY(answers.shown.last().endsWith("sửa số hồ sơ của Trần Bình."));  // of his own row
    QVERIFY(second.hasChanges());
    second.grid().editCell(1, "soHS", "1");
    const QString holder = one("select Hoten from udeHoSoSV where sohs = 1 and substring(mahs, 6, 2) = '26'");
    QVERIFY(answers.shown.last().startsWith("Trùng số hồ sơ: 1, của " + holder));
    logInAs("GIAOVU2");
    const QString elsewhere = one("select min(mahs) from udeHoSoSV where mahs like '101%'");
    QCOMPARE(records::whyTaken(7, {.code = elsewhere, .name = "An"}),
             "Trùng số hồ sơ: 7, đã có ở " + GetLopHPInfo(elsewhere));
    logInAs("DAOTAO");
    second.DoToolBar("save");

    QVERIFY(first.close());  // and the row without a name gives its code back
    QCOMPARE(all("select right(mahs, 2) + Hoten + khoa from udeHoSoSV where mahs like ? order by mahs",
                 {group.code + '%'}),
             "01Lê Văn AnK20101 02Trần BìnhK20101 03Võ ChiK20101");
    QCOMPARE(one("select count(*) from udeHoSoSV where mahs like ?", {group.code + '%'}), "3");
  }

  void aRowWithoutANameWaitsAndKeepsTheWindowOpen() {
    const TreeChoice group = newGroup();
    Answers answers;
    udeListHoSoSV_DK list(group);
    showAsOnScreen(list);
    type(list, {}, "902");
    type(list, "Võ Chi");
    answers.give(true);
    answers.expectError("Họ và tên tại dòng: 1");
    QVERIFY(!list.close());
    QCOMPARE(list.grid().text(1, "soHS"), "902");
    QCOMPARE(one("select Hoten from udeHoSoSV where mahs = ?", {group.code + "02"}), "Võ Chi");
  }

  /// They share an account, too.
  void twoDesksDontTypeIntoOneRow() {
    const TreeChoice group = newGroup();
    Answers answers;
    udeListHoSoSV_DK first(group);
    first.DoToolBar("new");
    udeListHoSoSV_DK second(group);
    QCOMPARE(second.grid().rowCount(), 0);
    type(first, "Lê An");
    type(second, "Võ Chi");
    first.DoToolBar("save");
    second.DoToolBar("save");
    QCOMPARE(all("select Hoten from udeHoSoSV where mahs like ? and Hoten <> '' order by mahs",
                 {group.code + '%'}),
             "Lê An Võ Chi");
  }

  void theNextApplicantInheritsNothing() {
    const TreeChoice group = newGroup();
    Answers answers;
    const records::StoredStudent discarded = admissions::reserveApplicant(group.code);
    db().exec("insert into udeGiaDinh (mahs) values (?)", {discarded.code});
    admissions::releaseReserved({discarded.id});
    QCOMPARE(one("select count(*) from udeGiaDinh where mahs = ?", {discarded.code}), "0");
    QCOMPARE(admissions::reserveApplicant(group.code).code, discarded.code);
  }

  void ticksBringTheirCellsAlong() {
    const TreeChoice group = newGroup();
    Answers answers;
    udeListHoSoSV_DK list(group);
    grid::Grid& grid = list.grid();
    type(list, "An", "45");
    grid.editCell(1, "hsxt_SoThe", "T7");
    grid.editCell(1, "ngaynopHS", "03/11/2025");
    list.DoToolBar("save");
    grid.editCell(1, "NopHS", "1");
    grid.editCell(1, "NhapHoc", "1");
    list.DoToolBar("save");
    const QString code = group.code + "01";
    QCOMPARE(grid.code(1, "Doituong"), "DO01");  // the usual one
    QCOMPARE(one("select hsxt_SoThe from udeHoSoSV where hsxt_GKS = 1 and mahs = ?", {code}), "T7");
    QCOMPARE(one("select ngaynopHS from udeHoSoSV where mahs = ?", {code}), "2025-11-03");
    QCOMPARE(grid.code(1, "TNPTTH"),
             one("select truong from udeGoiHS where Nam = 2026 and 45 between Tuso and Denso"));
    QVERIFY(!grid.text(1, "Thongtin1").isEmpty());
    grid.editCell(1, "NopHS", "0");
    list.DoToolBar("save");
    QCOMPARE(one("select ngaynopHS from udeHoSoSV where mahs = ?", {code}), "");

    // Earlier versions filled in the day of the registration.
    db().exec("update udeHoSoSV set Ngaytao = '2025-11-01', ngaynopHS = '2025-11-01' where mahs = ?", {code});
    list.DoToolBar("refresh");
    grid.editCell(1, "NopHS", "1");
    list.DoToolBar("save");
    QCOMPARE(one("select ngaynopHS from udeHoSoSV where mahs = ?", {code}), "2025-11-20");

    grid.editCell(1, "hsxt_GiayKhac", "x");  // the last cell
    QCOMPARE(grid.text(2, "mahs"), group.code + "02");
    QCOMPARE(grid.text(2, "ngaynopHS"), "");
    list.DoToolBar("clipselall");  // the new row is nobody yet
    QCOMPARE(gClipSV, QStringList{code});
    QVERIFY(list.findChild<QCheckBox*>("cTT2")->text().endsWith(": 1"));
  }

  void aMajorShowsAllItsGroupsAndTakesNobody() {
    const TreeChoice group = newGroup(), other = newGroup("2010126K22");
    addApplicant(group.code + "01", "An");
    addApplicant(other.code + "01", "Bình");
    CommandRegistry registry;
    admissions::addCommands(registry);
    QScopedPointer<QWidget> opened;
    const QScopedValueRollback shown(ShowChildForm,
                                     std::function([&](QWidget* window) { opened.reset(window); }));
    registry.find("xt_hs")->action({.kind = "ng", .code = "20101", .name = "CNTT"});
    auto& list = dynamic_cast<udeListHoSoSV_DK&>(*opened);
    Answers answers;
    list.DoToolBar("refreshall");
    QVERIFY(list.grid().findRow(group.code + "01") && list.grid().findRow(other.code + "01"));
    const int rows = list.grid().rowCount();
    for (const char* tool : {"new", "excel", "clipmove"}) {
      answers.expectError("Chọn một nhóm tuyển sinh");
      list.DoToolBar(tool);
    }
    QCOMPARE(list.grid().rowCount(), rows);
    list.grid().editCell(list.grid().findRow(other.code + "01"), "Mobile", "0909");
    list.DoToolBar("save");
    QCOMPARE(one("select Mobile from udeHoSoSV where mahs = ?", {other.code + "01"}), "0909");
  }

  void aSearchFindsOtherGroupsAndLeavesThemTheirs() {
    const TreeChoice group = newGroup(), other = newGroup("2010226K21");
    addApplicant(other.code + "01", "Xyz Một");
    logInAs("DAOTAO");
    addApplicant(other.code + "02", "Xyz Hai");
    addApplicant(other.code + "03", "Xyz Ba");
    SetConfig("tuyensinhluuhoso", "1");
    Answers answers;
    udeListHoSoSV_DK list(group);
    search(list, "HoTen", "xyz");
    QVERIFY(!list.grid().editCell(1, "Mobile", "1"));
    list.grid().editCell(2, "Mobile", "2");
    list.grid().editCell(3, "Mobile", "3");

    db().exec("update udeHoSoSV set mahs = '1010126K2103' where mahs = ?", {other.code + "03"});
    answers.expectError("Đã bị xóa hoặc chuyển đi: Xyz Ba");
    list.DoToolBar("save");
    list.DoToolBar("save");
    QCOMPARE(
        all("select isnull(manganh + khoa + Mobile, '-') from udeHoSoSV where Hoten like 'Xyz%' order by ID"),
        "- 20102K201022 -");
  }

  /// Also over a short list: the latest numbers may be other groups'.
  void theTitleSaysWhichPartOfTheGroupIsListed() {
    const TreeChoice group = newGroup();
    addApplicant(group.code + "01", "Lê An");
    Answers answers;
    udeListHoSoSV_DK list(group);
    showAsOnScreen(list);
    const auto part = [&] { return list.grid().title().section('\n', 1); };
    QCOMPARE(part(), "Hồ sơ mới nhất - Người tạo: " + gHoTen);
    grab(list, "admissions-latest");
    list.DoToolBar("refreshall");
    QCOMPARE(part(), "Người tạo: " + gHoTen);
    chooseIn(list, "cboGV", "Tất cả");
    QCOMPARE(part(), "");
    search(list, "HoTen", "lê an");
    QCOMPARE(part(), "Tìm: lê an");
    list.resize(760, 500);
    grab(list, "admissions-latest-narrow");
    QVERIFY(std::ranges::any_of(list.findChildren<QToolButton*>(), [](const QToolButton* tool) {
      return tool->text() == "Top(10)" && tool->toolButtonStyle() == Qt::ToolButtonTextBesideIcon;
    }));
    QVERIFY(QTest::qWaitForWindowActive(&list));
    QTest::keyClick(&list.grid(), Qt::Key_F5);
    QCOMPARE(part(), "Hồ sơ mới nhất");
  }

  void importedRowsGetCodesAndOnlyShownOnesAreDeleted() {
    const TreeChoice group = newGroup();
    Answers answers;
    udeListHoSoSV_DK list(group);
    importInto(list.grid(), {{"An", "1"}, {"Bình", ""}, {"Chi", "1"}}, {"Hoten", "TrungTuyen"});
    list.DoToolBar("masv");
    QCOMPARE(list.grid().text(3, "mahs"), group.code + "03");
    pay(group.code + "03", "T901");
    list.findChild<QCheckBox*>("cTT2")->setChecked(false);
    list.grid().setCurrentCell(1, 1);
    list.grid().select({1, 1, 3, 1});
    answers.give(true);
    answers.expectError("Đã thu học phí");
    list.DoToolBar("del");
    QVERIFY(answers.shown.first().endsWith("(2 hồ sơ)"));
    QCOMPARE(all("select Hoten from udeHoSoSV where mahs like ? order by ID", {group.code + '%'}),
             "Bình Chi");

    db().exec("update udeLop set KhoaHoso = 1 where Malop = ?", {group.code});
    logInAs("DAOTAO");
    QVERIFY_THROWS_EXCEPTION(Refusal, admissions::reserveApplicant(group.code));
  }

  /// By hand that tick stands for all of them.
  void anImportedEnrolmentLeavesTheDocumentsToTheFile() {
    Answers answers;
    udeListHoSoSV_DK list(newGroup());
    importInto(list.grid(), {{"An", "1", "1", ""}, {"Bình", "", "1", "1"}},
               {"Hoten", "hsxt_GKS", "NhapHoc", "hsxt_BangTN"});
    const auto ticks = [&](int row) {
      QString all;
      for (const char* column : {"NhapHoc", "hsxt_GKS", "hsxt_BangTN", "hsxt_HocBa"})
        all += list.grid().isChecked(row, column) ? '1' : '0';
      return all;
    };
    QCOMPARE(ticks(1) + ' ' + ticks(2), "1100 1010");
  }

  /// The usual item in its place would often say the opposite.
  void aWordThatTheCatalogueLacksStaysForTheUserToMend() {
    const TreeChoice group = newGroup();
    db().exec("update udeSysFields set Kieu = 'COD' where TenField = 'hsxt_GiayKhac'");
    Answers answers;
    udeListHoSoSV_DK list(group);
    list.grid().editCell(type(list, "Chi"), "DanToc", "Lô Lô");
    importInto(list.grid(), {{"An", "Con thương binh", "ê-đê", "?"}, {"Bình", "", "Hmông", ""}},
               {"Hoten", "Doituong", "DanToc", "hsxt_GiayKhac"}, 0);
    const auto stored = [&] {
      return all(
          "select Doituong + ',' + DanToc + ',' + hsxt_GiayKhac from udeHoSoSV where mahs like ? "
          "order by mahs",
          {group.code + '%'});
    };
    const auto marked = [](const grid::Grid& grid) {
      QString marks;
      for (int row = 1; row <= grid.rowCount(); ++row)
        for (const char* column : {"Doituong", "DanToc"}) {
          const bool isRed = grid.cellBack(row, column) == QColor(255, 0, 0);
          marks += isRed != grid.note(row, column).isEmpty() ? isRed ? 'x' : '-' : '?';
        }
      return marks;
    };
    QCOMPARE(marked(list.grid()), "-xx---");
    list.DoToolBar("save");
    const QString usual = "DO01,,1 ,DT11,1 DO01,DT08,1";
    QCOMPARE(stored(), usual);
    QCOMPARE(marked(list.grid()), "-xx---");
    QVERIFY(list.grid().note(2, "Doituong").endsWith("Con thương binh"));

    udeListHoSoSV_DK later(group);
    QCOMPARE(marked(later.grid()), "-xx---");
    for (const int row : {1, 2}) later.grid().editCell(row, "Mobile", "0901");
    later.DoToolBar("save");
    QCOMPARE(stored(), usual);
    later.grid().editCell(2, "Doituong", "Hộ nghèo");
    QCOMPARE(marked(later.grid()), "-x----");
    later.DoToolBar("save");
    QCOMPARE(stored(), "DO01,,1 DO03,DT11,1 DO01,DT08,1");

    db().exec("update udeHoSoSV set DanToc = null, Doituong = null where Hoten = N'Bình'");  // from the web
    udeListHoSoSV_DK last(group);
    QVERIFY(!last.grid().editCell(3, "DanToc", "Lô Lô") && last.hasChanges());
    last.DoToolBar("save");
    QCOMPARE(stored(), "DO01,,1 DO03,DT11,1 DO01,,1");
    QCOMPARE(marked(last.grid()), "-x---x");
  }

  /// The list shows the clerk's own last ones.
  void anImportKnowsTheWholeGroup() {
    const TreeChoice group = newGroup();
    addApplicant(group.code + "01", "Lê An");
    logInAs("DAOTAO");
    udeListHoSoSV_DK list(group);
    QCOMPARE(list.grid().rowCount(), 0);
    QGuiApplication::clipboard()->setText("Họ và tên\tDi động\nLê An\t0901\n");
    list.DoToolBar("excel");
    auto* import = list.findChild<tmClipImport*>();
    QVERIFY(import);
    QCOMPARE(import->cells().text(3, 1), "→ Lê An");
  }

  void panelAndListKeepEachOthersEdits() {
    const QString group = one("select min(Malop) from udeLop where Malop like '2%'");
    Answers answers;
    udeListHoSoSV_DK list({"lo", group, "TS CNTT"});
    showAsOnScreen(list);
    chooseIn(list, "cboGV", "Tất cả");
    list.grid().setCurrentCell(3, "Hoten");
    list.DoToolBar("an");
    grid::Grid& panel = *list.findChild<grid::Grid*>("Grid2");
    list.grid().editCell(3, "CMND", "123");
    QVERIFY(panel.editCell(panel.findRow("MOBILE"), "nd", "0909"));
    const QString province = one("select max(madp) from udeDiaPhuong where len(madp) = 2 and Loai = 'DP'");
    QVERIFY(panel.editCell(panel.findRow("DIACHI"), "nd",
                           "Số: 1, " + one("select TenDP from udeDiaPhuong where madp = ?", {province})));
    grab(list, "admissions-registration");
    press(list, "Lưu hồ sơ");
    QCOMPARE(list.grid().text(3, "Mobile"), "0909");
    QCOMPARE(one("select DiaChiMa from udeHoSoSV where mahs = ?", {group + "03"}), province);
    list.DoToolBar("save");
    QCOMPARE(one("select CMND + Mobile from udeHoSoSV where mahs = ?", {group + "03"}), "1230909");
  }

  void aNewApplicantIsTypedInListAndPanel() {
    const TreeChoice group = newGroup();
    Answers answers;
    udeListHoSoSV_DK list(group);
    showAsOnScreen(list);
    list.DoToolBar("an");
    grid::Grid& panel = *list.findChild<grid::Grid*>("Grid2");
    const auto typeInPanel = [&](const char* field, const QString& text) {
      QVERIFY(panel.editCell(panel.findRow(field), "nd", text));
    };
    type(list, "Lê An");
    typeInPanel("MOBILE", "0901");
    typeInPanel("NGAYSINH", "25122009");
    QCOMPARE(panel.text(panel.findRow("NGAYSINH"), "nd"), "25/12/2009");
    typeInPanel("DANTOC", one("select max(ma) from udeTieuthuc where ma like 'DT__'"));
    list.DoToolBar("save");
    QVERIFY(!list.hasChanges());
    type(list, "Võ Chi");
    typeInPanel("MOBILE", "0902");
    press(list, "Lưu hồ sơ");

    type(list, "Trần Bình");
    list.DoToolBar("new");
    typeInPanel("MOBILE", "0904");
    answers.expectError("Họ và tên tại dòng: 4");  // the others are stored all the same
    list.DoToolBar("save");
    list.grid().editCell(4, "Hoten", "Hồ Dung");
    list.DoToolBar("save");
    QVERIFY(!list.hasChanges());
    QCOMPARE(all("select Hoten + isnull(Mobile, '') from udeHoSoSV where mahs like ? order by mahs",
                 {group.code + '%'}),
             "Lê An0901 Võ Chi0902 Trần Bình Hồ Dung0904");
  }

  void thePanelLetsGoOfWhoIsGone_data() {
    QTest::addColumn<QString>("how");
    for (const char* how : {"deleted here", "deleted by a colleague", "placed in a class"})
      QTest::newRow(how) << how;
  }
  void thePanelLetsGoOfWhoIsGone() {
    QFETCH(QString, how);
    const TreeChoice group = newGroup();
    const QString gone = group.code + "01";
    addApplicant(gone, "Lê An");
    addApplicant(group.code + "02", "Võ Chi");
    Answers answers;
    udeListHoSoSV_DK list(group);
    showAsOnScreen(list);
    list.DoToolBar("refreshall");
    list.DoToolBar("an");
    list.grid().setCurrentCell(list.grid().findRow(gone), "Hoten");
    grid::Grid& panel = *list.findChild<grid::Grid*>("Grid2");
    QVERIFY(panel.editCell(panel.findRow("MOBILE"), "nd", "0901"));
    if (how == "deleted here") {
      answers.give(true);
      list.DoToolBar("del");
    } else if (how == "deleted by a colleague") {
      QVERIFY(DeleteHoSoSV({gone}).isEmpty());
      addApplicant(gone, "Trần Bình");  // who gets the code
    } else {
      db().exec("update udeHoSoSV set mahs = '1010126K2103' where mahs = ?", {gone});
      emit recordNews().studentsChanged({gone});
    }
    list.grid().editCell(list.grid().findRow(group.code + "02"), "Mobile", "0902");
    list.DoToolBar("save");
    QVERIFY2(answers.shown.join('|').contains("Đã bị xóa hoặc chuyển đi: Lê An"),
             qPrintable(answers.shown.join('|')));
    QVERIFY(!list.hasChanges());
    QCOMPARE(one("select Mobile from udeHoSoSV where mahs = ?", {group.code + "02"}), "0902");
    QCOMPARE(one("select count(*) from udeHoSoSV where Mobile = '0901'"), "0");
  }

  void packagesAreKeptByYear() {
    Answers answers;
    TS_goiHSo plan;
    showAsOnScreen(plan);
    chooseIn(plan, "CboNam", "2026");
    grid::Grid& grid = plan.grid();
    const int row = grid.rowCount();
    const QString school = one("select min(madp) from udeDiaPhuong where Loai = 'TR' and len(madp) = 5");
    grid.editCells({{row, "truong", school}, {row, "tuso", "100"}, {row, "denso", "199"}});
    QCOMPARE(grid.text(row, "tongso"), "100");
    grid.editCell(row, "denso", "1.099");
    QCOMPARE(grid.text(row, "tongso"), "1000");
    grid.editCell(row, "denso", "199");
    grab(plan, "admissions-packages");
    answers.give(true);
    chooseIn(plan, "CboNam", "2025");
    QCOMPARE(one("select truong from udeGoiHS where Nam = 2026 and Tuso = 100"), school);

    grid.setCurrentCell(1, 1);
    answers.expectError("Đã có hồ sơ gói này");
    plan.DoToolBar("del");
    db().exec("update udeHoSoSV set sohs = 0 where substring(mahs, 6, 2) = '25'");
    answers.give(true);
    plan.DoToolBar("del");
    QCOMPARE(one("select count(*) from udeGoiHS where Nam = 2025"), "2");
  }

  void onlineApplicationsComeOverOnce() {
    const QTemporaryDir folder;
    openSite(folder);
    const QString group = newGroup().code;
    Answers answers;
    answers.expectError("Chọn một nhóm tuyển sinh");
    ChuyenHoSoWeb({1}, "20101");
    gDataTuyenSinh = "away.db";
    answers.give(true);
    answers.expectError("away.db");
    ChuyenHoSoWeb({1}, group);
    gDataTuyenSinh = GetConfig("dataTuyenSinh");

    answers.give(true);
    answers.give({});
    ChuyenHoSoWeb({1, 2, 3}, group);
    QCOMPARE(one("select count(*) from udeHoSoSV where mahs like ?", {group + '%'}), "0");
    dbTuyenSinh().exec("update rozedor_Registration set Phone = '912345678' where ID = 3");
    // The first is for the group's major; of the two others the user takes one.
    for (const bool yes : {true, false, true}) answers.give(yes);
    ChuyenHoSoWeb({1, 2, 3}, group);
    QCOMPARE(answers.shown.last(), "2 hồ sơ được chuyển");
    const auto codesOnSite = [] {
      return dbTuyenSinh().value("select max(mahs) from rozedor_Registration where ID = 3").text();
    };
    const QString nameOnSite =
        dbTuyenSinh()
            .value("select firstname + ' ' + LastName from rozedor_Registration where ID = 3")
            .text();
    QCOMPARE(codesOnSite(), group + "02");
    QCOMPARE(
        one("select Hoten + Mobile from udeHoSoSV where mahs = ? and khoa = 'K20101' and tenviet <> '' and "
            "Diem1 > 0",
            {group + "02"}),
        nameOnSite + "0912345678");

    dbTuyenSinh().exec(
        "update rozedor_Registration set mahs = null where ID = 3");  // the site never heard of it
    const admissions::Transfer again = admissions::takeOverApplications({1, 3}, group);
    QCOMPARE(again.taken, 0);
    QCOMPARE(again.takenBefore, 2);
    QCOMPARE(codesOnSite(), group + "02");

    // Whoever was deleted comes back only when the user says so, and the others don't wait for him.
    QVERIFY(DeleteHoSoSV({group + "02"}).isEmpty());
    QCOMPARE(admissions::takeOverApplications({3}, group).taken, 0);
    QVERIFY(isNobody(codesOnSite()));
    const auto takeOver = [&](const QList<qint64>& applications, const QList<QVariant>& said) {
      for (const QVariant& answer : said) answers.give(answer);
      ChuyenHoSoWeb(applications, group);
      return answers.shown.last();
    };
    const QString question = takeOver({2, 3}, {true, QVariant()});
    QVERIFY2(question.contains("bị xóa: " + nameOnSite + '\n'), qPrintable(question));
    QCOMPARE(takeOver({2, 3}, {true, false, true}), "1 hồ sơ được chuyển");
    QVERIFY(isNobody(codesOnSite()));
    QCOMPARE(takeOver({3}, {true, true, true}), "1 hồ sơ được chuyển");
    QCOMPARE(codesOnSite(), group + "04");
  }

  /// He came on paper, sits in a class by now, or sent the form twice.
  void whoIsThereGetsNoSecondRecord() {
    const QTemporaryDir folder;
    openSite(folder);
    const QString group = newGroup().code;
    db().exec("update udeNganh set MaNganhDT = null where manganh like '1%'");  // the site has the others
    dbTuyenSinh().exec(
        "update rozedor_Registration set firstname = N'Lê', BirthDate = '20080305', MajorCode = null");
    const QStringList names{"An", "Bình", "Chi", "Dung", "Giang", "Chi"};
    for (int i = 0; i < names.size(); ++i)
      dbTuyenSinh().exec("update rozedor_Registration set LastName = ? where ID = ?", {names[i], i + 1});
    const auto come = [](const QString& code, const QString& name, const QString& born,
                         bool hasLeft = false) {
      addApplicant(code, name);
      db().exec("update udeHoSoSV set ngaySinh = ?, luu = ? where mahs = ?", {born, hasLeft, code});
    };
    come("2010126K2299", "LE AN", "05/03/2008");           // in another group
    come("1010126K2199", "Lê  Bình", "05/03/2008");        // in a class
    come("2010126K2298", "Lê Chi", "06/03/2008");          // a namesake
    come("2010226K2199", "Lê Chi", "05/03/2008");          // for another major
    come("2010125K2199", "Lê Dung", "05/03/2008");         // last year
    come("2010126K2297", "Lê Giang", "05/03/2008", true);  // withdrawn
    const auto taken = [&] {
      return all("select Hoten from udeHoSoSV where mahs like ? order by mahs", {group + '%'});
    };
    Answers answers;
    for (const QVariant& answer : {QVariant(true), QVariant()}) answers.give(answer);
    ChuyenHoSoWeb({6, 5, 4, 3, 2, 1}, group);
    QVERIFY2(answers.shown.last().contains("nhiều lần: Lê An, Lê Bình, Lê Chi\n"),
             qPrintable(answers.shown.last()));
    QCOMPARE(taken(), "");
    for (const bool yes : {true, false}) answers.give(yes);
    ChuyenHoSoWeb({1, 2, 3, 4, 5, 6}, group);
    QCOMPARE(taken(), "Lê Chi Lê Dung Lê Giang");
    QCOMPARE(admissions::takeOverApplications({1, 6}, group).taken, 0);
    for (const bool yes : {true, true}) answers.give(yes);
    ChuyenHoSoWeb({1, 6}, group);
    QCOMPARE(taken(), "Lê Chi Lê Dung Lê Giang Lê An Lê Chi");
  }

  /// The site goes on naming his code, whatever has become of his record.
  void theSchoolTellsWhoIsThere_data() {
    QTest::addColumn<QStringList>("happened");
    QTest::addColumn<bool>("isMissing");
    const QString restored = "delete from udeHoSoSV where mahs = :code",
                  earlier = "delete from udeQTHT where mahs = :code",
                  newcomer = "insert into udeHoSoSV (mahs, Hoten, ngaySinh, Ngaytao) values ",
                  inClass = "update udeHoSoSV set mahs = '1010126K2103' where mahs = :code",
                  namesake = newcomer + "('1010126K2104', :name, ";
    const auto row = [](const char* name, const QStringList& happened, bool isMissing) {
      QTest::newRow(name) << happened << isMissing;
    };
    row("a backup was restored", {restored, earlier}, true);
    row("... and his code given to somebody else",
        {restored, earlier, newcomer + "(:code, N'Đỗ Khác', '01/01/1999', getdate())"}, true);
    row("... and his code given to a row without a name",
        {restored, earlier, newcomer + "(:code, '', '', getdate())"}, true);
    row("... and he was typed anew", {restored, earlier, namesake + ":born, getdate())"}, false);
    row("an earlier program took him over", {earlier}, false);
    row("... and he was placed in a class", {earlier, inClass}, false);
    row("... and a backup has him again",
        {earlier, "update rozedor_Registration set mahs = 'x1' where ID = 1"}, false);
    row("... and deleted", {earlier, restored, namesake + "'01/01/1999', getdate())"}, true);
    row("... as was no record of years ago", {earlier, restored, namesake + ":born, '20200901')"}, true);
    row("... without a day of birth",
        {earlier, restored, namesake + "'', getdate())",
         "update rozedor_Registration set BirthDate = null where ID = 1"},
        true);
  }
  void theSchoolTellsWhoIsThere() {
    QFETCH(QStringList, happened);
    const QTemporaryDir folder;
    openSite(folder);
    const QString group = newGroup().code, code = group + "01";
    admissions::takeOverApplications({1}, group);
    dbTuyenSinh().exec("update rozedor_Registration set mahs = lower(mahs) where ID = 1");
    const auto own = [&](const char* field) {
      return "N'" + one(QString("select %1 from udeHoSoSV where mahs = ?").arg(field), {code}) + '\'';
    };
    const QString name = own("Hoten"), born = own("ngaySinh");
    for (QString change : happened)
      (change.contains("rozedor") ? dbTuyenSinh() : db())
          .exec(change.replace(":code", '\'' + code + '\'').replace(":name", name).replace(":born", born));
    QTEST(!admissions::deletedApplicants({1}).isEmpty(), "isMissing");
    QCOMPARE(admissions::takeOverApplications({1}, group).taken, 0);
    QTEST(admissions::takeOverApplications({1}, group, {1}).taken == 1, "isMissing");
    QCOMPARE(admissions::deletedApplicants({1}).size(), 0);
    QCOMPARE(admissions::takeOverApplications({1}, group, {1}).taken, 0);
  }
};

QTEST_MAIN(Registration)
#include "tst_registration.moc"
