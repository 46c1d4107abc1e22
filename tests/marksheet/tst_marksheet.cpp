#include <QClipboard>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QtTest>

#include "bench/filedriver.h"
#include "rules/common/cachedtable.h"
#include "rules/common/lookups/absencerules.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/grades/formulas/formularecords.h"
#include "rules/marksheet/restudies.h"
#include "rules/marksheet/testcolumns.h"
#include "rules/plans/markcolumns.h"
#include "sql/waiting.h"
#include "system/machine.h"
#include "taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/importing.h"
#include "tests/support/pages.h"
#include "tests/support/reopenedclass.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/base/guarded.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/marksheet/columnlockwindow.h"
#include "windows/marksheet/marksheet.h"
#include "windows/marksheet/supplementarysheet.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/exams/listbuilder.h"

namespace {

struct Sheet : udeDiemNhap_QD22 {
  Sheet(const QString& owner, const QString& unit)
      : udeDiemNhap_QD22({.code = owner, .name = owner, .courseUnit = unit}) {
    setAttribute(Qt::WA_DeleteOnClose, false);
    resize(1120, 560);
  }
  explicit Sheet(const Taught& taught) : Sheet(taught.classCode, taught.unit) {}

  void paste(int row, const char* column, const QString& text) {
    grid().setCurrentCell(row, column);
    QGuiApplication::clipboard()->setText(text);
    grid().paste();
  }
  /// From the cell on, as somebody who doesn't look.
  void type(int row, const char* column, const char* typed) {
    show();
    QVERIFY(QTest::qWaitForWindowActive(this));
    grid().setFocus();
    grid().setCurrentCell(row, column);
    for (const char* key = typed; *key; ++key) QTest::keyClick(QApplication::focusWidget(), *key);
  }
  QString notice() const { return findChild<QLabel*>("notice")->text(); }
  /// How many are stored otherwise; empty for none.
  QString outdated() const {
    const auto* label = findChild<QLabel*>("outdated");
    return label->isHidden() ? QString() : label->text().section(' ', 0, 0);
  }
  QString word() { return grid().viewport()->findChild<QLabel*>("halt")->text(); }
  void run(const char* tool, const char* column) {
    grid().setCurrentCell(1, column);
    DoToolBar(tool);
  }
  QString cells(int row, const QString& columns) {
    QStringList texts;
    for (const QString& column : columns.split(' ')) texts += grid().shownText(row, column);
    return texts.join('|');
  }
  QStringList shown() const { return shownStudents(); }
  ui::ComboList& list(const char* name) { return *findChild<ui::ComboList*>(name); }
  /// While his tab is away something is stored elsewhere.
  void leaveFor(const std::function<void()>& other) {
    show();
    hide();
    other();
    show();
  }
  void click(const QString& caption) {
    for (QPushButton* button : findChildren<QPushButton*>())
      if (button->text() == caption) {
        button->setFocus();
        return button->click();
      }
    QFAIL(qPrintable(caption));
  }
};

/// The second student leaves the class, and another one comes, whose new code it gives.
QString changePlaces(const Taught& taught) {
  const QString other =
      one("select max(Malop) from udeLop where Malop like '10101%' and isnull(ketthuc, 0) = 0 and Malop <> ?",
          {taught.classCode});
  const QString comes =
      one("select min(mahs) from udeHoSoSV where isnull(luu, 0) = 0 and mahs like ?", {other + '%'});
  db().exec("delete from udediem10101 where mahs = ?", {comes});
  ChangeMaHsAll({taught.students[1]}, other);
  return ChangeMaHsAll({comes}, taught.classCode).newCodes.value(comes);
}

/// From now on the first sitting of "KC01" is computed from theory and practice.
void divideExam() {
  db().exec("insert into udeTieuthuc (ma, ten, trongso) values ('KDLT', 'LT', 0.1), ('KDTH', 'TH', 0.2)");
  db().exec(
      "insert into udeCongThuc (mact, MaDiem, fMat, stt) values ('KC01', 'KDLT', '0.0', 1), ('KC01', "
      "'KDTH', '0.0', 1)");
  db().exec("update udeCongThuc set CongThuc = '([KDLT]+[KDTH])/2' where mact = 'KC01' and MaDiem = 'KD01'");
}

/// What the paper says that the sheet's tool prints.
QString printed(Sheet& sheet) {
  std::unique_ptr<QWidget> preview;
  const QScopedValueRollback<std::function<void(QWidget*)>> shown(
      ShowChildForm, [&](QWidget* window) { preview.reset(window); });
  sheet.DoToolBar("in");
  const report::Document& document = static_cast<udeRptPrev&>(*preview).document();
  pages::grab(document, QTest::currentTestFunction());
  return document.pageText(0);
}

}  // namespace

