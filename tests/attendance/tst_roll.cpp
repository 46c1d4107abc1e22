#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QtTest>

#include "rules/administration/studygroups.h"
#include "rules/common/database.h"
#include "rules/common/lookups/absencerules.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/settings.h"
#include "rules/grades/register/studyregister.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "windows/attendance/absencerules.h"
#include "windows/attendance/attendancestatistics.h"
#include "windows/attendance/daylocks.h"
#include "windows/attendance/rollcall.h"

using namespace attendance;

namespace {

const QDate kMonday(2025, 11, 17);
const QString kMondayTheory = "N17/11/2025", kMondayPractice = "T17/11/2025";

void click(grid::Grid& grid, int row, const QString& column) {
  grid.setCurrentCell(row, column);
  grid.grab();  // only what was seen is clicked
  QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.cellRect(row, column).center());
}

}  // namespace

class TakingTheRoll : public QObject {
  Q_OBJECT

  QTemporaryDir folder_;
  TreeChoice class_;
  QStringList students_;
  Roll roll_;

  QStringList records(const QString& student) const {
    QStringList lines;
    for (const sql::Row row : db().query("select day(ngay), Ca, Loai, SoTietVang, Ghichu from udeDiemdanh "
                                         "where mahs = ? order by ngay, Ca, Loai",
                                         {student}))
      lines +=
          QStringList{row.text(0), row.text(1), row.text(2), row.text(3), row.text(4)}.join(' ').trimmed();
    return lines;
  }
  grades::Absences registered(const QString& student, const QString& key) const {
    return grades::StudyRegister({student}).entry(student, key).absences;
  }
  void miss(int student, QDate day, const char* text) {
    storeRoll(roll_, {{students_[student], {.day = day}, typedAbsence(text)}});
  }
  std::unique_ptr<udeDiemdanh> open() {
    auto window = std::make_unique<udeDiemdanh>(class_);
    window->resize(1150, 600);
    window->show();
    chooseIn(*window, "cboHocPhan", roll_.unit);
    return window;
  }

 private slots:
  void initTestCase() {
    ui::applyStyle();
    sys::setAppFolder(folder_.path());
  }

  /// A unit with practice, which the class has on Monday morning (3 periods) and afternoon (2).
  void init() {
    useSmallSchool();
    class_ = {"lo", db().value("select min(Malop) from udeLop where Malop like '1010124A%'").text(),
              "Lớp thử"};
    students_ = codesOf(listStudents(class_.code));
    roll_ = {class_.code, unitsOfTerm(class_.code, 3).first().code};
    db().exec("update udeHocPhan set thuchanh = 20 where mahp = ?", {roll_.unit});
    for (const char* table : {"udeDiemdanh", "udeMienThi", "udeDiemDanh_lock", "udeTKBCT"})
      db().exec("delete from " + QString(table));
    const sql::Value weekly = db().value(
        "select min(ID) from udeTKB where Malop = ? and mahp = ? and Tuan > 0", {class_.code, roll_.unit});
    db().execMany(
        "insert into udeTKBCT (TkbID, Thu, NgayHoc, Tiet1, Tiet2, Ca) values (?, 2, ?, ?, ?, ?)",
        {{weekly, kMonday, 1, 3, 1}, {weekly, kMonday, 7, 8, 2}, {weekly, kMonday.addDays(1), 4, 4, 1}});
  }

  void typedTexts() {
    for (const auto& [typed, shown] : {std::pair("3", "3K"), {" 2p", "2P"}, {"0", ""}, {"", ""}})
      QCOMPARE(typedAbsence(typed).text(), shown);
    for (const char* wrong : {"K", "3x", "-1K", "2.5P", "3KP"})
      QVERIFY_THROWS_EXCEPTION(Refusal, typedAbsence(wrong));
  }

