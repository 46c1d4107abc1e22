#include <QTemporaryDir>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/settings.h"
#include "rules/plans/planweeks.h"
#include "rules/timetable/clashes.h"
#include "rules/timetable/weektable.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/printing/reportpreview.h"
#include "windows/timetable/clashlist.h"
#include "windows/timetable/lessonlist.h"
#include "windows/timetable/weekchooser.h"

using namespace timetable;
using By = XemTKB_Lop::By;

namespace {

const QString kClass = "1010125A21", kOtherFaculty = "1020125A21";

/// A lesson of week 3 in the running term.
qint64 addLesson(const QString& classCode, const sql::Value& teacher, const sql::Value& weekday, int first,
                 int last, const QString& room = "A101") {
  const sql::Value unit =
      db().value("select min(mahp) from udeTKB where idcode = '2025111' and Malop = ?", {classCode});
  const qint64 week =
      db().insert("insert into udeTKB (idcode, Tuan, Malop, mahp, MaGV) values ('20251', 3, ?, ?, ?)",
                  {classCode, unit, teacher});
  return db().insert("insert into udeTKBCT (TkbID, Thu, Tiet1, Tiet2, Sophong) values (?, ?, ?, ?, ?)",
                     {week, weekday, first, last, room});
}

}  // namespace

class WeekView : public QObject {
  Q_OBJECT
  std::unique_ptr<QWidget> shown_;

 private slots:
  void initTestCase() {
    ui::applyStyle();
    ShowChildForm = [this](QWidget* window) { shown_.reset(window); };
  }
  void init() { useSmallSchool(); }
  void cleanup() { shown_.reset(); }

  void theChooserOpensThisWeekOnScreenPaperAndInExcel() {
    Answers answers;
    for (const By by : {By::Class, By::Teacher, By::Room}) {
      udeKeHoach_TKB_option(by).showTimetable();
      const std::unique_ptr<XemTKB_Lop> view(qobject_cast<XemTKB_Lop*>(shown_.release()));
      QVERIFY(view && view->grid().rowCount() > 5 * 6);
      QCOMPARE(view->grid().title(), "THỜI KHOÁ BIỂU - Tuần: 12 (17/11/25 - 23/11/25)");
      view->resize(1120, 600);
      grab(*view, "week-" + XemTKB_Lop::keyOf(by));

      view->DoToolBar("in");
      auto* preview = qobject_cast<udeRptPrev*>(shown_.get());
      QVERIFY(preview && preview->document().pageText(0).contains("Thứ 7 (22/11)"));
      preview->resize(1250, 900);
      grab(*preview, "week-paper-" + XemTKB_Lop::keyOf(by));

      const QTemporaryDir folder;
      answers.give(folder.filePath("week.xlsx"));
      view->DoToolBar("excel");
      QVERIFY(lists::readTableFile(folder.filePath("week.xlsx"))[4].contains(view->grid().text(1, "ten")));
    }
    db().exec("delete from udeTKB where Tuan = 12");
    answers.expectError("Không có Thời khóa biểu");
    udeKeHoach_TKB_option(By::Class).showTimetable();
  }

  /// The school goes by calendar years from now on.
  void lessonsThatWereStoredByTermsStayInSight() {
    SetConfig("xemlichhoctheotime", "1");
    prepareYearWeeks(kSmallSchoolDay);
    Answers answers;
    udeKeHoach_TKB_option(By::Class).showTimetable();
    auto* view = qobject_cast<XemTKB_Lop*>(shown_.get());
    QVERIFY(view && view->grid().title().endsWith("Tuần: 12 (17/11/25 - 23/11/25)"));
    QCOMPARE(termCodeOf("2024211") + ' ' + termCodeOf("2025211"), "20242 20260");  // next spring has none yet
    db().exec("update udeTKB set idcode = '20250' where idcode = '20251' and Tuan = 1");
    QCOMPARE(runningTimetablePlan() + ' ' + termCodeOf("2025111"), "20250 20250");
  }

