#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabBar>

#include "grid/listing.h"
#include "report/preview.h"
#include "rules/common/accountscope.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/standing/graduation.h"
#include "tests/exams/examschool.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/importing.h"
#include "tests/support/pages.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "windows/exams/examlists.h"
#include "windows/exams/examplanwindow.h"
#include "windows/exams/listdesigner.h"
#include "windows/exams/register/eligibilitylist.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/exams/roomallocation.h"
#include "windows/exams/roommarksheet.h"
#include "windows/exams/roundeditor.h"
#include "windows/lists/files/importpreview.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/designedlist.h"
#include "windows/shared/exams/listbuilder.h"
#include "windows/shared/exams/printoptionsdialog.h"

using namespace exams;

namespace {

/// As large as the main window leaves it on a small screen.
void open(QWidget& window) {
  window.setAttribute(Qt::WA_DeleteOnClose, false);
  if (!window.testAttribute(Qt::WA_Resized)) window.resize(1080, 500);
  window.show();
}

double finalMark(const QString& student, const QString& unit) {
  return grades::GetDiemMon(grades::loadMarks({student}).students().front(), unit, grades::MarkKind::Final)
      .number();
}

/// Types marks of the first unit into the class's sheet.
void type(const QStringList& students, const char* column, std::optional<double> mark) {
  QList<grades::MarkEdit> marks;
  for (const QString& student : students) marks += {{student, "KD98", 6}, {student, column, mark}};
  grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = firstUnit(), .owner = kFirstYear}, marks);
}

/// Some of a class, without marks in the first unit, who sit its exam in one room as the numbers 1, 2 ...
QStringList seatedStudents(int count) {
  db().exec("delete from udeMienThi");
  db().exec("delete from udediem10101 where mahp = ?", {firstUnit()});
  const QStringList students = studentsIn(kFirstYear).first(count);
  QList<Numbered> numbered;
  for (const QString& one : students) numbered += Numbered{one, QString::number(numbered.size() + 1)};
  placeInRoom({addRound(), {firstUnit()}}, numbered, {"A101"});
  return students;
}

/// Its mark is computed from those of theory and practice.
void divideFirstSitting() {
  db().exec("insert into udeTieuthuc (ma, ten, trongso) values ('KDLT', 'LT', 0.1), ('KDTH', 'TH', 0.2)");
  db().exec(
      "insert into udeCongThuc (mact, MaDiem, fMat, stt) select mact, d.ma, '0.0', 1 from udeCongThuc, "
      "udeTieuthuc d where MaDiem = 'KD01' and d.ma in ('KDLT', 'KDTH')");
  db().exec("update udeCongThuc set CongThuc = '([KDLT]+[KDTH])/2' where MaDiem = 'KD01'");
}

}  // namespace

