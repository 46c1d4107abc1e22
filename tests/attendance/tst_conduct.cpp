#include <QCheckBox>
#include <QLabel>
#include <QtTest>

#include "report/preview.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/grades/entry/markstore.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/attendance/conduct/assessmentsheet.h"
#include "windows/attendance/conduct/conductentry.h"
#include "windows/attendance/conduct/conductsummary.h"
#include "windows/attendance/conduct/criteriaeditors.h"
#include "windows/attendance/conduct/onlinelocklist.h"
#include "windows/attendance/conduct/rankcounts.h"

using namespace attendance;
using Of = ConductEdit::Of;

/// In the running term, the third of classes that began a year ago, nobody has conduct marks yet.
class Conduct : public QObject {
  Q_OBJECT

  static constexpr int kTerm = 3;
  QTemporaryDir folder_;
  TreeChoice class_;
  QStringList students_;

  void useClass(const char* pattern) {
    class_ = {"lo", db().value("select min(Malop) from udeLop where Malop like ?", {pattern}).text(),
              "Lớp thử"};
    students_ = codesOf(listStudents(class_.code));
    db().exec("delete from udeKyLuat where mahs like ?", {class_.code + '%'});
    db().exec("delete from udeKhenthuong where mahs like ?", {class_.code + '%'});
  }
  void score(int student, double points, int term = kTerm) {
    storeConduct("ql_rl", class_.code, term, {{students_[student], Of::Points, "D1", points}});
  }
  /// "score rank" as the table has them.
  QString stored(int student, int term = kTerm) const {
    const QString from = " from udediem" + class_.code.left(5) + " where mahs = ? and lan = ? and ";
    const sql::Params key{students_[student], term};
    return db().value("select diem" + from + "mahp = 'RLHK' and maheso = 'TC'", key).text() + ' ' +
           db().value("select maheso" + from + "mahp = 'RLXL'", key).text();
  }
  QStringList discipline() const {
    QStringList lines;
    for (const sql::Row row :
         db().query("select MaHinhThuc, noidungkl from udeKyLuat where mahs = ? order by ID", {students_[0]}))
      lines += row.text(0) + ' ' + row.text(1);
    return lines;
  }
  void lock(const char* terms) {
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, ?)", {class_.code, terms});
  }
  static void show(QWidget& window, const QString& name) {
    window.resize(1150, 600);
    window.show();
    grab(window, name);
  }

 private slots:
  void initTestCase() {
    ui::applyStyle();
    sys::setAppFolder(folder_.path());
  }
  void init() {
    useSmallSchool();
    db().exec("delete from udeLockRL");
    useClass("1010124A%");
  }

  /// The only mark of the running term is no average yet.
  void theTermsAverageWaitsForItsExams() {
    const auto average = [&](int term) {
      return loadConduct(students_, term, WithAverage::Yes)[students_[0]].average;
    };
    const auto marks =
        " where len(mahp) = 7 and mahp in (select mahp from udeHocBong where Malop = ? and "
        "lanhb = ?) and mahs like ?";
    db().exec(QString("delete from udediem10101") + marks, {class_.code, kTerm, class_.code + '%'});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select top 1 ?, mahp, 'KD10', 9.8, 100 "
        "from "
        "udeHocBong where Malop = ? and lanhb = ?",
        {students_[0], class_.code, kTerm});
    QVERIFY(!average(kTerm) && average(1) > 0);
  }

  void ranksAreCountedUnderThePrintedList() {
    score(0, 65);
    QString paper;
    const QScopedValueRollback showing(ShowChildForm);
    ShowChildForm = [&](QWidget* window) {
      const report::Document& pages = static_cast<report::Preview*>(window)->document();
      paper = pages.pageText(pages.pageCount() - 1).simplified();
      delete window;
    };
    RL_NhapDiem(class_).DoToolBar("in");
    QVERIFY2(paper.contains("Trung bình khá : 1|100.0"), qPrintable(paper));  // of those with a score
  }

  void everyWindowAgrees_data() {
    QTest::addColumn<QString>("pattern");
    QTest::addColumn<QString>("result");
    QTest::addColumn<QString>("rank");
    QTest::newRow("old") << "1010124A%"
                         << "78 RL05"
                         << "Trung bình";
    QTest::newRow("new") << "1020124A%"
                         << "78 R304"
                         << "TB";
  }
  /// 73 from the class, 10 for a reward and 5 off for a warning, which also lowers the rank.
  void everyWindowAgrees() {
    QFETCH(QString, pattern);
    QFETCH(QString, rank);
    useClass(qPrintable(pattern));
    const QString name = QTest::currentDataTag();
    Answers answers;
    RL_NhapDiem entry(class_);
    grid::Grid& list = entry.grid();
    list.editCells({{1, "D1", "25"}, {1, "D2", "20"}, {1, "D3", "15"}, {1, "D4", "13"}, {1, "D11", "24"}});
    list.editCells({{1, "TDKT", "10"}, {1, "TDKL", "5"}, {1, "GCKL", "Đánh nhau"}});
    list.chooseItem(1, "MKL", {.text = "Cảnh cáo", .key = "KL93"});
    QCOMPARE(list.editCells({{2, "D1", "200"}, {2, "D1", "26"}, {2, "TDKT", "101"}}), 0);
    list.editCells({{2, "D1", "25"}, {2, "TDKT", "80"}});
    show(entry, "conduct-entry-" + name);
    QTEST(stored(0), "result");
    QCOMPARE(discipline(), QStringList("KL93 Đánh nhau"));
    QCOMPARE(list.text(1, "XL"), rank);
    QCOMPARE(list.text(2, "TC"), "100");
    chooseIn(entry, "CboLoai", rank);
    QVERIFY(list.isRowVisible(1) && !list.isRowVisible(2));

    RL_NhapDiemCT sheet({.code = class_.code, .students = {students_[0]}});
    sheet.findChild<QCheckBox*>("Cky")->click();
    show(sheet, "conduct-sheet-" + name);
    const int ranks = sheet.sheet().rowCount() - 1;
    QCOMPARE(sheet.sheet().text(ranks - 3, "Dhoidong"), "+ 10");  // though it has no reason
    QCOMPARE(sheet.sheet().text(ranks - 1, "Dlop"), "73");
    QCOMPARE(sheet.sheet().text(ranks - 1, "Dhoidong"), "78");
    QCOMPARE(sheet.sheet().text(ranks, "Dlop"), rank);

    RL_NhapDiem_Sum summary(class_);
    show(summary, "conduct-summary-" + name);
    QCOMPARE(summary.grid().text(1, "Tonghd") + summary.grid().text(1, "XL"), "78" + rank);

    RL_Tonghop synthesis(class_);
    show(synthesis, "conduct-course-" + name);
    QCOMPARE(synthesis.grid().text(1, "NA2") + synthesis.grid().text(1, "XL2"), "78" + rank);
    for (const char* period : {"Học kỳ 3", "Năm thứ 2"}) {
      chooseIn(synthesis, "cboHK", period);
      QCOMPARE(synthesis.grid().text(1, "XXL"), rank);
    }

    Rl_ThongKe counts;
    chooseIn(counts, "cboHe", "Tất cả");
    chooseIn(counts, "cboKhoa", "24");
    for (const char* period : {"Học kỳ 3", "Năm thứ 2"}) {
      chooseIn(counts, "cboHK", period);
      QCOMPARE(counts.grid().text(counts.grid().findRow(class_.code), stored(0).section(' ', 1)), "1");
    }
  }

  /// In the first two months of a term the last one is still assessed: whoever enters points says which.
  void twoTermsAreChosenFrom() {
    Answers answers;
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    const auto shown = [](const ConductWindow& window) { return window.findChild<QLabel*>("lblHK")->text(); };
    const auto entryOpens = [&] { return shown(RL_NhapDiem(class_)); };
    sys::setToday({2025, 9, 20});
    useClass("1010125A%");
    QCOMPARE(entryOpens(), "Học kỳ: 1");  // its first one
    for (const QDate day : {QDate(2025, 9, 20), {2025, 11, 25}, {2026, 2, 25}}) {
      sys::setToday(day);
      useClass("1010122A%");
      QCOMPARE(entryOpens(), "Học kỳ: 6");  // its last one
      useClass("1010124A%");
      QCOMPARE(entryOpens(), day.month() == 11 ? "Học kỳ: 3" : "Chọn học kỳ");
    }
    sys::setToday({2025, 9, 20});
    QCOMPARE(shown(RL_NhapDiem_Sum(class_)), "Học kỳ: 2");
    logInAs("GV10103");  // only reads, since he doesn't lead the class
    QCOMPARE(entryOpens(), "Học kỳ: 2");
    logInAs("DAOTAO");

    RL_NhapDiem entry(class_);
    show(entry, "conduct-unchosen");
    QVERIFY(QTest::qWaitForWindowActive(&entry));
    for (const char* tool : {"excel", "def", "cn", "del"}) {
      answers.expectError("Chọn học kỳ");
      entry.DoToolBar(tool);
    }
    const auto press = [](auto... keys) { (QTest::keyClick(QApplication::focusWidget(), keys), ...); };
    entry.setFocus();
    press(Qt::Key_Return);  // too early
    for (const char* term : {"Học kỳ: 3", "Học kỳ: 2"}) {
      press(Qt::Key_Down);
      QCOMPARE(shown(entry), term);
    }
    press(Qt::Key_Return, '9', Qt::Key_Return);
    QCOMPARE(loadConduct({students_[0]}, 2)[students_[0]].pointsOf("D1"), 9);
    auto* terms = entry.findChild<ui::ComboList*>("cboKy");
    terms->setFocus();
    press('1', Qt::Key_Return);
    QCOMPARE(shown(entry), "Học kỳ: 1");  // of the same year

    RL_NhapDiem byYear(class_);
    chooseIn(byYear, "CboNam", "2025");
    chooseIn(byYear, "cboKy", "2");
    QCOMPARE(shown(byYear), "Học kỳ: 4");  // of the year that he chose

    db().exec("delete from udeKehoach");  // which would tell the term
    RL_NhapDiem unplanned(class_);
    QCOMPARE(shown(unplanned), "Chọn học kỳ");
    chooseIn(unplanned, "cboKy", "2");
    QCOMPARE(shown(unplanned), "Chọn năm học");
    chooseIn(unplanned, "CboNam", "2025");
    QCOMPARE(shown(unplanned), "Học kỳ: 4");
  }

  void aChosenTermStaysForTheNextClass() {
    RL_NhapDiem_Sum window(class_);
    chooseIn(window, "CboNam", "2024");
    chooseIn(window, "cboKy", "2");
    const auto next = [&](const char* pattern) {
      useClass(pattern);
      window.choose(class_);
      return window.findChild<QLabel*>("lblHK")->text();
    };
    QCOMPARE(next("1010123A%"), "Học kỳ: 4");
    QCOMPARE(next("1010125A%"), "Học kỳ: 1");  // which began later
    QCOMPARE(next("1010124A%"), "Học kỳ: 2");
    RL_NhapDiemCT sheet({.kind = "lo", .code = class_.code, .plan = "20242"});
    sheet.choose(class_);  // from the tree, after the window that had chosen it
    QCOMPARE(sheet.findChild<QLabel*>("lblHK")->text(), "Học kỳ: 2");
  }

  void yearsAreWeighed() {
    db().exec(
        "update udeTieuthuc set trongso = case ma when 'R401' then 0.25 else 0.5 end where ma like 'R40_'");
    score(0, 70, 3);
    score(0, 85, 4);
    score(1, 85, 4);
    const grades::MarkBook book = loadConductBook(students_);
    QCOMPARE(grades::GetDiemRenLuyenNam(*book.find(students_[0]), 2), 80);
    QCOMPARE(grades::GetDiemRenLuyenNam(*book.find(students_[1]), 2), 85);
    QVERIFY(!grades::GetDiemRenLuyenNam(*book.find(students_[2]), 2));
  }

  void toolsGiveNoMarksThatNobodyGave() {
    Answers answers;
    RL_NhapDiem entry(class_);
    grid::Grid& list = entry.grid();
    list.editCell(1, "D2", "0");
    list.setCurrentCell(1, "D2");
    answers.give(true);
    entry.DoToolBar("def");
    QCOMPARE(list.text(1, "D2") + '|' + list.text(2, "D2") + '|' + list.text(2, "D1"), "0|25|");
    answers.expectError("âm");
    list.editCell(2, "D2", "-3");
    QCOMPARE(list.text(2, "D2"), "25");

    entry.findChild<QCheckBox*>("bmCheck2")->click();
    entry.DoToolBar("cn");
    QVERIFY(!list.editCell(2, "D1", "1"));
    QCOMPARE(stored(1), "25 RL07");

    // The first term has scores without any points behind them.
    const QString before = stored(0, 1);
    storeConduct("ql_rl", class_.code, 1, {{students_[0], Of::Note, "Tiến bộ"}, {students_[1]}});
    QCOMPARE(stored(0, 1), before);
  }

  void theConductOfWhoHasLeftIsClosed() {
    for (const int student : {0, 1}) score(student, 20);
    const QString before = stored(0);
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {students_[0]});
    logInAs("DAOTAO");
    Answers answers;
    RL_NhapDiem entry(class_);
    QVERIFY(!entry.grid().editCell(1, "D1", "5"));
    QVERIFY_THROWS_EXCEPTION(Refusal, score(0, 5));
    // So is that of a code that nobody has any more, which stops nobody else either.
    const QString nobody = class_.code + "9Z";
    storeConduct("ql_rl", class_.code, kTerm,
                 {{nobody, Of::Points, "D1", 5}, {students_[1], Of::Points, "D1", 21}});
    QVERIFY(stored(1).startsWith("21"));
    entry.DoToolBar("cn");  // passes him over
    answers.give(true);
    entry.DoToolBar("del");
    QCOMPARE(stored(0) + '|' + stored(1), before + "| ");
  }

  /// Five criteria were assessed before the faculty took the regulation that has four.
  void scoresStayUnderTheNewRegulation() {
    QList<ConductEdit> edits;
    for (int criterion = 1; criterion <= kMostCriteria; ++criterion)
      edits.append({students_[0], Of::Points, classScore(criterion), 15});
    storeConduct("ql_rl", class_.code, kTerm, edits);
    storeConduct("ql_rl", class_.code, kTerm, {{students_[1], Of::Points, "D1", 20}});
    grades::storeConductMarks("ql_rl", kTerm, {{students_[1], "RLHK", "TC", 79}});  // on the mark sheet
    db().exec("update udeDonvi set Quydinhmoi = 1");
    Answers answers;
    RL_NhapDiem entry(class_);
    for (const int row : {1, 2}) entry.grid().editCell(row, "GC", "Tiến bộ");
    QCOMPARE(entry.grid().text(1, "TC") + '|' + entry.grid().text(2, "TC"), "75|79");
    entry.DoToolBar("cn");
    QCOMPARE(entry.grid().text(1, "TC") + '|' + entry.grid().text(2, "TC"), "75|20");
  }

  void asksBeforeAWholeScoreGoes() {
    for (const int student : {0, 1})
      grades::storeConductMarks("ql_rl", kTerm, {{students_[student], "RLHK", "TC", 79}});
    Answers answers;
    RL_NhapDiem entry(class_);
    grid::Grid& list = entry.grid();
    // The student's own score, rewards and penalties wait for the class's points.
    list.editCells({{1, "D11", "20"}, {1, "TDKT", "2"}, {2, "TDKL", "3"}, {3, "TDKT", "4"}});
    QCOMPARE(list.text(1, "TC") + '|' + list.text(2, "TC") + '|' + list.text(3, "TC"), "79|79|");
    answers.give(false);
    list.editCell(1, "D1", "20");
    QCOMPARE(list.text(1, "TC"), "79");
    answers.give(true);
    list.editCell(1, "D1", "20");
    QTest::keyClick(&list, Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(list.text(1, "TC") + ' ' + stored(0), "22 22 RL07");
    QVERIFY2(answers.shown.last().contains("được lưu ngay"), qPrintable(answers.shown.last()));
  }

  void withoutTheClassThereIsNoScore() {
    const auto ofCourse = [&] {
      const grades::MarkBook book = loadConductBook(students_);
      return grades::GetDiemRenLuyen(*book.begin(), grades::Period::all());
    };
    const std::optional<int> before = ofCourse();
    QVERIFY(before > 50);
    RL_NhapDiem entry(class_);
    grid::Grid& list = entry.grid();
    list.editCell(1, "D11", "24");
    QCOMPARE(stored(0), " ");
    list.editCell(1, "D1", "20");
    QCOMPARE(stored(0), "20 RL07");
    list.editCell(1, "D1", "");
    QCOMPARE(stored(0) + list.text(1, "TC") + list.text(1, "XL"), " ");
    QCOMPARE(ofCourse(), before);
    // Earlier versions stored what the own score alone comes to.
    grades::storeConductMarks("ql_rl", kTerm, {{students_[0], "RLHK", "TC", 0}});
    QCOMPARE(ofCourse(), before);
  }

  void onlyTheClearedDisciplineGoes() {
    db().execMany("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, noidungkl, xet) values (?, 3, ?, ?, ?)",
                  {{students_[0], "KL92", "a", false}, {students_[0], "KL93", "b", true}});
    score(0, 90);
    Answers answers;
    RL_NhapDiem entry(class_);
    answers.give(false);
    entry.grid().editCell(1, "MKL", "");
    QCOMPARE(stored(0), "90 RL05");
    answers.give(true);
    entry.grid().editCell(1, "MKL", "");
    entry.grid().editCell(1, "GCKL", "c");
    QCOMPARE(discipline(), QStringList("KL92 a"));
    QCOMPARE(stored(0), "90 RL01");
  }

  /// However that was taken back.
  void theNextDisciplineHasAReasonOfItsOwn() {
    Answers answers;
    RL_NhapDiem entry(class_);
    grid::Grid& list = entry.grid();
    const auto warn = [&] { list.chooseItem(1, "MKL", {.text = "Cảnh cáo", .key = "KL93"}); };
    warn();
    list.editCell(1, "GCKL", "Đánh nhau");
    answers.give(true);
    list.editCell(1, "MKL", "");
    QCOMPARE(list.text(1, "GCKL"), "");
    warn();
    QCOMPARE(discipline(), QStringList("KL93 "));

    list.editCell(1, "GCKL", "Đi muộn");
    RL_NhapDiemCT sheet({.code = class_.code, .students = {students_[0]}});
    grid::Grid& records = *sheet.findChild<grid::Grid*>("GridKy");
    records.editCell(1, "xet", "0");
    sheet.DoToolBar("luu");
    entry.DoToolBar("refresh");
    QCOMPARE(list.text(1, "MKL") + list.text(1, "GCKL"), "");
    list.editCell(1, "GCKL", "Ồn ào");  // before the form is chosen
    warn();
    QCOMPARE(discipline(), (QStringList{"KL93 Đi muộn", "KL93 Ồn ào"}));
  }

  /// In the third term of a class somebody means this autumn by "1", and by this year.
  void disciplineOfOlderTermsNamesTheirYear_data() {
    QTest::addColumn<int>("term");
    QTest::addColumn<int>("year");
    QTest::addColumn<QString>("day");
    QTest::addColumn<bool>("stored");
    QTest::newRow("this term") << 3 << 0 << "" << true;
    QTest::newRow("this term by its year") << 3 << 2025 << "10/11/2025" << true;
    QTest::newRow("this autumn as the first term") << 1 << 0 << "" << false;
    QTest::newRow("the same with its year") << 1 << 2025 << "" << false;
    QTest::newRow("the same with its day") << 1 << 2025 << "10/11/2025" << false;
    QTest::newRow("the first term by its year") << 1 << 2024 << "" << true;
    QTest::newRow("the first term, decided later") << 1 << 2024 << "10/11/2025" << true;
    QTest::newRow("last January") << 1 << 2025 << "8/1/2025" << true;
    QTest::newRow("last January without a year") << 1 << 0 << "8/1/2025" << true;
    QTest::newRow("last spring") << 2 << 2025 << "" << true;
    QTest::newRow("last spring, decided before the next") << 2 << 2025 << "31/1/2026" << true;
    QTest::newRow("this spring as the second term") << 2 << 2025 << "1/2/2026" << false;
    QTest::newRow("last spring by its school year") << 2 << 2024 << "" << true;
    QTest::newRow("last spring without a year") << 2 << 0 << "" << false;
  }
  void disciplineOfOlderTermsNamesTheirYear() {
    QFETCH(int, term);
    QFETCH(int, year);
    QFETCH(QString, day);
    QFETCH(bool, stored);
    db().exec("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, xet) values (?, 1, 'KL92', 1)",
              {students_[0]});  // the year of stored rows isn't asked for
    RecordList list = loadRecordList(kDisciplineTable, students_[0]);
    list.seen = list.records;
    list.records.set(0, "noidungkl", "Đi muộn");
    const int row = list.records.addRow();
    list.records.set(row, "HocKy", term);
    if (year > 0) list.records.set(row, "Nam", year);
    list.records.set(row, "MaHinhThuc", "KL93");
    list.records.set(row, "NgayKL", day);
    list.lines = {0, row};
    QString refusal;
    try {
      saveRecordLists("rl_ct", {list});
    } catch (const Refusal& reason) {
      refusal = reason.what();
    }
    QCOMPARE(discipline().size(), stored ? 2 : 1);
    QCOMPARE(refusal.contains("hãy nhập Năm 2024"), !stored);
  }

  void theFormTeacherAndTheLock() {
    const sql::Value teacher = db().value("select mahs from udeHosoGV where account = 'GV10103'");
    db().exec("update udeLop set MaGV = case when Malop = ? then ? end", {class_.code, teacher});
    db().exec("delete from udeRights where mahs = ?", {teacher});
    for (const char* account : {"HIEUTRUONG", "GIAOVU2", "GV10104"}) {
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, score(0, 80));
      Edited<QString> reason{{}, "x"};
      QVERIFY_THROWS_EXCEPTION(Refusal, saveCriterionReason(students_[0], kTerm, "TC1", reason));
    }
    logInAs("GV10103");
    Answers answers;
    RL_NhapDiem entry(class_);
    entry.grid().editCell(1, "D1", "20");
    lock(",3,");
    for (const char* column : {"D1", "GCKT"}) {
      answers.expectError("đã khóa");
      entry.grid().editCell(1, column, "5");
    }
    answers.expectError("đã khóa");
    entry.DoToolBar("del");
    QCOMPARE(entry.grid().text(1, "D1") + entry.grid().text(1, "GCKT"), "20");
    QCOMPARE(stored(0), "20 RL07");
  }

  void theSheetsLists() {
    score(0, 90);
    lock(",2,");
    Answers answers;
    RL_NhapDiemCT sheet(class_);
    sheet.sheet().editCell(2, "lydo", "Đi muộn");
    QCOMPARE(criterionReasons(students_[0], kTerm).value("TC2"), "Đi muộn");
    grid::Grid& list = *sheet.findChild<grid::Grid*>("GridKy");
    list.editCells(
        {{1, "HocKy", "3"}, {1, "MaHinhThuc", "Cảnh cáo"}, {1, "xet", "1"}, {1, "noidungkl", "a"}});
    list.editCell(2, "MaHinhThuc", "Cảnh cáo");
    answers.expectError("Phải nhập học kỳ. Dòng: 2");
    sheet.DoToolBar("luu");
    list.editCells({{2, "HocKy", "2"}, {2, "Nam", "2026"}});
    answers.expectError(
        "học kỳ 2 thuộc năm học 2024-2025. Nếu đúng là học kỳ ấy, hãy nhập Năm 2024. Dòng: 2");
    sheet.DoToolBar("luu");
    list.editCell(2, "Nam", "2025");
    answers.expectError("đã khóa");
    sheet.DoToolBar("luu");
    QCOMPARE(discipline(), QStringList());

    // Going to the next student saves for the one whose rows they are.
    list.editCells({{2, "HocKy", ""}, {2, "Nam", ""}, {2, "MaHinhThuc", ""}});
    answers.give(true);
    sheet.grid().setCurrentCell(2, "b");
    QCOMPARE(discipline(), QStringList("KL93 a"));
    QCOMPARE(stored(0), "90 RL05");
    QCOMPARE(list.rowCount(), 1);

    sheet.grid().setCurrentCell(1, "b");
    list.editCells({{1, "HocKy", ""}, {1, "MaHinhThuc", ""}, {1, "noidungkl", ""}});
    answers.give(true);
    sheet.DoToolBar("luu");
    QCOMPARE(discipline(), QStringList());
    QCOMPARE(stored(0), "90 RL01");
  }

  void ranksAreCountedByEachClasssRegulation() {
    score(0, 100);
    score(1, 50);
    const QString oldClass = class_.code;
    useClass("1020124A%");
    score(0, 55);
    Rl_ThongKe window;
    chooseIn(window, "cboHe", "Tất cả");
    chooseIn(window, "cboKhoa", "24");
    chooseIn(window, "cboHK", "Học kỳ 3");
    const grid::Grid& list = window.grid();
    const int row = list.findRow(oldClass);
    QCOMPARE(list.text(row, "RL01") + list.text(row, "RL02") + list.text(row, "RL05"), "11");
    QCOMPARE(list.text(list.findRow(class_.code), "R304"), "1");
    QCOMPARE(list.text(list.findRow("24"), "RL05"), "1");
    chooseIn(window, "cboHK", "Năm thứ 2");  // of which one term has scores
    QCOMPARE(list.text(list.findRow(oldClass), "RL01"), "1");
    chooseIn(window, "cboHK", "Năm thứ 1");
    show(window, "conduct-statistics");

    const auto statements = [] {
      const qint64 before = db().statementCount();
      countConduct({.cohort = "24"}, grades::Period::all());
      return db().statementCount() - before;
    };
    const qint64 forAll = statements();
    db().exec("delete from udeHoSoSV where stt > 1");
    QCOMPARE(statements(), forAll);
  }

  void criteriaKeepTheirPlaces() {
    db().exec(
        "insert into udeTieuChi (maloai, MaTieuChi, Tieuchi, diem, stt) values ('R101', 'TC6', 'x', 5, 6)");
    Answers answers;
    RL_NhapTieuchi editor(class_);
    editor.grid().editCells({{11, "Diem", "8"}, {12, "NoiDung", "Chi tiết"}});
    QCOMPARE(editor.grid().number(13, "Diem"), 108);
    QVERIFY(!editor.grid().editCell(12, "Diem", "1"));
    editor.DoToolBar("luu");
    show(editor, "criteria");
    QCOMPARE(loadCriteria("R101").last(), (Criterion{"TC6", "x", "Chi tiết", 8, 6}));

    // A list that is sorted to look at it is stored in its own order, which scores hold.
    RL_Thangdiem scale(class_);
    scale.grid().sort({{"Diem"}});
    const QString first = scale.grid().rowKey(1);
    QVERIFY(first != "TC1" && scale.grid().editCell(1, "NoiDung", "Sửa"));
    scale.DoToolBar("luu");
    const QList<Criterion> stored = loadCriteria("R101");
    QCOMPARE(stored.first().code, "TC1");
    QCOMPARE(std::ranges::find(stored, first, &Criterion::code)->text, "Sửa");

    // Whether a class is chosen or all of its faculty's.
    for (const int length : {kUnitCode, kMajorCode, kClassCode})
      QCOMPARE(RL_NhapTieuchi({"", class_.code.left(length)}).grid().text(1, "NoiDung"), stored[0].text);
  }

  void aDateGoesToTheClassesUnderIt() {
    db().exec("delete from udeDiemLock_RL");
    RL_QuanlyNhapDiem window({"ko", "101"});
    grid::Grid& list = window.grid();
    const int group = list.findRow(class_.code) - 1;
    Answers answers;
    answers.give(true);  // in place of the first
    for (const char* day : {"01/12/2025", "05/12/2025"}) {
      list.editCell(group, "HK010", day);
      window.DoToolBar("save");
    }
    show(window, "online-locks");
    const sql::Recordset dated =
        db().query("select Malop, HocKy, NGAYLOCK from udeDiemLock_RL where NGAYLOCK is not null");
    QCOMPARE(dated.rowCount(), 1);
    QCOMPARE(dated.first().text(0) + ' ' + dated.first().text(1), class_.code + " 10");
    QCOMPARE(dated.first().date(2), QDate(2025, 12, 5));
    QCOMPARE(db().value("select count(*) from udeDiemLock_RL").integer(), 10);
  }
};

QTEST_MAIN(Conduct)
#include "tst_conduct.moc"
