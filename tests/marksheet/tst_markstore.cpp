#include <QtTest>

#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/register/retakelist.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/retakes.h"
#include "rules/marksheet/sheetactions.h"
#include "taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"

using namespace grades;

namespace {

FormulaSet formulaNamed(const QString& name) {
  if (name == "elementary")
    return {{{"KD98", "", "0.0", 98}, {"KD01", "", "0.0", 1}, {"KD10", "[KD98]+[KD01]*3", "0.0", 100}}, true};
  if (name == "parts")
    return {{{"KDA", "", "0.0", 0.1},
             {"KDB", "", "0.0", 0.2},
             {"KD01", "([KDA]+[KDB])/2", "0.0", 1},
             {"KDC", "", "0.0", 1.1},
             {"KDD", "", "0.0", 1.2},
             {"KD02", "([KDC]+[KDD])/2", "0.0", 2},
             {"KD10", "[KD01]", "0.0", 100}}};
  if (name == "named parts")
    return {{{"KD98", "", "0.0", 98},
             {"KDC", "", "0.0", 0},
             {"KDA", "[KDC]", "0.0", 0.1},
             {"KDB", "", "0.0", 0.2},
             {"KD01", "[KDA]*0.3+[KDB]*0.3", "0.0", 1},
             {"KD10", "[KD98]*0.4+[KDA]*0.3+[KDB]*0.3", "0.0", 100}}};
  if (name == "two examiners")
    return {{{"KDA", "", "0.0", 0},
             {"KDB", "", "0.0", 0},
             {"KDLT", "([KDA]+[KDB])/2", "0.0", 0},
             {"KDTH", "", "0.0", 0},
             {"KD01", "([KDLT]+[KDTH])/2", "0.0", 1},
             {"KDC", "", "0.0", 0},
             {"KDLT2", "[KDC]", "0.0", 0},
             {"KDTH2", "", "0.0", 0},
             {"KD02", "([KDLT2]+[KDTH2])/2", "0.0", 2},
             {"KD10", "[KD01]", "0.0", 100}}};
  if (name == "bonus")
    return {{{"KDA", "", "0.0", 0},
             {"KDLT", "[KDA]", "0.0", 0.1},
             {"KDTH", "", "0.0", 0.2},
             {"KDB", "", "0.0", 0},
             {"KD01", "([KDLT]+[KDTH])/2+[KDB]", "0.0", 1},
             {"KDC", "", "0.0", 0},
             {"KDLT2", "[KDC]", "0.0", 1.1},
             {"KDTH2", "", "0.0", 1.2},
             {"KD02", "([KDLT2]+[KDTH2])/2", "0.0", 2},
             {"KD10", "[KD01]", "0.0", 100}}};
  return {{{"KD98", "", "0.0", 98},
           {"KD01", "", "0.0", 1},
           {"KD99", name == "dividing" ? "[KD98]/[KD01]" : "[KD98]*0.4+[KD01]*0.6", "0.0", 99},
           {"KD02", "", "0.0", 2},
           {"KD97", "[KD98]*0.4+[KD02]*0.6", "0.0", 97},
           {"KD10", "[KD99]", "0.0", 100}}};
}

MarkEntry onSheet(const Taught& taught) { return {kMarkSheetCommand, taught.unit, taught.classCode}; }

}  // namespace

