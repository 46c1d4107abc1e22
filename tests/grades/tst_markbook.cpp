#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/results/results.h"
#include "rules/grades/standing/averages.h"
#include "tests/support/smallschool.h"

using namespace grades;

namespace {

const QString kMajor = "10101";
const QString kTable = "udediem10101";

/// "unit component mark" of a student's rows, without the codes of rows.
QStringList storedMarks(const QString& student) {
  QStringList marks;
  for (const sql::Row row : db().query(
           "select mahp, maheso, diem, lan from " + kTable + " where mahs = ? order by mahp, lan, maheso",
           {student}))
    marks += QStringList{row.text(0), row.text(1), row.text(2), row.text(3)}.join(' ');
  return marks;
}

qint64 statementsOf(const std::function<void()>& work) {
  const qint64 before = db().statementCount();
  work();
  return db().statementCount() - before;
}

}  // namespace

class TestMarkBook : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  // However many students: the class's rows are read once.
  void statements() {
    const QStringList major = studentsOf(kMajor), one = major.first(1),
                      oneClass = studentsOf(major[0].left(10));
    loadMarks(one);
    const qint64 forOne = statementsOf([&] { loadMarks(one); });
    QCOMPARE(statementsOf([&] { loadMarks(oneClass); }), forOne);
    QCOMPARE(statementsOf([&] { loadMarks(major); }), forOne);
    db().exec("delete from " + kTable + " where mahp = 'KQTK'");
    const qint64 results = statementsOf([&] { TinhKetQuaHocKy(oneClass, ResultKind::Course, 0); });
    QVERIFY2(results < 20, qPrintable(QString::number(results)));
    QCOMPARE(statementsOf([&] { TinhKetQuaHocKy(major, ResultKind::Course, 0); }), results);
  }

  // The sample's marks agree with their formulas, so recomputing them changes nothing.
  void recomputingAgreesWithTheSample() {
    db().exec("delete from udeMienThi");  // registered after the marks were given
    const QStringList students = studentsOf(kMajor + "23");
    QVERIFY(students.size() > 10);
    const MarkBook book = loadMarks(students);
    QStringList units;
    for (const PlannedUnit& planned : book.students()[0].rules->plan)
      if (planned.term <= 2) units += planned.course.code;
    QVERIFY(units.size() > 5);
    QStringList before;
    for (const QString& student : students) before += storedMarks(student);
    QVERIFY(TinhLaiDiemLop(students, units, true).isEmpty());
    QStringList after;
    for (const QString& student : students) after += storedMarks(student);
    QCOMPARE(after, before);
  }

  // From entered marks to the stored result of the term, checked by hand.
  void oneClassEndToEnd() {
    const QString code = kMajor + "25X31";
    db().exec("insert into udeLop (malop, tenLop) values (?, ?)", {code, "Lớp thử"});
    const auto addUnit = [&](const char* unit, const char* formula, double credits, bool conditional) {
      db().exec(
          "insert into udeHocPhan (mahp, TenHP, VietTat, macongthuc, heso, hpdieukien) values (?, ?, ?, ?, "
          "?, ?)",
          {unit, unit, unit, formula, credits, conditional});
      db().exec("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, 1)", {code, unit});
    };
    addUnit("101X001", "KC01", 3, false);
    addUnit("101X002", "KC02", 2, false);
    addUnit("101X003", "KC01", 4, true);
    const auto enter = [&](const QString& student, const char* unit, const char* component, double mark,
                           int lan) {
      db().exec("insert into " + kTable + " (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
                {student, unit, component, mark, lan});
    };
    const QString first = code + "01", second = code + "02";
    for (const QString& student : {first, second})
      db().exec("insert into udeHosoSV (mahs, HoTen) values (?, ?)",
                {student, "Học viên " + student.right(2)});
    enter(first, "101X001", "KDZZ0", 6, 4);
    enter(first, "101X001", "KD~~0", 8, 4);  // tests (6 + 16) / 3 = 7.3
    enter(first, "101X001", "KD01", 5, 1);   // 7.3 x 0.4 + 5 x 0.6 = 5.92
    enter(first, "101X002", "KDZZ0", 4, 4);
    enter(first, "101X002", "KD~~0", 5, 4);  // 4.7
    enter(first, "101X002", "KD01", 3, 1);   // 3.85 goes up to 3.9
    enter(first, "101X002", "KD02", 9, 2);   // 6.85 goes up to 6.9
    enter(second, "101X001", "KD10", 7, 100);

    const QStringList students = studentsOf(code);
    QVERIFY(TinhLaiDiemLop(students, {"101X001", "101X002"}, false).isEmpty());
    QCOMPARE(storedMarks(first),
             (QStringList{"101X001 KD01 5 1", "101X001 KD~~0 8 4", "101X001 KDZZ0 6 4", "101X001 KD98 7.3 98",
                          "101X001 KD99 5.9 99", "101X001 KD10 5.9 100", "101X002 KD01 3 1",
                          "101X002 KD02 9 2", "101X002 KD~~0 5 4", "101X002 KDZZ0 4 4", "101X002 KD97 6.9 97",
                          "101X002 KD98 4.7 98", "101X002 KD99 3.9 99", "101X002 KD10 6.9 100"}));
    TinhKetQuaHocKy(students, ResultKind::Term, 1);
    TinhKetQuaHocKy(students, ResultKind::Term, 1);                    // replaces, never doubles
    QCOMPARE(storedMarks(first).last(), "KQHK Trung bình khá 6.3 1");  // (3 x 5.9 + 2 x 6.9) / 5
    QCOMPARE(storedMarks(second).last(), "KQHK Yếu 4.2 1");            // (3 x 7 + 2 x 0) / 5

    const MarkBook book = loadMarks(students);
    QVERIFY(TinhDiemTBKeHoach(*book.find(first), Period::all()).conditionalFailed);

    // Two more students, and most have an exam before them.
    for (const char* number : {"03", "04"})
      db().exec("insert into udeHosoSV (mahs) values (?)", {code + number});
    const ComputedResults open = TinhKetQuaHocKy({first}, ResultKind::Term, 1);
    QCOMPARE(open.open, (OpenClasses{{code, {"101X002"}}}));
    QVERIFY(!storedMarks(first).last().startsWith("KQHK"));
  }

  /// Old databases have some, and to a server they are the same.
  void classCodesInSmallLetters_data() {
    QTest::addColumn<QStringList>("columns");
    const QStringList plans{"udeHocBong.Malop"},
        students{"udeHoSoSV.mahs", "udeVanBang.mahs", kTable + ".mahs"};
    QTest::newRow("of plans") << plans;
    QTest::newRow("of students") << students;
    QTest::newRow("of classes") << QStringList("udeLop.Malop");
    QTest::newRow("everywhere") << plans + students + QStringList("udeLop.Malop");
  }
  void classCodesInSmallLetters() {
    QFETCH(QStringList, columns);
    const QString ended =
        db().value("select max(Malop) from udeLop where ketthuc = 1 and Malop like ?", {kMajor + '%'}).text();
    const QString first = studentsOf(ended).first();
    db().exec("delete from udeVanBang where mahs like ? and mahs <> ?", {ended + '%', first});
    db().exec("update udeHoSoSV set luu = 0 where mahs like ?", {ended + '%'});
    db().exec("delete from " + kTable + " where mahs like ? and mahp = 'TN' and maheso like '__2'",
              {ended + '%'});
    db().exec("delete from " + kTable +
                  " where mahs like ? and mahp = (select max(mahp) from udeHocBong where Malop = ?)",
              {ended + '%', ended});
    const auto unitsAndSubjects = [&] {
      QList<qsizetype> sizes;
      for (const bool running : {false, true}) {  // there the subject that nobody has sat is still to come
        db().exec("update udeLop set ketthuc = ? where Malop = ?", {!running, ended});
        const MarkBook book = loadMarks(studentsOf(ended));
        const StudentMarks& student = book.students()[0];
        sizes += {student.rules->plan.size(), student.subjects().size(),
                  openClasses(book, Period::all()).value(student.code.left(10)).size()};
      }
      return sizes;
    };
    const QList<qsizetype> before = unitsAndSubjects();
    QVERIFY(before[1] > 0 && before[4] > before[1] && before[2] == 1);
    for (const QString& column : columns)
      db().exec(
          QString("update %1 set %2 = lower(%2)").arg(column.section('.', 0, 0), column.section('.', 1)));
    QCOMPARE(unitsAndSubjects(), before);
  }

  /// Whoever changes his major comes to a class that has finished units without him.
  void unitsFinishedBeforeSomebodyCame_data() {
    QTest::addColumn<QStringList>("since");  // "%1" is the student, "%2" the unit
    QTest::addColumn<int>("state");
    const auto row = [](const char* name, const QStringList& since, Process state) {
      QTest::newRow(name) << since << int(state);
    };
    const QString mark = "insert into udediem10102 (mahs, mahp, maheso, diem, lan) values ('%1', '%2', ",
                  tests = mark + "'KD98', 6, 98)", condition = "insert into udeMienThi (mahs, mahp, Loai) ";
    row("are still before him", {}, Process::Deferred);
    row("brought tests along", {tests}, Process::Deferred);
    row("changed the class after that",
        {tests,
         "insert into udeMaCu (Ma, IDHoSo, Ngay) select '1010223Z1399', ID, getdate() from udeHoSoSV "
         "where mahs = '%1'"},
        Process::Deferred);
    row("brought tests from a class that goes on with it",
        {tests, "update udeTKB set NgayKt = '2030-01-01' where Malop = '1010123A21' and mahp = '%2'"},
        Process::Deferred);
    row("takes it in a group", {tests, "insert into udeLopHocPhanCT (malopHP, mahs) values ('%22501', '%1')"},
        Process::Deferred);
    row("takes it with another class", {tests, condition + "values ('%1', '%2', 3)"}, Process::Deferred);
    row("failed its tests there and takes it once more",
        {"insert into udediem10102 (mahs, mahp, maheso, diem, lan) values ('%1', 'LAN1', 'KD98_%2', 3, 98)",
         condition + "values ('%1', '%2', 3)"},
        Process::Deferred);
    row("has sat it there", {mark + "'KD01', 0, 1)", condition + "values ('%1', '%2', 3)"}, Process::Normal);
    row("is banned", {condition + "values ('%1', '%2', 2)"}, Process::Banned);
    row("was there", {"update udeMaCu set Ngay = '2023-09-20'"}, Process::Normal);
    row("came before its last day",  // in a plan with small letters
        {"update udeTKB set NgayKt = '2030-01-01', Malop = lower(Malop) where Tuan is null and mahp = '%2'"},
        Process::Normal);
    row("came in the holidays, and the plan's rows have no days",
        {"update udeTKB set NgayKt = null", "update udeMaCu set Ngay = '2024-06-25'"}, Process::Deferred);
    row("came after the first year, and the class was split then",
        {"update udeTKB set NgayKt = null", "update udeMaCu set Ngay = '2024-11-20'",
         "update udeLop set NgayBD = '2024-09-15' where Malop = '1010223A23'"},
        Process::Deferred);
  }
  void unitsFinishedBeforeSomebodyCame() {
    QFETCH(QStringList, since);
    QFETCH(int, state);
    const QString target = "1010223A23", classmate = studentsOf(target).first();
    const QString student = ChangeMaHsAll({studentsOf(kMajor + "23A").first()}, target).newCodes.values()[0];
    const QString unit = loadMarks({student}).students()[0].rules->plan.front().course.code;
    for (const QString& one : {student, classmate}) {
      db().exec("delete from udediem10102 where mahs = ? and mahp = ?", {one, unit});
      db().exec("delete from udeMienThi where mahs = ? and mahp = ?", {one, unit});
    }
    for (const QString& statement : since)
      db().exec(QString(statement).replace("%1", student).replace("%2", unit));
    const MarkBook book = loadMarks({student, classmate});
    QCOMPARE(int(GetLoaiMienThi(*book.find(student), unit)), state);
    QCOMPARE(GetLoaiMienThi(*book.find(classmate), unit), Process::Normal);
    const auto fails = [&](const QString& one, Period period) {
      return TinhDiemTBKeHoach(*book.find(one), period).failed.join(' ').contains("(0)");
    };
    QVERIFY(fails(classmate, Period::year(1)) && fails(student, Period::all()));
    QCOMPARE(fails(student, Period::year(1)), state != int(Process::Deferred));
  }

  /// The same goes for whoever comes from another class of his major, here 1010323Y38, or from outside.
  void unitsFinishedWithoutSomebody_data() {
    QTest::addColumn<QStringList>("since");  // "%1" is the student, "%2" the unit
    QTest::addColumn<int>("state");
    const auto row = [](const char* name, const QStringList& since, Process state) {
      QTest::newRow(name) << since << int(state);
    };
    const QString ofOther = " where Malop = '1010323Y38'",
                  typedIn = "update udeHoSoSV set Ngaytao = ", onlyHe = " where mahs = '%1'",
                  notMoved = "delete from udeMaCu";
    row("had finished it there", {}, Process::Normal);
    row("would have had it later there", {"update udeHocBong set lanhb = 4" + ofOther}, Process::Deferred);
    row("has tests from there",
        {"update udeHocBong set lanhb = 4" + ofOther,
         "insert into udediem10103 (mahs, mahp, maheso, diem, lan) values ('%1', '%2', 'KD98', 6, 98)"},
        Process::Deferred);
    row("is new in the curriculum", {"delete from udeHocBong" + ofOther + " and mahp = '%2'"},
        Process::Deferred);
    row("the other class is gone", {"delete from udeHocBong" + ofOther, "delete from udeLop" + ofOther},
        Process::Normal);
    row("comes from another school", {notMoved, typedIn + "'2024-02-15'" + onlyHe}, Process::Deferred);
    row("has tests since then",
        {notMoved, typedIn + "'2024-02-15'" + onlyHe,
         "insert into udediem10103 (mahs, mahp, maheso, diem, lan) values ('%1', '%2', 'KD98', 6, 98)"},
        Process::Deferred);
    row("comes with more than were there", {notMoved, typedIn + "'2024-02-15' where mahs > '1010323Z3802'"},
        Process::Deferred);
    row("was typed into the wrong class first", {typedIn + "'2024-02-15'" + onlyHe}, Process::Deferred);
    row("was typed in in September",
        {notMoved, typedIn + "'2023-08-01'", typedIn + "'2023-09-28'" + onlyHe,
         "update udeTKB set NgayKt = '2023-09-15'"},
        Process::Normal);
    row("came on October 10",
        {notMoved, typedIn + "'2023-08-01'", typedIn + "'2023-10-10'" + onlyHe,
         "update udeTKB set NgayKt = '2023-09-15'"},
        Process::Deferred);
    row("changed his major in September",
        {"update udeMaCu set Ma = '1010223Z3801', Ngay = '2023-09-28'", typedIn + "'2023-08-01'",
         "update udeTKB set NgayKt = '2023-09-15'"},
        Process::Normal);
    row("applied, and got his class in September",
        {"update udeMaCu set Ma = '2010323Z3801', Ngay = '2023-09-28'", typedIn + "'2023-08-01'",
         "update udeTKB set NgayKt = '2023-09-15'"},
        Process::Normal);
    const QString late = typedIn + "'2024-03-01'";
    row("the class was typed in late", {notMoved, late, typedIn + "'2024-03-04'" + onlyHe}, Process::Normal);
    row("came still later", {notMoved, late, typedIn + "'2024-05-04'" + onlyHe}, Process::Deferred);
    const QString another = "update udeHocBong set lanhb = 4" + ofOther;
    row("takes no general education",
        {another, "update udeConfig set VarValue = '1' where VarName = 'btvh'",
         "update udeHocPhan set btvh = 1 where mahp = '%2'"},
        Process::Normal);
    row("has another that stands for it",
        {another, "insert into udeNganh_hocPhan (manganh, mahp, tuChon) values ('10103', '%2', '1010001')",
         "insert into udediem10103 (mahs, mahp, maheso, diem, lan) values ('%1', '1010001', 'KD10', 7, 100)"},
        Process::Normal);
  }
  void unitsFinishedWithoutSomebody() {
    QFETCH(QStringList, since);
    QFETCH(int, state);
    const QString target = "1010323Z38", other = "1010323Y38", classmate = target + "02";
    db().exec("insert into udeLop (Malop, tenLop) values (?, 'Y')", {other});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {other, target});
    db().exec("insert into udeHoSoSV (mahs, Hoten, luu, Ngaytao) values (?, 'An', 0, '2023-09-05')",
              {other + "01"});
    const QString student = ChangeMaHsAll({other + "01"}, target).newCodes.value(other + "01");
    db().exec("update udeMaCu set Ngay = '2024-02-15'");
    const QString unit = loadMarks({student}).students()[0].rules->plan.front().course.code;
    db().exec("delete from udediem10103 where mahs = ? and mahp = ?", {classmate, unit});
    db().exec("delete from udeMienThi where mahs = ?", {classmate});
    for (const QString& statement : since)
      db().exec(QString(statement).replace("%1", student).replace("%2", unit));
    const MarkBook book = loadMarks({student, classmate});
    QCOMPARE(int(GetLoaiMienThi(*book.find(student), unit)), state);
    QCOMPARE(book.find(student)->process.contains(unit), state != int(Process::Normal));
    QCOMPARE(GetLoaiMienThi(*book.find(classmate), unit), Process::Normal);
  }

  /// Where a unit has none, with its final mark.
  void aDeferralEndsWithTheExam() {
    const QString student = studentsOf(kMajor + "23A").first();
    const QString unit = loadMarks({student}).students()[0].rules->plan.front().course.code;
    db().exec("update udeHocPhan set macongthuc = 'KC99' where mahp = ?", {unit});
    db().exec(
        "insert into udeCongThuc (mact, MaDiem, CongThuc) values ('KC99', 'KD98', ''), ('KC99', 'KD10', "
        "'[KD98]')");
    db().exec("delete from " + kTable + " where mahs = ? and mahp = ?", {student, unit});
    db().exec("delete from udeMienThi where mahs = ?", {student});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {student, unit});
    const auto state = [&] { return GetLoaiMienThi(loadMarks({student}).students()[0], unit); };
    QCOMPARE(state(), Process::Deferred);
    storeMarks({kMarkSheetCommand, unit, student.left(10)}, {{student, "KD98", 5}});
    QCOMPARE(state(), Process::Normal);

    // Of several tests the first tells little.
    const QStringList students = studentsOf(student.left(10));
    db().exec("delete from " + kTable + " where mahs like ? and mahp = ?", {student.left(10) + '%', unit});
    const auto test = [&](const QStringList& tested, const char* column) {
      for (const QString& one : tested)
        db().exec("insert into " + kTable + " (mahs, mahp, maheso, diem, lan) values (?, ?, ?, 4, 4)",
                  {one, unit, column});
      TinhLaiDiemLop(students, {unit}, false);
    };
    test(students, "KDZZ0");
    QCOMPARE(state(), Process::Normal);
    test(students.mid(1), "KDZZ1");
    QCOMPARE(state(), Process::Deferred);
    test({student}, "KDZZ1");
    QCOMPARE(state(), Process::Normal);
  }

  /// Nobody gets rid of what he has failed by going away and coming back.
  void whereSomebodyWasWhenAUnitWasFinished() {
    const QString old = studentsOf(kMajor + "23A").first(), other = "1010223A23",
                  applicants = db().value("select min(Malop) from udeLop where Malop like '2%'").text();
    const auto stateAfter = [&](const QStringList& classes) {
      useSmallSchool();
      QString student = old;
      for (const QString& one : classes) student = ChangeMaHsAll({student}, one).newCodes.value(student);
      const QString unit = loadMarks({student}).students()[0].rules->plan.front().course.code;
      db().exec("delete from udediem" + student.left(5) + " where mahs = ? and mahp = ?", {student, unit});
      db().exec("delete from udeMienThi where mahs = ? and mahp = ?", {student, unit});
      return GetLoaiMienThi(loadMarks({student}).students()[0], unit);
    };
    QCOMPARE(stateAfter({other, old.left(10)}), Process::Normal);
    QCOMPARE(stateAfter({applicants, old.left(10)}), Process::Normal);
    QCOMPARE(stateAfter({applicants, other}), Process::Deferred);

    // A class that gets another major's code has nobody who was there before.
    useSmallSchool();
    const QString whole = "1010223X23";
    db().exec("insert into udeLop (Malop, tenLop) values (?, ?)", {whole, whole});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {whole, other});
    const QStringList moved = ChangeMaHsAll(studentsOf(old.left(10)), whole).newCodes.values();
    QVERIFY(moved.size() > 10);
    for (const StudentMarks& student : loadMarks(moved))
      for (const PlannedUnit& planned : student.rules->plan)
        QVERIFY(GetLoaiMienThi(student, planned.course.code) != Process::Deferred);
  }

  /// What nobody has stored, what can't be computed any more, and terms that aren't over, stay as they are.
  void renewedResults() {
    const QString student = studentsOf(kMajor + "23").first();
    db().exec("delete from " + kTable + " where mahs = ? and mahp like 'KQ%'", {student});
    TinhKetQuaHocKy({student}, ResultKind::Term, 1);
    const QStringList right = storedMarks(student);
    db().exec("update " + kTable + " set diem = 1, maheso = N'Kém' where mahs = ? and mahp = 'KQHK'",
              {student});
    QVERIFY(storedMarks(student) != right);
    renewStoredResults({student});
    QCOMPARE(storedMarks(student), right);
    {
      sql::Transaction undone(db());
      db().exec("delete from udeHocBong where Malop = ?", {student.left(10)});
      renewStoredResults({student});
      TinhKetQuaHocKy({student}, ResultKind::Term, 1);
      QCOMPARE(storedMarks(student), right);
    }

    db().exec("delete from " + kTable + " where left(mahs, 10) = ? and len(mahp) = 7", {student.left(10)});
    const QStringList open = storedMarks(student);
    renewStoredResults({student});
    QCOMPARE(storedMarks(student), open);
  }

  // What goes wrong on the way leaves all results as they were.
  void stoppedHalfWay() {
    const QStringList students = studentsOf(kMajor + "23");
    db().exec("delete from " + kTable + " where mahp = 'KQNH'");
    TinhKetQuaHocKy(students, ResultKind::Year, 1);
    const QStringList before = storedMarks(students[0]);
    QVERIFY(before.filter("KQNH").size() == 1);
    const auto stop = [](const QString&, int done) {
      if (done == 5) throw std::runtime_error("stopped");
    };
    QVERIFY_EXCEPTION_THROWN(TinhKetQuaHocKy(students, ResultKind::Year, 1, stop), std::runtime_error);
    QCOMPARE(storedMarks(students[0]), before);
  }
};

QTEST_MAIN(TestMarkBook)
#include "tst_markbook.moc"
