#include <QCheckBox>
#include <QClipboard>
#include <QDialog>
#include <QLineEdit>

#include "reportlib/core/clsreport.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/records/allocation.h"
#include "tests/admissions/intake.h"
#include "tests/support/choosing.h"
#include "tests/support/importing.h"
#include "widgets/style.h"
#include "windows/admissions/noticewindow.h"
#include "windows/admissions/registrationlist.h"
#include "windows/admissions/selectionlist.h"
#include "windows/printing/reportpreview.h"

using namespace intake;
using namespace admissions;

/// From the scores to the notice and the class.
class Selection : public QObject {
  Q_OBJECT
  static void typeFormula(QWidget& list, const QString& text) {
    auto* box = list.findChild<QLineEdit*>("txtCongThuc");
    box->selectAll();
    QTest::keyClicks(box, text);
    QTest::keyClick(box, Qt::Key_Return);
  }
  static TreeChoice scoredGroup() {
    const TreeChoice group = newGroup();
    addApplicant(group.code + "01", "Lê An", 7);
    addApplicant(group.code + "02", "Lê Bình", 4);
    addApplicant(group.code + "03", "Lê Chi", 9);
    addApplicant(group.code + "04", "Lê Dung", 8);
    return group;
  }
  static QString stored(const TreeChoice& group, const QString& column) {
    return all("select isnull(" + column + ", 0) from udeHoSoSV where mahs like ? order by mahs",
               {group.code + '%'});
  }
  /// Runs the action and gives the text of the first page that it opens.
  static QString previewOf(const std::function<void()>& action) {
    QString text;
    const QScopedValueRollback shown(
        ShowChildForm, std::function([&](QWidget* window) {
          text = qobject_cast<udeRptPrev*>(window)->document().pageText(0).simplified();
          delete window;
        }));
    action();
    return text;
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { beginTest(); }

  void scoresFindTheirFileNumbers() {
    const TreeChoice group = scoredGroup();
    db().exec("update udeHoSoSV set sohs = 10 + right(mahs, 1) where mahs like ?", {group.code + '%'});
    Answers answers;
    udeListHoSoSV_XT list(group);
    importInto(list.grid(), {{"13", "5"}, {"00011", "6"}, {"15", "1"}}, {"soHS", "DIEM1"});
    QCOMPARE(shownTexts(list.grid(), "DIEM1").join(' '), "6.0 4.0 5.0 8.0");
    // Some tests have a thousand points.
    QGuiApplication::clipboard()->setText("850\t7,5\n");
    list.grid().setCurrentCell(1, "DIEM1");
    list.grid().paste();
    QCOMPARE(list.grid().text(1, "DIEM1") + ' ' + list.grid().text(1, "DIEM2"), "850 7.5");
  }

  void anIntakeFromScoresToAClass() {
    const TreeChoice group = scoredGroup();
    pay(group.code + "04", "0");
    db().exec("update udeHoSoSV set SoGiayBao = 41, NhomSoGB = 'N902' where ID = 1");
    Answers answers;
    udeListHoSoSV_XT list(group);
    showAsOnScreen(list);
    list.grid().editCell(1, "DIEM4", "0,25");
    QCOMPARE(list.grid().text(1, "DIEMTONG"), "7.6");  // 0.3 twice
    list.findChild<QCheckBox*>("bmCheck7")->setChecked(false);
    list.findChild<QCheckBox*>("bmCheck5")->setChecked(false);
    answers.giveDialog([](QDialog& settings) {
      grid::Grid& rules = *settings.findChild<grid::Grid*>();
      const int total = rules.findRow("DIEMTONG");
      rules.editCells({{total, "dk", ">="}, {total, "Gtri", "7,6"}, {total, "kieu", kDescending}});
      press(settings, "Lọc dữ liệu");
      grab(settings, "admissions-conditions");
      press(settings, "Đóng");
      return true;
    });
    list.DoToolBar("xettuyen");
    QCOMPARE(shownTexts(list.grid(), "Hoten"), QStringList({"Lê Chi", "Lê An"}));
    QCOMPARE(GetConfig("xetTrungTuyenDIEMTONGSx"), "1");

    list.DoToolBar("ttuyen");
    press(list, "Tìm");
    answers.give(true);  // the totals are new
    list.DoToolBar("taosogb");
    QCOMPARE(answers.shown.last(), "Bỏ qua vì chưa trúng tuyển: Lê Bình, Lê Dung");
    list.DoToolBar("taosogb");
    grab(list, "admissions-selection");
    QCOMPARE(stored(group, "TrungTuyen"), "1 0 1 0");
    QCOMPARE(stored(group, "SoGiayBao"), "43 0 42 0");
    QCOMPARE(stored(group, "DiemTong"), "7.6 4 9 8");

    answers.expectError("Chưa xác định được mẫu");
    list.DoToolBar("intt");
    db().exec("update udeLop set MauGiayBao = (select max(MauGiayBao) from udeLop) where Malop = ?",
              {group.code});
    list.grid().setCurrentCell(1, "Hoten");
    answers.give({});
    list.DoToolBar("intt");  // prints nothing, or the missing printer would be told of
    answers.give(true);
    QVERIFY(previewOf([&] { list.DoToolBar("intt"); }).contains("Lê Chi", Qt::CaseInsensitive));

    const TreeChoice lop = newGroup("1010126K21");
    currentChoice = [lop] { return lop; };
    list.DoToolBar("clipselall");
    answers.give(true);
    answers.give(true);
    list.DoToolBar("xeplop");
    QCOMPARE(stored(lop, "SoGiayBao"), "42 43");
    QCOMPARE(list.grid().rowCount(), 2);
  }

  void storedTotalsChangeOnlyWhenAskedFor() {
    const TreeChoice group = scoredGroup();
    db().exec("update udeHoSoSV set DiemTong = 50 where mahs like ?", {group.code + '%'});
    db().exec("update udeLop set MauGiayBao = (select max(MauGiayBao) from udeLop) where Malop = ?",
              {group.code});
    Answers answers;
    udeListHoSoSV_XT list(group);
    for (const int row : {4, list.grid().addRow()}) QVERIFY(list.grid().editCell(row, "trungtuyen", "1"));
    QCOMPARE(list.grid().rowCount(), 5);
    db().exec("update udeHoSoSV set DiemTong = 20 where mahs = ?", {group.code + "04"});  // a colleague
    list.DoToolBar("save");
    QVERIFY(answers.shown.last().contains("Dòng 5"));
    QVERIFY(!list.hasChanges());
    QCOMPARE(stored(group, "TrungTuyen"), "0 0 0 1");
    QCOMPARE(stored(group, "DiemTong"), "50 50 50 8");
    QCOMPARE(list.grid().text(3, "DIEMTONG"), "9");

    answers.give(false);
    list.DoToolBar("taosogb");
    QCOMPARE(stored(group, "SoGiayBao"), "0 0 0 0");
    db().exec("update udeHoSoSV set TrungTuyen = 1 where mahs = ?", {group.code + "03"});
    list.grid().setCurrentCell(3, "Hoten");
    answers.give(true);
    answers.give(true);
    QVERIFY(previewOf([&] { list.DoToolBar("intt"); }).contains("Lê Chi", Qt::CaseInsensitive));
    QCOMPARE(stored(group, "DiemTong"), "50 50 9 8");

    logInAs("HIEUTRUONG");
    udeListHoSoSV_XT reader(group);
    reader.grid().setCurrentCell(1, "Hoten");
    answers.expectError("không có quyền lưu");
    reader.DoToolBar("intt");
  }

  void aSearchHoldsForWhoComesLater() {
    const TreeChoice group = scoredGroup();
    udeListHoSoSV_XT list(group);
    showAsOnScreen(list);
    chooseIn(list, "cboTim", "HoTen");
    QTest::keyClicks(list.findChild<QLineEdit*>("txtTim"), "le b\r");
    const auto come = [&](const char* number, const char* name) { addApplicant(group.code + number, name); };
    come("05", "Lê Bảo");
    list.DoToolBar("clipall");
    QCOMPARE(shownTexts(list.grid(), "Hoten"), QStringList("Lê Bình"));  // it was in front all the time
    list.hide();
    come("06", "Trần Phú");
    list.show();
    QCOMPARE(shownTexts(list.grid(), "Hoten"), QStringList({"Lê Bình", "Lê Bảo"}));
  }

  void whoIsTurnedDownGetsNoLetter() {
    const TreeChoice group = scoredGroup();
    const QString chi = group.code + "03", dung = group.code + "04";
    const auto letters = [layout = noticeKey(noticeTemplates().first().id)](const QString& applicants) {
      return QList{gReport().InTrungTuyen(applicants, 0),
                   gReport().InGiayBaoTrungTuyen(applicants, layout, false)};
    };
    for (const Printout& letter : letters(chi + ',' + dung)) QCOMPARE(letter.remarks, QStringList());
    db().exec("update udeHoSoSV set TrungTuyen = 1 where mahs = ?", {chi});
    for (const Printout& letter : letters(chi + ',' + dung)) {
      QCOMPARE(letter.remarks, QStringList("Không in vì chưa trúng tuyển: Lê Dung (" + dung + ')'));
      QString text;
      for (int page = 0; page < letter.document.pageCount(); ++page) text += letter.document.pageText(page);
      QVERIFY(text.contains("Lê Chi", Qt::CaseInsensitive) && !text.contains("Lê Dung", Qt::CaseInsensitive));
    }
    QVERIFY_THROWS_EXCEPTION(Refusal, letters(dung));
  }

  /// The filter is remembered from the day before.
  void theListsNameTheFilterThatNarrowsThem() {
    const TreeChoice group = scoredGroup();
    gListChoice.recordKinds = {"HT"};
    udeListHoSoSV_XT selection(group);
    udeListHoSoSV_DK registration(group);
    for (const QString& title : {selection.grid().title(), registration.grid().title()})
      QVERIFY2(title.endsWith("Loại hồ sơ: Đang theo học"), qPrintable(title));
    gListChoice.cohorts = {{.number = 2024}};
    auto* sought = registration.findChild<QLineEdit*>("txtTim");
    sought->setText("An");
    QTest::keyClick(sought, Qt::Key_Return);
    QVERIFY(registration.grid().title().endsWith("Đang theo học - Khóa 2024"));
  }

  void theFormulaIsTheSchools() {
    const TreeChoice group = scoredGroup();
    Answers answers;
    udeListHoSoSV_XT list(group), earlier(group), colleagues(group);
    answers.expectError("vị trí 9: không có điểm [diem1]");
    typeFormula(list, "[DIEM1]+[diem1]");
    answers.expectError("không dùng được");
    typeFormula(list, "[DIEM1]+*");
    QCOMPARE(ScoreFormula::stored(), kUsualFormula);

    typeFormula(list, "[DIEM1]*2");
    earlier.DoToolBar("refresh");
    list.DoToolBar("save");
    QCOMPARE(ScoreFormula::stored(), "[DIEM1]*2");
    QCOMPARE(stored(group, "DiemTong"), "14 8 18 16");

    chooseIn(list, "cboDK", "<");
    list.findChild<QLineEdit*>("txtDiem")->setText("16");
    press(list, "Lọc hồ sơ");
    QCOMPARE(shownTexts(list.grid(), "DIEMTONG"), QStringList({"14.0", "8.0"}));

    colleagues.grid().editCell(1, "DIEM1", "6");
    colleagues.DoToolBar("save");
    QCOMPARE(stored(group, "DiemTong"), "12 8 18 16");
    typeFormula(list, "[DIEM1]*4");
    answers.expectError("\"[DIEM1]*4\" (bạn đã nhập: \"[DIEM1]*3\")");
    typeFormula(colleagues, "[DIEM1]*3");
    QCOMPARE(ScoreFormula::stored(), "[DIEM1]*4");
  }

  void eachApplicantIsNumberedInTheBookOfHisGroup() {
    const TreeChoice group = scoredGroup(), other = newGroup("2010226K21", "N901");
    addApplicant(other.code + "01", "Võ Em");
    gClipSV = {group.code + "03", other.code + "01", group.code + "01"};
    Answers answers;
    udeListHoSoSV_XT list(group);
    list.DoToolBar("clip");
    answers.give(true);
    list.DoToolBar("taosogb");
    const QString own = GetTieuThuc("N902"), others = GetTieuThuc("N901");
    QCOMPARE(shownTexts(list.grid(), "SOGIAYBAO"), QStringList({"1/" + own, "1/" + others, "2/" + own}));
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, GenerateNoticeNumbers(idsOf(under(group.code))));
  }

