#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/plans/planbuilding.h"
#include "rules/timetable/lessons.h"
#include "rules/timetable/weeks.h"
#include "sql/columntexts.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/plans/hoursplit.h"
#include "windows/plans/offeredunits.h"
#include "windows/plans/periodgrid.h"
#include "windows/plans/planbuilder.h"
#include "windows/plans/planeditor.h"
#include "windows/plans/teacherplans.h"
#include "windows/plans/webcolumns.h"

using namespace plans;

namespace {

const QString kPlan = "2025111", kClass = "1010125A21";
const TreeChoice kClassNode{"lo", kClass, "CĐ CNTT 25A"}, kFaculty{"ko", "101", "Khoa Kỹ thuật"};

PlanRow someRow() {
  return planRows(ofPlan(kPlan) && ofClasses(kClass) && Condition{"w.mahp like '101%'"}).first();
}

int rowOf(const grid::Grid& grid, qint64 id) {
  int row = grid.rowCount();
  while (row > 0 && grid.rowId(row) != id) --row;
  return row;
}

QStringList teachersWithShares(qint64 row) {
  QStringList teachers;
  for (const Share& share : sharesOf({"w.ID = ?", {row}}).value(row)) teachers += share.teacher;
  return teachers;
}

ui::ComboItem teacher(const QString& code) { return {.text = GetHoTenGV(code), .key = code}; }

void show(QWidget& window, const QString& name) {
  window.resize(1100, 560);
  grab(window, name);
}

}  // namespace