  /// A class has the unit in two terms of one calendar year, and only the plans name the teachers.
  void aCalendarYearHoldsTheSpringOfTheSchoolYearBefore() {
    SetConfig("xemlichhoctheotime", "1");
    prepareYearWeeks(kSmallSchoolDay);
    db().exec("update udeTKB set idcode = '20250', MaGV = null where idcode in ('20242', '20251')");
    db().exec("update udeTKBCT set MaGV = null");
    QCOMPARE(termCodeOf("2024211") + ' ' + termCodeOf("2025111") + ' ' + termCodeOf("2025211"),
             "20250 20250 20260");
    QCOMPARE(weeksOf("2025211").first().sunday(), QDate(2026, 1, 4));
    db().exec("delete from udeTKB_GV where makh in (select ID from udeTKB where idcode like '2025%')");
    const sql::Recordset rows = db().query(
        "select w.Malop, w.mahp, w.MaGV, u.sogio from udeTKB w inner join udeHocPhan u on u.mahp = w.mahp "
        "where w.idcode = '2024211' and w.Malop = '1010124A21' order by u.sogio");
    const sql::Row spring = rows.first();
    db().exec("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2025111', ?, ?, '1030001')",
              {spring.text(0), spring.text(1)});
    const auto periodsOf = [&](const QString& teacher) {
      TK_GV_CT window(
          {.code = spring.text(0), .courseUnit = spring.text(1), .plan = "2024211", .teacher = teacher});
      const grid::Grid& grid = *window.findChild<grid::Grid*>();
      return grid.number(grid.rowCount(), "sotiet");
    };
    QCOMPARE(periodsOf(spring.text(2)), spring.number(3));
    QCOMPARE(periodsOf("1030001"), 0);
  }

  void overlappingLessonsShareACellAndBrokenOnesAreTold() {
    db().exec("delete from udeTKBCT");
    addLesson(kClass, "1010002", 2, 8, 9);
    addLesson(kClass, {}, 2, 9, 11, "A102");  // has the teacher of its plan row
    addLesson(kClass, "1010002", {}, 1, 2);
    addLesson(kOtherFaculty, "1020002", 8, 5, 7);
    Answers answers;
    XemTKB_Lop view(By::Class, "20251", weekOf("2025111", 3));
    QVERIFY(answers.shown.last().contains("Có 1 buổi học"));
    const grid::Grid& grid = view.grid();
    QCOMPARE(grid.rowCount(), 12);
    QCOMPARE(grid.spanAt(2, "c2_2"), QSize(1, 4));
    QCOMPARE(grid.cellBack(2, "c2_2"), QColor(255, 0, 255));
    const QStringList lines = grid.text(2, "c2_2").split('\n');
    QCOMPARE(QList({lines[0].count(';'), lines[1].count(';')}), QList<qsizetype>({0, 1}));
    QCOMPARE(lines[2], "P: A101;P: A102");
    QCOMPARE(grid.text(7, "c8_2"), grid.text(11, "c8_1"));  // it runs on into the afternoon

    QCOMPARE(XemTKB_Lop(By::Course, "20251", weekOf("2025111", 3)).grid().rowCount(), 12);
    logInAs("GIAOVU1");
    QCOMPARE(XemTKB_Lop(By::Room, "20251", weekOf("2025111", 3)).grid().text(5, "c8_1"), "Đã có lịch");
    XemTKB_Lop byTeacher(By::Teacher, "20251", weekOf("2025111", 3));
    QCOMPARE(byTeacher.grid().text(byTeacher.grid().findRow("1020002") + 4, "c8_1"), "Đã có lịch");
    QCOMPARE(XemTKB_Lop(By::Class, "20251", weekOf("2025111", 3)).grid().rowCount(), 6);
  }

  void aWeekTakesTheSameStatementsHoweverFull() {
    Answers answers;
    const Week week = weekOf("2025111", 12);
    const auto statements = [&] {
      XemTKB_Lop(By::Class, "20251", week);  // fills the look-ups
      const qint64 before = db().statementCount();
      XemTKB_Lop(By::Class, "20251", week);
      return db().statementCount() - before;
    };
    const qint64 full = statements();
    db().exec("delete from udeTKB where Tuan is not null and Malop <> ?", {kClass});
    QCOMPARE(statements(), full);
  }