  /// Students whom the clipboard brings in have a class, and its lock holds.
  void aLockedGroupIsSelectedAllTheSame() {
    const TreeChoice group = scoredGroup(), lop = newGroup("1010126K21"), locked = newGroup("1010126L21"),
                     other = newGroup("2010126L21");
    addApplicant(locked.code + "01", "Võ Em");
    db().exec("update udeLop set KhoaHoso = 1 where Malop in (?, ?)", {group.code, locked.code});
    logInAs("GIAOVU1");
    Answers answers;
    udeListHoSoSV_XT list(group);
    QVERIFY(list.grid().editCell(2, "DIEM2", "5"));
    list.DoToolBar("ttuyen");
    list.DoToolBar("save");
    list.DoToolBar("taosogb");
    QCOMPARE(stored(group, "Diem2") + '/' + stored(group, "TrungTuyen"), "0 5 0 0/1 1 1 1");
    QCOMPARE(stored(group, "SoGiayBao"), "1 2 3 4");
    const QString first = group.code + "01", second = group.code + "02";
    QCOMPARE(records::TuDongXepLop({first}, {{.code = lop.code, .seats = 9}}).moved, 1);
    QVERIFY_THROWS_EXCEPTION(Refusal, records::moveStudents({second}, other.code, kSelectionCommand));

    gClipSV = {second, locked.code + "01"};
    list.DoToolBar("clip");
    list.grid().editCell(1, "DIEM1", "1");
    list.DoToolBar("save");
    list.grid().editCell(2, "DIEM1", "1");
    answers.expectError("đã khóa");
    list.DoToolBar("save");
    QVERIFY_THROWS_EXCEPTION(Refusal, GenerateNoticeNumbers(idsOf(under(locked.code))));
    QCOMPARE(stored(group, "Diem1") + '/' + stored(locked, "Diem1"), "1 9 8/0");
  }

