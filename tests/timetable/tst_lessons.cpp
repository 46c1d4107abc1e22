#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/settings.h"
#include "rules/exams/examplan.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planrows.h"
#include "rules/plans/planviews.h"
#include "rules/plans/planweeks.h"
#include "rules/timetable/lessonlog.h"
#include "rules/timetable/weektable.h"
#include "tests/support/smallschool.h"
#include "windows/shared/dataupkeep.h"

using namespace timetable;

class Lessons : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void aPlansWeeksFollowItsDates() {
    db().exec("insert into udeKehoach (idcode, NgayBD, NgayKt) values ('2034111', ?, ?)",
              {QDate(2024, 9, 4), QDate(2025, 1, 20)});
    plans::TaoTuanKeHoach("2034111");
    QCOMPARE(weeksOf("2034111").size(), 20);
    QCOMPARE(weeksOf("20341").last().text(), "20 (13/01/25 - 19/01/25)");
    QCOMPARE(GetNgayHoc("2034111", 1, kSunday), QDate(2024, 9, 8));
    QCOMPARE(GetTuanText("2034111", 1), "02/09 -08/09");
    QCOMPARE(weekAt("2034111", QDate(2024, 11, 10)).number, 10);

    db().exec("update udeKehoach set NgayBD = ? where idcode = '2034111'", {QDate(2024, 12, 2)});
    plans::TaoTuanKeHoach("2034111");
    QCOMPARE(weeksOf("2034111").size(), 7);
    QVERIFY(!GetNgayHoc("2034111", 8, kMonday).isValid());