class ExamWindows : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice{"lo", kFirstYear}; };
  }

  void fromTheRoundToTheMarks() {
    Answers answers;
    const QString unit = firstUnit();
    QL_udePhongThi window;
    open(window);

    window.DoToolBar("new");
    auto* editor = window.findChild<udeKhoaThi*>();
    editor->findChild<QLineEdit*>("txtTen")->setText("Thi thử");
    answers.expectError("không thuộc các ngành đã chọn");
    editor->DoToolBar("themlop");
    editor->findChild<ui::ComboList*>()->setTickedKeys({kFirstYear.left(5)});
    editor->DoToolBar("themlop");
    editor->DoToolBar("save");
    grab(*editor, "exam-rounds");
    editor->DoToolBar("xong");
    const qint64 round = db().value("select max(ID) from udeKhoaThi").integer();
    QCOMPARE(window.findChild<ui::ComboList*>("cboKhoa")->currentNumber(), int(round));

    pick(window, "cboMon", unit);
    const int students = window.students().rowCount();
    window.findChild<QLineEdit*>("txtSBD")->setText("T");
    window.DoToolBar("SBD");
    grid::Grid& rooms = window.rooms();
    for (const int row : {1, 2}) {
      rooms.editCell(row, "SoGhe", row == 1 ? "4" : QString::number(students - 5));
      rooms.editCell(row, "Stt", QString::number(row));
    }
    rooms.setCurrentCell(1, "Stt");
    QGuiApplication::clipboard()->setText("1\n2\n");
    rooms.paste();
    QCOMPARE(rooms.text(3, "Stt"), "");  // nobody wants this one
    answers.give(true);
    window.DoToolBar("TuDong");
    QCOMPARE(answers.shown.last(), "Còn 1 sinh viên chưa được xếp phòng.");
    QCOMPARE(window.candidates().rowCount(), 4);

    answers.give(true);   // delete the old seats,
    answers.give(false);  // but then don't place at all
    window.DoToolBar("TuDong");
    QCOMPARE(candidatesOf(round, unit).size(), students - 1);

    window.DoToolBar("refresh1");
    QCOMPARE(window.students().rowCount(), 1);
    rooms.editCell(1, "SoGhe", "5");
    rooms.setCurrentCell(1, "phong");
    window.students().setCurrentCell(1, "hoten");
    answers.give(true);
    window.DoToolBar("Them");
    QCOMPARE(rooms.text(1, "sl"), "5");
    QVERIFY(window.students().selectedRows().isEmpty());
    window.DoToolBar("refresh");
    window.students().select({1, 1, students, 1});
    rooms.setCurrentCell(2, "phong");
    answers.give(false);  // to who sits in the first room
    window.DoToolBar("Them");
    QVERIFY2(answers.shown.last().contains(": " + rooms.text(1, "phong")), qPrintable(answers.shown.last()));
    QCOMPARE(rooms.text(1, "sl") + '+' + rooms.text(2, "sl"), QString("5+%1").arg(students - 5));
    rooms.setCurrentCell(1, "phong");

    window.candidates().select({1, 1, 5, 1});
    answers.give("7");
    window.DoToolBar("tui");
    answers.expectError("Chọn tất cả các túi");
    window.DoToolBar("phach");
    window.findChild<QCheckBox*>("chkTui")->click();
    window.DoToolBar("phach");
    answers.give(false);  // nobody lacks one
    window.DoToolBar("phach");
    answers.expectError("Số phách 2 tại dòng 1 đã tồn tại");
    window.candidates().editCell(1, "SoPhach", "2");
    QCOMPARE(window.candidates().text(1, "SoPhach"), "1");

    // Typed with the keys, a code that is taken waits in its cell, and the next ones land below it.
    window.show();
    window.candidates().setCurrentCell(1, "SoPhach");
    for (const char* key : {"2", "\r", "\b", "9", "1", "\r", "9", "2", "\r"})
      QTest::keyClick(&window.candidates(), *key);
    QCOMPARE(window.candidates().text(1, "SoPhach") + ' ' + window.candidates().text(2, "SoPhach"), "91 92");
    window.DoToolBar("refresh");
    grab(window, "exam-rooms");

    hold(round);
    window.LoadKhoaThi();
    window.DoToolBar("xoakhoa");  // asks nothing
    QVERIFY(!window.candidates().isEditable());

    udeDiemNhapPhongThi marks;
    open(marks);
    marks.findChild<QRadioButton*>("optPhach")->click();
    marks.findChild<QRadioButton*>("optTui")->click();
    pick(marks, "cboKhoa", "Thi thử");
    grid::Grid& sheet = marks.grid();
    QCOMPARE(sheet.rowCount(), 5);
    QVERIFY(!sheet.column("hoten") && !sheet.column("Lop"));
    const QString student = sheet.rowKey(1);
    QCOMPARE(sheet.text(1, 2), candidatesOf(round, unit).first().codeText());
    QCOMPARE(sheet.editCells({{1, "KDZZ0", "5"}, {1, "KD~~0", "5"}, {1, "KD01", "25"}}), 3);
    QCOMPARE(sheet.text(1, "KD01"), "2.5");
    const double first = finalMark(student, unit);
    QVERIFY(first > 2.5 && first < 5 && first == sheet.number(1, "KD10"));
    sheet.editCell(1, "KD02", "5");
    QCOMPARE(finalMark(student, unit), 5.0);
    grab(marks, "exam-marks-by-code");
    sheet.editCell(1, "KD02", "");
    QCOMPARE(finalMark(student, unit), first);
    const auto addToCodes = [&](int more) {
      db().exec("update udeKhoaThiCT set Phach = Phach + ? where maKT = ?", {more, round});
    };
    addToCodes(1);  // by a colleague
    answers.expectError("Số phách " + sheet.text(1, 2) + " vừa được đổi");
    sheet.editCell(1, "KD01", "9");
    QCOMPARE(finalMark(student, unit), first);
    addToCodes(-1);

    // Who keeps their class enters their marks, whoever is named, and who only leads it doesn't.
    logInAs("GIAOVU1");
    db().exec("update udeKhoaThiCT set MaGV = '1010003' where maKT = ?", {round});
    sheet.editCell(1, "KD01", "3,5");
    QCOMPARE(sheet.text(1, "KD01"), "3.5");
    db().exec("update udeLop set MaGV = ? where Malop = ?", {gMaHs, kFirstYear});
    db().exec("update udeHosoGV set accountRight = ? where mahs = ?", {AccountScope::kOwnTeaching, gMaHs});
    answers.expectError("giáo viên khác");
    sheet.editCell(1, "KD01", "9");
    QCOMPARE(sheet.text(1, "KD01"), "3.5");
  }

  void listAndSeatsFollowTheClassesOfARound() {
    Answers answers;
    const QString left = "1010124A21", guest = studentsIn(kOtherFaculty).first(), unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("update udeHoSoSV set luu = 0");
    const qint64 round = addRound({kFirstYear, left});
    const auto seat = [&](const QStringList& students) {
      QList<Numbered> numbered;
      for (const QString& one : students) numbered += Numbered{one, one};
      placeInRoom({round, {unit}}, numbered, {"A101"});
    };
    seat(studentsIn(kFirstYear) + studentsIn(left) + QStringList(guest));
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", unit);
    const qsizetype staying = studentsIn(kFirstYear).size(), leaving = studentsIn(left).size();
    QCOMPARE(window.students().rowCount(), staying + leaving);

    window.DoToolBar("new");
    auto* editor = window.findChild<udeKhoaThi*>();
    auto* rounds = editor->findChild<grid::Grid*>();
    for (int row = 1; row <= rounds->rowCount(); ++row)
      if (rounds->rowId(row) == round) rounds->setCurrentCell(row, "ten");
    editor->findChildren<QListWidget*>().last()->setCurrentRow(1);
    answers.give(true);
    editor->DoToolBar("xoalop");
    answers.give(false);
    editor->DoToolBar("save");
    QVERIFY(editor->hasChanges());
    QVERIFY2(answers.shown.last().contains(QString("%1 sinh viên").arg(leaving)),
             qPrintable(answers.shown.last()));
    QCOMPARE(candidatesOf(round, unit).size(), staying + leaving + 1);
    answers.give(true);
    editor->DoToolBar("save");
    QCOMPARE(window.students().rowCount(), staying);
    QCOMPARE(candidatesOf(round, unit).size(), staying + 1);  // also who came from elsewhere
    QCOMPARE(window.rooms().text(window.rooms().findRow("A101"), "sl"), QString::number(staying + 1));

    // What was held stays as it was.
    Edited<Exam> held{*findExam(round), *findExam(round)};
    held.now.held = true;
    held.now.classes.clear();
    saveRound(held);
    QCOMPARE(candidatesOf(round, unit).size(), staying + 1);
  }

  void seatingAnewTellsWhatGoes() {
    Answers answers;
    db().exec("delete from udeMienThi");
    db().exec("update udeHoSoSV set luu = 0");
    const QString guest = studentsIn(kOtherFaculty).first(), unit = firstUnit();
    const QString name = db().value("select Hoten from udeHoSoSV where mahs = ?", {guest}).text();
    const qint64 round = addRound();
    placeInRoom({round, {unit}}, {{guest, "G1"}}, {"A101", 30, 1});  // through the clipboard
    PhatSinhPhachTuanTu(round, unit, {candidatesOf(round, unit).first().id});
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", unit);
    window.DoToolBar("SBD");
    answers.give(false);  // as Return does
    answers.give(true);
    window.DoToolBar("TuDong");
    QVERIFY2(answers.shown.first().contains(name) && answers.shown.first().contains("Số phách sẽ mất"),
             qPrintable(answers.shown.first()));
    QCOMPARE(candidatesOf(round, unit).size(), studentsIn(kFirstYear).size() + 1);

    // Who is taken out waits in the list, also if his class isn't there.
    grid::Grid& seated = window.candidates();
    seated.setCurrentCell(seated.findRow(guest), "hoten");
    answers.give(true);
    window.DoToolBar("Bot");
    QVERIFY(answers.shown.last().contains("Số phách sẽ mất"));
    QCOMPARE(window.students().text(window.students().findRow(guest), "hoten"), name);
    grab(window, "exam-taken-out");
    answers.give(true);
    window.DoToolBar("xoakhoa");
    QVERIFY(answers.shown.join('\n').contains("số phách của tất cả các môn"));
  }

  void marksOfRetakesOfSeveralClassesAreTypedByCode() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    ListChanges changes;
    changes.written += {{}, {.student = student, .number = "1", .room = "A101", .code = 7}};
    saveClassExam({"10101", unit, "KD02"}, changes, ListDuty::All);
    udeDiemNhapPhongThi window;
    open(window);
    window.findChild<QRadioButton*>("optPhach")->click();
    const exams::Exam exam = *findExam(db().value("select max(ID) from udeKhoaThi").integer());
    pick(window, "cboKhoa", GetTenNganh("10101") + " - ");
    grid::Grid& sheet = window.grid();
    QCOMPARE(sheet.text(1, "mahs") + ' ' + sheet.columnAt(sheet.currentColumn()).key, "7 KD02");
    sheet.editCell(1, "KD02", "6");
    QCOMPARE(loadRoomSheet(markedSubjects(exam).first(), {student}).lines[student].marks["KD02"], 6);
    QTest::keyClick(&sheet, Qt::Key_Z, Qt::ControlModifier);
    QVERIFY(answers.shown.value(0).contains("được lưu ngay"));
    grab(window, "exam-marks-retakes");
  }

  /// Both where rooms are marked and on the class's sheet. A third study leaves the second behind.
  void anOldExamTakesNoMarksOfTheNewStudy() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(2);
    const MarkedSubject subject{.sheet = MarkedSubject::Sheet::Formula, .code = unit, .unit = unit};
    const auto seat = [&] {
      const qint64 round = addRound();
      placeInRoom({round, {unit}}, {{students[0], "1"}, {students[1], "2"}}, {"A101"});
      return round;
    };
    const auto enter = [&](qint64 round, const QStringList& whose, double mark) {
      RoomEdits edits{.byCode = true};
      for (const QString& one : whose) edits.marks += grades::MarkEdit{one, "KD01", mark};
      storeRoomMarks(round, subject, edits, {.allowed = {students[1]}});  // had a mark before
      grades::StoreOptions options;
      return typedByCode(round, unit, edits.marks, {}, options).size();
    };
    qint64 round = seat();
    for (int study = 1; study <= 2; ++study) {
      QCOMPARE(enter(round, students, study), 2);
      QCOMPARE(finalMark(students[0], unit), finalMark(students[1], unit));
      grades::DangKyThiLai(students.first(1), unit, grades::Repetition::Restudy);
      answers.shown.clear();
      QCOMPARE(enter(round, students, 9), 1);
      QVERIFY2(answers.shown.value(0).contains("học lại") && answers.shown[0].contains("số báo danh 1"),
               qPrintable(answers.shown.join('|')));
      QVERIFY(refusalOf([&] { enter(round, students.first(1), 9); }).contains("học lại"));
      QCOMPARE(loadRoomSheet(subject, students).lines[students[0]].marks, grades::Marks());
      hold(round);
      round = seat();
    }
  }

  /// Its form goes with the window that it was opened from.
  void aRoundThatIsTypedIsNotLostWithTheWindow() {
    Answers answers;
    QL_udePhongThi window;
    open(window);
    window.DoToolBar("new");
    auto* editor = window.findChild<udeKhoaThi*>();
    QTest::keyClicks(editor->findChild<QLineEdit*>(), "Thi thu");
    QVERIFY(editor->hasChanges());
    answers.give({});
    QVERIFY(!window.close());
    QVERIFY(editor->isVisible());
  }

  void whoHasToMendARoundStaysAtIt() {
    Answers answers;
    for (int round = 0; round < 2; ++round) addRound();
    udeKhoaThi editor;
    open(editor);
    auto* rounds = editor.findChild<grid::Grid*>();
    auto* name = editor.findChild<QLineEdit*>("txtTen");
    rounds->setCurrentCell(1, "ten");
    name->selectAll();
    QTest::keyClick(name, Qt::Key_Delete);
    answers.give(true);
    answers.expectError("Chưa đặt tên cho khóa thi");
    rounds->setCurrentCell(2, "ten");
    QCOMPARE(rounds->currentRow(), 1);
  }

  void seatingNeedsARoom() {
    Answers answers;
    addRound();
    db().exec("delete from udePhongHoc");
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", firstUnit());
    window.DoToolBar("SBD");
    answers.expectError("Chưa có phòng để xếp");
    window.DoToolBar("TuDong");
    QWidget caller;
    const QString refusal = refusalOf([&] {
      openExamList({studentsIn(kFirstYear), kFirstYear, firstUnit(), "KD01", {}, grades::kMarkSheetCommand},
                   caller);
    });
    QVERIFY2(refusal.contains("Chưa có phòng để xếp"), qPrintable(refusal));

    // The first room is there as soon as somebody has added it.
    db().exec("insert into udePhongHoc (maPhong, sochothi) values ('A101', 99)");
    answers.expectError("Cần cập nhật số thứ tự phòng thi");
    window.DoToolBar("TuDong");
    QCOMPARE(window.rooms().rowCount(), 1);
  }

  void whoIsExemptLeavesASortedListOfTheNextSubject() {
    Answers answers;
    addRound();
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    const QList<Subject> units = curriculumSubjects({kFirstYear}, {});
    pick(window, "cboMon", units[0].code);
    window.DoToolBar("sort");
    const QString student = window.students().rowKey(2);
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)", {student, units[1].code});
    pick(window, "cboMon", units[1].code);
    QVERIFY(window.students().rowCount() > 1 && window.students().findRow(student) == 0);
  }

  void remarksGoWithWhoIsTakenOutOfTheList() {
    Answers answers;
    const QStringList students = studentsIn(kFirstYear).first(2);
    db().exec("delete from udeMienThi");
    for (const QString& one : students)
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {one, firstUnit()});
    addRound();
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", firstUnit());
    const auto remarks = [&] { return window.findChild<QLabel*>("lblKhongThi")->text(); };
    const auto name = [](const QString& one) { return GetHoSoSV(one).name; };
    QVERIFY(remarks().contains(name(students[0])) && remarks().contains(name(students[1])));
    window.students().setCurrentCell(window.students().findRow(students[0]), "hoten");
    window.DoToolBar("an");
    QVERIFY(!remarks().contains(name(students[0])) && remarks().contains(name(students[1])));
  }

  void whoHasPassedTheUnitIsTakenOutOfTheList() {
    Answers answers;
    addRound();
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", firstUnit());
    const auto student = [&](int row) { return window.students().rowKey(row); };
    db().exec("delete from udediem10101 where mahp = ?", {firstUnit()});
    db().execMany(
        "insert into udediem10101 (mahs, mahp, maheso, diem, ketqua, lan) values (?, ?, 'KD10', ?, ?, 100)",
        {{student(1), firstUnit(), 5, ""},
         {student(2), firstUnit(), 4.9, ""},
         {student(3), firstUnit(), 5.5, "Thi lại"}});
    window.DoToolBar("ando");
    QVERIFY(!window.students().isRowVisible(1) && window.students().isRowVisible(2) &&
            window.students().isRowVisible(3));
  }

  void codesGoOnlyToWhomTheFilterShows() {
    Answers answers;
    saveCodeOptions({.random = true, .block = 1});
    const qint64 round = addRound();
    QList<Numbered> numbered;
    for (const QString& one : studentsIn(kFirstYear)) numbered += Numbered{one, one};
    placeInRoom({round, {firstUnit()}}, numbered, {"A101"});
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", firstUnit());
    window.rooms().setCurrentCell(window.rooms().findRow("A101"), "phong");
    grid::Grid& grid = window.candidates();
    for (int row = 2; row <= grid.rowCount(); ++row) grid.setRowVisible(row, false);
    const auto codes = [&] {
      QStringList all;
      for (const Candidate& one : candidatesOf(round, firstUnit())) all += QString::number(one.code);
      return all;
    };
    window.DoToolBar("phach");
    const QStringList given = codes();
    QCOMPARE(given.count("0"), given.size() - 1);
    answers.give(false);
    window.DoToolBar("phach");
    answers.give(true);
    window.DoToolBar("phach");
    QCOMPARE(codes().count("0"), given.size() - 1);
  }

  void severalCodesGoOnlyWithAYes() {
    Answers answers;
    seatedStudents(3);
    db().exec("update udeKhoaThiCT set Phach = SBD, tui = 1");
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboMon", firstUnit());
    window.rooms().setCurrentCell(window.rooms().findRow("A101"), "phong");
    grid::Grid& list = window.candidates();
    const int codes = list.column("SoPhach"), envelopes = list.column("tui");
    const auto clear = [&](int top, int right) {
      list.select({top, codes, 3, right});
      QTest::keyClick(&list, Qt::Key_Delete);
      QString left;
      for (const Candidate& one :
           candidatesOf(db().value("select max(ID) from udeKhoaThi").integer(), firstUnit()))
        left += QString::number(one.code) + QString::number(one.envelope) + ' ';
      return left + list.text(2, codes);
    };
    QCOMPARE(clear(3, codes), "11 21 01 2");
    answers.give(false);
    QCOMPARE(clear(1, envelopes), "11 21 01 2");
    grab(window, "exam-codes-kept");
    answers.give(true);
    QCOMPARE(clear(1, codes), "01 01 01 ");
    list.editCells({{1, codes, "7"}, {2, codes, "8"}});
    list.editCells({{1, codes, "8"}, {2, codes, "7"}});  // from the papers
    QCOMPARE(clear(3, codes), "81 71 01 7");
  }

  void graduationAndEntranceMarks() {
    Answers answers;
    udeDiemNhapPhongThi window;
    open(window);
    grid::Grid& sheet = window.grid();
    pick(window, "cboKhoa", "Thi tốt nghiệp");
    pick(window, "cboHocPhan", "2");
    pick(window, "cboPhong", "A101");
    sheet.editCells({{1, "T32", "9.45"}, {1, "ghichu", "Thi lại"}});
    window.DoToolBar("refresh");
    QCOMPARE(sheet.text(1, "ghichu"), "Thi lại");
    const grades::MarkBook book = grades::loadMarks({sheet.rowKey(1)});
    QCOMPARE(grades::GetDiemThiTN(book.students().front(), "2").number(), 9.5);
    grab(window, "exam-marks-graduation");

    pick(window, "cboKhoa", "Thi tuyển sinh");
    pick(window, "cboHocPhan", "Diem1");
    sheet.editCell(1, "Diem1", "7,25");
    QCOMPARE(db().value("select Diem1 from udeHoSoSV where mahs = ?", {sheet.rowKey(1)}).number(), 7.25);
    QGuiApplication::clipboard()->setText(sheet.text(2, "mahs") + "\t8.125\n");
    sheet.paste();
    QCOMPARE(db().value("select Diem1 from udeHoSoSV where mahs = ?", {sheet.rowKey(2)}).number(), 8.125);
    const qint64 round = window.findChild<ui::ComboList*>("cboKhoa")->currentNumber();
    db().exec("update udeKhoaThiCT set mahp = 'stt' where maKT = ?", {round});
    QVERIFY(!refusalOf([&] {
               storeRoomMarks(round, {MarkedSubject::Sheet::Field, "stt"}, {{{sheet.rowKey(1), "stt", 1}}});
             }).isEmpty());
  }

  void whoWithdrewKeepsNobodyFromHisEntranceMarks() {
    Answers answers;
    logInAs("DAOTAO");
    udeDiemNhapPhongThi window;
    open(window);
    grid::Grid& sheet = window.grid();
    pick(window, "cboKhoa", "Thi tuyển sinh");
    pick(window, "cboHocPhan", "Diem1");
    const QString gone = sheet.rowKey(1), other = sheet.rowKey(2);
    db().exec("update udeHoSoSV set Diem1 = null where mahs in (?, ?)", {gone, other});
    window.DoToolBar("refresh");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD06' where mahs = ?", {gone});
    QCOMPARE(sheet.editCells({{1, "Diem1", "7"}, {2, "Diem1", "8"}}), 2);
    QCOMPARE(sheet.text(1, "Diem1") + '|' + sheet.text(2, "Diem1"), "|8.00");
    QVERIFY(answers.shown.join("").startsWith("Bỏ qua vì hồ sơ đã lưu trữ"));
    answers.expectError("Hồ sơ đã lưu");
    sheet.editCell(1, "Diem1", "7");
    QCOMPARE(sheet.text(1, "Diem1"), "");
  }

  /// The lock of their group closes the registration. Who has a class by now is a student of it.
  void aLockedGroupsApplicantsGetTheirEntranceMarks() {
    Answers answers;
    logInAs("GIAOVU1");
    udeDiemNhapPhongThi window;
    open(window);
    grid::Grid& sheet = window.grid();
    pick(window, "cboKhoa", "Thi tuyển sinh");
    pick(window, "cboHocPhan", "Diem1");
    db().exec("update udeLop set KhoaHoso = 1");
    sheet.editCell(1, "Diem1", "7,25");
    QCOMPARE(db().value("select Diem1 from udeHoSoSV where mahs = ?", {sheet.rowKey(1)}).number(), 7.25);
    db().exec("update udeKhoaThiCT set mahs = ? where mahs = ?",
              {studentsIn(kFirstYear).first(), sheet.rowKey(2)});
    window.DoToolBar("refresh");
    const int enrolled = sheet.findRow(studentsIn(kFirstYear).first());
    answers.expectError("đã khóa");
    sheet.editCell(enrolled, "Diem1", "7");
    QCOMPARE(sheet.text(enrolled, "Diem1"), "");
  }

  void takesNoExamMarkForWhoIsBanned() {
    Answers answers;
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    db().exec("delete from udeMienThi");
    placeInRoom({addRound(), {unit}}, {{student, "1"}}, {"A101"});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)", {student, unit});
    udeDiemNhapPhongThi window;
    open(window);
    window.findChild<QRadioButton*>("optPhach")->click();
    pick(window, "cboKhoa", "Thi thử");
    const QString before = window.grid().text(1, "KD01");
    answers.expectError("bị cấm thi: số báo danh 1");
    window.grid().editCell(1, "KD01", "9");
    QCOMPARE(window.grid().text(1, "KD01"), before);
  }

  /// Who marks by code doesn't learn the student's from that either.
  void whoHasMovedKeepsNobodyFromHisMark() {
    Answers answers;
    const QStringList students = studentsIn(kFirstYear).mid(0, 2);
    const QString unit = firstUnit();
    db().exec("delete from udeMienThi");
    placeInRoom({addRound(), {unit}}, {{students[0], "1"}, {students[1], "2"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    window.findChild<QRadioButton*>("optPhach")->click();
    pick(window, "cboKhoa", "Thi thử");
    grid::Grid& sheet = window.grid();
    for (const char* table : {"udeHoSoSV", "udeKhoaThiCT"})
      db().exec(QString("update %1 set mahs = ? where mahs = ?").arg(table),
                {students[0].left(10) + "9Z", students[0]});
    const int other = sheet.findRow(students[1]);
    sheet.editCells({{sheet.findRow(students[0]), "KD01", "7"}, {other, "KD01", "8"}});
    QCOMPARE(sheet.text(other, "KD01"), "8.0");
    QVERIFY(answers.shown.join("").contains("không còn trong khóa thi"));
    QVERIFY(!answers.shown.join("").contains(students[0]));
  }

  void showsTheFirstStudyUnderWhoStudiesAgain() {
    Answers answers;
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    db().exec("delete from udeMienThi where mahs = ?", {student});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 3)", {student, unit});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'LAN1', ?, 3, 1)",
              {student, "KD01 " + unit});
    placeInRoom({addRound(), {unit}}, {{student, "1"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    QCOMPARE(window.grid().text(2, "mahs") + ' ' + window.grid().text(2, "KD01"), "Học lần 1 3.0");
    QVERIFY(!window.grid().editCell(2, "KD01", "9"));
    grab(window, "exam-marks-studied-again");
    window.DoToolBar("in");
  }

  void aGraduationSubjectWithAFormulaKeepsItsMarksApart() {
    Answers answers;
    db().exec("update udeNganhdiem set macongthuc = 'KC01' where MaDiem = '2'");
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi tốt nghiệp");
    pick(window, "cboHocPhan", "Lý thuyết tổng hợp (điểm thành phần)");
    window.grid().editCells({{1, "KD98", "5"}, {1, "KD01", "10"}});
    QCOMPARE(finalMark(window.grid().rowKey(1), "L12"), 8.0);
    pick(window, "cboHocPhan", "Lý thuyết tổng hợp (điểm thành phần, thi lại L2)");
    window.grid().editCells({{1, "KD98", "5"}, {1, "KD01", "5"}});
    QCOMPARE(
        grades::GetDiemThiTN(grades::loadMarks({window.grid().rowKey(1)}).students().front(), "2").number(),
        8.0);
    QCOMPARE(finalMark(window.grid().rowKey(1), "L22"), 5.0);
  }

  void aRoundOfSeveralMajorsFollowsEach() {
    Answers answers;
    db().exec(
        "update udeNganhdiem set macongthuc = case when manganh = '10101' then 'KC01' else 'KC02' end "
        "where MaDiem = '2' and manganh in ('10101', '10102')");
    const QString other =
        db().value("select max(Malop) from udeLop where Malop like '10102%' and isnull(ketthuc, 0) = 0")
            .text();
    const QString students[] = {studentsIn(kFirstYear).first(), studentsIn(other).first()};
    Edited<Exam> round{.now = {.name = "Thi thử",
                               .kind = Kind::Graduation,
                               .majors = {"10101", "10102"},
                               .classes = {kFirstYear, other}}};
    placeInRoom({saveRound(round), {"2"}}, {{students[0], "1"}, {students[1], "2"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboHocPhan", "Lý thuyết tổng hợp (điểm thành phần)");
    window.grid().editCells({{1, "KD98", "5"}, {1, "KD01", "10"}, {2, "KD98", "5"}, {2, "KD01", "10"}});
    QCOMPARE(finalMark(students[0], "L12"), 8.0);
    QCOMPARE(finalMark(students[1], "L12"), 7.5);
    answers.give(false);  // the means of both would go
    window.grid().editCells({{1, "KD98", "6"}, {2, "KD98", "6"}});
    QCOMPARE(window.grid().text(1, "KD98") + window.grid().text(2, "KD98"), "5.05.0");

    const QString unit = "9990001",
                  dropped = "9990002";  // from the curriculum, but not from the class's plan
    db().exec("insert into udeHocPhan (mahp, TenHP) values (?, N'Của ngành sau'), (?, N'Của lớp')",
              {unit, dropped});
    db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 1)", {kFirstYear, dropped});
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy) values ('10102', ?, 1)", {unit});
    Edited<Exam> ofUnits{
        .now = {.name = "Thi học phần", .majors = {"10101", "10102"}, .classes = {kFirstYear, other}}};
    saveRound(ofUnits);
    QL_udePhongThi rooms;
    open(rooms);
    pick(rooms, "cboKhoa", "Thi học phần");
    for (const QString& offered : {firstUnit(), unit, dropped})
      QVERIFY(rooms.findChild<ui::ComboList*>("cboMon")->selectKey(offered));
  }

  void asksBeforeATransferredMarkGoes() {
    Answers answers;
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    db().exec("delete from udediem10101 where mahs = ?", {student});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD10', 8, 100)",
              {student, unit});
    placeInRoom({addRound(), {unit}}, {{student, "1"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    answers.give(false);
    window.grid().editCells({{1, "KD98", "5"}, {1, "KD01", "5"}});
    QCOMPARE(window.grid().text(1, "KD01") + window.grid().text(1, "KD10"), "8.0");
    answers.give(true);
    window.grid().editCells({{1, "KD98", "5"}, {1, "KD01", "5"}});
    QCOMPARE(finalMark(student, unit), 5.0);
  }

  void makesAndManagesTheListOfAClass() {
    Answers answers;
    db().exec("delete from udeMienThi");  // nobody is exempt
    const QStringList students = studentsIn(kFirstYear);
    grid::Grid caller;
    caller.setColumns(std::array<grid::Column, 3>{{{"tt", "", 9}, {"mahs", "", 9}, {"KD02", "", 9}}});
    for (const QString& student : students) caller.addRow(student);
    caller.setRowVisible(1, false);
    caller.setCurrentCell(2, "mahs");
    QCOMPARE(refusalOf([&] { LapDanhSachThi(caller, firstUnit(), kFirstYear); }),
             "Chọn cột để xếp phòng thi");
    caller.setCurrentCell(2, "KD02");
    LapDanhSachThi(caller, firstUnit(), kFirstYear);

    auto* builder = caller.findChild<TaoKhoathi*>();
    grid::Grid& list = builder->grid();
    list.editCell(1, "Phong", "A101");
    list.editCell(4, "Phong", "A102");
    list.setCurrentCell(2, "hoten");
    builder->DoToolBar("del");
    list.setRowVisible(5, false);  // by a filter
    builder->findChild<ui::DateBox*>()->setDate(kSmallSchoolDay);
    builder->DoToolBar("save");
    grab(*builder, "exam-list");
    const Exam exam = findClassExam({kFirstYear, firstUnit(), "KD02"}).value();
    QCOMPARE(candidatesOf(exam.id, exam.unit, {"A101"}).size(), 2);
    QCOMPARE(candidatesOf(exam.id, exam.unit).size(), students.size() - 2);
    const qint64 written = db().lastWrite("udeKhoaThiCT");
    builder->DoToolBar("in");
    QCOMPARE(db().lastWrite("udeKhoaThiCT"), written);

    QL_DSThi lists;
    open(lists);
    grid::Grid& tree = lists.tree();
    QCOMPARE(tree.rowId(2), exam.id);
    tree.setCurrentCell(3, 1);
    QCOMPARE(lists.candidates().rowCount(), 2);
    QVERIFY(!tree.editCell(3, "ngaythi", "1/1/2026"));
    tree.editCells({{2, "ngaythi", ""}, {2, "tcThi", "1"}});
    db().exec("update udeKhoaThi set GioThi = '9h' where ID = ?", {exam.id});  // at another desk
    lists.DoToolBar("save");
    grab(lists, "exam-lists");
    QCOMPARE(findExam(exam.id)->timeText("", ""), "9h|20/11/2025|||");
    answers.expectError("đã tổ chức thi");
    builder->DoToolBar("save");
  }

  /// Two faculties sit it in one room.
  void aClerkSeesHowFullARoomIsAndWhoseListHeHasInPart() {
    db().exec("delete from udeKhoaThi");
    const QStringList own = studentsIn(kFirstYear).first(2), others = studentsIn(kOtherFaculty).first(3);
    const qint64 exam =
        db().insert("insert into udeKhoaThi (ma, mahp, Lop, ngaythi) values ('KD01', ?, ?, ?)",
                    {firstUnit(), kFirstYear + ',' + kOtherFaculty, kSmallSchoolDay});
    for (const QString& one : others + own)
      db().exec("insert into udeKhoaThiCT (maKT, mahp, mahs, phong, SBD) values (?, ?, ?, 'A101', ?)",
                {exam, firstUnit(), one, own.contains(one) ? "2" : "1"});
    for (const char* account : {"ADMIN", "GIAOVU1"}) {
      logInAs(account);
      Answers answers;
      QL_DSThi lists;
      open(lists);
      const bool isWhole = QString(account) == "ADMIN";
      grid::Grid& tree = lists.tree();
      tree.setCurrentCell(3, 1);
      QCOMPARE(tree.text(3, "ngaythi"), "5");
      QCOMPARE(lists.candidates().rowCount(), isWhole ? 5 : 2);
      QCOMPARE(lists.candidates().title().contains(kNotEverybody), !isWhole);
      grab(lists, QString("exam-lists-") + account);

      lists.DoToolBar("in");
      auto* list = lists.findChild<InChung*>();
      list->print(true);
      QCOMPARE(answers.shown.join("").contains("ngoài phạm vi"), !isWhole);
      QCOMPARE(answers.shown.join("").contains(others.first()), !isWhole);

      answers.shown.clear();
      lists.DoToolBar("in");
      list = lists.findChildren<InChung*>().last();
      list->findChildren<QSpinBox*>().last()->setValue(1);  // up to the first line on the screen
      list->print(true);
      QCOMPARE(answers.shown, QStringList());
    }
  }

  void aListForOthersAfterTheExamIsAnotherExam() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    const QStringList students = studentsIn(kFirstYear);
    const ClassExamKey key{kFirstYear, unit, "KD02"};
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(-1)}}};
    for (const QString& student : students.first(2))
      changes.written += {{}, {.student = student, .room = "A"}};
    const qint64 first = saveClassExam(key, changes, ListDuty::All);
    const auto listFor = [&](const QStringList& some) {
      auto* builder = new TaoKhoathi({some, kFirstYear, unit, "KD02"});
      return std::unique_ptr<TaoKhoathi>(builder);
    };
    QCOMPARE(listFor(students.first(3))->grid().rowCount(), 2);  // codes are given after the exam
    answers.give(false);
    QCOMPARE(listFor(students.mid(2, 2))->grid().rowCount(), 2);
    QVERIFY(!findExam(first)->held);
    answers.give(true);
    const auto builder = listFor(students.mid(2, 2));
    builder->grid().editCell(1, "Phong", "A101");
    builder->findChild<ui::DateBox*>()->setDate(kSmallSchoolDay.addDays(7));
    builder->DoToolBar("save");
    QVERIFY(findExam(first)->held);
    QCOMPARE(findExam(first)->date, kSmallSchoolDay.addDays(-1));
    QCOMPARE(candidatesOf(first, unit).size(), 2);
    QCOMPARE(candidatesOf(findClassExam(key)->id, unit).size(), 2);
    answers.give(true);
    builder->DoToolBar("xoa");
    QVERIFY(builder->grid().editCell(1, "Phong", "A101"));  // of a new list, not the first
  }

  void aHeldListIsPrintedButNotChanged() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QStringList students = studentsIn(kFirstYear).first(3);
    ListChanges changes;
    for (const QString& student : students.first(2))
      changes.written += {{}, {.student = student, .room = "A101"}};
    const qint64 exam = saveClassExam({kFirstYear, firstUnit(), "KD01"}, changes, ListDuty::All);
    hold(exam);
    answers.give(false);
    TaoKhoathi window({students, kFirstYear, firstUnit(), "KD01"});
    for (const char* tool : {"xem", "xoa", "SBD", "phach", "del", "save", "in"}) window.DoToolBar(tool);
    QVERIFY(window.findChild<InChung*>());
    QVERIFY(!window.grid().editCell(1, "Phong", "A102"));
    QCOMPARE(shownKeys(window.grid()), students.first(2));
    QCOMPARE(candidatesOf(exam, firstUnit(), {"A101"}).size(), 2);
  }

  /// The others' papers are still being marked by their codes.
  void aMakeUpDayTakesNobodysCode_data() {
    QTest::addColumn<QDate>("day");
    QTest::addColumn<int>("takenOff");  // of four, or of five before the exam
    QTest::addColumn<QString>("steps");
    QTest::addColumn<QString>("tookPlace");  // nothing where nobody is asked
    QTest::addColumn<bool>("isAnother");
    const auto row = [](const char* name, QDate day, int takenOff, const char* steps, const char* tookPlace,
                        bool isAnother) {
      QTest::newRow(name) << day << takenOff << steps << tookPlace << isAnother;
    };
    const QDate today = kSmallSchoolDay, yesterday = today.addDays(-1);
    row("on the next day", yesterday, 3, "hide day save", "", true);
    row("on the same day", today, 3, "hide day save", "yes", true);
    row("their rooms are emptied", yesterday, 3, "empty day save", "", true);
    row("given after the list", yesterday, 3, "hide save day save", "", true);
    row("given after the list, rooms emptied", today, 3, "empty save day save", "yes", true);
    row("the first one at all", {}, 3, "hide save day save", "yes", true);
    row("for most of them", yesterday, 1, "hide day save", "yes", true);
    row("put off", yesterday, 1, "hide day save", "no", false);
    row("still to come today", today, 3, "empty save day save", "no", false);
    row("given before the others go", yesterday, 3, "day save hide save", "yes", true);
    row("given before half of them go", yesterday, 2, "day save hide save", "yes", true);
    row("an exam without a day gets theirs first", {}, 3, "day save empty save", "yes", true);
    row("put off before most go", yesterday, 3, "day save hide save", "no", false);
    row("put off before one goes", yesterday, 1, "day save hide save", "", false);
    row("given when one has gone", yesterday, 3, "first save day save hide save", "yes", true);
    row("the only absentee is excused", yesterday, 3, "hide save day save excuse save", "", true);
    const QDate tomorrow = today.addDays(1);
    row("still to come", tomorrow, 3, "hide day save", "yes", false);
    row("still to come, left as it was", tomorrow, 3, "hide day save", "no", false);
    row("still to come, given after the list", tomorrow, 3, "empty save day save", "yes", false);
    row("still to come, given before some go", tomorrow, 2, "day save hide save", "yes", false);
    row("still to come, and some go", tomorrow, 2, "hide save", "", false);
    row("put off ahead, and one has left", tomorrow, 1, "hide day save", "", false);
    row("a list gets its day", {}, 1, "hide day save", "", false);
    row("a list without codes gets its day", {}, 3, "uncoded hide save day save", "yes", false);
    row("an absentee is tidied away", yesterday, 2, "hide save", "", false);
    row("most of a room are tidied away", yesterday, 2, "choose hide save", "no", false);
    row("most of a room have sat it", yesterday, 2, "choose hide save", "yes", true);
    row("nobody is left", today, 3, "hide excuse save", "yes", true);
    row("all others are marked", yesterday, 3, "mark hide day save", "", true);
    row("all others are marked on the same day", today, 3, "mark hide day save", "yes", true);
  }
  void aMakeUpDayTakesNobodysCode() {
    QFETCH(QDate, day);
    QFETCH(int, takenOff);
    QFETCH(QString, steps);
    QFETCH(QString, tookPlace);
    QFETCH(bool, isAnother);
    Answers answers;
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {firstUnit()});
    const int all = day > kSmallSchoolDay ? 5 : 4;
    const QStringList students = studentsIn(kFirstYear).first(all);
    const ClassExamKey key{kFirstYear, firstUnit(), "KD01", {kOtherFaculty}};
    ListChanges changes{.exam = {.now = {.date = day, .time = "7h", .note = "lần 1"}}};
    for (const QString& student : students)
      changes.written += {{},
                          {.student = student,
                           .room = student == students[0] ? "A102" : "A101",
                           .code = steps.startsWith("uncoded") ? 0 : int(changes.written.size()) + 1}};
    const qint64 first = saveClassExam(key, changes, ListDuty::All);
    ListChanges planned{.exam = changes.exam};  // for a class that sits it with others after all
    saveClassExam({kFirstYear, key.unit, key.column, {}, first}, planned, ListDuty::All);
    type(students.first(steps.startsWith("mark") ? 3 : 2), "KD01", 6);
    TaoKhoathi window({students, kFirstYear, key.unit, key.column});
    if (!tookPlace.isEmpty()) answers.give(tookPlace == "yes");
    for (const QString& step : steps.split(' ')) {
      if (step == "day") {
        window.findChild<ui::DateBox*>()->setDate(kSmallSchoolDay.addDays(7));
        for (auto* box : window.findChildren<QLineEdit*>())
          if (box->text() == "7h" || box->text() == "lần 1") box->setText("9h");
      }
      if (step == "save") window.DoToolBar("save");
      if (step == "choose") pick(window, "cboPhong", "A101");
      if (step == "excuse") window.grid().editCell(window.grid().findRow(students[3]), "Phong", "");
      for (const QString& student : students.mid(3 - takenOff, takenOff)) {
        const int row = window.grid().findRow(student);
        window.grid().setCurrentCell(row, "hoten");
        if (step == "hide") window.DoToolBar("del");
        if (step == "empty" || (step == "first" && student == students[0]))
          window.grid().editCell(row, "Phong", "");
      }
    }
    if (!steps.contains("day"))
      QVERIFY(!answers.shown.join('|').contains(steps.contains("excuse") ? "còn lại" : "đã diễn ra"));
    const int leaving = takenOff - int(steps.contains("first"));
    if (!tookPlace.isEmpty() && steps.contains("day"))
      QVERIFY(answers.shown.join('|').contains(QString("%1 người bị bỏ ra sẽ mất").arg(leaving)));
    if (day > kSmallSchoolDay && tookPlace == "no") {
      QCOMPARE(candidatesOf(first, key.unit).size(), all);
      return;
    }
    QCOMPARE(candidatesOf(first, key.unit).size(),
             all - (isAnother ? int(steps.contains("first")) : takenOff));
    const Exam last = findClassExam(key).value();
    QCOMPARE(last.id != first, isAnother);
    if (isAnother) {
      QCOMPARE(findExam(first)->date, day);
      QCOMPARE(findExam(first)->time + findExam(first)->note, "7hlần 1");
    }
    QCOMPARE(last.date, steps.contains("day") ? kSmallSchoolDay.addDays(7) : day);
    const int inOtherRoom = isAnother && steps.contains("choose");
    QCOMPARE(candidatesOf(last.id, key.unit).size(),
             steps.contains("excuse") ? 0 : all - takenOff - inOtherRoom);
    QCOMPARE(findClassExam({kOtherFaculty, key.unit, key.column})->id, last.id);
  }

  void whoHasPassedStaysOnAListWithoutAbsentees_data() {
    QTest::addColumn<QDate>("day");
    QTest::addColumn<int>("seated");
    QTest::newRow("of the same exam") << kSmallSchoolDay.addDays(-1) << 2;
    QTest::newRow("but not for a make-up") << kSmallSchoolDay << 1;
  }
  /// Most have missed the retake.
  void whoHasPassedStaysOnAListWithoutAbsentees() {
    QFETCH(QDate, day);
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(5);
    type(students, "KD01", 2);
    grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    const ClassExamKey key{kFirstYear, unit, "KD02"};
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(-1)}}};
    for (const QString& student : students)
      changes.written += {{}, {.student = student, .room = "A", .code = int(changes.written.size()) + 1}};
    const qint64 first = saveClassExam(key, changes, ListDuty::All);
    type(students.first(1), "KD02", 8);
    answers.give(false);  // no new exam
    TaoKhoathi window({students, kFirstYear, unit, key.column});
    window.grid().editCells({{3, "Phong", ""}, {4, "Phong", ""}, {5, "Phong", ""}});
    window.findChild<ui::DateBox*>()->setDate(day);
    window.DoToolBar("save");
    const qint64 last = findClassExam(key)->id;
    QCOMPARE(candidatesOf(first, unit).size(), 5);
    QTEST(int(candidatesOf(last, unit).size()), "seated");
    const Admission papers(last, unit, students.first(2), key.column);
    QCOMPARE(papers.admits(students[0]), day < kSmallSchoolDay);
  }

  void absenteesGoWhileCodesAreAnothersDuty_data() {
    QTest::addColumn<bool>("hasCodes");
    QTest::newRow("who has given them") << true;
    QTest::newRow("who writes them on the papers now") << false;
  }
  /// Most were absent. Whoever stays keeps the code that stands on his paper.
  void absenteesGoWhileCodesAreAnothersDuty() {
    QFETCH(bool, hasCodes);
    Answers answers;
    SetConfig("tachquyenlamdanhsachthi", "1");
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(5);
    const ClassExamKey key{kFirstYear, unit, "KD01"};
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(-1)}}};
    for (const QString& student : students)
      changes.written +=
          {{}, {.student = student, .room = "A", .code = hasCodes ? int(changes.written.size()) + 1 : 0}};
    const qint64 first = saveClassExam(key, changes, ListDuty::All);
    TaoKhoathi window({students, kFirstYear, unit, key.column, {}, "ql_lap"});
    window.grid().editCells({{1, "Phong", ""}, {2, "Phong", ""}, {3, "Phong", ""}});
    window.DoToolBar("save");
    const qint64 last = findClassExam(key)->id;
    QCOMPARE(last != first, hasCodes);
    const QList<Candidate> staying = candidatesOf(last, unit);
    QCOMPARE(staying.size(), 2);
    QCOMPARE(staying.last().code, hasCodes ? 5 : 0);
  }

  void aListThatIsNotStoredEndsNoExam() {
    Answers answers;
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {firstUnit()});
    db().exec("update udePhongHoc set sochothi = 1 where maPhong = 'A101'");
    const QStringList students = studentsIn(kFirstYear).first(5);
    const ClassExamKey key{kFirstYear, firstUnit(), "KD01"};
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay}}};
    for (const QString& student : students)
      changes.written +=
          {{},
           {.student = student, .number = student.right(2), .room = "A", .code = student.right(2).toInt()}};
    const qint64 first = saveClassExam(key, changes, ListDuty::All);
    TaoKhoathi window({students, kFirstYear, key.unit, key.column});
    window.grid().editCells({{1, "Phong", ""}, {2, "Phong", ""}, {3, "Phong", ""}});
    window.grid().editCells(
        {{4, "Phong", "A101"}, {5, "Phong", "A101"}, {5, "mahs", window.grid().text(4, "mahs")}});
    const auto save = [&](bool inFullRoom) {
      answers.give(true);
      answers.give(inFullRoom);
      window.DoToolBar("save");
      return findExam(first)->held;
    };
    answers.give({});  // whether it took place
    window.DoToolBar("save");
    QCOMPARE(candidatesOf(first, key.unit, {"A"}).size(), 5);
    QVERIFY(!save(false));
    answers.expectError("đã tồn tại");
    QVERIFY(!save(true));
    QCOMPARE(candidatesOf(first, key.unit).size(), 5);
    window.grid().editCell(5, "mahs", "9");
    QVERIFY(save(true));
    QCOMPARE(candidatesOf(first, key.unit, {"A"}).size(), 5);
    QCOMPARE(candidatesOf(findClassExam(key)->id, key.unit, {"A101"}).size(), 2);
  }

  /// The class's sheet hands over everybody.
  void whoMissedTheFirstSittingHasAnExamOfHisOwn() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(4);
    ListChanges changes;
    for (const QString& student : students.first(3))
      changes.written += {{}, {.student = student, .room = "A"}};
    saveClassExam({kFirstYear, unit, "KD01"}, changes, ListDuty::All);
    type(students.first(2), "KD01", 6);
    answers.give(true);
    TaoKhoathi window({students, kFirstYear, unit, "KD01"});
    QCOMPARE(shownKeys(window.grid()), students.last(2));
    type({students[2]}, "KD01", 6);  // his paper was still being marked
    window.DoToolBar("xem");
    QCOMPARE(shownKeys(window.grid()), students.last(1));

    window.grid().editCell(1, "Phong", "A101");
    window.findChild<ui::DateBox*>()->setDate(kSmallSchoolDay.addDays(7));
    window.DoToolBar("save");
    type(students.last(1), "KD01", 6);  // as late
    answers.shown.clear();
    TaoKhoathi again({students, kFirstYear, unit, "KD01"});
    QVERIFY2(answers.shown.value(0).startsWith("Không phải dự thi nữa"), qPrintable(answers.shown.join('|')));
  }

  /// It hands over those who need none, too.
  void theClassesSheetOpensAnExamAsItIs() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    QStringList students = studentsIn(kFirstYear).first(5);
    const QString barred = students.takeLast();
    db().exec("update udeHocPhan set lythuyet = 30, thuchanh = 0 where mahp = ?", {unit});
    grades::saveRegister(
        {{barred, unit, [](grades::RegisterEntry& entry) { entry.absences.theoryUnexcused = 20; }}});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD10', 100, 7)",
              {students[3], unit});  // from another school
    const auto seat = [&](const char* column, int count) {
      ListChanges changes;
      for (const QString& student : students.first(count))
        changes.written += {{}, {.student = student, .room = "A"}};
      saveClassExam({kFirstYear, unit, column}, changes, ListDuty::All);
    };
    const auto listed = [&](const char* column, const QStringList& handed) {
      return shownKeys(TaoKhoathi({handed, kFirstYear, unit, column}).grid());
    };
    seat("KD01", 3);
    type(students.first(2), "KD01", 2);
    QCOMPARE(listed("KD01", students + QStringList(barred)), students.first(3));
    type({students[2]}, "KD01", 8);
    QCOMPARE(listed("KD01", students), students.first(3));

    const QStringList others{students[0], students[2], students[3]};
    seat("KD02", 1);
    QCOMPARE(listed("KD02", others), students.first(1));
    type({students[0]}, "KD02", 8);
    QCOMPARE(listed("KD02", others), students.first(1));
    QCOMPARE(answers.shown, QStringList());
    answers.give(false);  // who has failed needs another one
    QCOMPARE(listed("KD02", students), students.first(1));
  }

  /// Neither the first sitting, once he has sat the retakes, nor a retake while he studies the unit again.
  void nobodyIsAskedAboutWhoNeedsAnother() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(5);
    const auto listed = [&](const char* column) {
      return shownKeys(TaoKhoathi({students, kFirstYear, unit, column}).grid());
    };
    const auto seat = [&](const char* column, const QStringList& some) {
      ListChanges changes;
      for (const QString& student : some) changes.written += {{}, {.student = student, .room = "A"}};
      saveClassExam({kFirstYear, unit, column}, changes, ListDuty::All);
    };
    seat("KD01", students.first(4));
    type(students.first(2), "KD01", 2);
    type(students.mid(2, 2), "KD01", 8);
    type(students.last(1), "KD02", 2);
    QCOMPARE(listed("KD01"), students.first(4));

    seat("KD02", students.first(2) + students.last(1));
    type(students.first(1), "KD02", 8);
    grades::DangKyThiLai({students[1], students[4]}, unit, grades::Repetition::Restudy);
    type({students[1], students[4]}, "KD98", 6);
    QCOMPARE(listed("KD02").size(), 3);
    QCOMPARE(answers.shown, QStringList());
  }

  void eachTermsRetakeIsAnExamOfItsOwn_data() {
    QTest::addColumn<QString>("node");
    QTest::addColumn<QDate>("day");
    for (const auto& [day, when] : {std::pair{QDate(), ""}, {kSmallSchoolDay, ", with its day"}}) {
      QTest::addRow("class%s", when) << kFirstYear << day;
      QTest::addRow("major%s", when) << kFirstYear.left(5) << day;
      QTest::addRow("study group%s", when) << "group" << day;
    }
  }
  /// As the help leads there: retakes are registered, listed, seated and marked, term after term.
  void eachTermsRetakeIsAnExamOfItsOwn() {
    QFETCH(QString, node);
    QFETCH(QDate, day);
    Answers answers;
    db().exec("delete from udeMienThi");
    db().exec("delete from udeKhoaThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(5);
    if (node == "group") {
      node = unit + "2599";
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {node});
      for (const QString& student : students)
        db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {node, student});
    }
    type(students, "KD01", 2);
    /// Gives who stands on the list for seats.
    const auto seatRetakes = [&] {
      udeDiem_ThiLai window({.kind = "lo", .code = node});
      pick(window, "cboHocPhan", isGroup(node) ? node : unit);
      window.grid().setCurrentCell(1, "KD02");
      window.DoToolBar("xepphong");
      auto* list = window.findChild<TaoKhoathi*>();
      const QStringList listed = shownKeys(list->grid());
      list->grid().editCell(1, "Phong", "A101");
      list->findChild<ui::DateBox*>()->setDate(day);
      list->DoToolBar("save");
      return listed;
    };
    const auto enroll = [&](int student) {
      grades::DangKyThiLai({students[student]}, isGroup(node) ? node : unit, grades::Repetition::Retake);
    };
    const ClassExamKey key = classExamKey(node, isGroup(node) ? node : unit, "KD02");

    enroll(0);
    enroll(1);
    QCOMPARE(seatRetakes(), students.first(2));
    const qint64 first = findClassExam(key)->id;
    enroll(2);  // late, but before the exam
    QCOMPARE(seatRetakes(), students.first(2));
    QVERIFY2(answers.shown.value(0).contains("Chưa có trong danh sách thi này"),
             qPrintable(answers.shown.join('|')));
    answers.shown.clear();
    type({students[0]}, "KD02", 8);
    type({students[1]}, "KD02", 3);
    grades::DangKyThiLai({students[1]}, unit, grades::Repetition::Restudy);

    enroll(3);
    answers.give(false);  // it is still the same exam
    seatRetakes();
    QCOMPARE(findClassExam(key)->id, first);
    answers.give(true);
    QCOMPARE(seatRetakes(), students.mid(2, 2));
    const qint64 second = findClassExam(key)->id;
    QVERIFY(second != first && findExam(first)->held);
    tickAsHeld(key, first, ListDuty::All);  // by a colleague who was asked, too
    QCOMPARE(titleOf(*findExam(first)) == titleOf(*findExam(second)), day.isValid());
    QCOMPARE(candidatesOf(first, unit).size(), 2);
    seatRetakes();  // asks nothing
    QCOMPARE(findClassExam(key)->id, second);
    QCOMPARE(candidatesOf(second, unit).size(), 2);

    // Both lists have the codes 1 and 2.
    udeDiemNhapPhongThi marks;
    open(marks);
    QCOMPARE(marks.grid().rowKey(1), node.size() == 5 ? students[2] : QString());
    type(students.mid(2, 2), "KD02", 7);
    seatRetakes();  // who has passed keeps his seat
    QCOMPARE(candidatesOf(second, unit).size(), 2);

    // Whose first exam was deferred sits it with them, as he should. He fails, and retakes it.
    grades::saveRegister(
        {{students[4], unit, [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    const grades::MarkEntry sheet{.command = grades::kMarkSheetCommand, .unit = unit, .owner = kFirstYear};
    grades::storeMarks(sheet, {{students[4], "KD01", {}}});
    enroll(4);
    answers.shown.clear();
    answers.give(true);
    QCOMPARE(seatRetakes(), students.mid(4));
    QVERIFY(!answers.shown.join('|').contains("hoãn thi"));
    grades::storeMarks(sheet, {{students[4], "KD02", 3}});
    enroll(4);
    answers.give(true);
    QCOMPARE(seatRetakes(), students.mid(4));
  }

  /// Nobody else comes: all who failed were on the last list, too, and the class's sheet brings also those
  /// who have passed.
  void whoMissedARetakeSitsTheNextOne() {
    const QString unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList all = studentsIn(kFirstYear).first(4), students = all.first(3);
    ClassExamKey key{kFirstYear, unit, "KD02"};
    type(students, "KD01", 2);
    type(all.last(1), "KD01", 8);
    grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(-1)}}};
    for (const QString& student : students) changes.written += {{}, {.student = student, .room = "A"}};
    saveClassExam(key, changes, ListDuty::All);
    const auto isOver = [&] { return stillToSit(key, *findClassExam(key), all).beginsNew.has_value(); };
    QVERIFY(!isOver());
    type(students.first(1), "KD02", 8);
    QVERIFY(isOver());
    type(students.last(1), "KD02", 8);
    type({students[1]}, "KD02", 3);
    QVERIFY(!isOver());
    type(students.last(1), "KD02", {});
    QCOMPARE(withoutEarlierSitters(key, students), students);
    key.left = findClassExam(key)->id;
    tickAsHeld(key, key.left, ListDuty::All);
    QCOMPARE(withoutEarlierSitters(key, students), students.last(1));
  }

  void whoSatARoundIsOnNoOtherListForTheSameSitting() {
    db().exec("delete from udeKhoaThi");
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(3), failed = students.first(2);
    const auto coming = [&](const char* column, const QStringList& some) {
      return withoutEarlierSitters({kFirstYear, unit, column}, some);
    };
    QCOMPARE(coming("KD01", students), students);
    type(failed, "KD01", 2);
    QCOMPARE(coming("KD01", students), students.last(1));
    QCOMPARE(coming("KD01", failed), failed);  // for the papers
    QCOMPARE(coming("KD02", failed), failed);

    const qint64 retakes = addRound();
    placeInRoom({retakes, {unit}}, {{failed[0], "1"}, {failed[1], "2"}}, {"A101"});
    type(failed.first(1), "KD02", 3);
    QCOMPARE(coming("KD02", failed), failed.last(1));
    ListChanges unlisted;
    hold(saveClassExam({kFirstYear, unit, "KD02"}, unlisted, ListDuty::All));
    QCOMPARE(coming("KD02", failed.first(1)), QStringList());
    QCOMPARE(coming("KD01", students), students.last(1));
    db().exec("delete from udeKhoaThi where ID < ?", {retakes});
    QCOMPARE(coming("KD01", students), students);
  }

  void marksOfASecondGraduationExamGoToTheSecondAttempt() {
    Answers answers;
    const QStringList students = studentsIn("1010123A21").first(2);
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahs like '1010123A21%'");
    grades::storeGraduationMarks({.command = grades::kMarkSheetCommand},
                                 {{students[0], "TN2", 3}, {students[1], "TN2", 3}});
    Edited<Exam> round{
        .now = {.name = "Thi thử", .kind = Kind::Graduation, .majors = {"10101"}, .classes = {"1010123A21"}}};
    placeInRoom({saveRound(round), {"2"}}, {{students[0], "1"}, {students[1], "2"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    pick(window, "cboHocPhan", "2");
    QCOMPARE(window.grid().columnAt(window.grid().currentColumn()).key, "T22");
  }

  void marksOfARoundGoToTheSittingThatWasNext_data() {
    QTest::addColumn<int>("studies");
    QTest::addColumn<int>("failed");
    QTest::addColumn<QString>("round");
    QTest::addColumn<QString>("column");
    QTest::newRow("first sitting") << 1 << 0 << "" << "KD01";
    QTest::newRow("retakes") << 1 << 1 << "" << "KD02";
    QTest::newRow("first sitting of another study") << 2 << 0 << "" << "KD01";
    QTest::newRow("retakes of another study") << 2 << 1 << "" << "KD02";
    QTest::newRow("first sitting in two parts") << 1 << 0 << "" << "KDLT";
    QTest::newRow("retakes where a round only has rooms") << 1 << 1 << "rooms" << "KD02";
    QTest::newRow("retakes in the round of the first sitting") << 1 << 1 << "moved" << "KD02";
    QTest::newRow("failed, in the same room") << 1 << 1 << "same room" << "KD01";
    QTest::newRow("retakes of those barred from the first sitting") << 1 << 0 << "barred" << "KD02";
    QTest::newRow("their next retakes") << 1 << 1 << "barred" << "KD03";
    QTest::newRow("passed, in the right room") << 1 << 0 << "moved" << "KD01";
  }
  void marksOfARoundGoToTheSittingThatWasNext() {
    QFETCH(int, studies);
    QFETCH(int, failed);
    QFETCH(QString, round);
    QFETCH(QString, column);
    if (column == "KDLT") divideFirstSitting();
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(3);
    if (studies == 2) {
      type(students, "KD01", 2);
      grades::DangKyThiLai(students, unit, grades::Repetition::Restudy);
    }
    if (round == "barred") {
      type(studentsIn(kFirstYear).mid(2), "KD01", 2);
      for (const QString& student : students.first(2))
        grades::saveRegister({{student, unit, [](grades::RegisterEntry& entry) {
                                 entry.state = grades::Process::Banned;
                                 entry.retake = grades::Registration();
                               }}});
    }
    if (column == "KD03")
      db().exec(
          "insert into udeCongThuc (mact, MaDiem, fMat, stt) select macongthuc, 'KD03', '0.0', 9 from "
          "udeHocPhan where mahp = ?",
          {unit});
    const qint64 id = addRound();
    if (round == "rooms") db().exec("update udeKhoaThi set TotNghiep = null where ID = ?", {id});
    const auto seat = [&](const QString& room) {
      placeInRoom({id, {unit}}, {{students[0], "1"}, {students[1], "2"}, {students[2], "3"}}, {room});
    };
    if (round == "moved") seat("A102");
    if (round == "same room") seat("A101");
    if (failed == 1 || round == "moved")
      type(students.first(2), round == "barred" ? "KD02" : "KD01", failed == 1 ? 2 : 8);  // the third's late
    seat("A101");
    if (round != "barred") type(students.first(1), "KD02", 2);
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    QCOMPARE(window.grid().columnAt(window.grid().currentColumn()).key, column);
  }

  /// Theory is marked, and practice has a round of its own.
  void marksOfOnePartDontReplaceAnothers() {
    divideFirstSitting();
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(3);
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    const auto paste = [&](const QStringList& marks) {
      QList<grid::Grid::Edit> edits;
      for (const QString& mark : marks) edits += {int(edits.size()) + 1, "KDLT", mark};
      window.grid().editCells(edits);
      QStringList shown;
      for (int row = 1; row <= 3; ++row) shown += window.grid().text(row, "KDLT");
      return shown.join(' ');
    };
    QCOMPARE(paste({"5", "6"}), "5.0 6.0 ");
    answers.give(false);
    QCOMPARE(paste({"8", "9", "10"}), "5.0 6.0 ");      // the third one has missed the theory
    QCOMPARE(paste({"5", "7", "10"}), "5.0 7.0 10.0");  // a list with a slip mended
    QCOMPARE(paste({"4"}), "4.0 7.0 10.0");
    QCOMPARE(paste({"", "", ""}), "  ");
  }

  void anExaminersListReplacesNoTestsUnasked_data() {
    QTest::addColumn<QString>("beside");  // the codes
    QTest::newRow("typed means") << "KD98";
    QTest::newRow("a test that nobody has, and typed means") << "KDZZ0";
  }
  /// Pasted on a code, it goes into the column beside that.
  void anExaminersListReplacesNoTestsUnasked() {
    QFETCH(QString, beside);
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(3);
    db().exec("update udeKhoaThiCT set Phach = SBD");
    if (beside == "KDZZ0")
      db().exec("insert into udediem10101 (mahs, mahp, maheso, lan) values (?, ?, 'HS1KDZZ0', 5)",
                {kFirstYear, unit});
    type(students, "KD01", 2);
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    window.findChild<QRadioButton*>("optPhach")->click();
    grid::Grid& sheet = window.grid();
    const auto paste = [&](const char* list, const char* column = "mahs") {
      sheet.setCurrentCell(1, column);
      QGuiApplication::clipboard()->setText(list);
      sheet.paste();
      QStringList means;
      for (int row = 1; row <= 3; ++row) means += sheet.text(row, "KD98");
      return means.join(' ');
    };
    QCOMPARE(sheet.columnAt(3).key, beside);
    answers.give(false);
    QCOMPARE(paste("1\t7\t4\n2\t8\t4\n3\t6\t4"), "6.0 6.0 6.0");
    QCOMPARE(finalMark(students[2], unit), 3.6);  // nor is the rest of the list stored
    grab(window, "exam-marks-kept");
    sheet.editCell(1, beside, "5");
    sheet.editCell(1, "KD98", "6");
    sheet.editCell(2, "KD10", "9");
    answers.give(true);
    answers.give(false);  // to the typed final mark
    QCOMPARE(paste("1\t7\n2\t8\n3\t9"), "7.0 6.0 9.0");
    const char* lost = beside == "KDZZ0" ? ": HS1 5.0, TB kiểm tra 6.0" : ": TB kiểm tra 6.0";
    QVERIFY2(answers.shown[1].contains(lost), qPrintable(answers.shown[1]));
    QCOMPARE(answers.shown.size(), 3);

    // Nothing is asked about the same marks, averages that come back, or one mark.
    paste("1\t7\n3\t9");
    paste("4\n5\n6", "KD99");
    sheet.editCell(1, beside, "5");
    QCOMPARE(answers.shown.size(), 3);
    sheet.editCell(2, "KD10", "");
    sheet.setCurrentCell(1, beside);
    answers.give(true);                          // copying asks about the column itself
    if (beside == "KDZZ0") answers.give(false);  // to the mean of who has no test there
    lists::copyDown(sheet);
    sheet.editCells({{2, "KD10", "9"}, {3, "KD10", "9"}});
    sheet.setCurrentCell(1, "KD10");
    answers.give(false);  // to the typed final marks
    lists::copyDown(sheet);
    QCOMPARE(sheet.text(2, "KD10") + sheet.text(3, "KD10"), "9.09.0");
  }

  /// The whole list comes back, and only what is new in it replaces anything.
  void twoMendedSlipsAreNotMostOfAList() {
    Answers answers;
    const QStringList students = seatedStudents(12);
    type(students, "KD98", 6);
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    window.grid().setCurrentCell(1, "KD98");
    QGuiApplication::clipboard()->setText("7\n8" + QString("\n6").repeated(10));
    window.grid().paste();
    QCOMPARE(answers.shown, QStringList());
    QCOMPARE(window.grid().text(1, "KD98") + window.grid().text(2, "KD98"), "7.08.0");
  }

  void aYesToTestsIsNoneToOtherMarks() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(3);
    type(students, "KD98", 6);
    type({students[0]}, "KD01", 2);  // in an exam before
    type({students[1]}, "KD10", 9);  // brought along
    placeInRoom({addRound(), {unit}}, {{students[0], "1"}, {students[1], "2"}, {students[2], "3"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    grid::Grid& sheet = window.grid();
    const auto paste = [&](const char* list) {
      sheet.setCurrentCell(1, "KD98");
      QGuiApplication::clipboard()->setText(list);
      sheet.paste();
      return sheet.text(1, "KD98") + ' ' + sheet.text(2, "KD98") + ' ' + sheet.text(3, "KD98");
    };
    for (const bool answer : {true, false, false}) answers.give(answer);
    QCOMPARE(paste("7\t8\n7\t8\n7\t8"), "6.0 6.0 7.0");
    QVERIFY2(answers.shown[1].contains(": Thi lần 1 2.0, TB kiểm tra 6.0"), qPrintable(answers.shown[1]));

    // Who has no test yet loses nothing.
    sheet.editCells({{1, "KD10", "9"}, {3, "KD10", "9"}, {2, "KD98", ""}});
    answers.give(false);  // to the typed final marks
    QCOMPARE(paste("5\n5\n5"), "6.0 5.0 7.0");
  }

  void aMarkOfAnEarlierExamGoesOnlyWithAYes_data() {
    QTest::addColumn<QStringList>("typed");
    QTest::newRow("whole") << QStringList("KD01");
    QTest::newRow("in two parts") << QStringList({"KDLT", "KDTH"});
  }
  /// The column is pasted for all, but one of them sits the exam again.
  void aMarkOfAnEarlierExamGoesOnlyWithAYes() {
    QFETCH(QStringList, typed);
    const QString first = typed.first();
    if (typed.size() == 2) divideFirstSitting();
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QStringList students = studentsIn(kFirstYear).first(3);
    for (const QString& column : typed) type(students.first(1), qPrintable(column), 2);
    placeInRoom({addRound(), {unit}}, {{students[0], "1"}, {students[1], "2"}, {students[2], "3"}}, {"A101"});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    const auto paste = [&](const QString& column, const QString& mark) {
      window.grid().editCells({{1, column, mark}, {2, column, mark}, {3, column, mark}});
      return window.grid().text(1, first) + ' ' + window.grid().text(2, first);
    };
    answers.give(false);
    QCOMPARE(paste(first, "7"), "2.0 7.0");
    QCOMPARE(paste("KD02", "8"), "2.0 7.0");
    window.grid().editCell(1, "KD02", "9");  // a slip is mended without a question
    answers.give(true);
    QCOMPARE(paste(first, "6"), "6.0 6.0");
  }

  /// Whoever types the marks of a retake sees the first sitting's beside them.
  void aListsMarksReplaceNoneOfASittingBefore() {
    db().exec("delete from udeMienThi");
    const QString unit = firstUnit();
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const QString student = studentsIn(kFirstYear).first();
    type({student}, "KD01", 2);
    qint64 exam = 0;
    const auto seat = [&] {
      grades::DangKyThiLai({student}, unit, grades::Repetition::Retake);
      ListChanges list{.written = {{{}, {.student = student, .room = "A"}}}};
      exam = saveClassExam({kFirstYear, unit, "KD02", {}, exam}, list, ListDuty::All);
    };
    const auto enter = [&](const char* column, double mark) {
      RoomEdits edits;
      edits.marks += grades::MarkEdit{student, column, mark};
      storeRoomMarks(exam, {.sheet = MarkedSubject::Sheet::Formula, .code = unit, .unit = unit}, edits);
    };
    seat();
    QVERIFY_THROWS_EXCEPTION(WouldReplace, enter("KD01", 6));
    enter("KD02", 3);
    seat();  // he failed again
    QVERIFY_THROWS_EXCEPTION(WouldReplace, enter("KD02", 6));
  }

  /// They come back in the old order of rows, where a column that is pasted by code would go to others.
  void codesThatWereDealtAnewWaitForTheirReader() {
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(3);
    db().exec("update udeKhoaThiCT set Phach = SBD");
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    window.findChild<QRadioButton*>("optPhach")->click();
    const auto paste = [&](const char* marks) {
      window.grid().setCurrentCell(1, "KD01");
      QGuiApplication::clipboard()->setText(marks);
      window.grid().paste();
      const RoomSheet sheet = loadRoomSheet({.code = unit, .unit = unit}, students);
      QString stored;
      for (const QString& student : students)
        stored += QString::number(sheet.lines[student].marks.value("KD01"));
      return stored;
    };
    window.hide();
    db().exec("update udeKhoaThiCT set Phach = (SBD + 1) % 3 + 1 where phong = 'A101'");
    for (int i = 0; i < 2; ++i) {  // the second time only a mark is new
      window.show();
      QCOMPARE(paste("4\n5\n6"), "000");
      window.hide();
      db().exec("update udediem10101 set diem = diem");
    }
    window.show();
    window.DoToolBar("refresh");
    paste("4\n5\n6");  // which tells that the rows have changed places
    QCOMPARE(paste("4\n5\n6"), "645");
  }

  void anExaminersCodesBecomeNoMarks_data() {
    QTest::addColumn<int>("people");
    QTest::addColumn<QString>("marks");
    QTest::newRow("a room") << 12 << "498765498765";
    QTest::newRow("a retake") << 2 << "65";
  }
  /// The window opens by numbers, with the cursor on the marks.
  void anExaminersCodesBecomeNoMarks() {
    QFETCH(int, people);
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(people);
    db().exec("update udeKhoaThiCT set Phach = ? - cast(SBD as int)", {people + 1});
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    QString list;
    for (int code = 1; code <= people; ++code) list += QString("%1\t%2\n").arg(code).arg(code % 6 + 4);
    const auto stored = [&] {
      const RoomSheet sheet = loadRoomSheet({.code = unit, .unit = unit}, students);
      QString marks;
      for (const QString& student : students)
        for (const auto& [column, mark] : sheet.lines[student].marks.asKeyValueRange())
          if (column == "KD01") marks += QString::number(mark);
      return marks;
    };
    QGuiApplication::clipboard()->setText(list);
    window.grid().paste();
    QCOMPARE(stored(), "");
    grab(window, "exam-marks-codes");
    window.findChild<QRadioButton*>("optPhach")->click();
    QCOMPARE(window.grid().columnAt(window.grid().currentColumn()).key, "KD01");
    window.grid().paste();
    QTEST(stored(), "marks");
  }

  void anotherFacultysCandidatesKeepTheirPlaces_data() {
    QTest::addColumn<bool>("byCode");
    QTest::addColumn<QString>("columns");
    QTest::addColumn<QString>("marks");
    QTest::addColumn<QString>("stored");  // of the second, fourth and fifth, who are the clerk's own
    QTest::newRow("marks") << true << "KD01"
                           << "5 6 7 8 9 10"
                           << "6 8 9";
    QTest::newRow("marks, the last one was absent") << true << "KD01"
                                                    << "5 6 7 8 9 "
                                                    << "6 8 9";
    QTest::newRow("marks of his own alone") << true << "KD01"
                                            << "6 8 9"
                                            << "0 0 0";
    QTest::newRow("codes") << true << "mahs KD01"
                           << "5 6 7 8 9 10"
                           << "6 8 9";
    QTest::newRow("numbers and names") << false << "mahs hoten ngaysinh KD98 KD01"
                                       << "5 6 7 8 9 10"
                                       << "6 8 9";
  }
  /// The clerk pastes an examiner's list of the whole room.
  void anotherFacultysCandidatesKeepTheirPlaces() {
    QFETCH(bool, byCode);
    QFETCH(QString, columns);
    QFETCH(QString, marks);
    QFETCH(QString, stored);
    Answers answers;
    const QString unit = firstUnit();
    db().exec("delete from udeMienThi");
    for (const char* table : {"udediem10101", "udediem10202"})
      db().exec(QString("delete from %1 where mahp = ?").arg(table), {unit});
    const QStringList own = studentsIn(kFirstYear).first(3), others = studentsIn(kOtherFaculty).first(3),
                      seated{others[0], own[0], others[1], own[1], own[2], others[2]};
    QList<Numbered> numbered;
    for (const QString& one : seated) numbered += {one, QString("T%1").arg(numbered.size() + 1)};
    const qint64 round = addRound({kFirstYear, kOtherFaculty});
    placeInRoom({round, {unit}}, numbered, {"A101"});
    db().exec(
        "update udeKhoaThiCT set Phach = 70 + cast(substring(SBD, 2, 1) as int), Ghichu = 'x' "
        "where maKT = ?",
        {round});
    const MarkedSubject subject{.code = unit, .unit = unit};
    RoomEdits before;
    for (const QString& one : others) before.marks += {one, "KD01", 2};
    storeRoomMarks(round, subject, before);

    const auto openRoom = [&](udeDiemNhapPhongThi& window) {
      open(window);
      pick(window, "cboKhoa", "Thi thử");
      if (byCode) window.findChild<QRadioButton*>("optPhach")->click();
    };
    udeDiemNhapPhongThi office;
    openRoom(office);
    QStringList list;
    for (const QString& mark : marks.split(' ')) {
      QStringList line;
      for (const QString& column : columns.split(' '))
        line += office.grid().text(int(list.size()) + 1, column);
      line.last() = mark;
      list += line.join('\t');
    }

    logInAs("GIAOVU1");
    udeDiemNhapPhongThi window;
    openRoom(window);
    grid::Grid& sheet = window.grid();
    QVERIFY(sheet.title().endsWith(kOnlyPlaces));
    QCOMPARE(grid::shownKeys(sheet), own);
    for (const int row : {1, 3, 6})
      for (int column = 3; column <= sheet.columnCount(); ++column) QCOMPARE(sheet.text(row, column), "");
    QCOMPARE(sheet.text(6, 1) + ' ' + sheet.text(6, 2), byCode ? "6 76" : "6 T6");
    if (!byCode) sheet.setCurrentCell(1, "mahs");
    QGuiApplication::clipboard()->setText(list.join('\n') + '\n');
    sheet.paste();
    grab(window, QString("exam-marks-two-faculties-%1").arg(QTest::currentDataTag()).replace(' ', '-'));
    const RoomSheet now = loadRoomSheet(subject, seated);
    const auto markOf = [&](const QString& one) { return QString::number(now.lines[one].marks["KD01"]); };
    QCOMPARE(markOf(own[0]) + ' ' + markOf(own[1]) + ' ' + markOf(own[2]), stored);
    for (const QString& one : others) QCOMPARE(markOf(one), "2");

    // The first gets a new code meanwhile, and stands last in the examiner's next list.
    db().exec("update udeKhoaThiCT set Phach = 77 where mahs = ?", {others[0]});
    window.hide();
    window.show();
    QCOMPARE(sheet.text(1, "mahs"), byCode ? "72" : "T1");

    // Nobody has a code yet. She has typed what her first one has, and pastes a list of her others.
    db().exec("update udeKhoaThiCT set Phach = 0 where maKT = ?", {round});
    udeDiemNhapPhongThi later;
    openRoom(later);
    later.grid().setCurrentCell(3, "KD01");
    QGuiApplication::clipboard()->setText("1\n2\n");
    later.grid().paste();
    QCOMPARE(later.grid().rowKey(3) + later.grid().rowKey(4), own[1]);
    QCOMPARE(loadRoomSheet(subject, own).lines[own[1]].marks["KD01"], now.lines[own[1]].marks["KD01"]);
    QVERIFY(later.findChild<QLabel*>("halt")->text().startsWith("Danh sách copy có thể thiếu"));
  }

  void pastedCodesAreNoNumbers_data() {
    QTest::addColumn<bool>("byCode");
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("marks");  // of A and B, who have the numbers 1 and 2 and the codes 2 and 1
    QTest::newRow("numbers") << false << "SBD|Thi lần 1\n1|7\n2|8"
                             << "7 8";
    QTest::newRow("codes") << true << "Số phách|Thi lần 1\n1|7\n2|8"
                           << "8 7";
    QTest::newRow("codes for numbers") << false << "Số phách|Thi lần 1\n1|7\n2|8"
                                       << "";
    QTest::newRow("numbers for codes") << true << "SBD|Thi lần 1\n1|7\n2|8"
                                       << "";
    QTest::newRow("numbers beside codes") << false << "Phách|SBD|Thi lần 1\n1|2|7\n2|1|8"
                                          << "8 7";
    QTest::newRow("codes beside numbers") << true << "SBD|Phách|Thi lần 1\n1|2|7\n2|1|8"
                                          << "7 8";
    QTest::newRow("codes beside names") << false << "Phách|Họ và tên|Thi lần 1\n1|B|7\n2|A|8"
                                        << "8 7";
  }
  void pastedCodesAreNoNumbers() {
    QFETCH(bool, byCode);
    QFETCH(QString, file);
    QFETCH(QString, marks);
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(2);
    for (const int i : {0, 1})
      db().exec("update udeHoSoSV set Hoten = ? where mahs = ?", {i == 0 ? "A" : "B", students[i]});
    db().exec("update udeKhoaThiCT set Phach = 3 - cast(SBD as int)");
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    if (byCode) window.findChild<QRadioButton*>("optPhach")->click();
    tmClipImport import(window.grid());
    QList<QStringList> lines;
    for (const QString& line : file.split('\n')) lines += line.split('|');
    const QString refusal = refusalOf([&] { import.load(lines); });
    QCOMPARE(refusal.contains("đang hiện theo"), marks.isEmpty());
    if (marks.isEmpty()) return;
    answers.give(true);
    import.update();
    const RoomSheet sheet = loadRoomSheet({.code = unit, .unit = unit}, students);
    QCOMPARE(QString("%1 %2")
                 .arg(sheet.lines[students[0]].marks["KD01"])
                 .arg(sheet.lines[students[1]].marks["KD01"]),
             marks);
  }

  void aListThatComesBackLeavesTheSheetsOwnAverages_data() {
    QTest::addColumn<bool>("byCode");
    QTest::newRow("numbers") << false;
    QTest::newRow("codes") << true;
  }
  /// One has sat the retake since, one has a final mark that the list lacks, and one had no exam mark to get.
  void aListThatComesBackLeavesTheSheetsOwnAverages() {
    QFETCH(bool, byCode);
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(3);
    db().exec("update udeKhoaThiCT set Phach = cast(SBD as int)");
    type(students, "KD01", 2);
    type(students.first(1), "KD02", 8);
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    if (byCode) window.findChild<QRadioButton*>("optPhach")->click();
    window.grid().editCell(2, "KD10", "5");
    importInto(window.grid(),
               {{"1", "6", "2", "3.6", "3.6"}, {"2", "6", "2", "", ""}, {"3", "6", "", "", "7"}},
               {"mahs", "KD98", "KD01", "KD99", "KD10"});
    QCOMPARE(finalMark(students[0], unit), 7.2);
    QCOMPARE(finalMark(students[1], unit), 5.0);
    QCOMPARE(finalMark(students[2], unit), 7.0);
    QCOMPARE(answers.shown.size(), 1);
    QVERIFY(answers.shown[0].endsWith(byCode ? "): số phách 1" : "): " + GetHoSoSV(students[0]).name));
  }

  /// Tests are locked by then, and one of the candidates is banned from the exam that he has sat.
  void whatStandsInARoomsListIsNoEntry() {
    Answers answers;
    const QString unit = firstUnit();
    const QStringList students = seatedStudents(2);
    type(students, "KD01", 2);
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, 'KD98', 1, 1)",
              {kFirstYear, unit});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)", {students[1], unit});
    logInAs("DAOTAO");
    udeDiemNhapPhongThi window;
    open(window);
    pick(window, "cboKhoa", "Thi thử");
    importInto(window.grid(), {{"1", "6", "7"}, {"2", "6", "2"}}, {"mahs", "KD98", "KD01"});
    QCOMPARE(finalMark(students[0], unit), 6.6);

    db().exec("delete from udeDiemLock");
    type(students.first(1), "KD98", 9);  // by a colleague, while he looks at the file
    importInto(window.grid(), {{"1", "6", "8"}}, {"mahs", "KD98", "KD01"});
    QCOMPARE(finalMark(students[0], unit), 8.4);
    QCOMPARE(answers.shown, QStringList());
  }

  /// Nobody has to tick that it was held.
  void marksWaitForTheLatestRoundThatWasHeld() {
    Answers answers;
    db().exec("delete from udeMienThi");
    db().exec("delete from udeKhoaThi");
    const QStringList students = studentsIn(kFirstYear);
    for (const int day : {-30, -1, 7}) {
      const qint64 round = addRound();
      db().exec("update udeKhoaThi set ngaythi = ? where ID = ?", {kSmallSchoolDay.addDays(day), round});
      placeInRoom({round, {firstUnit()}}, {{students[day == -1 ? 1 : 0], "1"}}, {"A101"});
      if (day == -30) hold(round);
    }
    udeDiemNhapPhongThi window;
    QCOMPARE(window.grid().rowKey(1), students[1]);
  }

  void everyPaperShowsTheCandidates_data() {
    QTest::addColumn<QString>("round");
    QTest::addColumn<QString>("subject");
    QTest::newRow("unit") << "Thi kết thúc học phần, đợt 1"
                          << "";
    QTest::newRow("graduation") << "Thi tốt nghiệp"
                                << "2";
    QTest::newRow("entrance") << "Thi tuyển sinh"
                              << "Diem1";
  }
  void everyPaperShowsTheCandidates() {
    QFETCH(QString, round);
    QFETCH(QString, subject);
    Answers answers;
    db().exec("delete from udeMienThi");  // everybody comes
    db().exec("update udeHoSoSV set luu = 0");
    std::unique_ptr<QWidget> preview;
    const QScopedValueRollback<decltype(ShowChildForm)> shown(ShowChildForm,
                                                              [&](QWidget* one) { preview.reset(one); });
    QL_udePhongThi window;
    open(window);
    pick(window, "cboKhoa", round);
    if (!subject.isEmpty()) pick(window, "cboMon", subject);
    const auto printed = [&](const QString& tool) {
      preview.reset();
      window.DoToolBar(tool);
      if (!preview) return QStringList();
      const report::Document& document = static_cast<report::Preview&>(*preview).document();
      pages::grab(document, QString("exam-%1-%2").arg(QTest::currentDataTag(), tool), 1);
      return pages::texts(document);
    };
    const grid::Grid& list = window.candidates();
    const QString number = list.text(list.rowCount(), "mahs"), code = list.text(list.rowCount(), "SoPhach");
    QVERIFY(!number.isEmpty() && !code.isEmpty());
    for (const char* tool : {"indan", "in3", "in", "in1", "theduthi", "sosanh", "inphach"})
      QVERIFY2(printed(tool).join(' ').contains(number), tool);
    window.findChild<QCheckBox*>("chkTui")->click();  // all envelopes
    const QStringList marks = printed("inphachdiem");
    QVERIFY(marks.contains(code) && !marks.contains(number));
    QCOMPARE(answers.shown, QStringList());
  }

  void numbersAndCodesInDifferentHands() {
    Answers answers;
    SetConfig("tachquyenlamdanhsachthi", "1");
    db().exec("delete from udeMienThi");
    db().exec("update udeHoSoSV set luu = 0");
    ude_DKDT eligible({"lo", kFirstYear});
    open(eligible);
    pick(eligible, "cboHocPhan", eligible.findChild<ui::ComboList*>("cboHocPhan")->items().first().key);
    grab(eligible, "exam-eligible");
    eligible.grid().setCurrentCell(1, "KD10");  // nobody sits an average
    answers.expectError("Chọn cột để xếp phòng thi");
    eligible.DoToolBar("xepphong");
    eligible.grid().setCurrentCell(1, "KD02");
    eligible.DoToolBar("xepphong");
    auto* numbers = eligible.findChildren<TaoKhoathi*>().last();
    numbers->grid().editCell(1, "Phong", "A101");
    numbers->DoToolBar("phach");
    numbers->DoToolBar("save");
    const Exam exam = *findExam(db().value("select max(ID) from udeKhoaThi").integer());
    QCOMPARE(candidatesOf(exam.id, exam.unit).size(), eligible.grid().rowCount());
    QCOMPARE(candidatesOf(exam.id, exam.unit).last().code, 0);

    eligible.DoToolBar("xepphongphach");
    auto* codes = eligible.findChildren<TaoKhoathi*>().last();
    QVERIFY(!codes->grid().editCell(1, "Phong", "A102"));
    codes->DoToolBar("phach");
    codes->DoToolBar("save");
    QCOMPARE(candidatesOf(exam.id, exam.unit, {"A101"}).last().code, eligible.grid().rowCount());
  }

  void aCodeOnAPaperStaysWhenSomebodyJoinsTheList() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QStringList students = studentsIn(kFirstYear).first(4);
    const ClassExamKey key{kFirstYear, firstUnit(), "KD02"};
    TaoKhoathi first({students.last(3), kFirstYear, key.unit, key.column});
    grid::Grid& list = first.grid();
    list.editCell(1, "Phong", "A101");
    list.editCell(3, "Phong", "A102");
    first.DoToolBar("save");

    TaoKhoathi second({students, kFirstYear, key.unit, key.column});
    second.DoToolBar("xem");
    grid::Grid& joined = second.grid();
    const auto codes = [&] {
      QString all;
      for (int row = 1; row <= joined.rowCount(); ++row) all += joined.text(row, "SoPhach");
      return all;
    };
    QCOMPARE(codes(), "4123");
    joined.editCell(1, "SoPhach", "");
    second.DoToolBar("phach");
    QCOMPARE(codes(), "4123");
    answers.give(false);
    second.DoToolBar("phach");
    QCOMPARE(codes(), "4123");
    answers.give(true);
    second.DoToolBar("phach");
    QCOMPARE(codes(), "1234");
  }

  void plansExams() {
    Answers answers;
    udeKehoach_thi window;
    open(window);
    grid::Grid& plan = window.grid();
    QVERIFY(plan.rowCount() > 2);
    plan.editCells({{2, "chon", "1"}, {2, "ngaythi", "15/01/2026"}});
    window.DoToolBar("save");
    QCOMPARE(answers.shown, QStringList{"Cần nhập thông tin nhóm."});
    window.findChild<QComboBox*>("CboNhom")->setEditText("Đợt 9");
    grab(window, "exam-plan");
    window.DoToolBar("save");
    window.DoToolBar("open1");
    QCOMPARE(plan.rowCount(), 1);
    QCOMPARE(plan.text(1, "ngaythi"), "15/01/2026");

    plan.editCell(1, "ghichu", "sáng");
    db().exec("delete from udeKhoaThi");
    answers.expectError("vừa bị xóa ở máy khác");
    window.DoToolBar("save");
    grab(window, "exam-plan-deleted");
    QCOMPARE(plan.text(1, "ngaythi") + plan.text(1, "ghichu"), "");
    window.DoToolBar("save");
    QVERIFY(db().query("select ID from udeKhoaThi").isEmpty());
  }

  void designsAList() {
    Answers answers;
    QL_udeTaoDanhSach window;
    open(window);
    pick(window, "cboMau", "Danh sách dự thi");
    grid::Grid& columns = window.columns();
    answers.give("Mẫu mới");
    window.DoToolBar("them");
    QTest::mouseClick(columns.viewport(), Qt::LeftButton, {}, columns.cellRect(2, "sbd").center());
    grab(window, "exam-template");
    window.DoToolBar("xem");
    const int id = window.findChild<ui::ComboList*>("cboMau")->currentNumber();
    QStringList printed;
    for (const ListTemplate::Column& column : LoadMauDS(id).columns)
      if (column.printed) printed += column.caption;
    QCOMPARE(printed.join('|'), "STT|SBD|Mã SV|Lớp|Họ và tên|Ngày sinh|Số tờ|Điểm|Ký tên|Ghi chú");
    answers.give(true);
    window.DoToolBar("del");
    QVERIFY(db().query("select * from udeMauInDanhSach where IDmau = ?", {id}).isEmpty());
  }

  void whoChoosesAnotherTemplateSavesTheOneThatHeRenamed() {
    Answers answers;
    QL_udeTaoDanhSach window;
    open(window);
    answers.give("Mẫu mới");
    window.DoToolBar("them");
    const int id = window.findChild<ui::ComboList*>("cboMau")->currentNumber();
    const QList<QLineEdit*> boxes = window.findChildren<QLineEdit*>();
    QLineEdit* name = *std::ranges::find(boxes, "Mẫu mới", &QLineEdit::text);
    name->selectAll();
    QTest::keyClicks(name, "Mau khac");
    answers.give(true);
    pick(window, "cboMau", "Danh sách dự thi");
    QCOMPARE(name->text(), "Danh sách dự thi");
    QCOMPARE(db().value("select tenThe from udemauIn where ID = ?", {id}).text(), "Mau khac");
  }

  void printOptionsKeepWhatWasTypedOnEveryTab() {
    udeInThiTN dialog(true);
    dialog.show();
    auto* signer = dialog.findChild<QLineEdit*>("tnNguoiKy");
    QTest::keyClicks(signer, "An");
    dialog.findChild<QTabBar*>()->setCurrentIndex(3);
    signer->selectAll();
    QTest::keyClicks(signer, "Binh");
    dialog.findChild<QRadioButton*>()->click();
    dialog.luuIn();
    grab(dialog, "exam-print-options");
    QCOMPARE(GetConfig("TNtnNguoiKy") + GetConfig("TNtnNguoiKy4"), "AnBinh");
    QVERIFY(loadCodeOptions().random);
  }

  void aFacultyKeepsOnlyTheTextsThatItTyped() {
    const auto texts = [](const char* account) {
      logInAs(account);
      const PrintOptions options = loadPrintOptions(false, Paper::List);
      return options.coi1 + '|' + options.tnNguoiKy;
    };
    logInAs("GIAOVU1");
    udeInThiTN dialog;
    dialog.findChild<QLineEdit*>("coi1")->selectAll();
    QTest::keyClicks(dialog.findChild<QLineEdit*>("coi1"), "An");
    SetConfig("tnNguoiKy", "Binh");  // the office, meanwhile
    dialog.luuIn();
    QCOMPARE(texts("GIAOVU1"), "An|Binh");
    QCOMPARE(texts("DAOTAO"), "Cán bộ coi thi 1|Binh");
  }
};

QTEST_MAIN(ExamWindows)
#include "tst_examwindows.moc"