class Plans : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice(); };
  }

  void aPlanIsBuiltDatedAndDeleted() {
    Answers answers;
    udeListKH_Build window;
    answers.expectError("Phải xác định học kỳ");
    window.DoToolBar("new");
    chooseIn(window, "cboNam", "2026");
    chooseIn(window, "cboHK", "1");
    window.findChild<QCheckBox*>()->setChecked(true);
    for (int twice = 0; twice < 2; ++twice) {
      answers.give(true);
      window.DoToolBar("new");
    }
    QCOMPARE(count("udeTKB where idcode = '2026111' and Malop = ?", {kClass}),
             count("udeNganh_HocPhan where manganh = '10101' and HocKy = 3"));
    QCOMPARE(
        count("udeTKB w inner join udeLop c on c.Malop = w.Malop where idcode = '2026111' and ketthuc = 1"),
        0);

    grid::Grid& grid = *window.findChild<grid::Grid*>();
    const int row = grid.findRow("2026111");
    grid.editCell(row, "ngay", "07/09/2026");
    grid.editCell(row, "ngay1", "01/09/2026");
    answers.expectError("ngày kết thúc không được trước ngày bắt đầu");
    window.DoToolBar("save");
    grid.editCell(row, "ngay1", "01/10/2026");
    db().exec("update udeKehoach set NgayKt = null where idcode = '2024111'");  // a colleague, meanwhile
    window.DoToolBar("save");
    QCOMPARE(count("udeConfig where VarName like 'Tuan2026111%'"), 4);
    QCOMPARE(count("udeKehoach where idcode = '2024111' and NgayKt is null"), 1);

    logInAs("GIAOVU1");
    QVERIFY_THROWS_EXCEPTION(Refusal, XoaKeHoach(kPlan));
    logInAs("ADMIN");
    XoaKeHoach(kPlan);
    QCOMPARE(count("udeTKB where idcode = ?", {kPlan}) +
                 count("udeTKB_GV where makh not in (select ID from udeTKB)"),
             0);
    QVERIFY(count("udeTKB where idcode = '20251'") > 0);
  }

  void onlyATypedNoteIsThePlans() {
    db().exec("update udeKehoach set Ghichu = N'Cũ' where idcode = ?", {kPlan});
    Answers answers;
    udeListKH_Build window;
    auto* note = window.findChild<QLineEdit*>("note");
    const auto build = [&](const QString& year) {
      chooseIn(window, "cboNam", year);
      chooseIn(window, "cboHK", "1");
      answers.give(true);
      window.DoToolBar("new");
      return one("select Ghichu from udeKehoach where idcode = ?", {year + "111"});
    };
    QCOMPARE(note->text(), "Cũ");
    QCOMPARE(build("2026"), "");
    QCOMPARE(build("2025"), "Cũ");
    note->setText("Mới");
    QCOMPARE(build("2026"), "Mới");
    QCOMPARE(build("2025"), "Cũ");
  }

  void lessonsKeepTheirDaysWhenTheTermIsCorrected_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<int>("later");  // weeks by which the numbers grow
    QTest::addColumn<QString>("day");
    QTest::newRow("begins a week earlier") << "ngay" << 1 << "30/08/2025";
    QTest::newRow("begins behind its first lessons") << "ngay" << 0 << "22/09/2025";
    QTest::newRow("begins a year too early") << "ngay" << 41 << "01/09/2024";
    QTest::newRow("ends before its last lessons") << "ngay1" << 0 << "05/12/2025";
  }
  void lessonsKeepTheirDaysWhenTheTermIsCorrected() {
    QFETCH(QString, column);
    QFETCH(QString, day);
    QFETCH(int, later);
    const QString other = "1010124A21";  // of a training system with a plan of its own
    db().exec("update udeTKB set idcode = '2025121' where idcode = ? and Malop = ?", {kPlan, other});
    db().exec("insert into udeBaoCao (Loai, TieuDe, NoiDung) values (5, 'GhichuTKB20257', N'Nghỉ thứ 7')");
    const auto numbers = [](const QString& classCode) {
      return sql::textsIn(db().query(
          "select Tuan from udeTKB where idcode = '20251' and Malop = ? order by ID", {classCode}));
    };
    const QStringList own = numbers(kClass), others = numbers(other);

    Answers answers;
    udeListKH_Build window;
    grid::Grid& grid = *window.findChild<grid::Grid*>();
    grid.editCell(grid.findRow(kPlan), column, day);
    window.DoToolBar("save");
    QCOMPARE(numbers(kClass).first().toInt(), own.first().toInt() + later);
    QCOMPARE(numbers(other), others);
    QCOMPARE(answers.shown.join("").contains("tuần: 07"), later != 0);

    writeWeeks(kPlan, QDate(2025, 9, 8), QDate(2026, 1, 10));  // without the lessons, as other programs do
    window.DoToolBar("save");
    QHash<int, timetable::Week> weeks;
    for (const timetable::Week& week : timetable::weeksOf(kPlan)) weeks.insert(week.number, week);
    for (const timetable::Lesson& lesson :
         timetable::lessonsOf({"w.idcode = '20251' and w.Malop <> ?", {other}}))
      QCOMPARE(weeks[lesson.week].day(lesson.weekday), lesson.date);
  }

  void aUnitThatAClassStudiesInAnotherTermHasOneRow() {
    const QString unit =
        db().value("select min(mahp) from udeNganh_HocPhan where manganh = '10101' and HocKy = 3").text();
    const auto studyIn = [&](int term) {
      db().exec("update udeHocBong set lanhb = ? where Malop = ? and mahp = ?", {term, kClass, unit});
    };
    const auto planned = [&] {
      return sql::textsIn(db().query(
          "select idcode from udeTKB where Tuan is null and Malop = ? and mahp = ?", {kClass, unit}));
    };
    studyIn(4);
    Lapkehoach("2026111", {}, true);
    QCOMPARE(planned(), QStringList());
    Lapkehoach("2026211", {}, true);
    QCOMPARE(planned(), QStringList("2026211"));
    studyIn(3);
    Lapkehoach("2026111", {}, true);
    QCOMPARE(planned(), QStringList("2026211"));  // until the class's plan moves it

    // The next cohorts have it no longer, this class still does.
    db().exec("delete from udeNganh_HocPhan where manganh = '10101' and mahp = ?", {unit});
    db().exec("delete from udeTKB where Malop = ? and mahp = ?", {kClass, unit});
    Lapkehoach("2026111", {}, true);
    QCOMPARE(planned(), QStringList("2026111"));

    // It has come back for them, and this class's plan never had it.
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy) values ('10101', ?, 4)", {unit});
    db().exec("delete from udeHocBong where Malop = ? and mahp = ?", {kClass, unit});
    Lapkehoach("2026211", {}, true);
    QCOMPARE(planned(), QStringList("2026111"));

    // They have it in two terms.
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy) values ('10101', ?, 3)", {unit});
    Lapkehoach("2026211", {}, true);
    QCOMPARE(planned(), (QStringList{"2026111", "2026211"}));
  }

  void aClassThatHasTheOldCodeDoesNotGetTheNewOne() {
    const QStringList units = sql::textsIn(db().query(
        "select top 3 mahp from udeNganh_HocPhan where manganh = '10101' and HocKy = 3 order by mahp"));
    const QString renewed = "1010999", &old = units[0], &kept = units[1], &added = units[2];
    db().exec("insert into udeHocPhan (mahp, TenHP) values (?, N'HÓA  học')", {renewed});
    db().exec("update udeHocPhan set TenHP = N'Hoá học' where mahp = ?", {old});
    db().exec("update udeNganh_HocPhan set mahp = ? where manganh = '10101' and mahp = ?", {renewed, old});
    // The curriculum has two of one name, and one of them is new.
    db().exec("update udeHocPhan set TenHP = N'Thực tập' where mahp in (?, ?)", {kept, added});
    db().exec("delete from udeHocBong where Malop = ? and mahp = ?", {kClass, added});
    const auto planned = [&] {
      Lapkehoach("2026111", {}, true);
      return sql::textsIn(
          db().query("select mahp from udeTKB where idcode = '2026111' and Malop = ? and "
                     "mahp in (?, ?, ?, ?) order by mahp",
                     {kClass, old, kept, added, renewed}));
    };
    QCOMPARE(planned(), units);
    db().exec("delete from udeHocBong where Malop = ?", {kClass});
    QVERIFY(planned().contains(renewed));
  }

  void aGroupRowGivesItsTeacherToAllItsClasses() {
    Answers answers;
    const PlanRow row = someRow();
    const qint64 twin = ThemLopVaoHocPhan(kPlan, row.unit, kClass).id;
    udeKehoach window(kFaculty);
    grid::Grid& grid = window.grid();
    answers.give(false);  // who teaches already stays
    QVERIFY(grid.chooseItem(grid.findRow(row.unit), "magv", teacher("1030003")));
    QCOMPARE(planRow(row.id).teacher + planRow(twin).teacher, row.teacher + "1030003");
    answers.give(true);
    QVERIFY(grid.chooseItem(grid.findRow(row.unit), "magv", teacher("1030001")));
    for (const PlanRow& now :
         planRows(ofPlan(kPlan) && Condition{"w.mahp = ? and len(w.Malop) = 10", {row.unit}})) {
      QCOMPARE(now.teacher, "1030001");
      QCOMPARE(teachersWithShares(now.id), QStringList{"1030001"});
    }
    QVERIFY(sharesOf({"w.ID = ?", {twin}})[twin].first().columns.contains("KD01"));

    answers.give({});
    grid.chooseItem(rowOf(grid, twin), "magv", teacher("1030002"));
    QCOMPARE(planRow(twin).teacher + grid.code(rowOf(grid, twin), "magv"), "10300011030001");
    answers.give(false);
    grid.chooseItem(rowOf(grid, twin), "magv", teacher("1030002"));
    QVERIFY(answers.shown.last().endsWith("giáo viên cũ vẫn cùng dạy, nhập điểm và được tính giờ."));
    QCOMPARE(teachersWithShares(twin), (QStringList{"1030001", "1030002"}));
    QCOMPARE(planRow(row.id).teacher, "1030001");

    grid.setCurrentCell(rowOf(grid, twin), "magv");
    QTest::keyClick(&grid, Qt::Key_C, Qt::ControlModifier | Qt::ShiftModifier);
    for (const char* column : {"tenhp", "magv"}) {
      grid.setCurrentCell(rowOf(grid, row.id), column);
      QTest::keyClick(&grid, Qt::Key_V, Qt::ShiftModifier);  // looks for a row, or begins a name
      QCOMPARE(teachersWithShares(row.id), QStringList{"1030001"});
    }
    grid.closeEditor();
    QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier | Qt::ShiftModifier);
    QCOMPARE(teachersWithShares(row.id), teachersWithShares(twin));
    QCOMPARE(grid.code(rowOf(grid, row.id), "magv"), "1030002");

    answers.expectError("ngày kết thúc không được trước");
    grid.editCell(rowOf(grid, row.id), "ngaykt", "01/01/2020");
    QCOMPARE(grid.text(rowOf(grid, row.id), "ngaykt"), row.ends.toString("dd/MM/yyyy"));
  }

  void rowsCountUnderTheirHeading() {
    udeKehoach classes(kFaculty);
    lists::showAll(classes.grid());
    QCOMPARE(classes.grid().text(2, "tt"), "1.1");

    udeListKH units;
    grid::Grid& grid = units.grid();
    lists::filterRows(grid, grid.column("mahocphan"), {grid.text(3, "mahocphan")});
    QCOMPARE(grid.text(1, "tt") + grid.text(3, "tt"), "*1");
  }

  void anEmptiedTeacherKeepsWhatWasDividedByHand_data() {
    QTest::addColumn<QString>("divided");
    QTest::newRow("nothing") << "";
    QTest::newRow("hours") << "LT = LT - 5";
    QTest::newRow("hours of the exam") << "ChamThi = 4";
    QTest::newRow("columns") << "Cotdiem = 'KD01'";
  }
  void anEmptiedTeacherKeepsWhatWasDividedByHand() {
    QFETCH(QString, divided);
    const PlanRow row = someRow();
    LuuOKeHoach({{row.id, "magv", "1030002"}}, true);
    LuuOKeHoach({{row.id, "magv", row.teacher}}, true);
    if (!divided.isEmpty())
      db().exec("update udeTKB_GV set " + divided + " where makh = ? and MaGV = ?", {row.id, row.teacher});
    const auto share = [&] {
      return sql::textsIn(db().query(
          "select concat(LT, '|', ChamThi, '|', Cotdiem) from udeTKB_GV where makh = ? and MaGV = ?",
          {row.id, row.teacher}));
    };
    const QStringList before = share();
    Answers answers;
    udeKehoach window(kClassNode);
    grid::Grid& grid = window.grid();
    const auto empty = [&] {
      grid.setCurrentCell(rowOf(grid, row.id), "magv");
      QTest::keyClick(&grid, Qt::Key_Delete);
      QCOMPARE(planRow(row.id).teacher, "");
    };
    if (!divided.isEmpty()) answers.give(false);
    empty();
    QCOMPARE(share(), divided.isEmpty() ? QStringList() : before);
    grid.chooseItem(rowOf(grid, row.id), "magv", teacher(row.teacher));
    QCOMPARE(share(), before);
    if (divided.isEmpty()) return;
    answers.give(true);
    empty();
    QCOMPARE(share(), QStringList());
  }

  void bothWriteUnderThePlan() {
    Answers answers;
    udeKehoach first(kClassNode), second(kClassNode);
    const auto write = [](udeKehoach& window, const QString& text) {
      auto* note = window.findChild<QPlainTextEdit*>();
      if (!text.isEmpty()) note->setPlainText(text);
      for (QPushButton* button : window.findChildren<QPushButton*>())
        if (button->text() == "Lưu") button->click();
      return note->toPlainText();
    };
    write(first, "Thi tuần 15");
    answers.expectError("Ghi chú: \"Thi tuần 15\"");
    QCOMPARE(write(second, "Nghỉ tuần 8"), "Thi tuần 15\nNghỉ tuần 8");
    QVERIFY(second.hasChanges());
    write(second, {});
    write(first, {});  // he has typed nothing since
    QCOMPARE(planNote(kPlan, kClass), "Thi tuần 15\nNghỉ tuần 8");
    answers.expectError("Ghi chú");
    QCOMPARE(write(first, "Thi tuần 15\nHọp lớp"), "Thi tuần 15\nNghỉ tuần 8\nHọp lớp");
  }

  void whoSaysThatACopyReplacesTeachersIsAskedNothingElse() {
    Answers answers;
    udeKehoach window(kClassNode);
    grid::Grid& grid = window.grid();
    grid.setCurrentCell(1, "magv");
    answers.give(true);
    QVERIFY(lists::copyDown(grid) > 0);
    for (int row = 1; row <= grid.rowCount(); ++row)
      QCOMPARE(teachersWithShares(grid.rowId(row)), QStringList(grid.code(1, "magv")));
  }

  void aPasteSaysWhatWasTakenAndWhyTheRestWasNot() {
    Answers answers;
    udeKehoach window(kClassNode);
    window.resize(1100, 560);
    window.show();
    grid::Grid& grid = window.grid();
    const QString old = grid.text(2, "ngaykt");
    grid.setCurrentCell(1, "ngaykt");
    QGuiApplication::clipboard()->setText("05/01/2026\n01/01/2020\n06/01/2026\n");
    QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(grid.text(1, "ngaykt") + grid.text(2, "ngaykt") + grid.text(3, "ngaykt"),
             "05/01/2026" + old + "06/01/2026");
    QCOMPARE(planRow(grid.rowId(3)).ends, QDate(2026, 1, 6));
    const QString word = grid.viewport()->findChild<QLabel*>("halt")->text();
    QVERIFY2(word.startsWith("Đã dán 2 ô, 1 ô không nhận được\nLớp: ") &&
                 word.contains("ngày kết thúc không được trước ngày bắt đầu"),
             qPrintable(word));
    grab(window, "plan-paste");
  }

  void withTheWholeYearShownToolsTakeTheRowsPlan() {
    Answers answers;
    const PlanRow running = someRow();
    const qint64 next = ThemLopVaoHocPhan("2025211", running.unit, kClass).id;
    udeKehoach window(kFaculty);
    chooseIn(window, "cboNam", "2025");
    grid::Grid& grid = window.grid();
    QVERIFY(!grid.isEditable());
    show(window, "plan-year");

    currentChoice = [] { return TreeChoice{"lo", "1010124A21"}; };
    grid.setCurrentCell(rowOf(grid, next), 1);
    answers.give(true);
    window.DoToolBar("ThemLop");
    QCOMPARE(planRow(grid.rowId(grid.currentRow())).plan, "2025211");

    const QString lessons = "v_TKBChiTiet where Malop = ? and mahp = ?";
    QVERIFY(count(lessons, {kClass, running.unit}) > 0);
    const QString ofTeachers = "udeKeHoach_TKB where idcode = ? and Malop = ? and mahp = ?";
    db().exec("insert into udeKeHoach_TKB (idcode, Malop, mahp, MaGV, tiet) values (?, ?, ?, '1030001', 1)",
              {kPlan, kClass, running.unit});
    grid.setCurrentCell(rowOf(grid, running.id), 1);
    answers.give(true);
    answers.give({});
    window.DoToolBar("del");
    QCOMPARE(planRow(running.id).id, running.id);
    answers.give(true);
    answers.give(true);
    window.DoToolBar("del");
    QCOMPARE(count(lessons, {kClass, running.unit}) + count("udeTKB_GV where makh = ?", {running.id}), 0);
    QCOMPARE(count(ofTeachers, {kPlan, kClass, running.unit}), 0);
    QCOMPARE(planRow(next).plan, "2025211");
    QCOMPARE(count("udeTKBCT where TkbID not in (select ID from udeTKB)"), 0);

    const PlanRow paid = planRows(ofPlan("2024211")).first();
    QVERIFY_THROWS_EXCEPTION(Refusal, deletePlanRows({paid}, true));
  }

  /// In a school that counts its weeks by the calendar year, lessons belong to a plan row by their days.
  void aClassIsAddedForTheDaysOfTheTerm() {
    const PlanRow running = someRow();
    db().exec("update udeTKB set idcode = '20250' where idcode = '20251' and Tuan is not null");
    const PlanRow next = ThemLopVaoHocPhan("2025211", running.unit, kClass);
    const QList<PlanHead> heads = planHeads();
    const PlanHead term = *std::ranges::find(heads, "2025211", &PlanHead::code);
    QCOMPARE(next.begins, term.begins);
    QCOMPARE(next.ends, term.ends);
    const int lessons = countLessons({running});
    QVERIFY(lessons > 0);
    QCOMPARE(countLessons({next}), 0);
    db().exec("update udeTKB set NgayBD = '2025-09-01', NgayKt = '2028-06-30' where ID in (?, ?)",
              {next.id, running.id});  // as such rows were made before
    QCOMPARE(countLessons({next}), 0);
    QCOMPARE(countLessons({running}), lessons);
    db().exec("update udeTKB set NgayBD = null, NgayKt = null where ID in (?, ?)", {next.id, running.id});
    QCOMPARE(countLessons({next}), 0);
    QCOMPARE(countLessons({running}), lessons);

    db().exec("update udeLop set NgayBD = '2026-03-02', NgayKt = '2026-04-10' where Malop = ?", {kClass});
    QCOMPARE(ThemLopVaoHocPhan("2025211", running.unit, kClass).ends, QDate(2026, 4, 10));  // a short course
  }

  void viewsKeepToScopeAndStatements() {
    const auto statementsFor = [](const QString& node) {
      const qint64 before = db().statementCount();
      listPlan({.by = PlanView::By::Class, .node = {node}, .plans = "2025___"});
      return db().statementCount() - before;
    };
    statementsFor("1");
    QCOMPARE(statementsFor("1"), statementsFor(kClass));

    logInAs("GIAOVU2");
    const QList<ListedRow> rows = listPlan({.node = {"1"}, .from = kSmallSchoolDay, .to = kSmallSchoolDay});
    QVERIFY(!rows.isEmpty());
    for (const ListedRow& row : rows) QCOMPARE(row.plan + row.classCode.left(3), kPlan + "102");
    QVERIFY_THROWS_EXCEPTION(Refusal, LuuOKeHoach({{someRow().id, "DaHoc", true}}));
    logInAs("HIEUTRUONG");
    Edited<Split> split{loadSplit(someRow().id), loadSplit(someRow().id)};
    QVERIFY_THROWS_EXCEPTION(Refusal, saveSplit(split));
  }

  void whatAClassStudiesNoLongerIsSeenWhileItIsPlanned() {
    const PlanRow planned = someRow();
    db().exec("delete from udeHocBong where Malop = ? and mahp = ?", {kClass, planned.unit});
    QCOMPARE(listPlan({.by = PlanView::By::Class, .node = {kClass}, .plans = kPlan}).last().id, planned.id);
  }

  void progressShowsThePeriodsHeld() {
    const PlanRow row = someRow();
    db().exec(
        "update udeHocPhan set sogio = 45, lythuyet = 28, thuchanh = 15, tietkiemtra = 2 where mahp = ?",
        {row.unit});
    db().exec("delete from udeTKB where Tuan is not null and mahp = ?", {row.unit});
    db().execMany("insert into udeTKBCT (TkbID, Tiet1, Tiet2, NgayHoc) values (?, 1, ?, ?)",
                  {{row.id, 20, kSmallSchoolDay}, {row.id, 10, {}}, {row.id, 5, kSmallSchoolDay.addDays(1)}});
    udeKehoach window(kClassNode);
    window.DoToolBar("tiendo");
    window.DoToolBar("gchu");
    QVERIFY(window.grid().text(rowOf(window.grid(), row.id), "tiendo").endsWith(":    45 - 30 = 15"));
    show(window, "plan-progress");
    const auto marks = monthMarks(QDate(2023, 2, 1), QDate(2024, 5, 1));
    QCOMPARE(marks[0] + ' ' + marks[1] + ' ' + marks[5], "24 23,24 23");
    QVERIFY(monthMarks(QDate(2023, 2, 1), {})[1].isEmpty());
  }

  void thePlanGoesIntoTheClassesOfACohortAndBack() {
    const QList<PlanRow> rows = planRows(ofPlan(kPlan) && ofClasses(kClass));
    const QString other = "1010124A21", own = "udeHocBong where Malop = ? and lanhb = ?",
                  together = kClass + ',' + other;
    const int ofOther = count(own, {other, 3});
    db().exec("update udeHocBong set Thichung = ?, stt = 7 where Malop in (?, ?) and mahp = ?",
              {together, kClass, other, rows[0].unit});
    deletePlanRows({rows[1], planRows(ofPlan(kPlan) && ofClasses(other)).first()}, false);
    const QString foreign = planRows(ofPlan(kPlan) && Condition{"w.mahp like '102%'"}).first().unit;
    const PlanRow added = ThemLopVaoHocPhan(kPlan, foreign, kClass);

    ChuyenKeHoachVaoLop(kPlan, {"10101", {kClass}});
    QCOMPARE(count(own, {kClass, 1}), rows.size());
    QCOMPARE(count(own + " and mahp = ?", {kClass, 1, foreign}), 1);
    QCOMPARE(count(own + " and Thichung = ? and stt = 7", {kClass, 1, together}), 1);
    QCOMPARE(count(own, {other, 3}), ofOther);

    deletePlanRows({added}, false);
    takeClassPlans(kPlan, {"10101", {kClass}});
    QCOMPARE(planRows(ofPlan(kPlan) && ofClasses(kClass)).size(), rows.size());
    QCOMPARE(planRows(ofPlan(kPlan) && ofClasses(other)).size(), ofOther - 1);
  }

  void whatIsBeingTaughtStaysInItsTerm_data() {
    QTest::addColumn<QString>("row");
    QTest::addColumn<bool>("hasMarks");
    QTest::addColumn<bool>("stays");
    QTest::newRow("taught") << "MaGV = '1030001', hoanthanh = 0" << false << true;
    QTest::newRow("finished") << "MaGV = '', hoanthanh = 1" << false << true;
    QTest::newRow("with marks") << "MaGV = '', hoanthanh = 0" << true << true;
    QTest::newRow("nobody has it") << "MaGV = '', hoanthanh = 0" << false << false;
    QTest::newRow("not before spring") << "MaGV = '1030001', idcode = '2025211'" << false << false;
  }
  /// The curriculum has it in the second year by now.
  void whatIsBeingTaughtStaysInItsTerm() {
    QFETCH(QString, row);
    QFETCH(bool, hasMarks);
    QFETCH(bool, stays);
    const PlanRow planned = someRow();
    db().exec("delete from udediem10101 where mahs like ? and mahp = ?", {kClass + '%', planned.unit});
    if (hasMarks)
      db().exec(
          "insert into udediem10101 (mahs, mahp, maheso, lan, diem) select mahs, ?, 'KD01', 1, 7 "
          "from udeHoSoSV where mahs like ?",
          {planned.unit, kClass + '%'});
    db().exec("update udeTKB set ngaythi = '2025-12-20', " + row + " where ID = ?", {planned.id});
    db().exec("update udeHocBong set lanhb = 3 where Malop = ? and mahp = ?", {kClass, planned.unit});

    const catalog::StayingUnits staying = takeClassPlans("2026111", {kClass});
    const QList<PlanRow> rows = planRows(ofClassAndUnit(kClass, planned.unit));
    QCOMPARE(rows.size(), 1);
    QCOMPARE(rows[0].plan != "2026111", stays);
    QCOMPARE(rows[0].examDate.isValid(), stays);
    QCOMPARE(staying.value(kClass), stays ? QStringList(GetHocPhanInfo(planned.unit).name) : QStringList());
  }

  void whatAPlanHasPostponedStaysWithItsClass() {
    const PlanRow postponed = someRow();
    const QString own = "udeHocBong where Malop = ? and lanhb = 1",
                  name = GetHocPhanInfo(postponed.unit).name;
    deletePlanRows({postponed}, false);
    const int units = count(own, {kClass});
    Answers answers;
    udeKehoach window(kClassNode);
    for (const bool drop : {false, true}) {
      for (const bool answer : {true, drop}) answers.give(answer);
      window.DoToolBar("movevaoLop");
      QVERIFY2(answers.shown.last().contains(GetLopHPInfo(kClass) + ": " + name),
               qPrintable(answers.shown.last()));
      QCOMPARE(count(own, {kClass}), units - drop);
    }
  }

  /// The plans of the first year have been deleted since.
  void whatAClassStudiesAgainStaysInItsFirstTerm() {
    const QString classCode = "1010124A21";
    const auto termsOf = [&](const QString& unit) {
      return sql::textsIn(db().query(
          "select lanhb from udeHocBong where Malop = ? and mahp = ? order by lanhb", {classCode, unit}));
    };
    const QString unit = one("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {classCode});
    XoaKeHoach("2024111");
    ThemLopVaoHocPhan(kPlan, unit, classCode);
    ChuyenKeHoachVaoLop(kPlan, {"10101", {classCode}});
    QCOMPARE(termsOf(unit), (QStringList{"1", "3"}));
  }

  void aSummerPlanOnlyAddsToTheSecondTerm() {
    const QString classCode = "1010124A21", summer = "2024311", second = "2024211";
    const Node node{"10101", {classCode}};
    const auto studied = [&](int term) {
      return count("udeHocBong where Malop = ? and lanhb = ?", {classCode, term});
    };
    const auto planned = [&](const QString& plan) {
      return planRows(ofPlan(plan) && ofClasses(classCode)).size();
    };
    const int ofFirst = studied(1), ofSecond = studied(2), ofThird = studied(3);
    const auto ofSecondPlan = planned(second);
    const QString repeated =
        db().value("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {classCode}).text();
    ThemLopVaoHocPhan(summer, repeated, classCode);
    for (const QString& plan : {summer, second, summer}) {
      ChuyenKeHoachVaoLop(plan, node);
      takeClassPlans(plan, node);
      Lapkehoach(second, {}, true);
      QCOMPARE(QList({studied(1), studied(2), studied(3)}), QList({ofFirst, ofSecond + 1, ofThird}));
      QCOMPARE(planned(second), ofSecondPlan);
      QCOMPARE(planned(summer), 1);
    }
  }

  void pastedTeachersEnterTheMarksOfTheUnit() {
    const QList<PlanRow> rows = planRows(ofPlan(kPlan) && ofClasses(kClass));
    db().exec("insert into udeCongThuc (mact, MaDiem, stt) values ('KC77', 'KD01', 1), ('KC77', 'KD41', 2)");
    db().exec("update udeHocPhan set macongthuc = 'KC77' where mahp = ?", {rows[1].unit});
    const auto columnsOf = [](const PlanRow& row) {
      return db().value("select min(Cotdiem) from udeTKB_GV where makh = ?", {row.id}).text();
    };
    Answers answers;
    PasteGiaoVien(rows[0].id, rows[1]);
    QCOMPARE(teachersWithShares(rows[1].id), teachersWithShares(rows[0].id));
    QVERIFY(columnsOf(rows[1]).endsWith("KD01,KD41") && !columnsOf(rows[1]).contains("KD99"));
    PasteGiaoVien(rows[0].id, rows[2]);
    QCOMPARE(columnsOf(rows[2]), columnsOf(rows[0]));
  }

  void hoursAreSplitAmongTwoTeachers() {
    SetConfig("quyennhapdiemmotmon", "1");
    const PlanRow row = someRow();
    db().exec("delete from udeDiemLock");
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, 'KD01', 2, 1)",
              {kClass, row.unit});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, lan) values (?, ?, N'Bài 9KDZZ9', 4)",
              {kClass, row.unit});
    Answers answers;
    udeKeHoach_Phantiet window(row.id, 30);
    grid::Grid& grid = window.grid();
    grid.chooseItem(1, "hoten", teacher("1030001"));
    grid.editCell(1, "LT", "22.5");
    window.DoToolBar("add");
    answers.expectError("Dòng 2 chưa chọn giảng viên");
    window.DoToolBar("save");
    grid.chooseItem(2, "hoten", teacher("1030002"));
    grid.editCell(2, "KD01", "1");
    window.DoToolBar("save");
    grab(window, "plan-split");

    const Split split = loadSplit(row.id);
    QCOMPARE(teachersOf(kClass, row.unit), (QStringList{"1030001", "1030002"}));
    QCOMPARE(split.shares.size(), 2);
    QCOMPARE(split.shares[0].theory, 22.5);
    QVERIFY(split.shares[0].locked.isEmpty() && split.shares[0].columns.contains("Bài 9KDZZ9"));
    QVERIFY(split.shares[1].locked == QSet<QString>{"KD01"} && !split.shares[1].columns.contains("KD01"));
    QCOMPARE(count("udeDiemLock where Loai = 2"), 1);

    grid.setCurrentCell(1, 1);
    answers.give(true);
    window.DoToolBar("del");
    QCOMPARE(planRow(row.id).teacher, "1030002");
  }

  void aLockOfTheWholeClassIsTheSameForEachTeacher() {
    const PlanRow row = someRow();
    db().exec("delete from udeTKB_GV where makh = ?", {row.id});
    const auto lockForSecond = [&](const QSet<QString>& locked) {
      Edited<Split> edit{loadSplit(row.id), loadSplit(row.id)};
      if (edit.now.shares.isEmpty()) edit.now.shares = {{{.teacher = "1030001"}}, {{.teacher = "1030002"}}};
      edit.now.shares[1].locked = locked;
      saveSplit(edit);
      QStringList entering;
      for (const TeacherShare& share : loadSplit(row.id).shares)
        if (share.columns.contains("KD01")) entering += share.teacher;
      return entering;
    };
    QCOMPARE(lockForSecond({"KD01"}), QStringList());
    QCOMPARE(lockForSecond({}), (QStringList{"1030001", "1030002"}));
  }

  void aCoTeacherWhoBecomesTheMainOneTakesOver() {
    SetConfig("quyennhapdiemmotmon", "1");
    const PlanRow row = someRow();
    db().exec("delete from udeTKB_GV where makh = ?", {row.id});
    Split split = loadSplit(row.id);
    QSet<QString> all;
    for (const MarkColumn& column : split.columns) all += column.key();
    TeacherShare main, second;
    main.teacher = "1030001";
    main.theory = 30;
    main.locked = {"KD01"};
    second.teacher = "1030002";
    second.theory = 15;
    second.locked = all - QSet<QString>{"KD01"};
    Edited<Split> edit{split, split};
    edit.now.shares = {main, second};
    saveSplit(edit);

    LuuOKeHoach({{row.id, "magv", "1030002"}}, true);
    const Split kept = loadSplit(row.id);
    QCOMPARE(kept.shares.size(), 2);
    QCOMPARE(kept.shares[0].theory, 15.0);
    QCOMPARE(kept.shares[0].locked, second.locked);

    LuuOKeHoach({{row.id, "magv", "1030001"}});
    const Split taken = loadSplit(row.id);
    QCOMPARE(taken.shares.size(), 1);
    QCOMPARE(taken.shares[0].teacher, "1030001");
    QCOMPARE(taken.shares[0].theory, 45.0);
    QVERIFY(taken.shares[0].locked.isEmpty());
    QCOMPARE(taken.shares[0].columns.size(), split.columns.size());
  }

  void whoTeachesAgainGetsNoMoreThanTheUnitHas_data() {
    QTest::addColumn<double>("own");
    QTest::addColumn<double>("after");
    QTest::newRow("had it all") << 100.0 << 100.0;
    QTest::newRow("had the theory") << 20.0 << 100.0;
    QTest::newRow("had more") << 120.0 << 120.0;
  }
  void whoTeachesAgainGetsNoMoreThanTheUnitHas() {
    QFETCH(double, own);
    QFETCH(double, after);
    const PlanRow row = planRows(ofPlan(kPlan) && Condition{"w.mahp = '1010002'"}).first();  // 20 + 80 hours
    db().exec("update udeTKB_GV set LT = 20, TH = ?, sogio = ? where makh = ?", {own - 20, own, row.id});
    LuuOKeHoach({{row.id, "magv", "1030001"}}, true);
    LuuOKeHoach({{row.id, "magv", row.teacher}});
    const QList<Share> shares = sharesOf({"w.ID = ?", {row.id}}).value(row.id);
    QCOMPARE(shares.size(), 1);
    QCOMPARE(shares[0].hours(), after);
    QCOMPARE(shares[0].theory, 20.0);
  }

  void aTeacherPlansAWeekAndCopiesIt() {
    db().exec("delete from udeKeHoach_TKB");
    logInAs("GV10103");
    Answers answers;
    udeKeHoach_GV window;
    window.findChild<QCheckBox*>()->setChecked(true);
    window.list().setCurrentCell(window.list().rowCount(), 1);
    answers.expectError("Chọn học phần của giảng viên");
    window.switchLesson(1, 2);
    window.list().setCurrentCell(1, 1);
    for (const int day : {1, 3, 4, 4}) window.switchLesson(day, 3);
    show(window, "teacher-week");

    const YearWeek shown = YearWeek::at(kSmallSchoolDay), next = YearWeek::at(kSmallSchoolDay.addDays(7));
    answers.give(true);
    chooseIn(window, "cboTuan", next.key());
    QCOMPARE(plannedLessons(kPlan, shown).size(), 2);
    QVERIFY(plannedLessons(kPlan, next).isEmpty());

    // The year's first week begins on Wednesday.
    chooseIn(window, "cboTuan", shown.key());
    window.DoToolBar("copy");
    const YearWeek first = YearWeek::at(QDate(2025, 1, 1)), january = YearWeek::at(QDate(2026, 1, 12));
    auto* weeks = window.findChild<ui::ComboList*>("cboTuan");
    QCOMPARE(weeks->currentKey(), shown.key());  // the next weeks stand behind it
    weeks->setTickedKeys({first.key(), january.key()});
    emit weeks->ticksChanged();
    QCOMPARE(plannedLessons(kPlan, january).size(), 2);
    QCOMPARE(plannedLessons(kPlan, first).size(), 1);
    QCOMPARE(plannedLessons(kPlan, first).first().day, QDate(2025, 1, 1));

    db().exec("delete from udeKeHoach_TKB where ID = ?", {plannedLessons(kPlan, january).first().id});
    for (const bool replace : {false, true}) {
      weeks->setTickedKeys({});
      emit weeks->ticksChanged();
      answers.give(replace);
      weeks->setTickedKeys({january.key()});
      emit weeks->ticksChanged();
      QVERIFY2(answers.shown.last().contains("12/01->18/01: 1 tiết"), qPrintable(answers.shown.last()));
      QCOMPARE(plannedLessons(kPlan, january).size(), replace ? 2 : 1);
      QCOMPARE(weeks->tickedKeys().size(), replace ? 1 : 0);
    }
    const ui::ComboItems bothYears = LoadCboTuanNam({2024, 12, 30});
    QCOMPARE(bothYears[52].text, "Tháng 01/2025: Tuần 53, Ngày: 30/12->05/01");
    QCOMPARE(bothYears[53].text, "Tháng 01/2025: Tuần 02, Ngày: 06/01->12/01");
    Edited<QList<PlannedLesson>> nothing;
    QVERIFY_THROWS_EXCEPTION(Refusal, LuuTKBGV(kPlan, shown, "1030001", nothing));
  }

  /// Whose classes they are stays untold, also in what is copied, and nothing can be placed for them.
  void aTeachersHoursAreThoseOfAllFaculties() {
    db().exec("delete from udeKeHoach_TKB");
    Answers answers;
    QMap<QString, double> all;  // by teacher
    for (const char* account : {"ADMIN", "GIAOVU1", "GIAOVU2"}) {
      logInAs(account);
      udeKeHoach_GV window;
      window.findChild<QCheckBox*>()->setChecked(true);
      chooseIn(window, "CboGV", "1030003");
      grid::Grid& list = window.list();
      show(window, QString("teacher-hours-") + account);
      QCOMPARE(list.rowCount(), 6);
      QCOMPARE(list.number(6, "heso"), 300);
      int hidden = 0;
      for (int row = 1; row <= 5; ++row) {
        if (maySee(list.text(row, "mahp"))) continue;
        ++hidden;
        QCOMPARE(list.text(row, "mahp") + list.text(row, "magv") + list.code(row, "magv"), "");
        QCOMPARE(list.rowId(row), 0);
        list.setCurrentCell(row, 1);
        answers.expectError("Chọn học phần của giảng viên");
        window.switchLesson(1, 2);
      }
      QCOMPARE(hidden, QString(account) == "ADMIN" ? 0 : QString(account) == "GIAOVU1" ? 2 : 3);

      chooseIn(window, "CboGV", "Tất cả");
      show(window, QString("all-hours-") + account);
      QMap<QString, double> hours;
      for (int row = 1; row <= list.rowCount(); ++row) hours[list.rowKey(row)] += list.number(row, "heso");
      if (all.isEmpty()) all = hours;
      QCOMPARE(hours, all);
    }
  }

  void theWeeksOfTheSchoolYearStayUntilItEnds() {
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    const struct {
      QDate today;
      const char *first, *chosen;
    } days[] = {
        {{2026, 12, 30}, "Tháng 01: Tuần 01", "Tháng 01/2027: Tuần 53, Ngày: 28/12->03/01"},
        {{2027, 1, 1}, "Tháng 01/2026: Tuần 01", "Tháng 01: Tuần 53, Ngày: 28/12->03/01"},
        {{2027, 7, 31}, "Tháng 01/2026: Tuần 01", "Tháng 08: Tuần 31, Ngày: 26/07->01/08"},
        {{2027, 8, 1}, "Tháng 01: Tuần 01", "Tháng 08: Tuần 31, Ngày: 26/07->01/08"},
    };
    for (const auto& [today, first, chosen] : days) {
      sys::setToday(today);
      ui::ComboList weeks;
      offerYearWeeks(weeks);
      QCOMPARE(weeks.items().first().text.section(',', 0, 0), first);
      QCOMPARE(weeks.currentText(), chosen);
    }
  }

  void theLessonsToComeGoToTheSuccessor() {
    Answers answers;
    db().exec("delete from udeKeHoach_TKB");
    const PlanRow row = someRow();
    const QDate today = kSmallSchoolDay;
    const auto plan = [&](const QString& teacher, const QString& unit, QDate day, int period,
                          const QString& plan = kPlan) {
      db().exec(
          "insert into udeKeHoach_TKB (idcode, MaGV, mahp, Malop, ngay, tiet) values (?, ?, ?, ?, ?, ?)",
          {plan, teacher, unit, row.classCode, day, period});
    };
    for (const int period : {1, 2}) plan(row.teacher, row.unit, today.addDays(1), period);
    plan(row.teacher, row.unit, today.addDays(-1), 1);
    plan(row.teacher, "9999999", today.addDays(1), 3);
    plan("1030001", "9999999", today.addDays(1), 2, "2025121");  // in another system
    const auto lessonsOf = [&](const QString& teacher) {
      return count("udeKeHoach_TKB where MaGV = ? and mahp = ?", {teacher, row.unit});
    };
    LuuOKeHoach({{row.id, "magv", "1030001"}}, true);
    QCOMPARE(lessonsOf(row.teacher), 3);  // keeps his share

    db().exec("delete from udeTKB_GV where MaGV in (?, '1030003')", {row.teacher});
    udeKeHoach_GV window;
    auto* teachers = window.findChild<ui::ComboList*>("CboGV");
    QVERIFY(teachers->selectKey(row.teacher));  // only his lessons are left
    QVERIFY(!teachers->selectKey("1030003"));
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, '1030003')", {row.id});
    window.DoToolBar("open");
    QVERIFY(teachers->selectKey("1030003"));

    LuuOKeHoach({{row.id, "magv", "1030002"}});
    QCOMPARE(lessonsOf("1030002"), 2);
    QCOMPARE(lessonsOf(row.teacher), 1);
    QCOMPARE(count("udeKeHoach_TKB where MaGV = ?", {row.teacher}), 2);

    const YearWeek held = YearWeek::at(today.addDays(-1)), later = YearWeek::at(today.addDays(20));
    Edited<QList<PlannedLesson>> stale{
        {}, {{.day = later.sunday, .period = 1, .unit = row.unit, .classCode = row.classCode}}};
    QVERIFY_THROWS_EXCEPTION(Refusal, LuuTKBGV(kPlan, later, row.teacher, stale));
    SaoChepTKBGV(kPlan, later, row.teacher, plannedLessons(kPlan, held, row.teacher));
    QCOMPARE(lessonsOf(row.teacher), 1);

    Edited<Split> edit{loadSplit(row.id), loadSplit(row.id)};
    for (TeacherShare& share : edit.now.shares)
      if (share.teacher == "1030002") share.teacher = "1030001";
    QCOMPARE(answers.shown, QStringList());
    saveSplit(edit);
    QCOMPARE(lessonsOf("1030001"), 1);
    QCOMPARE(lessonsOf("1030002"), 1);  // the other one has something else at that time
    QCOMPARE(answers.shown.join("").section('\n', 1),
             GetHoTenGV("1030002") + ": " + GetLopHPInfo(kClass) + " - " + GetHocPhanInfo(row.unit).name);

    const Split shared = loadSplit(row.id);
    deleteShare(shared.row, *std::ranges::find(shared.shares, QString("1030001"), &Share::teacher));
    QCOMPARE(lessonsOf("1030003"), 2);

    // Of two who are replaced at once each has his own successor.
    db().exec("delete from udeKeHoach_TKB");
    db().exec("delete from udeTKB_GV where makh = ?", {row.id});
    for (const char* teacher : {"1030001", "1030002"}) {
      db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {row.id, teacher});
      plan(teacher, row.unit, today.addDays(1), 1);
    }
    plan("1030002", row.unit, today.addDays(1), 2);
    edit = {loadSplit(row.id), loadSplit(row.id)};
    for (TeacherShare& share : edit.now.shares)
      share.teacher = share.teacher == "1030001" ? "1030003" : "1030004";
    saveSplit(edit);
    QCOMPARE(lessonsOf("1030003"), 1);
    QCOMPARE(lessonsOf("1030004"), 2);

    // The class is entered once more for the unit, with a second teacher.
    LuuOKeHoach({{ThemLopVaoHocPhan(kPlan, row.unit, row.classCode).id, "magv", "1030001"}});
    QCOMPARE(lessonsOf("1030004"), 2);
  }

  void aClasssOwnLessonsGoOnWithTheTeacher() {
    const PlanRow row = someRow();
    db().exec("delete from udeHocPhanCT");
    const auto plan = [&](const char* teacher, const sql::Value& day) {
      db().exec("insert into udeHocPhanCT (Malop, mahp, MaGV, NgayHoc) values (?, ?, ?, ?)",
                {row.classCode, row.unit, teacher, day});
    };
    const auto teachers = [&] {  // by the last digits of their codes
      QString all;
      for (const sql::Row lesson :
           db().query("select case when MaGV <> '' then right(MaGV, 1) else '-' end from udeHocPhanCT order by ID"))
        all += lesson.text(0);
      return all;
    };
    const auto replace = [&](const char* teacher, bool keepOldShares = false) {
      LuuOKeHoach({{row.id, "magv", teacher}}, keepOldShares);
      return teachers();
    };
    replace("1030001");
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, '1030004')", {row.id});
    for (const int days : {-7, -1, 0, 7}) plan("1030001", kSmallSchoolDay.addDays(days));
    plan("1030001", {});
    plan("1030004", {});  // teaches the unit there, too
    plan("1030005", {});  // was typed for a single lesson
    plan("", {});

    QCOMPARE(replace("1030002"), "11222452");
    QCOMPARE(replace("1030003", true), "11222452");  // goes on beside him
    QCOMPARE(replace("1030002"), "11222452");
    db().exec("update udeHocPhanCT set NgayHoc = ? where ID = (select min(ID) + 4 from udeHocPhanCT)",
              {kSmallSchoolDay.addDays(-1)});
    QCOMPARE(replace(""), "11--245-");
    QCOMPARE(replace("1030001"), "11112451");

    Edited<Split> split{loadSplit(row.id), loadSplit(row.id)};
    for (TeacherShare& share : split.now.shares)
      share.teacher = share.teacher == "1030001" ? "1030002" : "1030003";
    saveSplit(split);
    QCOMPARE(teachers(), "11222352");
    const Split shared = loadSplit(row.id);
    deleteShare(shared.row, shared.shares.first());
    QCOMPARE(teachers(), "11332353");
    const PlanRow other = planRows(ofPlan(kPlan) && ofClasses(kClass)).last();
    LuuOKeHoach({{other.id, "magv", "1030001"}});
    db().exec("delete from udeTKB_GV where makh = ?", {row.id});  // older versions entered none
    PasteGiaoVien(other.id, planRow(row.id));
    QCOMPARE(teachers(), "11112151");

    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, '1030004')", {row.id});
    QCOMPARE(replace(""), "11--2-5-");
    split = {loadSplit(row.id), loadSplit(row.id)};
    saveSplit(split);  // the second teacher is the main one now
    QCOMPARE(teachers(), "11442454");
    const qint64 nextTerm = ThemLopVaoHocPhan("2025211", row.unit, row.classCode).id;
    for (const char* teacher : {"1030004", "1030002"}) LuuOKeHoach({{nextTerm, "magv", teacher}});
    QCOMPARE(teachers(), "11442454");
  }

  void markColumnsArePublished() {
    db().exec("update udediem10101 set viewWeb = 0");
    udeKeHoach_view window(kClassNode);
    grid::Grid& grid = window.grid();
    QVERIFY(!grid.editCell(3, "KD02", "1"));  // nobody has resat yet
    QVERIFY(grid.editCell(3, "HS1KDZZ0", "1"));
    show(window, "web-columns");
    window.DoToolBar("save");
    const QString published =
        "select distinct left(mahs, 10) + mahp + maheso from udediem10101 where viewWeb = 1";
    QCOMPARE(db().query(published).rowCount(), 1);
    QCOMPARE(db().value(published).text(), grid.rowKey(3) + "KDZZ0");

    grid.editCell(1, "Chon", "1");
    window.DoToolBar("save");
    QVERIFY(db().query(published).rowCount() > 3);
    grid.editCell(2, "Chon", "1");
    grid.editCell(2, "Chon", "0");
    window.DoToolBar("save");
    QVERIFY(db().query(published).isEmpty());

    // Somebody of another class studies the unit again with this one, and one of this class with another.
    const QString row = grid.rowKey(3), here = row.left(10), unit = row.mid(10, 7);
    const QString guest = db().value("select min(mahs) from udeHoSoSV where mahs like '10102%'").text(),
                  away = db().value(
                                 "select min(mahs) from udediem10101 where mahs like ? and mahp = ? and "
                                 "maheso = 'KDZZ0' and diem > 0",
                                 {here + "__", unit})
                             .text();
    db().exec("insert into udediem10102 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KDZZ0', 4, 7)",
              {guest, unit});
    db().execMany("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, ?)",
                  {{guest, here, unit}, {away, "1010225A23", unit}});
    publishColumns({{here, unit, "KDZZ0", true}});
    const auto isShown = [&](const QString& student) {
      return db()
          .value("select count(*) from udediem" + student.left(5) +
                     " where mahs = ? and mahp = ? and maheso = 'KDZZ0' and viewWeb = 1",
                 {student, unit})
          .flag();
    };
    QVERIFY(db().query(published).rowCount() == 1 && isShown(guest) && !isShown(away));
    publishColumns({{"1010225A23", unit, "KDZZ0", true}, {here, unit, "KDZZ0", false}});
    QVERIFY(isShown(away));
    QVERIFY(!udeKeHoach_view(kClassNode).grid().isChecked(3, "HS1KDZZ0"));

    const TreeChoice school{"ro", "1", "Hệ thống tổ chức"};
    window.choose(school);
    QCOMPARE(grid.rowCount(), 0);  // so much is read only when the user asks for it
    currentChoice = [school] { return school; };
    // Those who study a unit again in study groups, whose members are of several majors.
    const sql::Recordset again =
        db().query("select mahs, left(malopHP, 7) from udeLopHocPhanCT where hoclai > 0");
    for (const sql::Row row : again)
      db().exec("insert into " + markTable(row.text(0)) +
                    " (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD98', 98, 7)",
                {row.text(0), row.text(1)});
    window.DoToolBar("open");
    QVERIFY(grid.rowCount() > 3);
    for (const char* ticked : {"1", "0"}) {
      grid.editCell(1, "KD98", ticked);
      window.DoToolBar("save");
      int shown = 0;
      for (const sql::Row row : again)
        shown += int(db().value("select viewWeb from " + markTable(row.text(0)) +
                                    " where mahs = ? and mahp = ? and maheso = 'KD98'",
                                {row.text(0), row.text(1)})
                         .integer());
      QCOMPARE(shown, *ticked == '1' ? again.rowCount() : 0);
    }
  }

  /// Nobody has to type them.
  void aPlanWithoutDaysRunsFromItsUsualMonth() {
    const auto running = [](const char* plans, const QList<QDate>& days) {
      db().exec("delete from udeKehoach");
      for (const QString& plan : QString(plans).split(", ")) {  // "code begins ends"
        const QStringList parts = plan.split(' ');
        db().exec("insert into udeKehoach (idcode, NgayBD, NgayKt) values (?, ?, ?)",
                  {parts[0], QDate::fromString(parts.value(1), Qt::ISODate),
                   QDate::fromString(parts.value(2), Qt::ISODate)});
      }
      QStringList codes;
      for (const QDate day : days) codes += planAt(day).code;
      return codes.join(' ');
    };
    QCOMPARE(running("2024111, 2024211, 2024311, 2025111, 2025211",
                     {{2024, 7, 31}, {2024, 8, 1}, {2025, 1, 31}, {2025, 2, 1}, {2025, 7, 31}, {2025, 8, 1}}),
             " 2024111 2024111 2024211 2024211 2025111");
    // The plan of trades, too, tells when a term begins; a wrong one of long ago keeps none from it.
    QCOMPARE(running("2023211 2024-02-12 2052-07-06, 2024211 2025-02-17 2025-08-09, "
                     "2024311 2025-08-11 2025-08-30, 2025111, 2025131, 2025211, 2025231 2026-03-02",
                     {{2025, 8, 10}, {2025, 8, 30}, {2025, 8, 31}, {2025, 9, 9}, {2026, 3, 1}, {2026, 3, 2}}),
             "2024211 2024311 2025111 2025111 2025111 2025231");
    QCOMPARE(running("2023211 2024-02-12 2052-07-06, 2024111, 2024211", {{2025, 2, 1}}), "2024211");
  }

  void groupsAreMadeUnderFreeCodes() {
    const QString unit = someRow().unit, next = "2025211", start = unit + "25";
    db().exec("delete from udeLopHocPhan");
    db().exec("delete from udeKeHoachDKy");
    for (const QString& plan : {kPlan, next})
      db().exec("insert into udeKeHoachDKy (idcode, mahp, mahs) values (?, ?, ?)",
                {plan, unit, kClass + "01"});
    const auto groupIn = [](const QString& plan) {
      return db().value("select malopHP from udeKeHoachDKy where idcode = ?", {plan}).text();
    };
    for (const QString& plan : {kPlan, next, kPlan}) groupByClass(plan, {unit});
    QCOMPARE(groupIn(kPlan) + groupIn(next), start + "01" + start + "02");

    Answers answers;
    udeListKH window;
    grid::Grid& grid = window.grid();
    const int row = grid.findRow(unit), cohort = int(grid.rowId(row));
    QCOMPARE(grid.number(row, "SLDangky"), 1);
    answers.give(true);
    window.DoToolBar("buildlopsv");
    QCOMPARE(answers.shown.last(), "Đã xếp 1 lượt sinh viên vào 1 lớp học phần.");
    grid.editCell(row, "themlop", "9");
    answers.give(true);
    window.DoToolBar("build");
    QCOMPARE(db().value("select max(malopHP) from udeLopHocPhan").text().trimmed(), start + "11");
    QCOMPARE(db().value("select count(distinct tenLop) from udeLopHocPhan").integer(), 11);

    QList<Edited<OfferedUnit>> added{{.now = {.cohort = 2001, .unit = unit, .expected = 40}}};
    saveOfferedUnits(kPlan, added);
    withdrawUnit(kPlan, cohort, unit);
    QCOMPARE(count("udeKehoach where idcode = ? and MaHocPhan = ? and SLDukien = 40", {kPlan, unit}), 1);
    QCOMPARE(count("udeLopHocPhan"), 11);

    offerCurricula(kPlan);
    QCOMPARE(count("udeKehoach where idcode = ? and MaHocPhan = ? and khoahoc = 2025", {kPlan, unit}), 1);
    QCOMPARE(planAt(kSmallSchoolDay).code, kPlan);

    // The next cohorts study it no longer; those who began before go on.
    const QString theirs =
        db().value("select min(mahp) from udeHocBong where Malop like '1010124%' and lanhb = 3").text();
    db().exec("delete from udeNganh_HocPhan where mahp = ?", {theirs});
    offerCurricula(kPlan);
    QCOMPARE(count("udeKehoach where idcode = ? and MaHocPhan = ? and khoahoc = 2024", {kPlan, theirs}), 1);
    const QString summer = "2025311";  // newcomers have no third term yet
    offerCurricula(summer);
    QCOMPARE(db().value("select max(khoahoc) from udeKehoach where idcode = ?", {summer}).integer(), 2024);
  }
};

QTEST_MAIN(Plans)
#include "tst_plans.moc"