  /// Its numbers would begin anew beside those of the books.
  void aGroupWithoutABookGetsNoNumbersBesideThoseWithOne() {
    const TreeChoice group = scoredGroup(), other = newGroup("2010226K21", "");
    addApplicant(other.code + "01", "Võ Em");
    Answers answers;
    const auto numbers = [&] {
      GenerateNoticeNumbers(idsOf(under(group.code)) + idsOf(under(other.code)));
      return stored(group, "SoGiayBao") + " / " + stored(other, "SoGiayBao");
    };
    QCOMPARE(numbers(), "1 2 3 4 / 0");
    QCOMPARE(answers.shown.last(), "Bỏ qua vì nhóm TS chưa có \"Sổ giấy báo\": Võ Em");
    db().exec("update udeLop set NhomSoGB = '' where Malop like '2____26%'");
    QCOMPARE(numbers(), "1 2 3 4 / 1");
  }

  /// The old number would be another's in the new book. By mistake nobody loses his.
  void whoComesToAnotherBookGetsANumberOfIt() {
    const TreeChoice group = scoredGroup(), next = newGroup("2010127K21", "N901"),
                     sameBook = newGroup("2010128K21");
    Answers answers;
    const auto numbersAfter = [&](const QString& applicant, const TreeChoice& to) {
      ChangeMaHsAll({applicant}, to.code);
      GenerateNoticeNumbers(idsOf(under(to.code)));
      return stored(to, "SoGiayBao");
    };
    GenerateNoticeNumbers(idsOf(under(group.code)));
    QCOMPARE(numbersAfter(group.code + "04", sameBook), "4");
    ChangeMaHsAll({group.code + "02"}, next.code);
    QCOMPARE(numbersAfter(next.code + "01", group), "1 2 3");
    QCOMPARE(numbersAfter(group.code + "02", next), "1");
    QCOMPARE(numbersAfter(group.code + "03", next), "1 2");
    const TreeChoice beside = newGroup("2010126L21", "N901");  // of the same intake
    QCOMPARE(numbersAfter(group.code + "01", beside), "3");
    // Whoever has got his number here keeps it, wherever he comes from.
    addApplicant(beside.code + "02", "Lê Em");
    GenerateNoticeNumbers(idsOf(under(beside.code)));
    db().exec("update udeLop set NhomSoGB = 'N903' where Malop = ?", {beside.code});
    GenerateNoticeNumbers(idsOf(under(beside.code)));
    QCOMPARE(stored(beside, "SoGiayBao"), "3 4");
  }

