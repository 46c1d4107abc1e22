#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QtTest>

#include "grid/listing.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/grades/register/absences.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/importing.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/exams/register/eligibilitylist.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/register/registerstatistics.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/printing/reportpreview.h"

using grades::Process;
using grades::RegisterEntry;
using grades::Repetition;

Q_DECLARE_METATYPE(Process)

class Register : public QObject {
  Q_OBJECT

  TreeChoice class_;
  QStringList students_;
  QString unit_, otherUnit_;  ///< of the running term, with 30 periods of theory and 20 of practice

  RegisterEntry stored(int student, const QString& unit = {}) const {
    return grades::StudyRegister({students_[student]})
        .entry(students_[student], unit.isEmpty() ? unit_ : unit);
  }
  void change(int student, const QString& unit, const std::function<void(RegisterEntry&)>& how) {
    grades::saveRegister({{students_[student], unit, how}});
  }
  void join(int student, const QString& group) {
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, students_[student]});
  }
  void pay(int student, const QString& item) {
    db().exec("insert into udeChiTietHP (mahs, Khoan, sotien) values (?, ?, 1000)",
              {students_[student], item});
  }
  void useClass(const char* pattern) {
    class_ = {"lo", db().value("select min(Malop) from udeLop where Malop like ?", {pattern}).text(),
              "Lớp thử"};
    students_ = codesOf(listStudents(class_.code));
    const QList<exams::StudiedUnit> units = exams::plannedUnits(class_.code, grades::Period::term(3));
    unit_ = units[0].code;
    otherUnit_ = units[1].code;
    db().exec("update udeHocPhan set lythuyet = 30, thuchanh = 20 where mahp = ?", {unit_});
    db().exec("update udeHocPhan set lythuyet = 100, thuchanh = 0 where mahp = ?", {otherUnit_});
    db().exec("delete from udeMienThi where mahs like ?", {class_.code + '%'});
  }
  static void show(QWidget& window, const char* name) {
    window.resize(1100, 560);
    window.show();
    grab(window, name);
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    gListChoice = {};
    useClass("1010124A%");
  }

  /// Whoever failed all tests that his group has written isn't saved by those of his class.
  void aStudyGroupHasItsOwnTests() {
    db().exec("update udeDonvi set Quydinhmoi = 1");
    db().exec("delete from udediem10101 where mahp = ?", {unit_});
    const auto mark = [&](const QString& student, const char* column, int lan, double mark) {
      db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                {student, unit_, column, lan, mark});
    };
    const QString group = unit_ + "2599", failed = students_[0],
                  fellow = codesOf(listStudents("1010125A")).first();
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'nhom')", {group});
    for (const QString& member : {failed, fellow})
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, member});
    for (const auto& [student, value] : {std::pair(failed, 3), {fellow, 3}, {students_[1], 8}}) {
      mark(student, "KDZZ0", 4, value);
      mark(student, "KD98", 98, value);
    }
    mark(students_[1], "KDZZ1", 4, 8);
    QCOMPARE(exams::notEligible(unit_, {failed, students_[1]}), QSet{failed});
    mark(fellow, "KDZZ1", 4, 3);
    QCOMPARE(exams::notEligible(unit_, {failed}), QSet<QString>());
  }

  void fixedLimits_data() {
    QTest::addColumn<int>("theory");
    QTest::addColumn<int>("practice");
    QTest::addColumn<Process>("state");
    QTest::newRow("20 %") << 6 << 0 << Process::Normal;
    QTest::newRow("30 %") << 9 << 0 << Process::Banned;
    QTest::newRow("33 %") << 10 << 0 << Process::Restudied;
    QTest::newRow("one period of practice") << 0 << 1 << Process::Banned;
    QTest::newRow("20 % of practice") << 0 << 4 << Process::Restudied;
    QTest::newRow("the ban is tested first") << 11 << 2 << Process::Banned;
  }
  void fixedLimits() {
    QFETCH(int, theory);
    QFETCH(int, practice);
    QTEST(*exams::stateByAbsences({.theoryExcused = theory, .practiceExcused = practice}, {30, 20}), "state");
  }

  void correctedAbsencesLeaveOneDecision() {
    useClass("1010324Z33");
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    window.grid().editCell(1, "VangLT", "10");
    QVERIFY(window.grid().isChecked(1, "hl"));
    window.grid().editCell(1, "VangLT", "9");
    answers.expectError("số nguyên");
    window.grid().editCell(1, "VangLT", "-2");
    window.DoToolBar("save");
    QCOMPARE(stored(0).state, Process::Banned);
    QCOMPARE(stored(0).absences.theoryExcused, 9);
  }

  void missedPeriodsEndNoStudyThatHasBegun() {
    useClass("1010324Z33");
    grades::DangKyThiLai({students_[0]}, unit_, Repetition::Restudy);
    pay(0, unit_ + '2');
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    for (const auto& [periods, state] :
         {std::pair("9", Process::Banned), {"10", Process::Banned}, {"2", Process::Normal}}) {
      window.grid().editCell(1, "VangLT", periods);
      window.DoToolBar("save");
      QCOMPARE(stored(0).state, state);
      QVERIFY(stored(0).restudy);
    }
  }

  void whatWasMissedInAStudyGroupIsShownAndKept() {
    const QString group = unit_ + "2599";
    join(0, group);
    change(0, unit_, [](RegisterEntry& entry) { entry.absences.theoryExcused = 1; });
    change(0, group, [](RegisterEntry& entry) { entry.absences.theoryExcused = 30; });
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    QCOMPARE(window.grid().text(1, "VangLT"), "31");
    QVERIFY(!window.grid().editCell(1, "VangLT", "2"));
    window.grid().editCell(1, "gc", "Ốm");
    window.DoToolBar("save");
    QCOMPARE(stored(0).absences.theoryExcused, 1);
    window.resize(1300, 300);
    grab(window, "register-in-group");
    window.grid().editCell(1, "VangLT", "33");  // the class's share is kept here
    window.DoToolBar("save");
    QCOMPARE(stored(0).absences.theoryExcused, 3);
    QCOMPARE(stored(0, group).absences.theoryExcused, 30);
    QCOMPARE(grades::UnitSheet(unit_, {}, {students_[0]}).line(students_[0]).missed.total(), 33);
  }

  /// It was exported before the roll was taken or corrected, and comes back for a note in it.
  void anOldListLowersNoSumOfTheRollUnasked() {
    useClass("1010324Z33");
    const auto take = [&](int student, const char* kind, int periods) {
      db().exec("insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) values (?, ?, ?, 1, ?, ?)",
                {students_[student], unit_, QDate(2025, 11, 3), kind, periods});
    };
    take(0, "PLT", 8);
    take(1, "PTH", 5);
    take(2, "PLT", 12);
    grades::CapNhatTietVang(students_.first(3), unit_);
    change(0, unit_, [](RegisterEntry& entry) {
      entry.state = Process::Banned;
      entry.absences.theoryExcused = 9;
    });
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    const auto import = [&](const QStringList& theory) {
      QList<QStringList> lines;
      for (const QString& periods : theory)
        lines.append(QStringList{window.grid().text(int(lines.size()) + 1, "mahs"), periods, "0", "Ốm"});
      importInto(window.grid(), lines, {"mahs", "VangLT", "VangTH", "gc"});
      window.DoToolBar("save");
    };
    answers.give(false);
    import({"2", "5", "8"});
    const auto nameOf = [&](int student) { return '\n' + GetHoSoSV(students_[student]).name; };
    QCOMPARE(answers.shown.join('|').section('\n', 1, -2).prepend('\n'),
             nameOf(0) + ": LT 9 → 2" + nameOf(1) + ": TH 5 → 0" + nameOf(2) + ": LT 12 → 8");
    QCOMPARE(stored(0), (RegisterEntry{Process::Banned, {9}, "Ốm"}));
    QCOMPARE(stored(1), (RegisterEntry{Process::Normal, {0, 0, 5}, "Ốm"}));
    QCOMPARE(stored(2), (RegisterEntry{Process::Normal, {12}, "Ốm"}));  // not banned for 8 periods
    import({"8"});                                                      // as the roll has it
    answers.give(true);
    import({"2"});
    QCOMPARE(stored(0), (RegisterEntry{Process::Normal, {2}, "Ốm"}));
  }

  /// General education, of which its teacher's list has a part of the class, or an elective.
  void aColumnMayLackWhoDoesNotTakeTheUnit() {
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {unit_});
    db().exec("update udeHoSoSV set btvh = case mahs when ? then 0 else 1 end", {students_[1]});
    change(2, otherUnit_, [](RegisterEntry& entry) { entry.state = Process::Exempt; });
    Answers answers;
    udeCamThi window(class_);
    grid::Grid& list = window.grid();
    const auto paste = [&] {
      list.setCurrentCell(1, "VangLTK");
      QGuiApplication::clipboard()->setText("1\n2\n3");
      list.paste();
      return list.text(2, "VangLTK");
    };
    for (const auto& [unit, row] : {std::pair(unit_, 2), {otherUnit_, 3}}) {
      chooseIn(window, "cboHocPhan", unit);
      QCOMPARE(paste(), "");
      QVERIFY(list.viewport()->findChild<QLabel*>("halt")->text().contains(
          "có thể thiếu " + list.text(row, "hoten") + ", nên"));
    }
    db().exec("update udeHoSoSV set btvh = null");  // nobody has told yet who takes it
    chooseIn(window, "cboHocPhan", unit_);
    QCOMPARE(paste(), "2");
  }

  void savingKeepsFeesAndWhatOthersStored() {
    const grades::Registration fee{2, 50000, QDate(2025, 11, 3), {}};
    change(0, unit_, [&](RegisterEntry& entry) { entry.retake = fee; });
    grades::DangKyThiLai({students_[1]}, unit_, Repetition::Restudy);
    pay(1, unit_ + '2');
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    change(0, unit_,
           [](RegisterEntry& entry) { entry.absences.practiceUnexcused = 3; });  // the teacher, meanwhile

    window.grid().editCell(1, "mt", "1");
    window.grid().editCell(1, "ct", "1");
    window.grid().editCell(1, "gc", "Ốm");
    QVERIFY(window.grid().editCell(2, "kt", "1"));
    answers.give(false);  // the re-study is paid for
    QVERIFY(!window.grid().editCell(2, "hl", "0"));
    window.DoToolBar("save");
    show(window, "register");
    QCOMPARE(stored(0), (RegisterEntry{Process::Deferred, {0, 0, 0, 3}, "Ốm", {}, {}, fee}));
    QCOMPARE(stored(1).state, Process::Banned);
    QVERIFY(stored(1).restudy && !window.hasChanges());
  }

  void clearingAColumnLeavesHiddenRows() {
    for (const int student : {0, 1})
      change(student, unit_, [](RegisterEntry& entry) { entry.state = Process::Banned; });
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    window.grid().setRowVisible(1, false);
    window.grid().setCurrentCell(2, "kt");
    window.DoToolBar("xoa");
    window.DoToolBar("save");
    QCOMPARE(stored(0).state, Process::Banned);
    QCOMPARE(stored(1).state, Process::Normal);
  }

  void sortingLeavesWhatCanBeTakenBack() {
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    grid::Grid& list = window.grid();
    QVERIFY(list.editCell(1, "kt", "1"));
    list.sort({{"mahs", true}});
    lists::countAnew(list, true);
    QCOMPARE(list.text(1, "~stt"), "1");
    QTest::keyClick(&list, Qt::Key_Z, Qt::ControlModifier);
    const int row = list.findRow(students_[0]);
    QVERIFY(!list.isChecked(row, "kt"));
    QCOMPARE(list.text(row, "~stt"), QString::number(students_.size()));
  }

  /// Whom the user himself has released stays in sight until he filters again.
  void whoIsBannedMeanwhileComesToTheFilteredList() {
    const auto ban = [](RegisterEntry& entry) { entry.state = Process::Banned; };
    for (const int student : {0, 1}) change(student, unit_, ban);
    Answers answers;
    udeCamThi window(class_);
    window.show();
    chooseIn(window, "cboHocPhan", unit_);
    window.grid().setCurrentCell(1, "kt");
    window.DoToolBar("cam");
    window.grid().editCell(1, "kt", "0");
    window.DoToolBar("save");
    window.hide();
    change(3, unit_, ban);
    window.show();
    QCOMPARE(grid::shownRows(window.grid()), QList({1, 2, 4}));
  }

  /// A colleague moves a student while the window shows him.
  void nobodyIsBannedUnderAnOldCode() {
    Answers answers;
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    const auto ban = [&](int row) {
      window.grid().editCell(row, "kt", "1");
      window.DoToolBar("save");
    };
    const QString code = window.grid().rowKey(1), other = window.grid().rowKey(2);
    db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {class_.code + "9Z", code});
    answers.expectError(code + " vừa được chuyển lớp");
    ban(1);
    ban(2);
    QVERIFY(answers.shown.value(0).contains("vừa được chuyển lớp"));
    QCOMPARE(count("udeMienThi where mahs like ?", {class_.code + '%'}), 1);
    QCOMPARE(count("udeMienThi where mahs = ?", {other}), 1);
    QVERIFY(window.grid().isChecked(window.grid().findRow(code), "kt"));  // still there, and not stored

    answers.give(false);
    window.DoToolBar("refresh");
    ban(1);
    QCOMPARE(count("udeMienThi where mahs = ? and Loai = 2", {window.grid().rowKey(1)}), 1);
  }

  void graduationExemptionsLeaveRetakes() {
    grades::DangKyThiLai({students_[0]}, "TN2", Repetition::Retake);
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", "TN");
    window.grid().editCell(1, "TN1", "1");
    window.grid().editCell(1, "GhiChu", "Bằng 2");
    window.DoToolBar("save");
    QCOMPARE(stored(0, "TN1").state, Process::Exempt);
    QCOMPARE(window.grid().text(1, "GhiChu"), "Bằng 2");
    QVERIFY(stored(0, "TN2").retake);
  }

  void onlyTheOwnClassesAndUnits() {
    QList<exams::RegisterEdit> ban{{students_[0], unit_, {}, {.state = Process::Banned}}};
    for (const char* account : {"HIEUTRUONG", "GIAOVU2", "GV10301"}) {
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, exams::saveClassRegister(class_.code, ban));
    }
    logInAs("GIAOVU1");
    exams::saveClassRegister(class_.code, ban);
    QCOMPARE(stored(0).state, Process::Banned);
  }

  void theRegisterOfWhoHasLeftIsClosed() {
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {students_[0]});
    logInAs("DAOTAO");
    udeCamThi window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    QVERIFY(!window.grid().editCell(1, "kt", "1"));
    QVERIFY(window.grid().editCell(2, "kt", "1"));
    window.DoToolBar("save");
    QCOMPARE(stored(1).state, Process::Banned);
    QList<exams::RegisterEdit> ban{{students_[0], unit_, {}, {.state = Process::Banned}}};
    QVERIFY_THROWS_EXCEPTION(Refusal, exams::saveClassRegister(class_.code, ban));
  }

  void eachUnitIsJudgedByItsOwnPeriods() {
    db().exec("update udediem10101 set diem = 8 where mahs like ? and mahp in (?, ?)",
              {class_.code + '%', unit_, otherUnit_});
    for (const QString& unit : {unit_, otherUnit_})
      change(0, unit, [](RegisterEntry& entry) { entry.absences.theoryUnexcused = 9; });
    join(1, unit_ + "2501");
    change(1, unit_ + "2501", [](RegisterEntry& entry) { entry.absences.practiceExcused = 1; });
    change(2, unit_, [](RegisterEntry& entry) { entry.state = Process::Deferred; });
    const qint64 written = db().lastWrite("udeMienThi") + db().lastWrite("udediem10101");
    ude_DKDT window(class_);
    grid::Grid& list = window.grid();
    show(window, "eligibility");
    const int first = list.findRow(students_[0]), second = list.findRow(students_[0], first + 1);
    QCOMPARE(list.text(first, "kq"), "Học lại (30%LT; )");
    QCOMPARE(list.text(second, "DK"), "Đủ điều kiện dự thi");
    QCOMPARE(list.text(first + 1, "kq"), "Học lại (05%TH;)");  // missed in the study group
    chooseIn(window, "cboDkien", "1");
    QVERIFY(!list.isRowVisible(first + 2));
    QCOMPARE(list.text(first + 3, "~stt"), "1");
    QCOMPARE(db().lastWrite("udeMienThi") + db().lastWrite("udediem10101"), written);
    const QString gone = list.rowKey(first + 3);
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {gone});
    window.DoToolBar("load");
    QVERIFY(!list.isRowVisible(list.findRow(gone)));
    db().exec("update udeHoSoSV set luu = 0 where mahs = ?", {gone});

    // Only those who are shown go into the register, whatever is chosen in the tree by now.
    gListChoice.classes = {"1020124A21"};
    chooseIn(window, "cboHocPhan", unit_);
    chooseIn(window, "cboDkien", "2");
    Answers answers;
    answers.give(true);
    window.DoToolBar("kxthilai");
    QVERIFY(stored(0).retake && stored(1).retake && !stored(3).retake);
    QCOMPARE(stored(0).absences.theory(), 9);
    window.findChild<QCheckBox*>("bmCheck1")->click();
    QCOMPARE(GetConfig(absenceSetting(class_.code)), "0");
    QVERIFY(!list.isRowVisible(1));
    logInAs("DAOTAO");  // it holds for all classes of the level
    ude_DKDT locked(class_);
    auto* counts = locked.findChild<QCheckBox*>("bmCheck1");
    QVERIFY(!counts->isEnabled());
    SetConfig(absenceSetting(class_.code), "1");
    locked.DoToolBar("load");
    QVERIFY(counts->isChecked());
  }

  void studentsCountWithinTheirUnitWhateverIsHidden() {
    change(1, unit_, [](RegisterEntry& entry) { entry.absences.theoryUnexcused = 9; });
    ude_DKDT window(class_);
    grid::Grid& list = window.grid();
    const auto choose = [&](const char* command, int row) {
      list.setCurrentCell(row, 2);
      RunGridMenu({.grid = list, .column = 2, .rights = window.rights()}, command);
    };
    const auto numbers = [&] {
      QStringList shown;
      for (const int row : grid::shownRows(list)) shown += list.text(row, "~stt");
      return shown;
    };
    const auto heading = [&] {
      std::unique_ptr<QWidget> preview;
      const QScopedValueRollback<std::function<void(QWidget*)>> shown(
          ShowChildForm, [&](QWidget* paper) { preview.reset(paper); });
      window.DoToolBar("inbd");
      const report::Document& document = static_cast<udeRptPrev&>(*preview).document();
      pages::grab(document, "eligible");
      return document.pageText(0).contains("DANH SÁCH ĐỦ ĐIỀU KIỆN");
    };
    const QStringList all = numbers();
    QCOMPARE(all.first(4), QStringList({"1", "1", "2", "3"}));
    chooseIn(window, "cboDkien", "2");
    QCOMPARE(numbers(), QStringList({"1", "1"}));  // no heading over nobody
    chooseIn(window, "cboDkien", "1");
    QVERIFY(heading());
    choose("g_show", 1);
    show(window, "eligibility-shown-again");
    QCOMPARE(numbers(), all);
    QVERIFY(!heading());

    // What is folded or hidden by hand stays so.
    choose("g_an", 2);
    QCOMPARE(numbers(), all.first(students_.size()) + all.mid(1 + students_.size()));
    list.setFolded(1, true);
    choose("g_an", 1);
    QCOMPARE(list.text(grid::shownRows(list).first(), "~stt"), "1");
    QVERIFY(!list.isRowVisible(1) && !list.isRowVisible(3));
  }

  void whoComesIntoAHiddenUnitStandsUnderIt() {
    ude_DKDT window(class_);
    window.show();
    grid::Grid& list = window.grid();
    const int heading = list.findRow(otherUnit_);
    list.select({heading, 1, heading + int(students_.size()), 1});
    RunGridMenu({.grid = list, .column = 2, .rights = window.rights()}, "g_an");
    QVERIFY(!list.isRowVisible(heading));
    window.hide();
    const QString newcomer = class_.code + "9Z";
    db().exec("insert into udeHoSoSV (mahs, Hoten, stt) values (?, 'N', 99)", {newcomer});
    window.show();
    const QList<int> shown = grid::shownRows(list);
    const int row = list.findRow(newcomer, list.findRow(newcomer) + 1);
    QCOMPARE(list.rowKey(shown.value(shown.indexOf(row) - 1)), otherUnit_);
    QCOMPARE(list.text(row, "~stt"), "1");
  }

  /// Also those who missed too much by today's hours.
  void whoHasPassedNeedntStudyAgain() {
    const QString unit = exams::plannedUnits(class_.code, grades::Period::term(1)).first().code;
    db().exec(
        "update udediem10101 set diem = case when mahs = ? then 2 else 8 end, ketqua = '' where mahp = ?",
        {students_[1], unit});
    db().exec("insert into udeMienThi (mahs, mahp, vangLT) values (?, ?, 99)", {students_[0], unit});
    ude_DKDT window(class_);
    chooseIn(window, "cboHK", "2024");
    chooseIn(window, "cboHocPhan", unit);
    QCOMPARE(window.grid().text(window.grid().findRow(students_[0]), "kq").left(9), "Học lại (");
    Answers answers;
    answers.give(true);
    window.DoToolBar("kxhoclai");
    QVERIFY(stored(1, unit).restudy);
    QCOMPARE(count("udeMienThi where mahp = ? and Loai = 3 and mahs like ?", {unit, class_.code + '%'}), 1);
    chooseIn(window, "cboDkien", "1");
    answers.expectError("đã đạt theo kết quả đã lưu");
    window.DoToolBar("kxhoclai");

    // Whoever has passed on the sheet, too, may sit the exam again.
    chooseIn(window, "cboDkien", "0");
    answers.give(true);
    window.DoToolBar("kxthilai");
    QVERIFY(!stored(0, unit).retake && stored(2, unit).retake);
  }

  void nobodyIsDueInAUnitThatHasntBegun() {
    db().exec("delete from udediem10101 where mahs like ? and mahp = ?", {class_.code + '%', unit_});
    ude_DKDT window(class_);
    chooseIn(window, "cboHocPhan", unit_);
    Answers answers;
    for (const auto& [tool, what] : {std::pair("kxhoclai", "học lại"), {"kxthilai", "thi lại"}}) {
      answers.give(false);
      window.DoToolBar(tool);
      QVERIFY2(answers.shown.last().contains(
                   QString("%1 học viên trong đó không phải %2").arg(students_.size()).arg(what)),
               qPrintable(answers.shown.last()));
    }
  }

  void statementsDontGrowWithTheClass() {
    const auto statements = [](const QString& classCode, const QString& unit) {
      exams::judgeClass(classCode, 0, unit, true);
      const qint64 before = db().statementCount();
      exams::judgeClass(classCode, 0, unit, true);
      return db().statementCount() - before;
    };
    const qint64 forAll = statements(class_.code, unit_);
    db().exec("delete from udeHoSoSV where mahs like ? and stt > 2", {class_.code + '%'});
    QCOMPARE(statements(class_.code, unit_), forAll);
  }

  void feesAreStoredAsTheyAreTyped() {
    grades::DangKyThiLai(students_.first(3), unit_, Repetition::Retake);
    change(2, unit_, [](RegisterEntry& entry) { entry.retake->fee = 70000; });
    pay(1, unit_ + '1');
    Answers answers;
    udeDiem_ThiLai window({"ko", "101", "Khoa"});
    chooseIn(window, "cboHocPhan", unit_);
    grid::Grid& list = window.grid();
    const int row = list.findRow(students_[0]);
    list.editCell(row, "lephi", "50000");
    list.editCell(row, "ngayktNop", "28/11/2025");
    list.editCell(row, "solan", "2");
    QCOMPARE(*stored(1).retake, (grades::Registration{1, 50000, {}, QDate(2025, 11, 28)}));
    QCOMPARE(stored(2).retake->fee, 70000);
    list.setCurrentCell(row, "solan");
    window.DoToolBar("copy");
    QCOMPARE(stored(2).retake->attempt, 2);
    answers.expectError("âm");
    list.editCell(row, "lephi", "-1");
    QCOMPARE(list.number(row, "lephi"), 50000);
    QVERIFY(!list.text(row, "KD98").isEmpty());
    show(window, "retakes");

    chooseIn(window, "cbo", "Đã thu");
    QVERIFY(!list.isRowVisible(row) && list.isRowVisible(row + 1));
    list.setCurrentCell(row + 1, "hoten");
    answers.give(true);
    window.DoToolBar("xoa");
    QVERIFY(stored(0).retake && !stored(1).retake);
    logInAs("KETOAN");  // may edit, but not delete
    QVERIFY_THROWS_EXCEPTION(Refusal, exams::removeRegistrations({"101", unit_}, {{.code = students_[0]}}));
  }

  void whoCancelsTakesNobodyOffARestudy() {
    grades::DangKyThiLai(students_.first(2), unit_, Repetition::Restudy);
    pay(1, unit_ + '2');
    Answers answers;
    udeDiem_ThiLai window({"lo", class_.code, "Lớp"});
    chooseIn(window, "cboHocPhan", unit_);
    window.DoToolBar("refresh1");
    window.grid().select({1, 1, window.grid().rowCount(), 1});
    answers.give(true);
    answers.give({});
    window.DoToolBar("xoa");
    QVERIFY(stored(0).restudy && stored(1).restudy);
  }

  void leavingARestudyOfAGraduationSubjectExemptsNobody() {
    grades::DangKyThiLai({students_[0]}, "TN1", Repetition::Restudy);
    const exams::RetakeList list{class_.code, "TN1", Repetition::Restudy};
    QCOMPARE(exams::loadRetakes(list).students.size(), 1);
    exams::removeRegistrations(list, {{.code = students_[0]}});
    QCOMPARE(stored(0, "TN1").state, Process::Normal);
  }

  void statistics() {
    db().exec("update udeHocPhan set heso = 3 where mahp in (?, ?)", {unit_, otherUnit_});
    grades::DangKyThiLai(students_.first(3), unit_, Repetition::Retake);
    grades::DangKyThiLai({students_[3]}, unit_ + "2599", Repetition::Retake);  // in a study group
    grades::DangKyThiLai({students_[0]}, otherUnit_, Repetition::Retake);
    pay(0, unit_ + '1');
    change(0, unit_, [](RegisterEntry& entry) { entry.absences = {3, 2, 0, 1}; });
    change(0, otherUnit_, [](RegisterEntry& entry) { entry.absences = {0, 4, 0, 0}; });

    udeTK_ThiHocLai retakes(class_);
    chooseIn(retakes, "cboHK", "Năm thứ 2");
    show(retakes, "retake-statistics");
    const grid::Grid& counts = retakes.grid();
    const int sums = students_.size() + 1;
    QCOMPARE((QStringList{counts.text(1, "Tong"), counts.text(1, "Tong1"), counts.text(sums, unit_),
                          counts.text(sums + 1, unit_), counts.text(sums + 1, "Tong"),
                          counts.text(sums + 2, "Tong1")}),
             (QStringList{"2", "1", "4", "12", "15", "1"}));

    udeCamThi_TK absences(class_);
    chooseIn(absences, "cboHK", "Học kỳ 3");
    show(absences, "absence-statistics");
    QCOMPARE(absences.grid().text(1, unit_), "5/1");
    QCOMPARE(absences.grid().text(1, "Tong3"), "9/1");
    absences.findChild<QCheckBox*>("KLT")->click();
    QCOMPARE(absences.grid().text(1, "Tong3"), "3/1");
    QCOMPARE(absences.grid().text(1, otherUnit_), "");
    // The next cohorts study the unit no longer.
    db().exec("delete from udeNganh_HocPhan where mahp = ?", {unit_});
    absences.DoToolBar("refresh");
    QCOMPARE(absences.grid().text(1, unit_), "3/1");
  }
};

QTEST_MAIN(Register)
#include "tst_register.moc"