    SetConfig("xemlichhoctheotime", "1");
    TaoTuanNamHoc(2034);
    QCOMPARE(GetNgayHoc("2034111", 3, kMonday), QDate(2034, 1, 9));
    QCOMPARE(GetTuanCuaNgay(QDate(2034, 1, 11)), 3);
  }

  void lessonsFromOutsideGetTheirDates() {
    const auto addLesson = [](const char* term, int week, int weekday, const sql::Value& date = {}) {
      const qint64 row =
          db().insert("insert into udeTKB (idcode, Tuan, Malop, mahp) values (?, ?, 'X', 'U')", {term, week});
      return db().insert("insert into udeTKBCT (TkbID, Thu, NgayHoc) values (?, ?, ?)", {row, weekday, date});
    };
    const QDate own(2025, 1, 1);
    const qint64 undated = addLesson("20251", 2, kSunday), dated = addLesson("20251", 2, kMonday, own),
                 lost = addLesson("20991", 2, kMonday);
    const auto dateOf = [](qint64 lesson) {
      return db().value("select NgayHoc from udeTKBCT where ID = ?", {lesson}).date();
    };
    logInAs("ADMIN");
    UpdateCSDL();
    QCOMPARE(dateOf(undated), weekOf("2025111", 2).sunday());
    QCOMPARE(dateOf(dated), own);
    QVERIFY(!dateOf(lost).isValid());
  }

  void theLogPairsLessonsByPosition() {
    db().execMany(
        "insert into udeHocPhanCT (Malop, mahp, stt, TieuDe, SotietLT, SotietTH) values ('X', 'U', ?, ?, ?, "
        "1)",
        {{2, "hai", 2.5}, {1, "một", 1.5}});
    QCOMPARE(LoadBaiGiang("U", "X").last().ViTri, 0);

    const qint64 week = db().insert(
        "insert into udeTKB (idcode, Tuan, Malop, mahp, MaGV) values ('20251', 1, 'X', 'U', '1010001')");
    const QDate day(2025, 9, 8);
    db().execMany(
        "insert into udeTKBCT (TkbID, NgayHoc, Tiet1, Tiet2, MaGV, DiemDanh) values (?, ?, ?, ?, ?, 1)",
        {{week, day.addDays(1), 7, 8, ""}, {week, day, 4, 6, "1020001"}, {week, day, 1, 2, "12"}});
    const LessonLog log = LoadBaiGiang("U", "X");
    QStringList entries;
    for (const BaiGiangRec& e : log)
      entries += QString("%1 %2 %3 %4 %5").arg(e.TieuDe).arg(e.SoTiet).arg(e.SoGio).arg(e.Ca).arg(e.MaGV);
    QCOMPARE(entries, (QStringList{"một 2 2 1 1010001", "hai 4 3 1 1020001", " 0 2 2 1010001"}));
    QVERIFY(log.last().DiemDanh);
    QCOMPARE(FindBaiGiangNgay(day, log).ViTri, 1);
    QCOMPARE(FindBaiGiangNgay(day.addDays(2), log).ViTri, 0);
  }

  void aSplitClassHasOneLesson_data() {
    using Lessons = QList<sql::Params>;  // day, first and last period
    QTest::addColumn<Lessons>("held");
    QTest::addColumn<int>("lessons");
    QTest::addColumn<int>("periods");
    const QDate day = kSmallSchoolDay;
    QTest::newRow("three workshops") << Lessons{{day, 1, 3}, {day, 1, 5}, {day, 1, 4}} << 1 << 5;
    QTest::newRow("one of them in two lessons") << Lessons{{day, 1, 3}, {day, 4, 6}, {day, 1, 6}} << 1 << 6;
    QTest::newRow("moved") << Lessons{{day, 1, 3}, {day.addDays(-1), 1, 3}, {day, 4, 6}} << 3 << 9;
    QTest::newRow("without a day") << Lessons{{{}, 1, 3}, {{}, 1, 3}} << 2 << 6;
    QTest::newRow("without periods") << Lessons{{day, {}, {}}, {day, 1, 3}} << 2 << 3;
  }
  void aSplitClassHasOneLesson() {
    QFETCH(const QList<sql::Params>, held);
    QFETCH(const int, lessons);
    QFETCH(const int, periods);
    logInAs("ADMIN");
    const QList<plans::PlanRow> units =
        plans::planRows(plans::ofPlan("2025111") && plans::ofClasses("1010125A21"));
    const plans::PlanRow &row = units.first(), &other = units.last();
    db().exec("delete from udeTKBCT");
    const auto hold = [](const plans::PlanRow& taught, const sql::Params& lesson) {
      const qint64 week =
          db().insert("insert into udeTKB (idcode, Tuan, Malop, mahp) values ('20251', 1, ?, ?)",
                      {taught.classCode, taught.unit});
      db().exec("insert into udeTKBCT (TkbID, NgayHoc, Tiet1, Tiet2) values (?, ?, ?, ?)",
                sql::Params{week} + lesson);
    };
    for (const sql::Params& lesson : held) hold(row, lesson);
    hold(other, {kSmallSchoolDay, 1, 3});

    QCOMPARE(std::ranges::count_if(LoadBaiGiang(row.unit, row.classCode), &BaiGiangRec::ViTri), lessons);
    const auto taught = plans::periodsTaught({.node = {row.unit}}, kSmallSchoolDay);
    QCOMPARE(taught.value(row.classCode + row.unit), periods);
    const QList<exams::PlannedExam> exams = exams::loadExamPlan({.classesUnder = row.classCode});
    QCOMPARE(exams.size(), 2);
    for (const exams::PlannedExam& exam : exams)
      QCOMPARE(exam.scheduled, exam.unit == row.unit ? periods : 3);
  }

  void smallLookUpsAgreeWithTheWeek() {
    logInAs("ADMIN");
    const Week week = weekAt("2025111", kSmallSchoolDay);
    const QList<Lesson> lessons = LoadTKBTuan("20251", week).lessons;
    QCOMPARE(CountLichTuan("20251", week.number), lessons.size());
    QCOMPARE(lessonsOf(SqlNgayHocTuanKH("2025111", week.number)).size(), lessons.size());

    const Lesson one = lessons.first();
    Lesson early = one, late = one;
    early.first = early.last = 2;
    late.first = 4;
    late.last = 5;
    const int day = one.weekday - kMonday;
    const WeekCell both = GetLichPhongNgay({late, early}, one.unit, one.classCode, day, 6);
    QCOMPARE(std::pair(both.first, both.last), std::pair(1, 4));
    QVERIFY(GetLichPhongNgay({late, early}, one.unit, one.classCode, day + 1, 6).lessons.isEmpty());

    const ui::ComboItems own = LoadCboHocPhanGV("20251", one.teacher);
    QCOMPARE(std::ranges::count(own, one.unit, &ui::ComboItem::key), 1);
    QVERIFY(own.size() < LoadCboHocPhanGV("20251").size());

    QVERIFY(!IsHocPhanHoanThanh(one.classCode, one.unit));
    db().exec("update udeTKB set hoanthanh = 1 where ID = ?", {one.weeklyRow});
    QVERIFY(IsHocPhanHoanThanh(one.classCode, one.unit));
    db().exec("insert into udeGioGiangCT (machuan) values ('QC1')");
    QVERIFY(plans::QuyChuanDaDung("QC1") && !plans::QuyChuanDaDung("QC2"));
  }

  void theSampleHasLessonsAroundTodayAndOneClash() {
    QCOMPARE(plans::planAt(kSmallSchoolDay).code, "2025111");
    QCOMPARE(db().value("select count(*) from View_LichTrung").integer(), 1);
    QCOMPARE(db().value("select Tuan from View_LichTrung").integer(),
             weekAt("2025111", kSmallSchoolDay).number);
  }
};

QTEST_MAIN(Lessons)
#include "tst_lessons.moc"