class MarkSheet : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;

 private slots:
  void initTestCase() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
  }
  void init() { useSmallSchool(); }

  void aTeacherTypesAColumn() {
    const Taught taught;
    logInAs(taught.account);
    Answers answers;
    Sheet sheet(taught);
    sheet.type(1, "KDZZ0", "75\r4\r10\r");
    QCOMPARE(taught.stored(0), "KD98=7.5 KDZZ0=7.5");
    QCOMPARE(sheet.cells(2, "KDZZ0 KD98 KD10"), "4.0|4.0|");
    QCOMPARE(sheet.grid().currentRow(), 4);
    QCOMPARE(count("udeGiamSat where NoiDung like N'%Cột: HS1 -> Điểm%'"), 3);
    sheet.type(3, "KD~~0", "10\t9\t8\r");  // averages aren't typed
    QCOMPARE(sheet.cells(3, "KD98 KD01 KD99 KD02"), "10.0|9.0|9.4|8.0");

    answers.expectError("Nhập dữ liệu kiểu số [0,1..9] và dấu [.]");
    QVERIFY(!sheet.grid().editCell(1, "KD01", "-5"));
    sheet.paste(1, "KD~~0", "8\t\t9\n6\t\t2\n");
    sheet.paste(1, "Ghichu", "một\nhai\n");
    QCOMPARE(sheet.cells(2, "KD01 kq Ghichu"), "2.0|Thi lại|hai");
    QCOMPARE(Sheet(taught).cells(2, "KD01 Ghichu"), "2.0|hai");
    QVERIFY(!sheet.hasChanges());
  }

  void twoTeachersShareARow() {
    const Taught taught;
    Sheet one(taught), other(taught);
    one.grid().editCell(1, "KDZZ0", "5");
    other.grid().editCell(1, "KD01", "10");
    QCOMPARE(other.cells(1, "KDZZ0 KD01 KD10"), "5.0|10.0|8.0");

    Answers answers;
    answers.expectError("vừa được người khác sửa thành 10");
    one.grid().editCell(1, "KD01", "3");
    QCOMPARE(one.cells(1, "KD01"), "10.0");
    one.grid().editCell(1, "KD01", "3");
    QVERIFY(taught.stored(0).startsWith("KD01=3"));

    // Typed as it stands in the old sheet, a mark still isn't that of the colleague.
    one.grid().editCell(1, "KD01", "7.5");
    other.grid().editCell(1, "KDZZ0", "6");
    one.grid().editCell(1, "KD01", "4");
    QCOMPARE(other.cells(1, "KD01"), "7.5");
    other.type(1, "KD01", "7.5\r");
    QCOMPARE(other.cells(1, "KD01"), "4.0");
    QVERIFY(taught.stored(0).startsWith("KD01=4"));
    other.grid().closeEditor();
    one.grid().editCell(1, "KD01", "5");
    other.paste(1, "KD01", "4\n");
    QCOMPARE(other.cells(1, "KD01"), "5.0");
    QVERIFY(taught.stored(0).startsWith("KD01=5"));
  }

  /// A final mark or mean that somebody has typed is his, and one that follows from the others nobody's.
  void whatWasTypedOverAComputedMarkIsNotReplacedUnseen() {
    const Taught taught;
    Answers answers;
    for (const char* column : {"KD99", "KD10"}) {
      Sheet one(taught), other(taught);
      one.paste(1, "KDZZ0", "5");
      one.paste(1, "KD01", "5");
      other.grid().editCell(1, column, "6");  // the sheet has made another since
      QCOMPARE(other.cells(1, column), "6.0");
      answers.expectError("vừa được người khác sửa thành 6");
      one.grid().editCell(1, column, "9");
      QCOMPARE(one.cells(1, column), "6.0");
      one.grid().editCell(1, column, "9");
      QCOMPARE(one.cells(1, column), "9.0");
      one.grid().editCell(1, column, "");
    }
    Sheet one(taught), other(taught);
    one.paste(1, "KDZZ0", "7");
    answers.expectError("vừa được người khác sửa thành 7");  // a mean of his own would leave out the tests
    other.grid().editCell(1, "KD98", "9");
  }

  void aMarkTypedAgainIsTakenBackByItself() {
    const Taught taught;
    Sheet sheet(taught);
    for (const int row : {1, 2, 2}) sheet.type(row, "KDZZ0", "6\r");
    for (const char* left : {"6.0 6.0", "6.0 ", " "}) {
      QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
      QCOMPARE(sheet.cells(1, "KDZZ0") + ' ' + sheet.cells(2, "KDZZ0"), left);
    }
  }

  void aPaperHasTheColleaguesMarks() {
    const Taught taught;
    Sheet sheet(taught), other(taught);
    sheet.grid().editCell(1, "KDZZ0", "5");
    other.grid().editCell(2, "KDZZ0", "3.7");
    QVERIFY(printed(sheet).contains("3.7"));
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(sheet.cells(1, "KDZZ0") + sheet.cells(2, "KDZZ0"), "3.7");
  }

  /// A column that was copied from today's list gave most of them their neighbour's mark.
  void aSheetThatStoodOpenFollowsItsClass() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    const QString column = QString("3\n").repeated(taught.students.size());
    sheet.paste(1, "KD98", column);
    QStringList now = taught.students;
    now.removeAt(1);
    sheet.leaveFor([&] { now += changePlaces(taught); });
    QCOMPARE(sheet.shown(), now);
    sheet.paste(1, "KD01", column);
    QVERIFY(sheet.word().contains("chưa dán ô nào"));
    QCOMPARE(taught.stored(2), "KD98=3");

    // Ctrl+Z takes the first column back from those who are there.
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(taught.stored(0) + taught.stored(2), "");
    QVERIFY(answers.shown.join("").contains("vừa được chuyển lớp"));

    // Nobody's mark changes unseen, also where ADMIN may change those of closed records.
    const QScopedValueRollback studying(gListChoice.recordKinds, {"HT"});
    sheet.DoToolBar("refresh");
    sheet.paste(2, "KD98", "3\n3");
    sheet.paste(2, "KD98", "4");
    sheet.leaveFor([&] { db().exec("update udeHosoSV set luu = 1 where mahs = ?", {taught.students[2]}); });
    answers.expectError("không còn trong danh sách");
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(taught.stored(2) + taught.stored(3), "KD98=4");
  }

  void aFilterFollowsOnlyTheClass() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KD98", "3\n4\n6\n2");
    answers.give("5");
    sheet.run("thilai", "KD98");
    sheet.paste(1, "KD98", "9");
    QStringList shown = taught.students;
    shown.removeAt(2);
    sheet.leaveFor([&] {
      Sheet(taught).paste(4, "KD01", "1");
      db().exec("update udeHosoSV set ngaySinh = '1/2/2003' where mahs = ?", {taught.students[3]});
    });
    QCOMPARE(sheet.shown(), shown);  // who has just passed is still to be printed
    sheet.leaveFor([&] {
      marksheet::ThemCotKiemTra({grades::kMarkSheetCommand, taught.unit, taught.classCode}, {.title = "T"});
      shown += changePlaces(taught);
    });
    QCOMPARE(sheet.shown(), shown.mid(2));
  }

  /// A teacher keeps them in a spreadsheet, with the names and days of birth.
  void marksComeBackBesideTheirNames() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    grid::Grid& grid = sheet.grid();
    sheet.paste(1, "KDZZ0", "5\n6\n7");
    grid.select({1, grid.column("hoten"), 3, grid.column("KDZZ0")});
    grid.copySelection();
    grid.editCell(2, "KDZZ0", "9");
    grid.setCurrentCell(3, "hoten");  // the names tell whose they are
    grid.paste();
    QCOMPARE(sheet.word(), "");
    for (const auto& [student, mark] : {std::pair(0, '5'), {1, '6'}, {2, '7'}})
      QCOMPARE(taught.stored(student), QString("KD98=%1 KDZZ0=%1").arg(mark));
  }

  /// Its last line says when it was printed.
  void aWholeSheetComesBackTheNextDay() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    grid::Grid& grid = sheet.grid();
    sheet.paste(1, "KDZZ0", "5\n6\n7");
    grid.select({1, 1, grid.rowCount(), grid.columnCount()});
    grid.copySelection();
    grid.editCell(2, "KDZZ0", "9");
    grid.setText(grid.rowCount(), 1, "- Người in: Hồ Quý Lạ");
    grid.setCurrentCell(1, 1);
    grid.paste();
    QCOMPARE(taught.stored(1), "KD98=6 KDZZ0=6");
    marksheet::ThemCotKiemTra({grades::kMarkSheetCommand, taught.unit, taught.classCode}, {.title = "T"});
    sheet.DoToolBar("refresh");
    grid.setCurrentCell(1, 1);
    grid.paste();
    QVERIFY(!sheet.word().isEmpty());
    QCOMPARE(taught.stored(1), "KD98=6 KDZZ0=6");
  }

  /// The test was corrected in the spreadsheet, where nothing computes the mean beside it.
  void anOldMeanBesideANewTestIsNoEntry() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KDZZ0", "5");
    QCOMPARE(taught.stored(0), "KD98=5 KDZZ0=5");
    sheet.paste(1, "KDZZ0", "8\t\t5.0");
    QCOMPARE(taught.stored(0), "KD98=8 KDZZ0=8");
    sheet.paste(1, "KDZZ0", "8\t\t6");
    QCOMPARE(taught.stored(0), "KD98=8 KDZZ0=8");
    sheet.paste(1, "KD98", "6");
    QCOMPARE(taught.stored(0), "KD98=6 KDZZ0=8");
  }

  /// Nor is one in a list that comes back for the exam's marks. Who had none is named, too.
  void anOldMeanInAnExamsListUndoesNoCorrection() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KDZZ0", "5\n5\n5");
    sheet.paste(4, "KD98", "6");  // whose teacher keeps his tests in a book of his own
    for (const int row : {1, 2}) sheet.grid().editCell(row, "KDZZ0", "8");
    sheet.paste(1, "KD98", "5.0\t7\n5.0\t\n5.0\t6\n7.0\t");
    QCOMPARE(taught.stored(0), "KD01=7 KD10=7.4 KD98=8 KD99=7.4 KDZZ0=8");
    QCOMPARE(taught.stored(1), "KD98=8 KDZZ0=8");
    QCOMPARE(taught.stored(2), "KD01=6 KD10=5.6 KD98=5 KD99=5.6 KDZZ0=5");
    QCOMPARE(taught.stored(3), "KD98=7");
    QCOMPARE(answers.shown.size(), 1);
    for (const int student : {0, 1, 2, 3})
      QCOMPARE(answers.shown[0].contains(GetHoSoSV(taught.students[student]).name), student < 2);
  }

  void aListThatComesBackLeavesTheSheetsOwnAverages_data() {
    QTest::addColumn<QStringList>("before");  // pasted from KD98 on
    QTest::addColumn<QString>("list");
    QTest::addColumn<QString>("stored");
    QTest::addColumn<QString>("told");
    const QString old = "7\t5\t6.1\t\t\t6.1", given = "KD01=5 KD10=6.1 KD98=7 KD99=6.1";
    QTest::newRow("retaken since") << QStringList{"7\t2", "\t\t\t8"} << "7\t2\t4\t\t\t4"
                                   << "KD01=2 KD02=8 KD10=7.6 KD97=7.6 KD98=7 KD99=4"
                                   << "nên khác danh sách";
    QTest::newRow("of another formula") << QStringList() << old << given << "";
    QTest::newRow("of another formula, twice") << QStringList{old} << old << given << "";
    QTest::newRow("typed since") << QStringList{"7\t5", "\t\t\t\t\t9"} << old
                                 << "KD01=5 KD10=9 KD98=7 KD99=5.8"
                                 << "nhập tay";
    QTest::newRow("without averages") << QStringList{old} << "7\t5\t\t\t\t" << given << "";
    QTest::newRow("the final mark came first") << QStringList{"\t\t\t\t\t5.8"} << "7\t5\t5.8\t\t\t5.8"
                                               << "KD01=5 KD10=5.8 KD98=7 KD99=5.8"
                                               << "";
  }
  void aListThatComesBackLeavesTheSheetsOwnAverages() {
    QFETCH(QStringList, before);
    QFETCH(QString, list);
    QFETCH(QString, told);
    const Taught taught;
    for (const QString& line : before) Sheet(taught).paste(1, "KD98", line + '\n' + line);
    const QString stood = taught.stored(0);
    Answers answers;
    for (int i = 0; i < 2 && told == "nhập tay"; ++i) answers.give(false);
    Sheet sheet(taught);
    sheet.paste(1, "KD98", list);
    const QList<QStringList> file{list.split('\t')};
    const QStringList columns{"KD98", "KD01", "KD99", "", "KD97", "KD10"};
    const lists::Targets targets = lists::findTargets(file, columns, sheet.grid(), false, 2);
    QCOMPARE(lists::lossesOf(file, columns, sheet.grid(), targets).emptied, QStringList());
    lists::importRows(file, columns, sheet.grid(), targets);
    for (const int student : {0, 1}) QTEST(taught.stored(student), "stored");
    QCOMPARE(answers.shown.size(), told.isEmpty() ? 0 : 2);
    for (qsizetype i = 0; i < answers.shown.size(); ++i)
      QVERIFY2(
          answers.shown[i].contains(told) && answers.shown[i].contains(GetHoSoSV(taught.students[i]).name),
          qPrintable(answers.shown[i]));
    for (int action = 0; action < 2; ++action) QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    for (const int student : {0, 1}) QCOMPARE(taught.stored(student), stood);
  }

  void nobodyGetsAMarkUnderAnOldCode() {
    const Taught taught;
    Sheet sheet(taught);
    db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {taught.classCode + "9Z", taught.students[0]});
    Answers answers;
    answers.expectError("vừa được chuyển lớp");
    sheet.grid().editCell(1, "KD01", "9");
    QCOMPARE(taught.stored(0), "");
    sheet.paste(1, "KD01", "9\n8");  // which reaches the others
    QCOMPARE(taught.stored(0), "");
    QVERIFY(taught.stored(1).contains("KD01=8"));
    QVERIFY(answers.shown.last().contains("vừa được chuyển lớp"));
  }

  void whoChoosesAUnitGoesOnTyping() {
    const Taught taught;
    logInAs(taught.account);
    taught.lock("KDZZ0");
    Answers answers;
    Sheet sheet(taught.classCode, {});
    sheet.show();
    ui::ComboList& units = sheet.list("cboHocPhan");
    units.setFocus();
    // Typing ahead passes over units, and stays in the box.
    chooseIn(sheet, "cboHocPhan", taught.unit);
    QCOMPARE(sheet.focusWidget(), &units);
    units.showPopup();
    QTest::keyClick(&units, Qt::Key_Return);
    QCOMPARE(sheet.focusWidget(), &sheet.grid());
    QCOMPARE(sheet.grid().columnAt(sheet.grid().currentColumn()).key, "KD~~0");
    units.setFocus();
    units.showPopup();
    QTest::keyClick(&units, Qt::Key_Tab);
    QCoreApplication::processEvents();
    QVERIFY(sheet.focusWidget() != &sheet.grid() && sheet.focusWidget() != &units);
  }

  void tickedLocksAreAskedAbout() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    sheet.findChild<grid::Grid*>("GridKhoa")->editCell(1, "KD01", "1");
    sheet.grid().editCell(1, "KD01", "5");
    answers.give({});
    chooseIn(sheet, "cboHocPhan", "TN");
    QVERIFY(sheet.list("cboHocPhan").currentKey().startsWith(taught.unit));
    answers.give(true);
    chooseIn(sheet, "cboHocPhan", "TN");
    QCOMPARE(one("select MaDiem from udeDiemLock where Malop = ? and mahp = ? and lock = 1",
                 {taught.classCode, taught.unit}),
             "KD01");
    QVERIFY(sheet.close());
  }

  void pastedUnitsLeaveHiddenStudents() {
    const Taught taught;
    const QString marked =
        one("select min(mahp) from udediem10101 where mahs = ? and maheso = 'KD98' and mahp <> ?",
            {taught.students[1], taught.unit});
    Answers answers;
    Sheet sheet(taught.classCode, marked);
    sheet.DoToolBar("copy");
    chooseIn(sheet, "cboHocPhan", taught.unit);
    sheet.paste(1, "KD98", "5\n5\n");
    sheet.grid().setRowVisible(1, false);
    answers.give(true);
    sheet.DoToolBar("paste");
    QCOMPARE(taught.stored(0), "KD98=5");
    QCOMPARE(taught.stored(1), taught.stored(1, marked));
  }

  void aLockedMeanGetsNoNewTest() {
    const Taught taught;
    logInAs(taught.account);
    Answers answers;
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KDZZ0", "4");
    for (const char* column : {"KD98", "KD99", "KD10", "KD01"}) taught.lock(column);
    const auto add = [&](const char* title) {
      return marksheet::ThemCotKiemTra({grades::kMarkSheetCommand, taught.unit, taught.classCode},
                                       {.title = title});
    };
    add("Còn cột mở");
    db().exec(
        "insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) select distinct mahs, mahp, "
        "right(maheso, 5), 1, 1 from udediem10101 where mahs = ? and mahp = ?",
        {taught.classCode, taught.unit});
    QVERIFY_THROWS_EXCEPTION(Refusal, add("Đã khóa"));
    logInAs("ADMIN");
    add("Quản trị");
  }

  void aFailedSavePutsTheOldMarkBack() {
    const Taught taught;
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KD98", "6");
    db().exec("drop table udeMienThi");
    Answers answers;
    answers.expectError("udeMienThi");
    sheet.grid().editCell(1, "KD98", "9");
    QCOMPARE(sheet.cells(1, "KD98"), "6.0");
    QVERIFY(taught.stored(0).contains("KD98=6"));

    // Typed, it waits in its cell to be stored again, and the next one isn't taken for another student.
    sheet.type(1, "KD98", "9\r8\r");
    QVERIFY(sheet.word().contains("udeMienThi"));
    grab(sheet, "unstored");
    QCOMPARE(sheet.grid().currentRow(), 1);
    QCOMPARE(sheet.grid().viewport()->findChild<QLineEdit*>()->selectedText(), "9");
    QCOMPARE(sheet.cells(1, "KD98") + sheet.cells(2, "KD98"), "6.0");
  }

  /// At any statement. Without its rights a sheet takes nothing until it is read again.
  void aLineMayBreakWhileASheetIsRead() {
    static int answered;
    struct : Answers {
      bool failed = false;
      void error(const QString&, const QString&) override { failed = true; }
    } answers;
    const Taught taught;
    logInAs(taught.account);
    Sheet sheet(taught);
    int closed = 0;
    for (int statements = 0; statements == 0 || answers.failed; ++statements) {
      answered = statements;
      answers.failed = false;
      sql::tellOfStatement = [] {
        if (--answered < 0) throw sql::Error(sql::Error::Kind::ConnectionLost, "away");
      };
      const auto comesBack = qScopeGuard([] { sql::tellOfStatement = nullptr; });
      guarded({}, [&] { sheet.DoToolBar("refresh"); });
      closed += !sheet.grid().isEditable();
      QVERIFY(!sheet.grid().isEditable() || sheet.shown() == taught.students);
    }
    QVERIFY(closed > 0 && sheet.grid().isEditable());
  }

  /// At any statement, or once they are stored, for a moment or longer. No mark then stands there that isn't
  /// stored, and the sheet closes only where some are that can't be read.
  void aLineMayBreakWhileMarksAreStored() {
    static int answered, away;
    struct Line : bench::FileDriver {
      using FileDriver::FileDriver;
      static void pass() {
        if (--answered < 0 && away-- > 0) throw sql::Error(sql::Error::Kind::ConnectionLost, "away");
      }
      void commit() override {
        FileDriver::commit();
        pass();
      }
    };
    struct : Answers {
      void error(const QString&, const QString&) override {}
    } answers;
    const QTemporaryDir folder;
    const sql::Login login{sql::kEmbeddedServer, folder.filePath("school.db")};
    db().copyTo(login.database);
    useConnection(std::make_unique<sql::Connection>(
        login, [](const sql::Login& to) { return std::make_unique<Line>(to); }));
    const auto comesBack = qScopeGuard([] { sql::tellOfStatement = nullptr; });
    sql::tellOfStatement = Line::pass;

    away = 0;
    const Taught taught;
    Sheet sheet(taught);
    grid::Grid& grid = sheet.grid();
    const auto marks = [&] { return sheet.cells(1, "KD98") + sheet.cells(2, "KD98"); };
    const auto paste = [&] { sheet.paste(1, "KD98", "7\n8"); };
    const std::pair<int, std::function<void()>> deeds[] = {
        {1, paste},
        {1000, paste},
        {1000, [&] { QTest::keyClick(&grid, Qt::Key_Delete); }},
        {1000, [&] { QTest::keyClick(&grid, Qt::Key_Z, Qt::ControlModifier); }},
    };
    for (const auto& [longest, deed] : deeds) {
      int closed = 0;
      bool isBroken = true;
      for (int statements = 0; isBroken; ++statements) {
        sheet.paste(1, "KD98", QString("%1\n%1").arg(4 + statements % 3));
        const QString before = marks();
        LoadLookupCaches();
        answered = statements;
        away = longest;
        guarded({}, deed);
        isBroken = std::exchange(away, 0) < longest;
        const bool isOpen = grid.isEditable();
        const QString shown = marks(), place = grid.columnAt(grid.currentColumn()).key;
        closed += !isOpen;
        sheet.DoToolBar("refresh");
        QVERIFY2(isOpen ? shown == marks() && place == "KD98" : marks() != before,
                 qPrintable(shown + " for " + marks()));
      }
      QCOMPARE(closed > 0, longest > 1);
    }

    // Pressed again, Ctrl+Z takes back the same.
    sheet.paste(1, "KD98", "8");
    sheet.paste(2, "KD98", "9");
    answered = 0;
    away = 1000;
    deeds[3].second();
    away = 0;
    QCOMPARE(marks(), "8.09.0");
    deeds[3].second();
    QCOMPARE(sheet.cells(1, "KD98"), "8.0");
    QVERIFY(sheet.cells(2, "KD98") != "9.0");
  }

  void aMarkIsRoundedAsItsFormulaSays() {
    const Taught taught;
    db().exec("update udeCongThuc set fMat = '0' where MaDiem = 'KD01'");
    Answers answers;
    Sheet sheet(taught);
    sheet.type(1, "KD01", "75\r64\r");
    QCOMPARE(sheet.cells(1, "KD01") + sheet.cells(2, "KD01"), "86");
    QVERIFY(taught.stored(0).startsWith("KD01=8"));
  }

  void anExamOfTwoParts() {
    const Taught taught;
    divideExam();
    Answers answers;
    Sheet sheet(taught);
    sheet.grid().editCells({{1, "KDLT", "6"}, {1, "KDTH", "8"}, {2, "KDLT", "9"}, {2, "KDTH", "4"}});
    QCOMPARE(sheet.cells(1, "KD01"), "7.0");
    QCOMPARE(count("udediem10101 where maheso = 'KDLT' and lan = 4"), 2);
    // A whole mark goes for its parts only after a question, and comes back.
    sheet.grid().editCells({{3, "KD98", "6"}, {3, "KD01", "8"}});
    const QString whole = taught.stored(2);
    for (const bool yes : {false, true}) {
      QCOMPARE(taught.stored(2), "KD01=8 KD10=7.2 KD98=6 KD99=7.2");
      answers.give(yes);
      sheet.grid().editCell(3, "KDLT", "9");
      QVERIFY(answers.shown.last().contains("Thi lần 1 8.0"));
    }
    QCOMPARE(taught.stored(2), "KD98=6 KDLT=9");
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(taught.stored(2), whole);
    sheet.grid().editCell(3, "KD01", "");
    QCOMPARE(taught.stored(2), "KD98=6");
    answers.give(true);
    sheet.run("thilai2", "KDLT");
    QCOMPARE(sheet.shown(), taught.students.mid(1));
    sheet.DoToolBar("thilai2");
    QCOMPARE(sheet.shown(), taught.students);
  }

  /// Who has a whole exam mark isn't failed by the one part that stands beside it.
  void aPartBesideAWholeExamMarkTellsNothing() {
    const Taught taught("KC01", "10102");
    SetConfig("quydinhCachXet23", "1");
    divideExam();
    db().exec("insert into udeCongThuc (mact, MaDiem, fMat, stt) values ('KC01', 'KD91', '0.0', 1)");
    for (const auto& [row, retake] : {std::pair(1, ""), {2, "[KD91]"}}) {
      db().exec("update udeCongThuc set CongThuc = ? where mact = 'KC01' and MaDiem = 'KD02'",
                {QString(retake)});
      Sheet sheet(taught);
      sheet.grid().editCells({{row, "KD98", "6"}, {row, "KDLT", "3"}, {row, "KD01", "7"}});
      QCOMPARE(sheet.cells(row, "KDLT KD01 KD02 KD10 kq"), "3.0|7.0||6.6|");
      sheet.grid().editCells({{row, "KD02", "6"}});
      QCOMPARE(sheet.cells(row, "KDLT KD01 KD02 KD10 kq"), "3.0|7.0|6.0|6.6|");
    }
  }

  void importsAndRecomputes() {
    const Taught taught;
    db().exec("insert into udeGridRong (Tenmau, MaCot, Rong) values ('InbangdiemThanhPhan', 'KD10', 70)");
    Sheet sheet(taught);
    importInto(sheet.grid(), {{"50", "10"}}, {"KD98", "KD01"});
    QVERIFY(sheet.grid().text(sheet.grid().rowCount(), 1).contains("Người in"));
    sheet.grid().editCell(2, "KD10", "9");
    db().exec("update udeCongThuc set CongThuc = '[KD01]' where MaDiem = 'KD10'");
    sheet.DoToolBar("tinhlai");
    QCOMPARE(taught.stored(0) + ' ' + taught.stored(1), "KD01=10 KD10=10 KD98=5 KD99=8 KD10=9");
    sheet.DoToolBar("intp");
    QVERIFY(sheet.grid().columnAt("KD01").hidden && !sheet.grid().columnAt("KD10").hidden);
  }

  void aWholeMajorIsOnlyRead() {
    const Taught taught;
    logInAs("DAOTAO");
    Sheet sheet("10101", taught.unit);
    QVERIFY(sheet.shown().contains(taught.students[0]) && sheet.shown().size() > taught.students.size());
    QVERIFY(sheet.grid().column("KDZZ0") > 0 && !sheet.grid().isEditable());
    QCOMPARE(sheet.notice(), "Chọn một lớp trên cây tổ chức");
    db().exec("update udeDonVi set Quydinhmoi = 0");
    const QString paper = printed(sheet);  // in the words of a college, as they all study there
    QVERIFY(paper.contains("Học phần:") && paper.contains("Ngành:"));
  }

  void showsTheVerdict() {
    const Taught taught;
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KD98", "6");
    QCOMPARE(sheet.cells(1, "KD99 KD10 DK kq"), "||Đủ điều kiện dự thi|Chưa thi lần 1");
    sheet.grid().editCell(1, "KD99", "7");
    QCOMPARE(sheet.cells(1, "KD99 KD10") + Sheet(taught).cells(1, "KD99 kq"), "7.0|7.0|Chưa thi lần 1");
    sheet.grid().editCell(2, "KD10", "8");
    QCOMPARE(sheet.cells(2, "DK"), "Điểm chuyển");
    QCOMPARE(sheet.grid().columnAt("kq").caption, "Kết quả");
  }

  void asksBeforeATransferredMarkGoes() {
    const Taught taught;
    Sheet sheet(taught);
    Sheet(taught).paste(1, "KD10", "8\n9\n");  // by a colleague, meanwhile
    Answers answers;
    answers.give(false);
    sheet.paste(1, "KD98", "5\t5\n6\t6\n7\t7\n");
    QCOMPARE(answers.shown.size(), 1);
    QCOMPARE(taught.stored(0) + ' ' + taught.stored(1), "KD10=8 KD10=9");
    QCOMPARE(sheet.cells(1, "KD98 KD10") + ' ' + sheet.cells(3, "KD98 KD10"), "|8.0 7.0|7.0");

    sheet.show();
    QVERIFY(QTest::qWaitForWindowActive(&sheet));
    sheet.grid().setCurrentCell(1, "KD01");
    sheet.grid().setFocus();
    answers.give(true);
    for (const char key : {'7', '5'}) QTest::keyClick(QApplication::focusWidget(), key);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QCOMPARE(taught.stored(0), "KD01=7.5 KD10=4.5 KD99=4.5");
  }

  void aTransferredMarkOutlivesTheTests() {
    const Taught taught;
    Sheet(taught).paste(1, "KD10", "8");
    Answers answers;
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KD98", "5");
    QCOMPARE(taught.stored(0), "KD10=8 KD98=5");
    QCOMPARE(sheet.cells(1, "KD10 DK") + ' ' + Sheet(taught).cells(1, "KD10 DK"),
             "8.0|Điểm chuyển 8.0|Điểm chuyển");
    const grades::MarkBook book = grades::loadMarks(taught.students);
    QVERIFY(grades::CoDiemThanhPhan(book.begin()->marks(taught.unit)));
    answers.give(false);
    sheet.grid().editCell(1, "KD01", "4");
    QCOMPARE(taught.stored(0), "KD10=8 KD98=5");
  }

  /// After a retake, too, where the formula would take the best sitting.
  void aTypedFinalMarkStands() {
    const Taught taught;
    Sheet(taught).paste(1, "KD98", "7\t4\t\t6");
    const QString typed = "KD01=4 KD02=6 KD10=8 KD97=6.4 KD98=7 KD99=5.2";
    Sheet(taught).grid().editCell(1, "KD10", "8");
    QCOMPARE(taught.stored(0), typed);
    Answers answers;
    Sheet sheet(taught);
    QCOMPARE(sheet.cells(1, "KD10 kq"), "8.0|");
    answers.give(false);
    sheet.grid().editCell(1, "KD98", "9");
    QCOMPARE(taught.stored(0), typed);
    answers.give(true);
    sheet.grid().editCell(1, "KD98", "9");
    QCOMPARE(sheet.cells(1, "KD10"), "7.2");
    for (const char* mark : {"8", ""}) sheet.grid().editCell(1, "KD10", mark);
    QCOMPARE(sheet.cells(1, "KD10"), "7.2");
  }

  void aTypedMeanCanBeCorrected() {
    const Taught taught;
    Sheet(taught).paste(1, "KDZZ0", "6\t6\t8");
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KD01", "5");
    QCOMPARE(sheet.cells(1, "KD98 KD10"), "8.0|6.2");
    sheet.grid().editCell(1, "KD98", "9");
    QCOMPARE(sheet.cells(1, "KD98 KD10"), "9.0|6.6");
  }

  void takesBackAPastedBlock() {
    const Taught taught;
    logInAs(taught.account);
    Answers answers;
    Sheet sheet(taught);
    const auto rows = [&] {
      QStringList rows;
      for (const sql::Row row :
           db().query("select mahs, maheso, lan, diem, ketqua, viewWeb from udediem10101 "
                      "where mahp = ? order by mahs, maheso",
                      {taught.unit}))
        rows +=
            QStringList{row.text(0), row.text(1), row.text(2), row.text(3), row.text(4), row.text(5)}.join(
                '|');
      return rows;
    };
    sheet.paste(1, "KDZZ0", "8\t8\t9\n6\t\t2\n");
    sheet.paste(1, "Ghichu", "một\nhai\n");
    db().exec("update udediem10101 set viewWeb = 1 where mahp = ? and maheso = 'KDZZ0'", {taught.unit});
    Sheet other(taught);  // with what stands now
    const QStringList before = rows();
    const QString shown =
        other.cells(1, "KDZZ0 KD98 KD10 kq Ghichu") + other.cells(2, "KDZZ0 KD98 KD10 kq Ghichu");

    other.paste(1, "KDZZ0", "\t1\n1\t1\n1\t1\n");
    other.paste(1, "Ghichu", "khác\n\n");
    QVERIFY(rows() != before);
    other.DoToolBar("save");
    for (int i = 0; i < 2; ++i) QTest::keyClick(&other.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(rows(), before);
    QCOMPARE(other.cells(1, "KDZZ0 KD98 KD10 kq Ghichu") + other.cells(2, "KDZZ0 KD98 KD10 kq Ghichu"),
             shown);

    // What somebody has corrected since, or closed, stays.
    other.paste(1, "KDZZ0", "3\n4\n");
    Sheet(taught).grid().editCell(2, "KDZZ0", "5");
    other.DoToolBar("save");
    const QString corrected = taught.stored(0) + taught.stored(1);
    answers.expectError(GetHoSoSV(taught.students[1]).name);
    QTest::keyClick(&other.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(taught.stored(0) + taught.stored(1), corrected);
    Sheet last(taught);
    last.grid().editCell(1, "KDZZ0", "9");
    taught.lock("KDZZ0");
    answers.expectError("Cột điểm đã khóa: HS1");
    QTest::keyClick(&last.grid(), Qt::Key_Z, Qt::ControlModifier);
    QVERIFY(taught.stored(0).contains("KDZZ0=9"));
    db().exec("delete from udeDiemLock");
    QTest::keyClick(&last.grid(), Qt::Key_Z, Qt::ControlModifier);
    QVERIFY(taught.stored(0).contains("KDZZ0=3"));
  }

  /// With what the save itself decides, and in a sheet that stays as it was filtered.
  void aSaveKeepsWhatCanBeTakenBack() {
    const Taught taught;
    SetConfig("dieukhienxemdiemweb", "1");
    saveAbsenceRules(regulationOf(taught.classCode), {.examBan = 30, .restudy = 40, .bySum = true});
    db().exec("insert into udeMienThi (mahs, mahp, vangLT) values (?, ?, 99)",
              {taught.students[1], taught.unit});
    Answers answers;
    Sheet sheet(taught);
    grid::Grid& grid = sheet.grid();
    grid.editCells({{1, "KD01", "4"}, {3, "KD01", "8"}});
    answers.give("5");
    sheet.run("thilai", "KD01");
    const QStringList filtered = sheet.shown();
    const auto stored = [&] { return taught.stored(0) + '|' + taught.stored(1); };
    const QString before = stored();

    grid.editCells({{1, "KD01", ""}, {2, "KD01", ""}});  // also the 0 of who missed too much
    sheet.list("cboWeb").setTickedKeys({"KD01", "KD10"});
    sheet.findChild<grid::Grid*>("GridKhoa")->editCell(1, "KD02", "1");
    sheet.DoToolBar("save");
    sheet.DoToolBar("lock");
    emit sheet.findChild<udeDiemNhap_KhoaCot*>()->saved();
    QCOMPARE(sheet.shown(), filtered);
    QTest::keyClick(&grid, Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(stored(), before);
    QCOMPARE(count("udediem10101 where mahs = ? and mahp = ? and maheso = 'KD10' and viewWeb = 1",
                   {taught.students[1], taught.unit}),
             1);
  }

  void aLockSetMeanwhileRefusesEverything() {
    const Taught taught;
    logInAs(taught.account);
    Answers answers;
    Sheet sheet(taught);
    sheet.grid().editCell(1, "KDZZ0", "5");
    const QString before = taught.stored(0);
    taught.lock("KDZZ0");
    for (int i = 0; i < 3; ++i) answers.expectError("Cột điểm đã khóa: HS1");
    sheet.grid().editCell(1, "KDZZ0", "6");
    sheet.paste(1, "KDZZ0", "7\t8\n");
    QVERIFY(sheet.word().startsWith("Đã dán 0 ô, 2 ô không nhận được\nCột điểm đã khóa: HS1"));
    importInto(sheet.grid(), {{"9"}}, {"KDZZ0"});
    answers.give(true);
    sheet.run("xoa", "KDZZ0");
    QCOMPARE(taught.stored(0), before);
    QCOMPARE(sheet.cells(1, "KDZZ0 KD~~0"), "5.0|");

    sheet.DoToolBar("refresh");
    QVERIFY(!sheet.grid().editCell(1, "KDZZ0", "6"));
    db().exec("update udeTKB set hoanthanh = 1 where Malop = ?", {taught.classCode});
    sheet.DoToolBar("refresh");
    QVERIFY(!sheet.grid().isEditable());
  }

  /// The next click would reach somebody else.
  void theReasonOfARefusalMovesNoRow() {
    const Taught taught;
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)",
              {taught.students[0], taught.unit});
    Answers answers;
    for (int width = 800; width <= 1200; width += 50) {
      Sheet sheet(taught);
      sheet.resize(width, 560);
      sheet.show();
      const auto topOfList = [&] {
        QApplication::processEvents();
        return sheet.grid().mapTo(&sheet, QPoint()).y();
      };
      const int top = topOfList();
      QVERIFY(!sheet.grid().editCell(1, "KDZZ0", "5"));
      QVERIFY(sheet.notice().startsWith("Học viên được miễn"));
      QCOMPARE(topOfList(), top);
    }
  }

  void addsAndRemovesTests() {
    const Taught taught;
    logInAs(taught.account);
    Answers answers;
    Sheet sheet(taught);
    QString proposed;
    const auto add = [&](const char* title, int number) {
      answers.giveDialog([=, &proposed](QDialog& dialog) {
        proposed = dialog.findChild<QLineEdit*>()->text();
        dialog.findChild<QLineEdit*>()->setText(title);
        dialog.findChild<QSpinBox*>()->setValue(number);
        return true;
      });
      sheet.run("them1", sheet.grid().column("KDZZ0") ? "KDZZ0" : "KD98");
    };
    add("T", 2);
    QCOMPARE(proposed, "HS1-2");
    QCOMPARE(sheet.grid().columnAt(5).caption + sheet.grid().columnAt(7).caption, "T.2HS1");
    QCOMPARE(sheet.grid().currentColumn(), 5);  // where its marks are typed next
    sheet.paste(1, "KDZZ1", "2\t4\t9");
    QCOMPARE(sheet.cells(1, "KD98"), "5.0");
    answers.expectError("Đã có tên cột này");
    add("HS1", 1);
    answers.give(true);
    sheet.run("xoa", "KDZZ0");
    QCOMPARE(taught.stored(0), "KD98=3 KDZZ1=2 KDZZ2=4");
    answers.expectError("Chỉ thêm được 10 cột hệ số 1");
    add("M", 9);
    QCOMPARE(sheet.grid().column("KD~~0"), 15);
  }

  void givesAnEmptySheetTheUsualTests() {
    const Taught taught;
    db().exec("delete from udediem10101 where mahs = ?", {taught.classCode});
    grades::FormulaEntries formula = grades::LoadCongThuc("KC01");
    formula.extraColumns = 2;
    grades::SaveCongThuc("KC01", formula, grades::LoadCongThuc("KC01"));
    taught.lock("KD98");
    QCOMPARE(Sheet(taught).grid().column("KD98"), 5);  // the tests are over, also for ADMIN
    db().exec("delete from udeDiemLock");
    logInAs("HIEUTRUONG");
    QCOMPARE(Sheet(taught).grid().column("KD98"), 5);
    logInAs(taught.account);
    QCOMPARE(Sheet(taught).grid().column("KD98"), 9);
  }

  void aStudyGroupSpansMajors() {
    const Taught here, there("KC01", "10201");
    const QString group = here.unit + "2599";
    db().exec(
        "insert into udeLopHocPhan (malopHP, tenLop, idcode, NgayBD) values (?, N'Nhóm ghép', '2025111', ?)",
        {group, kSmallSchoolDay});
    db().exec("delete from udediem10201 where mahs = ?", {there.students[0]});
    for (const QString& student : {here.students[0], there.students[0]})
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, student});
    db().exec("insert into udeTKB (Malop, mahp) values (?, ?)", {group, here.unit});
    db().exec("insert into udeTKB_GV (makh, MaGV, Them) select ID, ?, 1 from udeTKB where Malop = ?",
              {here.teacher, group});
    logInAs(here.account);
    Answers answers;
    Sheet sheet(group, {});
    QVERIFY(sheet.grid().title().endsWith("\nTừ ngày 20/11/2025"));  // till when isn't known yet
    answers.giveDialog([](QDialog&) { return true; });
    sheet.run("them2", "KD98");
    sheet.paste(1, "KD~~0", "6\n8\n");
    QCOMPARE(there.stored(0, here.unit), "KD98=8 KD~~0=8");
    grab(sheet, "group");
    const QString paper = printed(sheet);
    QVERIFY(paper.contains("HỌC KỲ: 1   NĂM HỌC: 2025 - 2026") && paper.contains("Nhóm ghép(" + group));
    QVERIFY(!paper.contains("Công nghệ thông tin") && !paper.contains("Kế toán"));

    sheet.findChild<grid::Grid*>("GridKhoa")->editCell(1, "KD01", "1");
    sheet.DoToolBar("save");
    QVERIFY(!sheet.grid().editCell(2, "KD01", "5"));
    QVERIFY(!sheet.findChild<grid::Grid*>("GridKhoa")->editCell(1, "KD01", "0"));
    answers.give(true);
    sheet.run("xoa", "KD~~0");
    QCOMPARE(there.stored(0, here.unit) + here.stored(0), "");

    const auto lockIn = [&](const Taught& taught) {
      db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, 'KD02', 1, 1)",
                {taught.classCode, here.unit});
      sheet.DoToolBar("refresh");
      return sheet.findChild<grid::Grid*>("GridKhoa");
    };
    QVERIFY(!lockIn(here)->isChecked(1, "KD02"));
    const grid::Grid* strip = lockIn(there);
    QVERIFY(strip->isChecked(1, "KD02"));
    QVERIFY(strip->note(1, "KD02").contains(GetThongTinLop(here.classCode).name));

    // A test with marks of one class becomes the group's with the next mark, whoever of the members gets it.
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KDZZ0', 5, 4)",
              {here.students[0], here.unit});
    Sheet again(group, {});
    QVERIFY(again.grid().editCell(2, "KDZZ0", "7"));
    QCOMPARE(there.stored(0, here.unit), "KD98=7 KDZZ0=7");

    // The rules of one member's class send to study again who has missed too much.
    logInAs("ADMIN");
    db().exec("update udeDonvi set Quydinhmoi = case when madv = ? then 1 else 0 end",
              {there.classCode.left(3)});
    AbsenceRules rules;
    for (const Taught* taught : {&here, &there}) {
      rules.bySum = taught == &there;
      saveAbsenceRules(regulationOf(taught->classCode), rules);
    }
    QCOMPARE(Sheet(group, {}).list("cboDkien").count(), 5);
  }

  void filtersAndRegistersThoseWhoFailed() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    for (int row = 1; row <= taught.students.size(); ++row) sheet.paste(row, "KD98", "8\t8");
    sheet.paste(2, "KD98", "5\t1\n5\t1\t\t2\n");
    answers.give("5");
    sheet.run("thilai", "KD01");
    QCOMPARE(sheet.shown(), taught.students.mid(1, 2));
    sheet.run("xepphong", "KD02");
    QCOMPARE(sheet.findChild<TaoKhoathi*>()->grid().rowCount(), 2);
    for (const char* tool : {"kxthilai", "kxhoclai"}) {
      answers.give(true);
      sheet.DoToolBar(tool);
    }
    const grades::StudyRegister entries(taught.students, taught.unit);
    QVERIFY(entries.entry(taught.students[1], taught.unit).retake);
    QVERIFY(entries.entry(taught.students[2], taught.unit).restudy);
    QCOMPARE(count("udeMienThi where mahp = ? and mahs like ?", {taught.unit, taught.classCode + '%'}), 2);
    QCOMPARE(sheet.cells(3, "KD02") + sheet.cells(4, "mahs KD02"), "Học lần 1|2.0");
    answers.give("99");
    for (int i = 0; i < 2; ++i) sheet.run("thilai", "KD01");
    QVERIFY(sheet.grid().isRowVisible(4));
    sheet.paste(3, "KD01", "6\n7\n");
    QCOMPARE(sheet.cells(3, "KD01") + '|' + sheet.cells(5, "KD01"), "6.0|7.0");
    sheet.list("CboLoai").setTickedKeys({"4"});
    emit sheet.list("CboLoai").ticksChanged();
    QCOMPARE(sheet.shown(), QStringList(taught.students[1]));

    // A ban from the new exam hides nothing of the first study.
    grades::saveRegister({{taught.students[2], taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    QCOMPARE(Sheet(taught).cells(4, "mahs KD02"), "Học lần 1|2.0");
  }

  /// Whoever has none may never have come, or they are typed on Monday.
  void thoseWithoutATestAreCountedBeforeTheyStudyAgain() {
    const Taught taught;
    const int all = int(taught.students.size()), half = (all + 1) / 2;
    grades::saveRegister({{taught.students.last(), taught.unit,
                           [](grades::RegisterEntry& entry) { entry.absences.theoryUnexcused = 99; }}});
    Answers answers;
    Sheet sheet(taught);
    const auto asked = [&](bool answer) {
      answers.give(answer);
      sheet.DoToolBar("kxhoclai");
      return answers.shown.last().section('\n', 1);
    };
    sheet.paste(1, "KD98", "8\t8");
    QCOMPARE(asked(false), "");  // the class has the exam before it: they stay
    const qint64 exam = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD01', ?, ?)",
                                    {taught.unit, taught.classCode});
    db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, phong, Phach) values (?, ?, ?, 'A101', 1)",
              {exam, taught.students[1], taught.unit});
    sheet.DoToolBar("refresh");
    sheet.click("Nhập theo phòng");
    QCOMPARE(asked(false), "");
    chooseIn(sheet, "cboHocPhan", taught.unit);
    for (int row = 2; row <= half; ++row) sheet.paste(row, "KD98", "8\t8");
    QCOMPARE(asked(true), QString("%1 người chưa có điểm kiểm tra cũng được chuyển.").arg(all - half - 1));
    QCOMPARE(count("udeMienThi where mahp = ? and Loai = 3", {taught.unit}), all - half);
    QCOMPARE(asked(false), "");
  }

  /// Exam marks may be there first. What the others come to depends on whether tests have a pass mark.
  void thoseWithoutATestAreCountedBeforeTheyRegister_data() {
    QTest::addColumn<QString>("major");
    QTest::addColumn<QString>("tool");
    QTest::addColumn<bool>("hasTests");
    QTest::newRow("no pass mark") << "10101"
                                  << "kxthilai" << true;
    QTest::newRow("from 4 on") << "10103"
                               << "kxhoclai" << true;
    QTest::newRow("no tests") << "10101"
                              << "kxthilai" << false;
  }
  void thoseWithoutATestAreCountedBeforeTheyRegister() {
    QFETCH(QString, major);
    QFETCH(QString, tool);
    QFETCH(bool, hasTests);
    if (!hasTests) {
      db().exec("delete from udeCongThuc where mact = 'KC01' and MaDiem in ('KD97', 'KD98')");
      db().exec("update udeCongThuc set CongThuc = '[KD01]' where mact = 'KC01' and len(CongThuc) > 0");
    }
    const Taught taught("KC01", major);
    Answers answers;
    Sheet sheet(taught);
    const int all = int(taught.students.size()), untested = hasTests ? all - 1 : 1;
    for (int row = 2; row <= all; ++row) sheet.paste(row, "KD01", "8");
    if (hasTests) sheet.paste(1, "KD98", "1\t2");
    const auto asked = [&] {
      answers.give(true);
      sheet.DoToolBar(tool);
      return answers.shown.last().section('\n', 1);
    };
    QCOMPARE(asked(), QString("%1 người chưa có điểm kiểm tra cũng được chuyển.").arg(untested));
    QCOMPARE(count("udeMienThi where mahp = ? and mahs like ?", {taught.unit, taught.classCode + '%'}),
             hasTests ? all : 1);
    QCOMPARE(asked(), "");
  }

  void nobodyWhoHasLeftMaySitTheExam() {
    const Taught taught;
    Answers answers;
    for (const int row : {1, 2}) Sheet(taught).paste(row, "KD98", "8");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs in (?, ?)",
              {taught.students[0], taught.students[2]});
    Sheet sheet(taught);
    QCOMPARE(sheet.cells(1, "DK") + '|' + sheet.cells(2, "DK"), "Hồ sơ đã lưu|Đủ điều kiện dự thi");
    chooseIn(sheet, "cboDkien", "1");
    QCOMPARE(sheet.shown(), QStringList(taught.students[1]));
    chooseIn(sheet, "cboDkien", "2");
    QVERIFY(sheet.shown().contains(taught.students[3]) && !sheet.shown().contains(taught.students[2]));
  }

  void theHeadingNamesAConditionOnlyOfThoseWhoMeetIt() {
    const Taught taught;
    Answers answers;
    Sheet sheet(taught);
    for (const int row : {2, 4, 5}) sheet.paste(row, "KD98", "8");
    grades::DangKyThiLai({taught.students[3]}, taught.unit, grades::Repetition::Restudy);
    sheet.DoToolBar("refresh");
    chooseIn(sheet, "cboDkien", "1");
    const QString heading = "DANH SÁCH ĐỦ ĐIỀU KIỆN";
    QVERIFY(printed(sheet).contains(heading));
    RunGridMenu({.grid = sheet.grid(), .column = 1, .rights = sheet.rights()}, "g_show");
    grab(sheet, "shown-again");
    QCOMPARE(sheet.shown(), taught.students);
    QString numbers, expected;
    for (int i = 0; i < taught.students.size(); ++i) {
      numbers += sheet.cells(sheet.grid().findRow(taught.students[i]), "~stt") + ' ';
      expected += QString::number(i + 1) + ' ';
    }
    QCOMPARE(numbers, expected);
    QVERIFY(!printed(sheet).contains(heading));
  }

  void takesStudentsOfOtherClasses() {
    const Taught taught, other("KC01", "10201");
    db().exec("delete from udeHocLai");
    Answers answers;
    Sheet sheet(taught);
    sheet.DoToolBar("dkhoclai");
    gClipSV = {other.students[0], other.students[0]};
    sheet.click("Đăng ký Clip");
    sheet.click("Xem");
    QCOMPARE(sheet.shown(), QStringList(other.students[0]));
    grab(sheet, "restudies");
    logInAs(taught.account);
    QVERIFY(sheet.grid().editCell(1, "KD01", "6"));
    QVERIFY(other.stored(0, taught.unit).contains("KD01=6"));

    // Meanwhile he moves.
    logInAs("ADMIN");
    db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {other.classCode + "9Z", other.students[0]});
    sheet.findChild<grid::Grid*>("gridHL")->setCurrentCell(1, 1);
    answers.expectError("vừa được chuyển lớp");
    sheet.click("Xoá");
    QCOMPARE(count("udeHocLai where mahs = ?", {other.students[0]}), 1);
  }

  void whoStudiesWithAnotherClassKeepsHisFirstMarks() {
    const Taught taught;
    const QString host =
        one("select max(Malop) from udeLop where left(Malop, 5) = '10101' and Malop <> ? and "
            "isnull(ketthuc, 0) = 0",
            {taught.classCode});
    const grades::MarkEntry own{grades::kMarkSheetCommand, taught.unit, taught.classCode},
        there{grades::kMarkSheetCommand, taught.unit, host};
    grades::storeMarks(own, {{taught.students[0], "KD01", 2}, {taught.students[1], "KD01", 3}});
    grades::storeMarks(own, {{taught.students[2], "KD01", 4}});
    grades::DangKyThiLai({taught.students[2]}, taught.unit, grades::Repetition::Restudy);  // by the office
    marksheet::DangKyHocLai(there, taught.students.first(3));
    grades::storeMarks(there, {{taught.students[0], "KD01", 6}});
    QVERIFY(taught.stored(0, "LAN1").contains("KD01 " + taught.unit + "=2"));
    for (const int i : {0, 1, 2}) marksheet::removeRestudy(there, taught.students[i]);
    QVERIFY(taught.stored(0).contains("KD01=6"));
    QVERIFY(taught.stored(1).contains("KD01=3"));  // he never studied there
    QCOMPARE(taught.stored(2), "");                // he still has to
  }

  void theFirstStudyStandsBelowWhoMayNotSitTheExamYet() {
    const Taught taught;
    for (const grades::Process state : {grades::Process::Normal, grades::Process::Deferred}) {
      grades::saveRegister({{taught.students[0], taught.unit, [&](grades::RegisterEntry& entry) {
                               entry.restudy = grades::Registration();
                               entry.state = state;
                             }}});
      Sheet sheet(taught);
      QCOMPARE(sheet.cells(2, "mahs"), "Học lần 1");
    }
  }

  void copiesAUnit() {
    const Taught taught, target("KC02");
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KDZZ0", "6");
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)",
              {taught.students[1], taught.unit});
    sheet.DoToolBar("copy");
    sheet.chooseUnit(target.unit);
    target.lock("KD98");
    logInAs("DAOTAO");
    answers.give(true);
    answers.expectError("đã khóa");
    sheet.DoToolBar("paste");
    QCOMPARE(target.stored(0), "");
    db().exec("delete from udeDiemLock");
    answers.give(true);
    sheet.DoToolBar("paste");
    QCOMPARE(sheet.cells(1, "KDZZ0") + sheet.cells(2, "DK"), "6.0Miễn");
  }

  /// What was typed there replaces what was typed here, and this unit's formula makes the rest.
  void aCopiedUnitLeavesNothingOfTheOld() {
    const Taught taught, target("KC02");
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KDZZ0", "8");
    sheet.paste(1, "KD01", "7");
    Sheet(target).paste(1, "KDZZ0", "2\t3");
    Sheet expected(target);
    expected.paste(2, "KDZZ0", "8");
    expected.paste(2, "KD01", "7");
    divideExam();  // which leaves a whole mark
    sheet.DoToolBar("copy");
    sheet.chooseUnit(target.unit);
    answers.give(true);
    sheet.DoToolBar("paste");
    QVERIFY(target.stored(1).contains("KD10="));
    QCOMPARE(target.stored(0), target.stored(1));
  }

  void onlyADMINDecidesWhetherAbsencesCount() {
    const Taught taught;
    for (const char* account : {"ADMIN", "DAOTAO"}) {
      logInAs(account);
      QCOMPARE(Sheet(taught).findChild<QCheckBox*>("bmCheck1")->isEnabled(), gIsAdmin);
    }
  }

  void lookingChangesNothing() {
    const Taught taught;
    SetConfig("dieukhienxemdiemweb", "1");
    for (const auto& [key, value] : {std::pair("quydinhCachXet", "1"), {"quydinhsotietvangHocLai", "30"}})
      for (const QString& kind : {QString(), taught.classCode.right(2)}) SetConfig(key + kind, value);
    Sheet(taught).paste(1, "KD02", "7\n6");
    grades::saveRegister({{taught.students[0], taught.unit,
                           [](grades::RegisterEntry& entry) { entry.absences.theoryExcused = 99; }}});
    db().exec("update udediem10101 set viewWeb = 1 where mahs = ?", {taught.students[0]});
    const QString before = taught.stored(0);
    logInAs("HIEUTRUONG");
    QVERIFY(!Sheet(taught).grid().isEditable());
    QCOMPARE(taught.stored(0), before);

    logInAs("DAOTAO");
    Sheet sheet(taught);
    QVERIFY(taught.stored(0).startsWith("KD01=0 KD02=7"));
    sheet.list("cboWeb").setTickedKeys(sheet.list("cboWeb").tickedKeys() << "KD01");
    sheet.chooseUnit(taught.unit);
    QCOMPARE(
        count("udediem10101 where mahs = ? and mahp = ? and viewWeb = 1", {taught.students[1], taught.unit}),
        0);
    QCOMPARE(count("udediem10101 where mahs = ? and mahp = ? and viewWeb = 1 and lan = 1",
                   {taught.students[0], taught.unit}),
             1);
  }

  void theCohortSeesTheColumnsThatAreTicked() {
    const Taught taught;
    SetConfig("dieukhienxemdiemweb", "1");
    const QString other = taught.classCode.left(7) + "Z" + taught.classCode.right(2) + "01";
    db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'An')", {other});
    db().execMany(
        "insert into udediem10101 (mahs, mahp, maheso, lan, diem, viewWeb) values (?, ?, ?, 1, 7, ?)",
        {{other, taught.unit, "KD01", 1}, {other, taught.unit, "KD02", 0}});
    Sheet sheet(taught);
    sheet.paste(1, "KD02", "7\n6");
    ui::ComboList& web = sheet.list("cboWeb");
    for (const QStringList& ticked : {QStringList{"KD02"}, {"KD02", web.items().first().key}}) {
      web.setTickedKeys(ticked);
      sheet.DoToolBar("save");
    }
    const auto shownThere = [&](const char* column) {
      return count("udediem10101 where mahs = ? and maheso = ? and viewWeb = 1", {other, column});
    };
    QCOMPARE(shownThere("KD01") + shownThere("KD02"), 2);

    // It is withdrawn in the same way, and nothing else comes out by that.
    db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD98', 98, 7)",
              {other, taught.unit});
    for (const char* column : {"KD98", "KD01"}) sheet.paste(1, column, "7\n6");
    for (const QStringList& ticked : {QStringList{"KD01", "KD98"}, {"KD98", web.items().first().key}}) {
      web.setTickedKeys(ticked);
      sheet.DoToolBar("save");
    }
    QCOMPARE(std::tuple(shownThere("KD01"), shownThere("KD02"), shownThere("KD98")), std::tuple(0, 1, 0));
  }

  void aNewMarkIsAsVisibleAsItsColumn() {
    const Taught taught;
    SetConfig("dieukhienxemdiemweb", "1");
    Sheet sheet(taught);
    sheet.paste(1, "KD98", "7\t6");
    sheet.list("cboWeb").setTickedKeys({"KD98"});
    sheet.DoToolBar("save");
    sheet.paste(2, "KD98", "8\t5");
    const auto shown = [&](int student) {
      return count("udediem10101 where mahs = ? and mahp = ? and viewWeb = 1",
                   {taught.students[student], taught.unit});
    };
    QCOMPARE(std::pair(shown(0), shown(1)), std::pair(1, 1));

    // The lock window reads the sheet anew; ticks go on waiting.
    sheet.list("cboWeb").setTickedKeys({"KD98", "KD01"});
    sheet.DoToolBar("lock");
    emit sheet.findChild<udeDiemNhap_KhoaCot*>()->saved();
    QCOMPARE(sheet.list("cboWeb").tickedKeys().size(), 2);
    QCOMPARE(shown(1), 1);
  }

  /// Though some of its rows count as published: those that define tests, since everything was shown at once,
  /// that of somebody who was exempt, and the mark that somebody has brought along.
  void aHiddenColumnStaysHidden() {
    const Taught taught;
    Sheet sheet(taught);
    sheet.paste(1, "KDZZ0", "8\n8");
    db().exec("update udediem10101 set viewWeb = 1");
    QList<plans::Publication> hidden;
    for (const char* column : {"KDZZ0", "KD98", "KD10"})
      hidden.append({taught.classCode, taught.unit, column, false});
    plans::publishColumns(hidden);
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, lan, ketqua, viewWeb) values (?, ?, 'KD10', 100, "
        "N'Miễn', 1)",
        {taught.students[2], taught.unit});
    db().exec("update udediem10101 set viewWeb = 1 where mahs = ? and mahp = ? and maheso = 'KDZZ0'",
              {taught.students[0], taught.unit});
    for (const char* column : {"KDZZ0", "KD01"}) sheet.paste(2, column, "9\n9");
    QCOMPARE(count("udediem10101 where mahs like ? and mahp = ? and maheso in ('KDZZ0', 'KD98', 'KD10') and "
                   "viewWeb = 1",
                   {taught.classCode + '%', taught.unit}),
             1);
  }

  void aBadFormulaLeavesNoRows() {
    const Taught taught;
    db().exec("update udeCongThuc set CongThuc = '[KD98]*(' where MaDiem = 'KD99'");
    Answers answers;
    answers.expectError("Công thức điểm có lỗi: [KD98]*(");
    QCOMPARE(Sheet(taught).grid().rowCount(), 0);
  }

  void zerosForAbsencesGoWithThem() {
    const Taught taught;
    for (const auto& [key, value] : {std::pair("quydinhCachXet", "1"), {"quydinhsotietvangHocLai", "30"}})
      for (const QString& kind : {QString(), taught.classCode.right(2)}) SetConfig(key + kind, value);
    const auto miss = [&](int periods) {
      QList<grades::RegisterChange> changes;
      for (const int i : {0, 1})
        changes.append({taught.students[i], taught.unit, [periods](grades::RegisterEntry& entry) {
                          entry.absences.theoryUnexcused = periods;
                        }});
      grades::saveRegister(changes);
    };
    miss(99);
    Sheet sheet(taught);
    QVERIFY(taught.stored(0).startsWith("KD01=0 KD02=0"));
    sheet.grid().editCell(2, "KD01", "");
    sheet.grid().editCell(2, "KD01", "0");
    miss(1);
    QCOMPARE(taught.stored(0), "");
    QVERIFY(taught.stored(1).startsWith("KD01=0") && !taught.stored(1).contains("KD02"));
    sheet.leaveFor([&] { miss(99); });
    QVERIFY(taught.stored(0).startsWith("KD01=0 KD02=0"));
    QCOMPARE(sheet.cells(1, "KD01 KD02"), "0.0|0.0");
    miss(1);

    for (const QString& kind : {QString(), taught.classCode.right(2)})
      SetConfig("quydinhsotietvangHocLai" + kind, "0");  // as the window proposes it: no limit
    Sheet{taught};
    QCOMPARE(taught.stored(0), "");
  }

  /// Other limits than in their time change nothing for who merely looks, and may even write there.
  void closedMarksKeepTheirZeros() {
    const Taught taught;
    const auto limit = [&](const char* percent) {
      for (const auto& [key, value] :
           {std::pair("quydinhCachXet", "1"), {"quydinhsotietvangHocLai", percent}})
        for (const QString& kind : {QString(), taught.classCode.right(2)}) SetConfig(key + kind, value);
    };
    limit("30");
    for (const int i : {0, 1})
      db().exec("insert into udeMienThi (mahs, mahp, vangLT) values (?, ?, ?)",
                {taught.students[i], taught.unit, i == 0 ? 99 : 9});
    Sheet{taught};
    const QString zeros = taught.stored(0);
    QVERIFY(zeros.startsWith("KD01=0 KD02=0"));
    QCOMPARE(taught.stored(1), "");
    for (const char* sitting : {"KD01", "KD02"}) taught.lock(sitting);
    for (const char* other : {"0", "1"}) {
      limit(other);
      Sheet{taught};
      QCOMPARE(taught.stored(0), zeros);
      QCOMPARE(taught.stored(1), "");
    }
    db().exec("delete from udeDiemLock");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'X' where mahs like ?", {taught.classCode + '%'});
    limit("0");
    Sheet{taught};
    QCOMPARE(taught.stored(0), zeros);
  }

  /// Of whoever still studies, and as often as the tool would judge somebody anew.
  void tellsWhatWasStoredByOtherHours() {
    const Taught taught;
    const QStringList& students = taught.students;
    const auto setHours = [&](int hours) {
      db().exec("update udeHocPhan set lythuyet = ?, thuchanh = 0 where mahp = ?", {hours, taught.unit});
    };
    saveAbsenceRules(regulationOf(taught.classCode), {.examBan = 30, .restudy = 40, .bySum = true});
    setHours(100);
    for (const auto& [student, missed] : {std::pair(0, 25), {1, 50}, {2, 25}})
      grades::saveRegister({{students[student], taught.unit, [missed](grades::RegisterEntry& entry) {
                               entry.absences.theoryUnexcused = missed;
                             }}});
    logInAs(taught.account);
    Sheet before(taught);  // enters the zeros
    for (const int passing : {1, 3})
      for (const char* column : {"KD98", "KD01"}) before.grid().editCell(passing, column, "8");
    for (const char* column : {"KD98", "KD01"}) before.grid().editCell(4, column, "4");
    QCOMPARE(before.outdated(), "");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {students[2]});
    // Earlier versions have left other words.
    db().exec(
        "update udediem10101 set ketqua = case when diem < 5 then N'Chưa thi lần 1' else N'Đạt' end where "
        "lan = 100 and mahp = ? and mahs in (?, ?)",
        {taught.unit, students[0], students[3]});
    QCOMPARE(Sheet(taught).outdated(), "");

    setHours(50);
    Sheet fewer(taught);
    QCOMPARE(fewer.outdated(), "2");
    fewer.DoToolBar("save");  // which stores no result
    QCOMPARE(fewer.outdated(), "2");
    grab(fewer, "outdated");
    fewer.resize(fewer.minimumSizeHint().width(), 560);
    grab(fewer, "outdated-narrow");
    setHours(500);
    taught.lock("KD02");
    Sheet more(taught);
    QCOMPARE(more.outdated(), "1");
    more.DoToolBar("tinhlai");
    QCOMPARE(more.outdated(), "1");
    db().exec("delete from udeDiemLock");
    more.DoToolBar("tinhlai");
    QCOMPARE(more.outdated(), "");
    QCOMPARE(taught.stored(1), "");

    // A major and an exam room are judged by other settings.
    setHours(50);
    logInAs("ADMIN");
    const qint64 exam = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD01', ?, ?)",
                                    {taught.unit, taught.classCode});
    db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, phong, Phach) values (?, ?, ?, 'A101', 7)",
              {exam, students[0], taught.unit});
    Sheet major("10101", taught.unit), own(taught);
    QCOMPARE(major.outdated() + '|' + own.outdated(), "|1");
    grab(own, "outdated-admin");
    own.click("Nhập theo phòng");
    QCOMPARE(own.shown().size(), 1);
    QCOMPARE(own.outdated(), "");
  }

  void aTestOfSomebodyElseTakesEverybodysMarks() {
    const Taught taught;
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KDZZ7', 5, 4)",
              {taught.students[1], taught.unit});
    Answers answers;
    Sheet sheet(taught);
    QVERIFY(sheet.grid().editCell(1, "KDZZ7", "7"));
    QVERIFY(taught.stored(0).contains("KDZZ7=7"));
    QCOMPARE(
        count("udediem10101 where mahs = ? and mahp = ? and len(maheso) > 5 and right(maheso, 5) = 'KDZZ7'",
              {taught.classCode, taught.unit}),
        1);
  }

  /// His retake may end with the mark. The test program watches the order of the locks.
  void aMarkOfWhoIsRegisteredForARetake() {
    const Taught taught;
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 4)",
              {taught.students[0], taught.unit});
    Answers answers;
    Sheet sheet(taught);
    sheet.paste(1, "KD98", "8\t7\t9");  // with the average, which the other two have made meanwhile
    QVERIFY(taught.stored(0).contains("KD99=9"));
    for (const char* mark : {"7", "8"}) QVERIFY(sheet.grid().editCell(1, "KD01", mark));
    QVERIFY(taught.stored(0).contains("KD01=8"));
  }

  void entersByExamRoom_data() {
    QTest::addColumn<int>("listedFor");  // characters of the class's code
    QTest::newRow("class") << 10;
    QTest::newRow("major") << 5;
  }
  void entersByExamRoom() {
    QFETCH(int, listedFor);
    const Taught taught;
    db().exec("delete from udeKhoaThi");
    const qint64 exam = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD01', ?, ?)",
                                    {taught.unit, taught.classCode.left(listedFor)});
    for (const int i : {0, 1})
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, phong, Phach) values (?, ?, ?, 'A101', ?)",
                {exam, taught.students[i], taught.unit, 20 - i});
    Sheet sheet(taught);
    sheet.click("Nhập theo phòng");
    QCOMPARE(sheet.cells(1, "mahs hoten"), "19|");
    QCOMPARE(sheet.grid().currentColumn(), sheet.grid().column("KD01"));
    QCOMPARE(sheet.grid().currentRow(), 1);  // not on the code of whose name was chosen
    QCOMPARE(sheet.focusWidget(), &sheet.grid());
    for (const char* numbers : {"000020\t9", "SBD\tĐiểm\n20\t9\n19\t9"}) sheet.paste(1, "KD01", numbers);
    QCOMPARE(taught.stored(0) + taught.stored(1), "");
    sheet.paste(1, "KD01", "20\t5\n19\t6");
    QVERIFY(taught.stored(0).startsWith("KD01=5"));
    QVERIFY(taught.stored(1).startsWith("KD01=6"));
    grab(sheet, QString("examroom-%1").arg(QTest::currentDataTag()));
    Answers answers;
    const auto refuses = [&](const char* why) {
      answers.expectError(why);
      sheet.grid().editCell(1, "KD01", "9");
      return taught.stored(1).startsWith("KD01=6");
    };
    // Colleagues ban him, and change the codes.
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)",
              {taught.students[1], taught.unit});
    db().exec("update udeKhoaThiCT set Phach = 39 - Phach where maKT = ?", {exam});
    QVERIFY(refuses("bị cấm thi: số phách 19"));
    db().exec("delete from udeMienThi where mahs = ?", {taught.students[1]});
    QVERIFY(refuses("Số phách 19 vừa được đổi"));
    sheet.DoToolBar("refresh");
    QCOMPARE(sheet.grid().currentRow(), 1);

    // Another exam's list takes its place once it is known which.
    const qint64 retake = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD02', ?, ?)",
                                      {taught.unit, taught.classCode.left(listedFor)});
    const auto seat = [&](const char* room) {
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, phong, Phach) values (?, ?, ?, ?, 7)",
                {retake, taught.students[2], taught.unit, room});
    };
    seat("B1");
    Sheet both(taught);
    chooseIn(both, "cboKythi", "KD01");
    QVERIFY(both.shown().size() > 2);  // the class's own list stays
    both.click("Nhập theo phòng");
    both.list("cboKythi").setFocus();
    chooseIn(both, "cboKythi", "KD02");
    emit both.list("cboKythi").picked(Qt::Key_Return);
    QCOMPARE(both.cells(1, "mahs"), "7");
    QCOMPARE(both.focusWidget(), &both.grid());
    seat("B2");
    chooseIn(both, "cboKythi", "KD02");
    QCOMPARE(both.grid().rowCount(), 0);
  }

  /// The examiner's list has the whole room.
  void anotherFacultysCandidatesKeepTheirPlaces() {
    const Taught taught;
    const QString other = one("select min(mahs) from udeHoSoSV where mahs like '10201%'");
    db().exec("delete from udeKhoaThi");
    const qint64 exam = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD01', ?, ?)",
                                    {taught.unit, taught.classCode});
    for (const QString& student : {taught.students[0], other, taught.students[1]})
      db().exec(
          "insert into udeKhoaThiCT (maKT, mahs, mahp, phong, Phach) select ?, ?, ?, 'A101', 71 + count(*) "
          "from udeKhoaThiCT where maKT = ?",
          {exam, student, taught.unit, exam});
    db().exec("insert into udediem10201 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD01', 1, 2)",
              {other, taught.unit});
    logInAs("GIAOVU1");
    Answers answers;
    Sheet sheet(taught);
    sheet.click("Nhập theo phòng");
    QCOMPARE(sheet.cells(2, "~stt mahs hoten KD01 kq"), "2|72|||");
    QVERIFY(sheet.grid().title().endsWith(exams::kOnlyPlaces));
    gClipSV.clear();
    sheet.DoToolBar("clipselall");
    QCOMPARE(gClipSV, taught.students.first(2));
    sheet.paste(1, "KD01", "5\n6\n7\n");
    QVERIFY(taught.stored(0).startsWith("KD01=5") && taught.stored(1).startsWith("KD01=7"));
    QCOMPARE(sheet.word().section('\n', 0, 1),
             QString("Đã dán 2 ô, 1 ô không nhận được\n") + exams::kOnlyPlaces);
    sheet.type(2, "KD01", "9\r8\r");
    grab(sheet, "examroom-two-faculties");
    QCOMPARE(sheet.cells(2, "KD01") + sheet.cells(3, "KD01"), "7.0");

    // Nobody has a code yet, and the clerk has a list of his own students.
    db().exec("update udeKhoaThiCT set SBD = Phach, Phach = 0");
    sheet.click("Nhập theo phòng");
    sheet.paste(1, "KD01", "8\n9\n");
    QVERIFY2(sheet.word().startsWith("Danh sách copy có thể thiếu"), qPrintable(sheet.word()));
    QVERIFY(taught.stored(0).startsWith("KD01=5"));
  }

  /// Nobody has to take one, and whoever has failed it sits it again.
  void aTopicStandsForTheSubjects() {
    const Taught taught("KC01", "10201");
    db().exec("insert into udeNganhdiem (manganh, MaDiem, heso, chuyende) values ('10201', '8', 5, 1)");
    Answers answers;
    Sheet sheet(taught.classCode, "TN");
    sheet.paste(1, "TN1",
                "7\t3\t\t8\n"   // failed a subject before
                "7\t7\t7\t\n"   //
                "7\t7\t7\t0\n"  // gave it up
                "7\t\t\t0\n"
                "\t\t\t0\n"
                "7\t\t\t3\n"
                "3\t\t\t8\n");
    answers.give(true);
    sheet.DoToolBar("kxthilai");
    QStringList registered;
    for (const sql::Row row :
         db().query("select mahs, mahp from udeMienThi where Loai = 4 and mahp like 'TN%' "
                    "and mahs like ? order by mahs",
                    {taught.classCode + '%'}))
      registered += QString::number(taught.students.indexOf(row.text(0)) + 1) + row.text(1);
    QCOMPARE(registered.join(' '), "4TN8 5TN8 6TN8 7TN1");
    answers.give("5");
    sheet.run("thilai", "TN1");
    QCOMPARE(sheet.shown(), taught.students.mid(3));
  }

  void theGraduationSheet() {
    const Taught taught("KC01", "10201");
    db().exec("insert into udeMienThi (mahs, mahp) values (?, 'TN2')", {taught.students[1]});
    logInAs("DAOTAO");
    Answers answers;
    Sheet sheet(taught.classCode, "TN");
    QCOMPARE(sheet.grid().columnAt(sheet.grid().currentColumn()).key, "TN1");
    sheet.paste(1, "TN1", "4\t3\t9\t\t6\n5\t1\t7\n");
    QCOMPARE(sheet.cells(1, "lan2 DTB_TN") + ' ' + sheet.cells(2, "TN2 lan2 DTB_TN"), "1|8.0 M|0|7.0");
    const QString stored = taught.stored(0, "TN");
    sheet.grid().editCell(1, "TN1", "9");
    QTest::keyClick(&sheet.grid(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(taught.stored(0, "TN") + sheet.cells(1, "lan2 DTB_TN"), stored + "1|8.0");
    grab(sheet, "graduation");
    answers.give(true);
    sheet.DoToolBar("kxthilai");
    QCOMPARE(LookupValue("mahp", "udeMienThi", "Loai = 4 and mahp like 'TN%'", {}), "TN1");
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, 'TN,')", {taught.classCode});
    sheet.DoToolBar("refresh");
    QVERIFY(!sheet.grid().isEditable());
  }

  void aBrokenGraduationMarkStopsNobody() {
    const Taught taught;
    logInAs("DAOTAO");
    Answers answers;
    Sheet sheet(taught.classCode, "TN");
    const QString note = "CHÚ Ý: Điểm tốt nghiệp hệ Cao đẳng, Đại học là một số nguyên.";
    QCOMPARE(sheet.notice(), note);
    sheet.type(1, "TN1", "7.5\r8\r");
    QCOMPARE(sheet.cells(1, "TN1") + ' ' + sheet.cells(2, "TN1"), "7.5 8.0");
    QCOMPARE(sheet.notice(), note);
    QCOMPARE(answers.shown, QStringList());
  }

  /// Lists of an exam lack who may not sit it, so that everybody below him would get his neighbour's mark.
  void aColumnMayLackWhoIsBanned() {
    const Taught taught;
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)",
              {taught.students[1], taught.unit});
    Sheet sheet(taught);
    sheet.show();
    sheet.paste(1, "KD01", "5\n6\n7");  // nobody has a test mark yet
    QVERIFY(sheet.word().contains("có thể thiếu " + sheet.grid().text(2, "hoten") + ','));
    QCOMPARE(taught.stored(0), "");
  }
  void aColumnMayLackWhoIsNotAdmittedToTheGraduationExam_data() {
    QTest::addColumn<QByteArray>("column");
    QTest::newRow("TN") << QByteArray("TN1");
    QTest::newRow("L11") << QByteArray("KD01");  // the subject's own sheet
  }
  void aColumnMayLackWhoIsNotAdmittedToTheGraduationExam() {
    QFETCH(QByteArray, column);
    const QString code = reopenedClass("31"), marks = "udediem" + code.left(5);
    const QStringList students = codesOf(listStudents(code));
    db().exec("delete from " + marks + " where mahs like ? and mahp = 'TN'", {code + "__"});
    db().exec("update " + marks + " set diem = 8 where mahs like ? and mahp not like 'RL%'", {code + "__"});
    const auto fail = [&](const QString& whom) {
      db().exec("update " + marks + " set diem = 2 where mahs like ? and len(mahp) = 7", {whom});
    };
    fail(students[1]);
    if (column != "TN1")
      db().exec("update udeNganhdiem set macongthuc = 'KC01' where manganh = ? and MaDiem = '1'",
                {code.left(5)});
    Sheet sheet(code, QTest::currentDataTag());
    sheet.show();
    sheet.paste(1, column, "5\n6\n7");
    QVERIFY(sheet.word().contains("có thể thiếu " + sheet.grid().text(2, "hoten") + ','));
    QCOMPARE(sheet.cells(1, column), "");
    fail(code + "__");  // the school decides otherwise who sits it
    sheet.paste(1, column, "5\n6\n7");
    QCOMPARE(sheet.cells(1, column) + sheet.cells(3, column), "5.07.0");
  }

  /// A new list hasn't him, nor has his old group's exam.
  void aColumnMayLackWhoHasCancelledHisGroup() {
    const Taught taught;
    const QString group = taught.unit + "2599";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, N'Nhóm', '2025111')", {group});
    for (const auto& [student, cancelled] : {std::pair(0, 0), {1, 0}, {2, 1}, {2, 0}, {3, 0}})  // one is back
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs, Huy) values (?, ?, ?)",
                {group, taught.students[student], cancelled});
    // Who joins a group takes general education, too, though his class doesn't.
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {taught.unit});
    db().exec("update udeHoSoSV set btvh = null");
    Answers answers;
    Sheet sheet(group, {});
    sheet.show();
    QCOMPARE(sheet.shown(), taught.students.first(4));
    db().exec("update udeLopHocPhanCT set Huy = 1 where malopHP = ? and mahs = ?",
              {group, taught.students[1]});
    sheet.paste(1, "KD01", "5\n6\n7");
    QVERIFY(sheet.word().contains("có thể thiếu " + sheet.grid().text(2, "hoten") + ", nên"));
    QCOMPARE(taught.stored(0), "");
    sheet.run("xepphong", "KD01");
    QCOMPARE(sheet.findChild<TaoKhoathi*>()->grid().rowCount(), 3);
  }

  void printsWithItsLocks() {
    const sql::Recordset locked =
        db().query("select Malop, mahp from udeDiemLock where Malop like '10101__A%' order by ID");
    logInAs("DAOTAO");
    std::unique_ptr<QWidget> preview;
    const QScopedValueRollback<std::function<void(QWidget*)>> shown(
        ShowChildForm, [&](QWidget* window) { preview.reset(window); });
    Sheet sheet(locked.first().text(0), locked.first().text(1));
    grab(sheet, "finished");
    sheet.DoToolBar("in");
    const auto& document = static_cast<udeRptPrev&>(*preview).document();
    pages::grab(document, "marksheet");
    const QString text = document.pageText(0);
    QVERIFY(text.contains(sheet.cells(1, "mahs")) && text.contains("Khóa cột điểm") &&
            text.contains("Người in"));
  }

  void theListOfAGeneralTeacherLacksTheOthers() {
    const Taught taught("KC01", "10201");
    gClipSV = taught.students;
    db().exec("update udeHoSoSV set btvh = case mahs when ? then 0 else 1 end", {taught.students[1]});
    udeBTVH window;
    grid::Grid& grid = window.grid();
    const QString before = taught.stored(0, "1030901");
    const auto paste = [&] {
      grid.setCurrentCell(1, "1030901KD98");
      QGuiApplication::clipboard()->setText("1\n2\n3");
      grid.paste();
      return taught.stored(0, "1030901");
    };
    QCOMPARE(paste(), before);
    QVERIFY(grid.viewport()->findChild<QLabel*>("halt")->text().contains("có thể thiếu " +
                                                                         grid.text(2, "hoten") + ", nên"));
    db().exec("update udeHoSoSV set btvh = null");  // nobody has told yet who takes it
    QVERIFY(paste() != before);
  }

  void supplementaryMarks() {
    const Taught taught;
    gClipSV = {"101019999999", taught.students[0], taught.students[1]};
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, '1030902', 0)", {taught.students[0]});
    udeBTVH window;
    grid::Grid& grid = window.grid();
    QCOMPARE(grid.text(1, "~stt") + grid.text(1, "1030902KD10"), "2M");
    grid.editCells({{1, "1030901KD98", "75"}, {1, "1030901KD01", "5"}});
    QCOMPARE(taught.stored(0, "1030901"), "KD01=5 KD10=6 KD98=7.5 KD99=6");
    window.resize(1120, 400);
    grab(window, "supplementary");
    window.DoToolBar("thilai");
    QVERIFY(!grid.isRowVisible(1) && grid.isRowVisible(2));
    db().exec("update udeMienThi set Loai = 3 where mahs = ? and mahp = '1030902'", {taught.students[0]});
    for (const auto& [mark, passes] : {std::pair("4", false), {"7.2", true}}) {  // of the new study
      window.DoToolBar("refresh");
      grid.editCell(1, "1030902KD10", mark);
      window.DoToolBar("thilai");
      QCOMPARE(grid.isRowVisible(1), !passes);
    }
    window.DoToolBar("refresh");
    grid.editCell(1, "1030901KD01", "");
    QCOMPARE(grid.text(1, "1030901KD10"), "");
  }
};

QTEST_MAIN(MarkSheet)
#include "tst_marksheet.moc"