class MarkStore : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void computesARow_data() {
    QTest::addColumn<QString>("formula");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("marks");
    QTest::newRow("mean") << ""
                          << "KD~~0=8 KDZZ0=5"
                          << "KD98=7 KDZZ0=5 KD~~0=8";
    QTest::newRow("nothing left") << ""
                                  << "KDZZ0=5 KDZZ0="
                                  << "";
    QTest::newRow("typed mean over tests") << ""
                                           << "KDZZ0=6 KD98=8 KD01=5"
                                           << "KD01=5 KD10=6.2 KD98=8 KD99=6.2 KDZZ0=6";
    QTest::newRow("until a test is edited") << ""
                                            << "KDZZ0=6 KD98=8 KD01=5 KDZZ0=7"
                                            << "KD01=5 KD10=5.8 KD98=7 KD99=5.8 KDZZ0=7";
    QTest::newRow("typed mean stays") << ""
                                      << "KD98=7.26 KD01=5"
                                      << "KD01=5 KD10=5.9 KD98=7.3 KD99=5.9";
    QTest::newRow("better retake") << ""
                                   << "KD98=5 KD01=4 KD02=6"
                                   << "KD01=4 KD02=6 KD10=5.6 KD97=5.6 KD98=5 KD99=4.4";
    QTest::newRow("worse retake") << ""
                                  << "KD98=5 KD01=4 KD02=2"
                                  << "KD01=4 KD02=2 KD10=4.4 KD97=3.2 KD98=5 KD99=4.4";
    QTest::newRow("retake emptied") << ""
                                    << "KD98=5 KD01=4 KD02=6 KD02="
                                    << "KD01=4 KD10=4.4 KD98=5 KD99=4.4";
    QTest::newRow("typed final") << ""
                                 << "KD01=4 KD10=9"
                                 << "KD01=4 KD10=9 KD99=2.4";
    QTest::newRow("typed final emptied") << ""
                                         << "KD01=4 KD10=9 KD10="
                                         << "KD01=4 KD10=2.4 KD99=2.4";
    QTest::newRow("typed final before the exam") << ""
                                                 << "KDZZ0=6 KD10=8 KDZZ0=7"
                                                 << "KD10=8 KD98=7 KDZZ0=7";
    QTest::newRow("until it is sat") << ""
                                     << "KDZZ0=6 KD10=8 KD01=5"
                                     << "KD01=5 KD10=5.4 KD98=6 KD99=5.4 KDZZ0=6";
    QTest::newRow("sitting emptied") << ""
                                     << "KDZZ0=6 KD01=5 KD01="
                                     << "KD98=6 KDZZ0=6";
    QTest::newRow("no value keeps the mark") << "dividing"
                                             << "KD01=2 KD98=8 KD01=0"
                                             << "KD01=0 KD10=4 KD98=8 KD99=4";
    QTest::newRow("elementary") << "elementary"
                                << "KDZZ0=5 KD~~0=8 KD01=9"
                                << "KD01=9 KD10=8 KD98=7 KDZZ0=5 KD~~0=8";
    QTest::newRow("elementary mean") << "elementary"
                                     << "KD98=4 KD01=9"
                                     << "KD01=9 KD10=7 KD98=4";
    QTest::newRow("passed part carried") << "parts"
                                         << "KDA=6 KDB=2 KDD=8"
                                         << "KD01=4 KD02=7 KD10=7 KDA=6 KDB=2 KDD=8";
    QTest::newRow("half an exam") << "parts"
                                  << "KDA=6"
                                  << "KDA=6";
    QTest::newRow("half of it emptied") << "parts"
                                        << "KDA=6 KDB=8 KDB="
                                        << "KDA=6";
    QTest::newRow("missed part retaken") << "parts"
                                         << "KDA=6 KDD=8"
                                         << "KD02=7 KD10=7 KDA=6 KDD=8";
    QTest::newRow("failed part is not") << "parts"
                                        << "KDA=4 KDB=2 KDD=8"
                                        << "KD01=3 KD10=3 KDA=4 KDB=2 KDD=8";
    QTest::newRow("exams without parts") << "parts"
                                         << "KD01=3 KD02=6 KDZZ0=5 KDA="
                                         << "KD01=3 KD02=6 KD10=6 KDZZ0=5";
    QTest::newRow("emptied") << "parts"
                             << "KD01=7 KD01="
                             << "";
    QTest::newRow("until a part is typed") << "parts"
                                           << "KD01=7 KDA=6"
                                           << "KDA=6";
    QTest::newRow("typed beside a part") << "parts"
                                         << "KDA=6 KD01=8 KDZZ0=5"
                                         << "KD01=8 KD10=8 KDA=6 KDZZ0=5";
    QTest::newRow("that is emptied") << "parts"
                                     << "KDA=6 KD01=8 KDA="
                                     << "KD01=8 KD10=8";
    QTest::newRow("its average names the parts") << "named parts"
                                                 << "KD98=5 KD01=8"
                                                 << "KD01=8 KD10=6.8 KD98=5";
    QTest::newRow("half an exam, without weights") << "two examiners"
                                                   << "KDTH=8 KDA=6"
                                                   << "KDA=6 KDTH=8";
    QTest::newRow("all of it") << "two examiners"
                               << "KDTH=8 KDA=6 KDB=5"
                               << "KD01=6.8 KD10=6.8 KDA=6 KDB=5 KDLT=5.5 KDTH=8";
    QTest::newRow("an examiner's mark emptied") << "two examiners"
                                                << "KDTH=8 KDA=6 KDB=5 KDB="
                                                << "KDA=6 KDTH=8";
    QTest::newRow("half a retake") << "two examiners"
                                   << "KDTH=4 KDA=3 KDB=2 KDTH2=8"
                                   << "KD01=3.3 KD10=3.3 KDA=3 KDB=2 KDLT=2.5 KDTH2=8 KDTH=4";
    QTest::newRow("a part's whole mark") << "two examiners"
                                         << "KDLT=7 KDTH=8"
                                         << "KD01=7.5 KD10=7.5 KDLT=7 KDTH=8";
    QTest::newRow("without a bonus") << "bonus"
                                     << "KDA=6 KDTH=8"
                                     << "KD01=7 KD10=7 KDA=6 KDLT=6 KDTH=8";
    QTest::newRow("a bonus for half an exam") << "bonus"
                                              << "KDTH=8 KDB=1"
                                              << "KDB=1 KDTH=8";
    QTest::newRow("computed part carried") << "bonus"
                                           << "KDTH=2 KDTH2=8 KDA=6"
                                           << "KD01=4 KD02=7 KD10=7 KDA=6 KDLT=6 KDTH2=8 KDTH=2";
    QTest::newRow("the last part emptied") << "parts"
                                           << "KD01=7 KDC=6 KDD=8 KDC= KDD="
                                           << "KD01=7 KD10=7";
  }
  void computesARow() {
    QFETCH(QString, formula);
    QFETCH(QString, typed);
    const RowFormulas formulas(formulaNamed(formula));
    Marks marks;
    for (const QString& entry : typed.split(' '))
      formulas.enter(marks, entry.section('=', 0, 0), typedMark(entry.section('=', 1)), 5);
    QStringList shown;
    for (const auto& [key, mark] : marks.asKeyValueRange()) shown += key + '=' + QString::number(mark);
    shown.sort();
    QTEST(shown.join(' '), "marks");
  }

  /// Earlier versions computed a sitting from half of its parts.
  void whatWasComputedFromHalfAnExamStandsUntilAPartIsTyped() {
    const RowFormulas formulas(formulaNamed("parts"));
    Marks marks{{"KDA", 6}, {"KD01", 3}, {"KD10", 3}};
    const Marks before = marks;
    formulas.recompute(marks, 5);
    QCOMPARE(marks, before);
    QCOMPARE(formulas.given(marks, 5), Marks());
    formulas.enter(marks, "KDA", 7, 5);
    QCOMPARE(marks, (Marks{{"KDA", 7}}));
  }

  void readsTypedMarks() {
    QCOMPARE(typedMark("75"), 7.5);
    QCOMPARE(typedMark("10"), 10);
    QCOMPARE(typedMark("85.00"), 8.5);
    for (const char* text : {"-5", "x", "755", "10.5", "10,5"})
      QVERIFY_THROWS_EXCEPTION(Refusal, typedMark(text));
  }

  void storesComputesAndAudits() {
    const Taught taught;
    logInAs(taught.account);
    const QString student = taught.students[0];
    storeMarks(onSheet(taught), {{student, "KDZZ0", 5}, {student, "KD~~0", 5}});
    const MarkLine line = storeMarks(onSheet(taught), {{student, "KD01", 4}}).first();
    QCOMPARE(taught.stored(0), "KD01=4 KD10=4.4 KD98=5 KD99=4.4 KDZZ0=5 KD~~0=5");
    QCOMPARE(line.outcomeText(), "Thi lại");
    QCOMPARE(
        LookupValue("ketqua", "udediem10101", "mahs = ? and mahp = ? and lan = 100", {student, taught.unit}),
        "Thi lại");
    QVERIFY(db().value("select top 1 NoiDung from udeGiamSat order by ID desc")
                .text()
                .endsWith(" - Cột: Thi lần 1 -> Điểm: 4.0"));
  }

  void agreesWithTheRecomputation() {
    for (const auto& [formula, major] : {std::pair{"KC01", "10101"}, {"KC02", "10101"}, {"KC03", "10203"}}) {
      const Taught taught(formula, major);
      QList<MarkEdit> edits;
      for (int i = 0; i < taught.students.size(); ++i) {
        edits += {{taught.students[i], "KDZZ0", 1 + i * 7 % 90 / 10.0},
                  {taught.students[i], "KD~~0", 3.3 + i % 6}};
        if (i % 4) edits += {taught.students[i], "KD01", i * 13 % 100 / 10.0};
        if (i % 3 == 1) edits += {taught.students[i], "KD02", 4.5};
      }
      storeMarks(onSheet(taught), edits);
      int changed = -1;
      TinhLaiDiemLop(taught.students, {taught.unit}, false, &changed);
      QCOMPARE(changed, 0);
    }
  }

  void refuses_data() {
    QTest::addColumn<QString>("statement");  // with the teacher's code or the second student's
    QTest::addColumn<QString>("reason");
    QTest::newRow("lock") << "insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) select Malop, mahp, "
                             "'HS1KDZZ0', 1, 1 from udeTKB where MaGV = ?"
                          << "đã khóa";
    QTest::newRow("finished") << "update udeTKB set hoanthanh = 1 where MaGV = ?"
                              << "hoàn thành";
    QTest::newRow("colleague's") << "update udeTKB_GV set Cotdiem = 'KD01,KDZZ01' where MaGV = ?"
                                 << "phân công";
    QTest::newRow("kind") << "insert into udeRights (mahs, menukey, quyen) values (?, 'nhapdiemVPK', 1)"
                          << "quyền nhập";
    QTest::newRow("right") << "update udeRights set quyen = 8 where mahs = ? and quyen = 10"
                           << "quyền cập nhật";
    QTest::newRow("not his") << "delete from udeTKB_GV where MaGV = ?"
                             << "mình dạy";
    QTest::newRow("archived") << "update udeHosoSV set luu = 1, lydoluu = 'LD02' where mahs = ?"
                              << "đã lưu";
    QTest::newRow("exempt") << "insert into udeMienThi (mahs, mahp, Loai) select ?, mahp, 0 from udeHocPhan"
                            << "miễn";
  }
  void refuses() {
    QFETCH(QString, statement);
    QFETCH(QString, reason);
    const Taught taught;
    const bool ofStudent = statement.contains("udeHosoSV") || statement.contains("udeMienThi");
    db().exec(statement, {ofStudent ? taught.students[1] : taught.teacher});
    logInAs(taught.account);
    QList<MarkEdit> edits{{taught.students[1], "KDZZ0", 5}, {taught.students[0], "KD01", 4}};
    if (ofStudent) {  // who doesn't stop the other
      Answers answers;
      storeMarks(onSheet(taught), edits);
      QVERIFY(answers.shown.join("").contains(reason));
      QVERIFY(taught.stored(0).startsWith("KD01=4"));
      edits.removeLast();
    }
    try {
      storeMarks(onSheet(taught), edits);
      QFAIL("stored");
    } catch (const Refusal& refusal) {
      QVERIFY2(QString(refusal.what()).contains(reason), refusal.what());
    }
    QCOMPARE(taught.stored(ofStudent ? 1 : 0), "");
  }

  void keepsToTheScopeAndToTheStudysOwnLocks() {
    const Taught taught;
    taught.lock("KD01", 2);
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 3)",
              {taught.students[1], taught.unit});
    const QList<MarkEdit> edits{{taught.students[0], "KD01", 4}, {taught.students[1], "KD01", 5}};
    QStringList refused;
    logInAs("GIAOVU2");
    storeMarks(onSheet(taught), edits, {.refused = &refused});
    QCOMPARE(refused.size(), 2);
    logInAs("GIAOVU1");
    storeMarks(onSheet(taught), edits, {.refused = &refused});
    QVERIFY(taught.stored(0).startsWith("KD01=4"));
    QCOMPARE(taught.stored(1), "");
  }

  void theFormTeacherEntersWhatHisClassTakes() {
    const Taught taught;
    const QString teacher = one("select mahs from udeHosoGV where account = 'GV10103'", {});
    db().exec("delete from udeTKB_GV where MaGV = ?", {teacher});
    db().exec("delete from udeRights where mahs = ? and menukey = 'ql_ndiem'", {teacher});
    db().exec("insert into udeRights (mahs, menukey, quyen) values (?, 'ql_ndiem', ?)",
              {teacher, int(Right::Edit)});
    const auto mayEnter = [&] {
      QStringList refused;
      logInAs("GV10103");
      storeMarks(onSheet(taught), {{taught.students[0], "KD98", 8}}, {.refused = &refused});
      return refused.isEmpty();
    };
    QVERIFY(!mayEnter());
    db().exec("update udeLop set MaGV = ? where Malop = ?", {teacher, taught.classCode});
    QVERIFY(mayEnter());
    // What is closed for whoever teaches the unit is closed for him, too.
    SetConfig("quyennhapdiemmotmon", "1");
    db().exec(
        "insert into udeDiemLock (Malop, mahp, MaDiem, MaGV, Loai, lock) values (?, ?, 'KD98', ?, 1, 1)",
        {taught.classCode, taught.unit, taught.teacher});
    QVERIFY(!mayEnter());
    db().exec("delete from udeDiemLock");
    QVERIFY(mayEnter());
    SetConfig("GVCN", "1");
    QVERIFY(!mayEnter());
  }

  void whoeverManagesAGroupEntersItsMarks() {
    const Taught taught;
    const QString group = taught.unit + "9901";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, taught.students[0]});
    logInAs("GV10103");
    db().exec("delete from udeTKB_GV where MaGV = ?", {gMaHs});
    db().exec("update udeLop set MaGV = null where MaGV = ?", {gMaHs});
    const auto mayEnter = [&](const QString& owner, const QString& unit, int student) {
      QStringList refused;
      storeMarks({kMarkSheetCommand, unit, owner}, {{taught.students[student], "KD98", 8}},
                 {.refused = &refused});
      return refused.isEmpty();
    };
    const auto isManagedBy = [&](const QString& teacher, bool ended = false) {
      db().exec("update udeLopHocPhan set MaGV = ?, ketthuc = ? where malopHP = ?", {teacher, ended, group});
      return mayEnter(group, taught.unit, 0);
    };
    QVERIFY(!isManagedBy(taught.teacher));
    QVERIFY(!isManagedBy(gMaHs, true));
    QVERIFY(isManagedBy(gMaHs));
    // It is this unit of the members, and nothing else.
    QVERIFY(!mayEnter(group, taught.unit, 1));
    QVERIFY(!mayEnter(taught.classCode, taught.unit, 0));
    const QString other =
        one("select min(mahp) from udeTKB where Malop = ? and mahp <> ?", {taught.classCode, taught.unit});
    QVERIFY(!mayEnter(taught.classCode, other, 0));
    QVERIFY(!mayEnter(group, other, 0));

    // Where the plan gives him a part of it, he enters that.
    const qint64 plan = db().insert("insert into udeTKB (Malop, mahp) values (?, ?)", {group, taught.unit});
    db().exec("insert into udeTKB_GV (makh, MaGV, Cotdiem) values (?, ?, 'KD01')", {plan, gMaHs});
    QVERIFY(!mayEnter(group, taught.unit, 0));
  }

  void theAverageAfterARetakeWaitsForIt() {
    const Taught taught;
    const QString student = taught.students[0];
    QStringList refused;
    const StoreOptions options{.refused = &refused};
    storeMarks(onSheet(taught), {{student, "KD01", 2}, {student, "KD97", 6}}, options);
    QCOMPARE(refused.join('|'), "Chưa có điểm thi lần 2, chưa nhập được: TB lần 2");
    storeMarks(onSheet(taught), {{student, "KD02", 5}, {student, "KD97", 6}}, options);
    QVERIFY(refused.size() == 1 && taught.stored(0).contains("KD97=6"));
  }

  void whoIsBannedMayNotSitTheExam() {
    const Taught taught;
    const QString student = taught.students[0];
    storeMarks(onSheet(taught), {{student, "KD98", 8}});
    const auto condition = [&] {
      return UnitSheet(taught.unit, taught.classCode, {student}).line(student).verdict.condition;
    };
    QCOMPARE(condition(), ExamCondition::Eligible);
    saveRegister({{student, taught.unit, [](RegisterEntry& entry) { entry.state = Process::Banned; }}});
    QCOMPARE(condition(), ExamCondition::Banned);
    saveRegister({{student, taught.unit, [](RegisterEntry& entry) { entry.retake.emplace(); }}});
    QCOMPARE(condition(), ExamCondition::Banned);  // he sits the next exam, not this one
    QList<MarkEdit> marks;
    for (const QString& one : taught.students.mid(1)) marks += {one, "KD01", 6};
    storeMarks(onSheet(taught), marks);
    QCOMPARE(condition(), ExamCondition::Eligible);
  }

  /// His registration stays: the correction may be a slip.
  void whoPassesAfterACorrectionHasNoRetake() {
    const Taught taught;
    const QStringList students = taught.students.first(3);
    const auto enterFirst = [&](double mark) {
      for (const int i : {0, 2}) storeMarks(onSheet(taught), {{students[i], "KD01", mark}});
    };
    for (const QString& student : students)
      storeMarks(onSheet(taught), {{student, "KD98", 6}, {student, "KD01", 2}});
    DangKyThiLai(students, taught.unit, Repetition::Retake);
    db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, ?, 1, 1000)",
              {students[2], taught.unit + '1'});
    const auto listed = [&] {
      QStringList codes;
      for (const exams::RegisteredStudent& one : exams::loadRetakes({taught.classCode, taught.unit}).students)
        codes += one.student.code;
      return codes;
    };
    enterFirst(8);
    storeMarks(onSheet(taught), {{students[1], "KD02", 8}});
    QCOMPARE(listed(), students.mid(1));  // one sat it, and one has paid for it
    enterFirst(2);
    QCOMPARE(listed(), students);
    saveRegister({{students[0], taught.unit, [](RegisterEntry& entry) { entry.state = Process::Exempt; }}});
    QCOMPARE(listed(), students.mid(1));
  }

  void aFinalMarkTypedUpToAPassIsOne_data() {
    QTest::addColumn<double>("exam");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("outcome");
    QTest::newRow("typed") << 4.4 << "5"
                           << "";
    QTest::newRow("typed too low") << 4.4 << "4.9"
                                   << "Thi lại";
    QTest::newRow("computed, with an exam below its floor") << 3.0 << ""
                                                            << "Thi lại";
  }
  void aFinalMarkTypedUpToAPassIsOne() {
    QFETCH(double, exam);
    QFETCH(QString, typed);
    const Taught taught("KC01", "10103");
    const QString student = taught.students[0];
    storeMarks(onSheet(taught), {{student, "KD98", exam < 4 ? 8 : 5}, {student, "KD01", exam}});
    if (!typed.isEmpty()) storeMarks(onSheet(taught), {{student, "KD10", typedMark(typed)}});
    const UnitSheet sheet(taught.unit, taught.classCode, {student});
    QTEST(sheet.line(student).outcomeText(), "outcome");
    QTEST(one("select ketqua from udediem10103 where mahs = ? and mahp = ? and lan = 100",
              {student, taught.unit}),
          "outcome");
  }

  void storesGraduationMarks() {
    const Taught taught;
    const QString student = taught.students[0];
    db().exec("update udeNganhdiem set macongthuc = 'KC01' where manganh = '10101' and MaDiem = '3'");
    const MarkEntry entry{kExamRoomCommand};
    storeGraduationMarks(entry, {{student, "TN2", 3}, {student, "T22", 6}});
    storeMarks({kExamRoomCommand, "L13"}, {{student, "KD98", 9}, {student, "KD01", 9}});
    QCOMPARE(taught.stored(0, "TN"), "9999=8 T22=6 TN2=3 TN3=9");
    storeGraduationMarks(entry, {{student, "T22", {}}});
    QCOMPARE(taught.stored(0, "TN"), "=7 TN2=3 TN3=9");
    // Whose first exam is in the second round retakes nothing, unless he has failed another subject.
    storeGraduationMarks(entry, {{taught.students[1], "TN1", 8}, {taught.students[1], "T22", 6}});
    storeGraduationMarks(entry, {{taught.students[2], "TN1", 4}, {taught.students[2], "T22", 6}});
    storeGraduationMarks(entry, {{taught.students[3], "TN2", 5}, {taught.students[3], "T22", 6}});
    QStringList retaking;
    for (const int one : {1, 2, 3}) retaking += taught.stored(one, "TN").section('=', 0, 0);
    QCOMPARE(retaking, (QStringList{"", "9999", "9999"}));
    db().exec("delete from udeRights where menukey = 'nhapdiemTN'");
    logInAs("GIAOVU1");
    storeGraduationMarks(entry, {{student, "TN1", 5}});
    db().exec("update udeLop set KhoaTN = 1 where Malop = ?", {taught.classCode});
    QVERIFY_THROWS_EXCEPTION(Refusal, storeGraduationMarks(entry, {{student, "TN1", 5}}));
    logInAs("ADMIN");
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, '1,TN,')", {taught.classCode});
    QVERIFY_THROWS_EXCEPTION(Refusal, storeGraduationMarks(entry, {{student, "TN1", 5}}));
  }

  /// Who marks for an exam room knows neither class nor group. The unit is published to a group whose other
  /// member is of another major.
  void aMarkFromTheExamRoomIsAsVisibleAsInItsGroup() {
    const Taught taught, others("KC01", "10102");
    const QString group = taught.unit + "9901";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'nhom')", {group});
    for (const QString& member : {taught.students[0], others.students[0]})
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, member});
    db().exec(
        "insert into udediem10102 (mahs, mahp, maheso, lan, diem, viewWeb) values (?, ?, 'KD01', 1, 7, 1)",
        {others.students[0], taught.unit});
    storeMarks({kExamRoomCommand, taught.unit},
               {{taught.students[0], "KD01", 8}, {taught.students[1], "KD01", 8}});
    const auto shown = [&](int student) {
      return one("select count(*) from udediem10101 where mahs = ? and mahp = ? and viewWeb = 1",
                 {taught.students[student], taught.unit});
    };
    QCOMPARE(shown(0) + shown(1), "10");
  }

  /// On his class's sheet whoever studies the unit again in a group has the marks of that study.
  void oldMarksStayOutOfTheNewStudy() {
    const Taught taught;
    const QString again = taught.students[0], group = taught.unit + "9901";
    const auto ofClass = [&](double mark) {
      QList<MarkEdit> edits;
      for (const QString& student : taught.students) edits += {student, "KD01", mark};
      return edits;
    };
    storeMarks(onSheet(taught), ofClass(2));
    DangKyThiLai({again}, taught.unit, Repetition::Restudy);
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'nhom')", {group});
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs, hoclai) values (?, ?, 1)", {group, again});
    Answers answers;
    storeMarks(onSheet(taught), ofClass(3));
    QVERIFY(answers.shown.value(0).startsWith("Bỏ qua vì đang học lại"));
    QCOMPARE(taught.stored(0), "");
    QVERIFY(taught.stored(1).startsWith("KD01=3"));

    // An online test's mark is stored once more.
    const auto transfer = [&](double mark) {
      storeMarks({kExamRoomCommand, taught.unit}, {{again, "KD01", mark}}, {.others = Replacing()});
    };
    QVERIFY_THROWS_EXCEPTION(WouldReplace, transfer(2));
    transfer(4);
    QVERIFY(taught.stored(0).startsWith("KD01=4"));
    storeMarks(onSheet(taught), {{again, "KD01", 5}});  // typed for him alone
    QVERIFY(taught.stored(0).startsWith("KD01=5"));
  }

  /// What his own class has published is the study before.
  void aNewStudyIsAsVisibleAsWhereItIsStudied() {
    const Taught taught, host("KC01", "10102");
    const QString again = taught.students[0];
    db().exec("insert into udeHocLai (mahs, mahp, Malop) values (?, ?, ?)",
              {again, taught.unit, host.classCode});
    const auto publish = [&](const Taught& where, bool shown) {
      db().exec("insert into udediem" + where.classCode.left(5) +
                    " (mahs, mahp, maheso, lan, diem, viewWeb) values (?, ?, 'KD01', 1, 7, ?)",
                {where.students[1], taught.unit, shown});
    };
    const auto isShown = [&](const std::optional<MarkEntry>& entered = {}) {
      for (const std::optional<double> mark : {std::optional<double>(), std::optional(6.0)})
        if (entered) storeMarks(*entered, {{again, "KD01", mark}});
      return one("select viewWeb from udediem10101 where mahs = ? and mahp = ? and maheso = 'KD01'",
                 {again, taught.unit}) == "1";
    };
    const MarkEntry onSheet{kMarkSheetCommand, taught.unit, host.classCode},
        inRoom{kExamRoomCommand, taught.unit};
    publish(taught, true);
    for (const MarkEntry& entry : {onSheet, inRoom}) QVERIFY(!isShown(entry));
    publish(host, true);
    for (const MarkEntry& entry : {onSheet, inRoom}) QVERIFY(isShown(entry));

    const MarkEntry ofOwnClass{kMarkSheetCommand, taught.unit, taught.classCode};
    marksheet::LuuViewWeb(ofOwnClass, {}, false, {{"KD01", "", false}}, "");
    QVERIFY(isShown());
    QCOMPARE(marksheet::columnsOnWeb(ofOwnClass, taught.students), QSet<QString>());
    storeMarks(ofOwnClass, {{taught.students[2], "KD01", 5}});
    QCOMPARE(one("select count(*) from udediem10101 where mahs = ? and mahp = ? and viewWeb = 1",
                 {taught.students[2], taught.unit}),
             "0");
    marksheet::LuuViewWeb(onSheet, {}, false, {{"KD01", "", false}}, "");
    QVERIFY(!isShown());

    // The whole cohort's: also who studies it again with his own class, which is another one.
    db().exec("update udeHocLai set Malop = ? where mahs = ?", {taught.classCode, again});
    const QString sister = taught.classCode.left(7) + "Z" + taught.classCode.right(2);
    marksheet::LuuViewWeb({kMarkSheetCommand, taught.unit, sister}, {}, true, {{"KD01", "", true}}, "");
    QVERIFY(isShown());
  }

  void storesConduct() {
    const Taught taught;
    const QString student = taught.students[0];
    deleteConductMarks("ql_rl", taught.classCode, 1);
    for (const char* rank : {"RL01", "RL02"})
      storeConductMarks("ql_rl", 1, {{student, "RLHK", "TC", 86.4}, {student, "RLXL", rank, 0}});
    QCOMPARE(taught.stored(0, "RLHK") + ' ' + taught.stored(0, "RLXL"), "TC=86 RL02=0");
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, '1,')", {taught.classCode});
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteConductMarks("ql_rl", taught.classCode, 1));
  }
};

QTEST_MAIN(MarkStore)
#include "tst_markstore.moc"