  void conditions_data() {
    QTest::addColumn<ColumnRule>("rule");
    QTest::addColumn<QString>("cell");
    QTest::addColumn<bool>("passes");
    const auto add = [](const char* name, const ColumnRule& rule, const char* cell, bool passes) {
      QTest::newRow(name) << rule << cell << passes;
    };
    add("a date counts as its day", {.sign = "= ", .value = "15"}, "15/06/2005", true);
    add("a name is no number", {.sign = "> ", .value = "0"}, "An", false);
    add("the same words", {.sign = "= ", .value = "hoà an"}, "Hòa An", true);
    add("other words", {.sign = "= ", .value = "Nữ"}, "Nam", false);
    add("words in their order", {.sign = ">=", .value = "9A2"}, "12A1", true);
    add("differs in case only", {.sign = kDiffers, .value = "abc"}, "ABC", false);
    add("the same number", {.sign = kDiffers, .value = "7,50"}, "7.5", false);
    add("contains the sought text", {.sought = "AN", .sign = kContains, .value = "x"}, "Lê an", true);
    add("contains what the other box has", {.sign = kContains, .value = "AN"}, "Lê Bình", false);
    add("both boxes empty", {.sign = kContains}, "Bình", true);
  }
  void conditions() {
    QFETCH(ColumnRule, rule);
    QFETCH(QString, cell);
    QTEST(rule.passes(cell), "passes");
  }