  /// Two training systems share the term; then one of them corrects its first day.
  void aWeekIsItsDaysWhateverItsNumber() {
    const auto begin = [](const QString& plan, QDate day) {
      db().exec("delete from udeKehoach where idcode = ?", {plan});
      db().exec("insert into udeKehoach (idcode, NgayBD, NgayKt) values (?, ?, ?)",
                {plan, day, QDate(2026, 1, 10)});
      plans::TaoTuanKeHoach(plan);
    };
    const auto textsOf = [](const grid::Grid& grid) {
      QStringList texts;
      for (int row = 1; row <= grid.rowCount(); ++row)
        for (int column = 1; column <= grid.columnCount(); ++column) texts += grid.text(row, column);
      return texts;
    };
    db().exec("update udeTKB set idcode = '2025121' where idcode = '2025111' and Malop = '1010124A21'");
    db().exec("update udeTKBCT set Ghichu = convert(nvarchar(10), NgayHoc, 103)");
    begin("2025121", QDate(2025, 9, 1));
    Answers answers;
    XemTKB_Lop open(By::Class, "20251", weekAt("2025111", kSmallSchoolDay));
    const QStringList texts = textsOf(open.grid());
    const qsizetype clashes = findClashes("2025").size();

    begin("2025121", QDate(2025, 8, 18));
    const Week renumbered = weekAt("2025121", kSmallSchoolDay);
    QVERIFY(renumbered.number != weekAt("2025111", kSmallSchoolDay).number);
    open.DoToolBar("tkb_lop");
    QCOMPARE(textsOf(open.grid()), texts);
    QCOMPARE(textsOf(XemTKB_Lop(By::Class, "20251", renumbered).grid()), texts);
    QCOMPARE(findClashes("2025").size(), clashes);

    // Before the data upkeep has dated them, the numbers of each plan stand for its own days.
    db().exec("update udeTKBCT set NgayHoc = null");
    open.DoToolBar("tkb_lop");
    QCOMPARE(textsOf(open.grid()), texts);
    QCOMPARE(findClashes("2025").size(), clashes);

    udeKeHoach_TKB_option chooser(By::Class);
    chooseIn(chooser, "cboKH", "2025121");
    chooser.showTimetable();
    QCOMPARE(textsOf(qobject_cast<XemTKB_Lop*>(shown_.get())->grid()), texts);
  }

  void whatAClashIs_data() {
    QTest::addColumn<QString>("teacher");
    QTest::addColumn<int>("first");
    QTest::addColumn<int>("week");   // its number
    QTest::addColumn<int>("later");  // by days; without a date where negative
    QTest::addColumn<int>("clashes");
    QTest::newRow("two teachers, named by the weekly rows only") << "1020002" << 1 << 3 << -1 << 1;
    QTest::newRow("joined classes") << "1010002" << 1 << 3 << -1 << 0;
    QTest::newRow("overlapping") << "1020002" << 2 << 3 << -1 << 0;
    QTest::newRow("on one day under two numbers") << "1020002" << 1 << 4 << 0 << 1;
    QTest::newRow("a week apart under one number") << "1020002" << 1 << 3 << 7 << 0;
  }
  void whatAClashIs() {
    QFETCH(QString, teacher);
    QFETCH(int, first);
    QFETCH(int, week);
    QFETCH(int, later);
    const Week third = weekOf("2025111", 3);
    addLesson(kClass, "1010002", 8, 1, 3);
    const qint64 other = addLesson(kOtherFaculty, teacher, 8, first, 4);
    db().exec("update udeTKB set Tuan = ? where ID = (select TkbID from udeTKBCT where ID = ?)",
              {week, other});
    if (later >= 0)
      db().exec("update udeTKBCT set NgayHoc = ? where ID = ?", {third.sunday().addDays(later), other});
    QTEST(int(findClashes("2025", third).size()), "clashes");
  }

  void theSamplesClashIsResolved() {
    const QList<Lesson> lessons = findClashes("2025").value(0).lessons;
    QCOMPARE(lessons.size(), 2);
    Answers answers;
    FixTKB window;
    QCOMPARE(window.grid().rowCount(), 4);
    db().exec("update udeTKBCT set DonGia = 0 where ID = ?", {lessons[0].id});  // paid meanwhile
    for (const int row : {3, 4}) {
      window.grid().setCurrentCell(row, 1);
      answers.give(true);
      if (row == 3) answers.expectError("Không được xóa.");
      window.DoToolBar("del");
    }
    QCOMPARE(window.grid().rowCount(), 0);
    QCOMPARE(lessonsOf({"l.ID in (?, ?)", {lessons[0].id, lessons[1].id}}).size(), 1);
  }

  void theLessonsOfAPlanRowAddUpToItsHours() {
    const sql::Recordset rows = db().query(
        "select w.mahp, w.MaGV, u.sogio from udeTKB w inner join udeHocPhan u on u.mahp = w.mahp "
        "where w.idcode = '2025111' and w.Malop = ? order by u.sogio",
        {kClass});
    const sql::Row row = rows.first();
    TK_GV_CT window({.code = kClass, .courseUnit = row.text(0), .plan = "2025111", .teacher = row.text(1)});
    const grid::Grid& grid = *window.findChild<grid::Grid*>();
    QCOMPARE(grid.number(grid.rowCount(), "sotiet"), row.number(2));
  }
};

QTEST_MAIN(WeekView)
#include "tst_weekview.moc"