  void byClicksAndTyping() {
    Answers answers;
    const auto window = open();
    grid::Grid& list = window->grid();
    QVERIFY(!list.editCell(2, kMondayTheory, "3"));  // no column is chosen yet
    QCOMPARE(db().value("select count(*) from udeMienThi").integer(), 0);
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    QCOMPARE(list.currentRow(), 2);  // who has chosen the day goes on with the first student
    click(list, 2, kMondayTheory);
    QCOMPARE(list.text(2, kMondayTheory), "3K");
    list.editCell(2, "gc", "Ốm");
    list.editCell(2, kMondayTheory, "2p");
    answers.expectError("Nhập liệu không đúng");
    list.editCell(2, kMondayTheory, "2x");
    QCOMPARE(list.text(2, kMondayTheory), "2P");
    list.editCell(3, "gc", "Đến muộn");
    list.editCell(3, "gc", "Đến muộn 10 phút");
    QCOMPARE(records(students_[1]), QStringList("17 1 LT 0 Đến muộn 10 phút"));
    grab(*window, "roll");

    // Another day's entry takes neither this day's note nor its own record.
    window->findChild<QCheckBox*>("diemdanhAll")->click();
    click(list, 2, "N18/11/2025");
    click(list, 2, kMondayPractice);
    QCOMPARE(records(students_[0]), (QStringList{"17 1 KTH 3", "17 1 PLT 2 Ốm", "18 1 KLT 1"}));
    QCOMPARE(registered(students_[0], roll_.unit), (grades::Absences{2, 1, 0, 3}));
    QCOMPARE(list.text(2, "TongKTH"), "3");
    list.editCell(2, kMondayTheory, "");
    QCOMPARE(list.text(2, "gc"), "");
    QCOMPARE(registered(students_[0], roll_.unit).theoryExcused, 0);
    QVERIFY(!window->hasChanges());

    // A click that makes a typed date count was aimed at the days that were shown before.
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
    auto* from = window->findChild<ui::DateBox*>();
    from->setFocus();
    from->selectAll();
    QTest::keyClicks(from, "10/11");
    const QPoint wednesday = list.cellRect(4, "N19/11/2025").center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, wednesday);
    QVERIFY(list.column("N10/11/2025") > 0);
    QCOMPARE(records(students_[2]), QStringList());
    window->grab();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, wednesday);
    QCOMPARE(records(students_[2]).size(), 1);

    // So was one before the days that F5 has read are seen; the next isn't, though it leaves the box.
    for (const int seen : {0, 1}) {
      from->setFocus();
      from->selectAll();
      QTest::keyClicks(from, seen ? "12/11" : "11/11");
      QTest::keyClick(from, Qt::Key_F5);
      QCOMPARE(list.column("N11/11/2025") > 0, !seen);
      if (seen) window->grab();
      QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.cellRect(5, "N19/11/2025").center());
      QCOMPARE(records(students_[3]).size(), seen);
    }
    window->DoToolBar("refresh1");
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.cellRect(6, kMondayTheory + " (1)").center());
    QCOMPARE(records(students_[4]), QStringList());
  }

  /// What a click stores by day and by timetable, as theory and as practice, then where one column is for
  /// both.
  void aLessonInTwoRooms() {
    struct Lesson {
      int first, last;
      const char* room;
    };
    const std::pair<QList<Lesson>, const char*> cases[] = {
        {{{1, 5, "X1"}, {1, 5, "X2"}}, "5K 5K 5K 5K 5K 5K"},  // a half of the class in each
        {{{1, 4, "X1"}, {1, 5, "X2"}}, "5K 5K 5K 5K 5K 5K"},
        {{{1, 3, "A1"}, {4, 5, "A1"}}, "5K 5K 5K 5K 5K 5K"},
        {{{1, 3, "A1"}, {4, 5, "A2"}}, "3K 2K 3K 2K 5K 5K"},  // what follows elsewhere may be practice
        {{{1, 2, "A1"}, {3, 4, "X1"}, {3, 5, "X2"}}, "2K 3K 2K 3K 5K 5K"},
    };
    const sql::Value weekly = db().value("select min(TkbID) from udeTKBCT");
    const auto window = open();
    grid::Grid& list = window->grid();
    window->findChild<QCheckBox*>("diemdanhAll")->click();
    auto* hidesPractice = window->findChild<QCheckBox*>("diemdanh_anTH");
    for (const auto& [lessons, periods] : cases) {
      for (const char* table : {"udeDiemdanh", "udeTKBCT"}) db().exec("delete from " + QString(table));
      for (const auto& [first, last, room] : lessons)
        db().exec(
            "insert into udeTKBCT (TkbID, NgayHoc, Tiet1, Tiet2, Ca, Sophong) values (?, ?, ?, ?, 1, ?)",
            {weekly, kMonday, first, last, room});
      QStringList stored;
      const auto clickIn = [&](int row, const QString& column) {
        click(list, row, column);
        stored += list.text(row, column);
      };
      for (const auto& [row, tool, shift] : {std::tuple(2, "refresh", ""), {3, "refresh1", " (1)"}}) {
        window->DoToolBar(tool);
        for (const QString& column : {kMondayTheory, kMondayPractice}) clickIn(row, column + shift);
      }
      hidesPractice->click();
      clickIn(4, kMondayTheory + " (1)");
      hidesPractice->click();
      db().exec("update udeHocPhan set thuchanh = 0 where mahp = ?", {roll_.unit});
      window->DoToolBar("refresh");
      clickIn(5, kMondayTheory);
      db().exec("update udeHocPhan set thuchanh = 20 where mahp = ?", {roll_.unit});
      QCOMPARE(stored.join(' '), periods);
    }
  }

  void aRollLeftOpenOvernightStoresNothingForYesterday() {
    sys::setToday(kMonday);
    const auto window = open();
    grid::Grid& list = window->grid();
    const auto isGreen = [&](int day) {
      return list.columnAt(list.column(kMondayTheory) + 2 * day).back == QColor(176, 255, 176);
    };
    click(list, 1, kMondayTheory);
    list.setCurrentCell(2, kMondayTheory);
    QTest::keyClicks(&list, "3");
    sys::setToday(kMonday.addDays(1));
    QTest::qWait(1500);
    QVERIFY(list.isCellOpen() && isGreen(0));
    QTest::keyClick(list.focusWidget(), Qt::Key_Return);
    QCOMPARE(records(students_[0]), QStringList("17 1 KLT 3"));
    QTRY_VERIFY(!isGreen(0) && isGreen(1));
    click(list, 3, kMondayTheory);
    QVERIFY(!list.editCell(3, kMondayTheory, "3"));
    QVERIFY(!list.editCell(3, "gc", "Ốm"));
    QCOMPARE(records(students_[1]), QStringList());
    click(list, 1, "N18/11/2025");
    click(list, 3, "N18/11/2025");
    QCOMPARE(records(students_[1]), QStringList("18 1 KLT 1"));
    sys::setToday(kMonday.addDays(2));
    QVERIFY(!list.editCell(3, "N18/11/2025", "3"));  // where the cursor stands, as soon as the machine wakes
    QTRY_VERIFY(!isGreen(1) && isGreen(2));
    QCOMPARE(list.text(1, "N18/11/2025"), "");
  }

  void eachUserHasBoxesOfHisOwn() {
    const auto shown = [this](const char* account) {
      logInAs(account);
      const auto window = open();
      QTest::keyClick(window->findChild<QSpinBox*>(), Qt::Key_Return);  // which changes nothing
      return window->findChild<QSpinBox*>()->cleanText() +
             QString::number(window->findChild<QCheckBox*>("diemdanh_anTH")->isChecked()) +
             QString::number(window->findChild<QCheckBox*>("diemdanhAll")->isChecked());
    };
    QCOMPARE(shown("GIAOVU1"), "500");
    SetConfig("Sotietvangmax", "4");
    SetConfig("diemdanh_anTH", "1");
    for (const char* account : {"GIAOVU1", "HIEUTRUONG"}) {
      QCOMPARE(shown(account), "410");
      const auto window = open();
      window->findChild<QSpinBox*>()->stepDown();
      QTest::keyClick(window->findChild<QSpinBox*>(), Qt::Key_Return);
      for (const char* box : {"diemdanh_anTH", "diemdanhAll"}) window->findChild<QCheckBox*>(box)->click();
      QCOMPARE(shown(account), "301");
    }
    QCOMPARE(shown("DAOTAO"), "410");
  }

  void absencesArePastedBesideTheirNames() {
    db().exec("update udeHoSoSV set Hoten = N'Lê An' where mahs = ?", {students_[0]});
    db().exec("update udeHoSoSV set Hoten = N'Lê Bình' where mahs = ?", {students_[1]});
    const auto window = open();
    grid::Grid& list = window->grid();
    click(list, 1, kMondayTheory);
    const QString gap(list.visualColumn(kMondayTheory) - list.visualColumn("ten"), '\t');
    QGuiApplication::clipboard()->setText("Lê\tBình" + gap + "3K");
    for (const int row : {2, 3}) {
      list.setCurrentCell(row, "ho1ten");
      list.paste();
    }
    QCOMPARE(list.text(2, kMondayTheory) + '|' + list.text(3, kMondayTheory), "|3K");
  }

  void twoLessonsOnOneDay() {
    const auto window = open();
    grid::Grid& list = window->grid();
    window->DoToolBar("refresh1");
    for (const char* shift : {" (1)", " (2)"}) {
      click(list, 1, kMondayTheory + shift);
      click(list, 2, kMondayTheory + shift);
    }
    QCOMPARE(records(students_[0]), (QStringList{"17 1 KLT 3", "17 2 KLT 2"}));
    window->DoToolBar("refresh");
    QCOMPARE(list.text(2, kMondayTheory), "5K");
    click(list, 1, kMondayTheory);
    list.editCell(2, kMondayTheory, "4P");
    QCOMPARE(records(students_[0]), QStringList("17 1 PLT 4"));
  }

  void aMovedLessonKeepsItsRoll() {
    miss(0, kMonday, "3");
    db().exec("update udeTKBCT set NgayHoc = ? where NgayHoc = ?", {kMonday.addDays(2), kMonday});
    const auto window = open();
    window->DoToolBar("refresh1");
    grab(*window, "roll-moved");
    QCOMPARE(window->grid().text(2, kMondayTheory + " (1)"), "3K");
    QCOMPARE(window->grid().text(2, "N19/11/2025 (1)"), "");
    QVERIFY(window->grid().column(kMondayTheory + " (1)") < window->grid().column("N18/11/2025 (1)"));
  }

  void aWholeColumnAsksFirst() {
    miss(0, kMonday, "3P");
    miss(1, kMonday, "2");
    Answers answers;
    const auto window = open();
    window->grid().setCurrentCell(2, kMondayTheory);
    const QStringList before = records(students_[0]) + records(students_[2]);
    answers.give(false);
    window->DoToolBar("xoa");
    answers.give(QVariant());
    window->DoToolBar("nhap");
    QCOMPARE(answers.shown.first(),
             "Xóa hết tiết vắng và ghi chú ngày 17/11/2025?\n2 lượt điểm danh sẽ thay đổi.");
    QVERIFY(answers.shown.last().startsWith("Ghi 5K cho cả cột ngày 17/11/2025?"));
    QCOMPARE(records(students_[0]) + records(students_[2]), before);
    answers.give(false);  // who has something keeps it
    window->DoToolBar("nhap");
    QCOMPARE(window->grid().text(2, kMondayTheory) + window->grid().text(4, kMondayTheory), "3P5K");
    answers.give(true);
    window->DoToolBar("xoa");
    QCOMPARE(records(students_[0]) + records(students_[1]), QStringList());
  }

  void whatIsStoredAtOnceIsNotTakenBack() {
    Answers answers;
    const auto window = open();
    click(window->grid(), 1, kMondayTheory);
    click(window->grid(), 2, kMondayTheory);
    grid::Grid& contents = *window->findChildren<grid::Grid*>().first();
    contents.editCell(1, "ngayhoc", "18/11/2025");
    for (grid::Grid* list : {&window->grid(), &contents}) {
      answers.shown.clear();
      QTest::keyClick(list, Qt::Key_Z, Qt::ControlModifier);
      QVERIFY(answers.shown.value(0).contains("được lưu ngay"));
    }
    QCOMPARE(window->grid().text(2, kMondayTheory) + contents.text(1, "ngayhoc"), "3K18/11/2025");
  }

  void whatTheOfficeTypedStaysBesideTheRoll() {
    const auto total = [&] { return registered(students_[0], roll_.unit).total(); };
    const auto change = [&](int periods) {
      grades::saveRegister({{students_[0], roll_.unit, [=](grades::RegisterEntry& entry) {
                               entry.absences.theoryUnexcused = periods;
                             }}});
    };
    miss(0, kMonday, "3");
    change(33);
    miss(0, kMonday.addDays(1), "2");
    QCOMPARE(total(), 35);
    miss(0, kMonday, "");
    QCOMPARE(total(), 32);
    deleteRoll(roll_);
    QCOMPARE(total(), 30);

    miss(0, kMonday, "9");
    change(1);  // what it takes off, too
    for (const auto& [typed, counted] : {std::pair{"5", 6}, {"1", 2}, {"", 1}}) {
      miss(0, kMonday.addDays(1), typed);
      QCOMPARE(total(), counted);
    }
  }

  void aLockedDayRefusesEveryWrite() {
    miss(0, kMonday, "3");
    miss(0, kMonday.addDays(-3), "2");
    Answers answers;
    const auto window = open();
    grid::Grid& list = window->grid();
    click(list, 1, kMondayTheory);

    udeDiemDanh_lock locks;
    int week = locks.grid().rowCount();
    while (locks.grid().rowLevel(week) != grid::Group1) --week;
    locks.grid().editCell(week, "Khoa", "1");
    locks.DoToolBar("save");
    QCOMPARE(lockedDays().size(), 7);

    answers.expectError("Đã khóa: 17/11/2025");  // the roll was open before the lock
    list.editCell(2, kMondayTheory, "");
    QCOMPARE(list.text(2, kMondayTheory), "3K");
    QVERIFY(!list.editCell(2, "gc", "x"));
    list.setCurrentCell(3, kMondayTheory);
    window->DoToolBar("refresh");
    answers.expectError("Đã khóa");
    window->DoToolBar("nhap");
    answers.give(true);
    window->DoToolBar("xoaall");
    QVERIFY(answers.shown.join('\n').contains("tất cả các ngày chưa khóa"));
    QCOMPARE(records(students_[0]), QStringList("17 1 KLT 3"));
    QCOMPARE(registered(students_[0], roll_.unit).total(), 3);
  }

  void theRollOfWhoHasLeftOrPassedIsClosed() {
    miss(0, kMonday, "3");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LDCN' where mahs = ?", {students_[0]});
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
                  {{students_[2], roll_.unit, "KD01", 7.5, 1}, {students_[2], roll_.unit, "KD10", 6.9, 100}});
    logInAs("DAOTAO");
    const auto window = open();
    grid::Grid& list = window->grid();
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    QCOMPARE(list.currentRow(), 3);  // passes him over
    QVERIFY(!list.editCell(2, kMondayTheory, "2"));
    QVERIFY(list.editCell(3, kMondayTheory, "2"));
    QVERIFY(!list.editCell(4, kMondayTheory, "2"));
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {roll_.unit});
    QVERIFY(!needNotAttend(students_, roll_.unit).contains(students_[3]));  // nobody is ticked yet
    db().exec("update udeHoSoSV set btvh = 1 where mahs = ?", {students_[4]});
    window->DoToolBar("refresh");
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    QVERIFY(!list.editCell(5, kMondayTheory, "2"));
    QVERIFY(list.editCell(6, kMondayTheory, "2"));
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)", {students_[4], roll_.unit});
    QVERIFY(needNotAttend(students_, roll_.unit).contains(students_[4]));  // has stopped since
    db().exec("update udeHocPhan set btvh = 0 where mahp = ?", {roll_.unit});
    db().exec("delete from udeCongThuc where MaDiem = 'KD01'");  // the first test gives a final mark
    QVERIFY(!needNotAttend(students_, roll_.unit).contains(students_[2]));
    QVERIFY_THROWS_EXCEPTION(Refusal, miss(0, kMonday, "2"));
    QCOMPARE(deleteRoll(roll_), 1);
    QCOMPARE(records(students_[0]), QStringList("17 1 KLT 3"));
    db().exec("update udeHoSoSV set luu = 0 where mahs = ?", {students_[0]});  // is back
    miss(0, kMonday, "2");
  }

  /// A colleague has entered marks that somebody brought along.
  void whoComesBackGoesOnWithHisDayAndLesson() {
    miss(2, kMonday, "3");
    Answers answers;
    const auto window = open();
    grid::Grid &list = window->grid(), &lessons = *window->findChild<grid::Grid*>("Grid2");
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    lessons.setCurrentCell(3, "tieude");
    list.setCurrentCell(2, "N18/11/2025");  // the timetable has another lesson there
    window->hide();
    db().exec("delete from udediem10101 where mahs = ? and mahp = ?", {students_[2], roll_.unit});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD10', 6.9, 100)",
              {students_[2], roll_.unit});
    const auto written = [] { return db().value("select count(*) from udeGiamSat").integer(); };
    const qint64 before = written();
    window->show();
    QCOMPARE(written(), before);
    QVERIFY(answers.shown.isEmpty());
    QVERIFY(!list.editCell(4, kMondayTheory, "2"));
    QVERIFY(list.editCell(2, kMondayTheory, "2"));
    QCOMPARE(db().value("select HPChiTiet from udeDiemdanh where mahs = ?", {students_[0]}).integer(), 3);
    answers.give(false);
    window->DoToolBar("refresh");
  }

  void aRefusedTextIsntLostToWhatIsNew() {
    Answers answers;
    const auto window = open();
    grid::Grid& list = window->grid();
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    QTest::keyClicks(&list, "3x\r");
    window->hide();
    miss(0, kMonday, "2");
    window->show();
    QVERIFY(list.isCellOpen());
    QTest::keyClick(&list, Qt::Key_Escape);
    window->DoToolBar("clipselall");
    QCOMPARE(list.text(2, kMondayTheory), "2K");
  }

  void aColumnMayLackWhoHasCancelledHisGroup() {
    const QString group = roll_.unit + "2599";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, N'Nhóm')", {group});
    for (const int student : {0, 1, 2})
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, students_[student]});
    Answers answers;
    udeDiemdanh window({"nh", group, "Nhóm"});
    window.show();
    db().exec("update udeLopHocPhanCT set Huy = 1 where malopHP = ? and mahs = ?", {group, students_[1]});
    grid::Grid& list = window.grid();
    list.setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&list, Qt::Key_Return);
    QGuiApplication::clipboard()->setText("3\n2");
    list.paste();
    QVERIFY(list.viewport()->findChild<QLabel*>("halt")->text().contains("có thể thiếu " +
                                                                         list.text(3, "ho1ten")));
    QCOMPARE(records(students_[0]) + records(students_[1]), QStringList());
  }

  void aStudyGroupOfSeveralClasses() {
    const sql::Recordset groups =
        db().query("select top 1 malopHP, MaGV from udeLopHocPhan order by malopHP");
    const QString group = groups.first().text(0).trimmed();
    const QString other = codesOf(listStudents("1020124")).first();
    db().exec("delete from udeLopHocPhanCT where malopHP = ?", {group});
    db().execMany("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)",
                  {{group, students_[0]}, {group, other}});
    db().exec("delete from udeTKB where Malop = ?", {group});  // as of a group that was made by hand
    logInAs(db().value("select top 1 account from udeHosoGV where mahs <> ? and account like 'GV%'",
                       {groups.first()[1]})
                .text());
    QCOMPARE(std::ranges::count(administration::openStudyGroups(), group, &administration::StudyGroup::code),
             0);
    QVERIFY_THROWS_EXCEPTION(Refusal,
                             storeRoll({group, group.left(7)}, {{students_[0], {kMonday}, Missed{1}}}));
    logInAs(db().value("select account from udeHosoGV where mahs = ?", {groups.first()[1]}).text());
    const QList<administration::StudyGroup> offered = administration::openStudyGroups();
    QCOMPARE(offered.first().code, group);
    QCOMPARE(offered.size(),
             db().value("select count(*) from udeLopHocPhan where MaGV = ?", {groups.first()[1]}).integer());
    Answers answers;
    udeDiemdanh window({"nh", group, "Nhóm thử"});
    window.grid().setCurrentCell(2, kMondayTheory);
    answers.give(true);
    window.DoToolBar("nhap");
    QCOMPARE(registered(other, group).theoryUnexcused, 5);
    QVERIFY_THROWS_EXCEPTION(Refusal,
                             storeRoll({group, group.left(7)}, {{students_[1], {kMonday}, Missed{1}}}));

    logInAs("ADMIN");
    QCOMPARE(absenceLines({"102", "2025111"}).size(), 1);
    db().exec("update udeLopHocPhan set idcode = null where malopHP = ?", {group});
    QCOMPARE(absenceLines({"102", "2025111"}).size(), 1);  // by its day
    QCOMPARE(absenceLines({"102", "2024211"}).size(), 0);
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LDCN' where mahs = ?", {other});
    QCOMPARE(absenceLines({other.left(10), "2025111"}).size(), 1);
    QCOMPARE(absenceLines({"102", "2025111"}).size(), 0);  // has it under his new code
    db().exec("update udeHoSoSV set luu = 0 where mahs = ?", {other});
    QCOMPARE(absenceSums(class_.code)[students_[0]][group.left(7)], 5);
    answers.give(true);
    window.DoToolBar("xoaall");
    QCOMPARE(registered(other, group).total() + registered(students_[0], group).total(), 0);

    // Who has left the group while its roll stands open keeps nobody else from his absence, nor does a code
    // that nobody has any more.
    db().exec("delete from udeLopHocPhanCT where malopHP = ? and mahs = ?", {group, other});
    storeRoll({group, group.left(7)}, {{students_[0], {kMonday}, Missed{2}},
                                       {other, {kMonday}, Missed{2}},
                                       {class_.code + "9Z", {kMonday}, Missed{2}}});
    QCOMPARE(registered(students_[0], group).total(), 2);
    QCOMPARE(registered(other, group).total(), 0);
    QVERIFY(answers.shown.last().contains("không thuộc lớp này"));
    QVERIFY(answers.shown.last().contains("vừa được chuyển lớp"));
  }

  void onlyWhoTeachesIt() {
    const QString teacher = db().value(
                                    "select account from udeHosoGV g join udeTKB p on p.MaGV = g.mahs where "
                                    "p.Malop = ? and p.mahp = ?",
                                    {class_.code, roll_.unit})
                                .text();
    db().exec("update udeLop set MaGV = null");
    for (const char* account : {"HIEUTRUONG", "GIAOVU2", "GV10212"}) {
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, miss(0, kMonday, "1"));
      QVERIFY_THROWS_EXCEPTION(Refusal, deleteRoll(roll_));
    }
    logInAs(teacher);
    miss(0, kMonday, "1");
    QCOMPARE(records(students_[0]).size(), 1);

    // Somebody else gets the class while his roll is open.
    Answers answers;
    const auto window = open();
    window->grid().setCurrentCell(1, kMondayTheory);
    QTest::keyClick(&window->grid(), Qt::Key_Return);
    db().exec("update udeTKB_GV set MaGV = '1029999' where makh in (select ID from udeTKB where Malop = ?)",
              {class_.code});
    answers.expectError("không có quyền điểm danh");
    window->grid().editCell(3, kMondayTheory, "2");
    QCOMPARE(window->grid().text(2, kMondayTheory) + '/' + window->grid().text(3, kMondayTheory), "1K/");
  }

  void statistics() {
    miss(0, kMonday, "3");
    miss(0, kMonday.addDays(4), "2P");
    miss(1, kMonday, "1");
    Answers answers;
    udeDiemdanh_TK window(class_);
    window.resize(1150, 600);
    window.show();
    const grid::Grid& list = window.grid();
    const auto column = [&](const char* key) {
      QStringList texts;
      for (int row = 1; row <= list.rowCount(); ++row) texts += list.text(row, key);
      return texts.join('|');
    };
    grab(window, "absences-by-student");
    QCOMPARE(column("~stt"), "1|1.1|||1.2||");
    QCOMPARE(column("KLT"), "4|3|3||1|1|4");
    QVERIFY(list.text(3, "Hoten11").startsWith("Bài 1"));
    QCOMPARE(list.text(4, "Hoten11"), "Chưa cập nhật...");
    auto* sought = window.findChild<QLineEdit*>("txtMa");
    sought->setText(students_[1]);
    QTest::keyClick(sought, Qt::Key_Return);
    QCOMPARE(column("KLT"), "1|1|1");
    chooseIn(window, "cboSV", "Tất cả");
    chooseIn(window, "cboHocphan", roll_.unit);
    window.DoToolBar("refresh");
    grab(window, "absences-by-lesson");
    QCOMPARE(list.text(2, "KLT"), "4");
    QCOMPARE(list.text(list.rowCount(), "PLT"), "2");
    window.DoToolBar("khoa");
    grab(window, "absences-of-term");
    QCOMPARE(list.text(1, "Tongcong"), "5");
    QCOMPARE(list.text(list.rowCount(), roll_.unit), "2");
    window.DoToolBar("gv");
    QCOMPARE(answers.shown, QStringList("Chọn giáo viên để xem"));
    chooseIn(window, "cboGV", db().value("select max(MaGV) from udeHocPhanCT").text());
    grab(window, "lessons-of-teacher");
    QVERIFY(list.title().endsWith("\nHọc kỳ 1 năm học 2025 - 2026"));
    QVERIFY(list.number(1, "sotiet") > list.number(2, "sotiet") && list.number(2, "sotiet") > 0);
    const int rows = list.rowCount();
    chooseIn(window, "cboHK", "2025211");
    QCOMPARE(list.rowCount(), 0);
    for (ui::DateBox* day : window.findChildren<ui::DateBox*>()) day->setDate({2025, 9, 5});
    window.findChild<QCheckBox*>("bmCheck1")->click();
    QVERIFY(list.rowCount() > 0 && list.rowCount() < rows);
    QVERIFY(list.title().endsWith("\nTừ ngày 05/09/2025 đến ngày 05/09/2025"));
    chooseIn(window, "cboHK", "2025111");

    udeDiemdanh_TK ofSchool({"ko", "1", "Trường"});
    QCOMPARE(ofSchool.grid().rowCount(), 0);  // only a class is read without being asked for
    ofSchool.DoToolBar("hv");
    QCOMPARE(ofSchool.grid().rowCount(), 7);

    // The study plans still name the first term.
    db().exec("update udeTKB set idcode = '2025211' where idcode = '2025111'");
    window.findChild<QCheckBox*>("bmCheck1")->click();
    QCOMPARE(list.rowCount(), 0);
    chooseIn(window, "cboHK", "2025211");
    QCOMPARE(list.rowCount(), rows);
  }

  /// Each term some cohort studies the unit. Two go on with majors that don't have it, one with an older
  /// class.
  void theSumsOfATermAreItsOwn() {
    miss(0, kMonday, "3");
    miss(1, kMonday, "1");
    const auto classOf = [](const char* major) {
      return db().value("select min(Malop) from udeLop where Malop like ?", {major + QString("25%")}).text();
    };
    const auto sums = [&](const char* plan) {
      QStringList sizes;
      for (const QString& node :
           {class_.code, QString("10101"), QString("10102"), QString("101"), QString("102"), QString("1")})
        sizes += QString::number(absenceLines({node, plan}).size());
      return sizes.join(' ');
    };
    QCOMPARE(sums("2025111"), "2 2 0 2 0 2");
    QCOMPARE(sums("2024111"), "0 0 0 0 0 0");
    ChangeMaHsAll({students_[0]}, classOf("10102"));
    ChangeMaHsAll({students_[1]}, classOf("10201"));
    QCOMPARE(sums("2025111"), "2 2 0 1 1 2");  // the old records still stand in the old class
    miss(2, kMonday, "1");
    ChangeMaHsAll({students_[2]}, "1010123A21");
    QCOMPARE(sums("2025111"), "2 3 0 2 1 3");
    QCOMPARE(sums("2024111"), "0 0 0 0 0 0");
  }

  /// The plan of trades begins earlier. A study group stands in the other one.
  void aTermHasTheAbsencesOfAllItsPlans() {
    miss(0, kMonday, "3");
    db().exec("update udeTKB set idcode = '2025131' where idcode = '2025111' and Malop = ?", {class_.code});
    db().exec(
        "insert into udeKehoach (idcode, NgayBD, NgayKt) values ('2025131', '2025-08-18', '2026-01-10')");
    const auto listed = [this](const char* plan) { return absenceLines({class_.code, plan}).size(); };
    const auto ofTerms = [&] {
      return std::array{listed("2025111"), listed("2025131"), listed("2024211"), listed("2025211")};
    };
    QCOMPARE(ofTerms(), (std::array<qsizetype, 4>{1, 1, 0, 0}));
    // In a group without a term, on a day on which only the trades had begun the next one.
    db().exec("update udeLopHocPhan set idcode = null");
    db().exec(
        "insert into udeDiemdanh (mahs, mahp, ngay, SoTietVang, Loai) select ?, max(malopHP), '2025-08-25', "
        "2, 'KLT' from udeLopHocPhan",
        {students_[1]});
    QCOMPARE(ofTerms(), (std::array<qsizetype, 4>{1, 1, 1, 0}));
    ChangeMaHsAll({students_[0]}, "1010123A21");  // which doesn't have the unit then
    QCOMPARE(listed("2025111") + listed("2025131"), 0);
  }

  /// Only where somebody has moved its first day matters.
  void aPlanWithoutADayHasItsAbsences() {
    miss(0, kMonday, "3");
    db().exec("update udeKehoach set NgayBD = null where idcode = '2025111'");
    const auto listed = [this] { return absenceLines({class_.code, "2025111"}).size(); };
    // A study group that is gone had the row number that his record has.
    db().exec(
        "insert into udeMaCu (Ma, IDHoSo, Ngay) select '10200010001', ID, getdate() from udeHoSoSV "
        "where mahs = ?",
        {students_[0]});
    QCOMPARE(listed(), 1);
    db().exec("drop table udeMaCu");  // a school that isn't upgraded yet
    QCOMPARE(listed(), 1);
  }

  void statementsDontGrow() {
    const auto statements = [](const std::function<void()>& work) {
      work();
      const qint64 before = db().statementCount();
      work();
      return db().statementCount() - before;
    };
    int periods = 0;
    const auto fill = [&](qsizetype count) {
      QList<RollEdit> edits;
      for (const QString& student : students_.first(count))
        edits.append({student, {kMonday}, Missed{++periods}});
      storeRoll(roll_, edits);
    };
    QCOMPARE(statements([&] { fill(students_.size()); }), statements([&] { fill(1); }));
    QCOMPARE(statements([&] {
               absenceLines({"101", "2025111"});
             }),
             statements([&] {
               absenceLines({class_.code, "2025111"});
             }));
  }

  void rulesOfTheNewRegulationHaveKeysOfTheirOwn() {
    const QString code = db().value("select min(Malop) from udeLop where Malop like '102%'").text();
    Answers answers;
    QuydinhTietVang window({"lo", code});
    window.show();
    grab(window, "absence-rules");
    window.findChild<QSpinBox*>("theory")->setValue(30);
    window.findChild<QPushButton*>("save")->click();
    QCOMPARE(GetConfig("quydinhsotietvangLT" + code.right(2) + "09"), "30");
    QCOMPARE(LoadQuyDinhTietVang(regulationOf(code, false)).theory, 20);

    // Who goes on to another mode saves those of the one before.
    window.show();
    ui::ComboList* modes = window.findChildren<ui::ComboList*>().last();
    const QString mode = modes->currentText();
    window.findChild<QSpinBox*>("theory")->setValue(35);
    answers.give(true);
    modes->setCurrentIndex(modes->currentIndex() == 0 ? 1 : 0);
    emit modes->chosen(modes->current());
    QCOMPARE(GetConfig("quydinhsotietvangLT" + code.right(2) + "09"), "35");
    const QString noted = db().value("select top 1 NoiDung from udeGiamSat order by ID desc").text();
    QVERIFY2(noted.contains(mode), qPrintable(noted));
    QVERIFY(modes->currentText() != mode);
    logInAs("DAOTAO");
    QVERIFY_THROWS_EXCEPTION(Refusal, saveAbsenceRules(regulationOf(code), {}));
  }
};

QTEST_MAIN(TakingTheRoll)
#include "tst_roll.moc"