  void ticksAreAskedForByName() {
    const TreeChoice group = scoredGroup();
    db().exec("update udeHoSoSV set Gioitinh = right(mahs, 1) % 2, hsxt_BangTN = 1 where mahs like ?",
              {group.code + '%'});
    db().exec("update udeHoSoSV set TrungTuyen = 1 where mahs = ?", {group.code + "02"});
    Answers answers;
    udeListHoSoSV_XT list(group);
    answers.giveDialog([](QDialog& settings) {
      grid::Grid& rules = *settings.findChild<grid::Grid*>();
      rules.editCells({{rules.findRow("Gioitinh"), "dk", "="}, {rules.findRow("Gioitinh"), "Gtri", "Nam"}});
      rules.editCells(
          {{rules.findRow("hsxt_BangTN"), "dk", "="}, {rules.findRow("hsxt_BangTN"), "Gtri", "Có"}});
      press(settings, "Lọc dữ liệu");
      return true;
    });
    list.DoToolBar("xettuyen");
    QCOMPARE(shownTexts(list.grid(), "Hoten"), QStringList({"Lê An", "Lê Chi"}));
    list.DoToolBar("ttuyen");
    QVERIFY(answers.shown.last().startsWith("1 hồ sơ không hiện"));
    list.DoToolBar("save");
    QCOMPARE(stored(group, "TrungTuyen"), "1 1 1 0");
  }

  void birthDatesFollowTheCalendar() {
    const auto pass = [](const char* sign, const char* value) {
      QStringList passed;
      for (const char* born : {"31/12/2006", "05/3/2007", "2007", "không rõ"})
        if (ColumnRule({.sign = sign, .value = value}).passesBirthDate(born)) passed += born;
      return passed.join(' ');
    };
    QCOMPARE(pass(">=", "01/01/2007"), "05/3/2007 2007");
    QCOMPARE(pass("<", "1/2007"), "31/12/2006");
    QCOMPARE(pass(kDiffers, "5/3/2007"), "31/12/2006 2007 không rõ");
  }

  void aNoticeIsWordedWithinItsBlocks() {
    gClipSV = {scoredGroup().code + "01"};
    Answers answers;
    udeGiaybao window({});
    showAsOnScreen(window);
    grid::Grid& grid = *window.findChild<grid::Grid*>();
    window.DoToolBar("tuybien");
    grab(window, "admissions-notice");
    const NoticeLayout sample = loadNoticeLayout(noticeKey(noticeTemplates().first().id));
    answers.give("Z mẫu mới");
    window.DoToolBar("them");
    const auto on = [&](int row, const char* tool) {
      grid.setCurrentCell(row, "nd");
      window.DoToolBar(tool);
    };
    grid.editCell(36, "nd", "cuối");
    on(36, "down");
    on(6, "up");
    answers.expectError("Không được thêm dòng này");
    on(37, "chen");
    answers.give(true);
    on(6, "xoadong");
    answers.give(true);
    on(7, "chen");
    grid.editCells({{7, "nd", "Xin chào <<HOTEN>>"}, {7, "FontB", "1"}});
    answers.give(true);
    QVERIFY(previewOf([&] { window.DoToolBar("xem"); }).contains("Xin chào Lê An"));

    NoticeLayout expected = sample;
    static_cast<NoticeTemplate&>(expected) = {noticeTemplates().last().id, "Z mẫu mới", sample.paper,
                                              sample.model};
    expected.line(6) = sample.line(7);
    expected.line(7) = {"Xin chào <<HOTEN>>", LineFormat{.font = {}, .bold = true}};
    expected.line(36).text = "cuối";
    const NoticeLayout saved = loadNoticeLayout(noticeKey(expected.id));
    for (int line = 1; line <= NoticePlace::LastExtra; ++line)
      QCOMPARE(saved.line(line).text, expected.line(line).text);
    QVERIFY(saved.line(7).format->bold && saved.line(2) == sample.line(2) && saved.paper == sample.paper);
    QCOMPARE(udeGiaybao({}).findChild<QLineEdit*>("txtTen")->text(), "Z mẫu mới");

    // The first one needs no tool: it has its name already.
    db().exec("delete from udemauIn where Loai = (select Loai from udemauIn where ID = ?)", {expected.id});
    udeGiaybao first({});
    first.findChild<QLineEdit*>("txtTen")->setText("Giấy mời");
    first.findChild<grid::Grid*>()->editCell(2, "nd", "GIẤY MỜI");
    first.DoToolBar("save");
    QCOMPARE(noticeTemplates().size(), 1);
    QCOMPARE(loadNoticeLayout(noticeKey(noticeTemplates()[0].id)).line(2).text, "GIẤY MỜI");
    QCOMPARE(udeGiaybao({}).findChild<QLineEdit*>("txtTen")->text(), "Giấy mời");

    window.choose({.print = "giaybao"});
    answers.expectError("Không có sinh viên để in");
    window.DoToolBar("xem");
    window.choose({.students = gClipSV, .print = "giaybao"});
    grid.editCell(1, "nd", "THƯ MỜI");
    window.DoToolBar("save");
    QVERIFY(previewOf([&] { window.DoToolBar("xem"); }).contains("THƯ MỜI"));
  }
};

QTEST_MAIN(Selection)
#include "tst_selection.moc"
