#include <QtTest>

#include "reportlib/certificates/lists/examnotes.h"
#include "rules/attendance/roll.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/people.h"
#include "rules/exams/register/eligibility.h"
#include "rules/exams/register/retakelist.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/bans.h"
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/takingback.h"
#include "rules/records/archive.h"
#include "rules/records/students.h"
#include "rules/transcripts/repeatedterms.h"
#include "system/clock.h"
#include "tests/app/finishedunit.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/base/guarded.h"
#include "windows/marksheet/marksheet.h"

// Studying a unit again, and taking that back, through every window that offers it: whoever goes through has
// the same marks.

namespace {

const QString kFirstStudy = "KD01=2 KD02=8 KD10=6.4 KD97=6.4 KD98=4 KD99=2.8";
const QString kNewStudy = "KD01=3 KD10=3.8 KD98=5 KD99=3.8";

/// Brings the student to study the unit again, and gives whose sheet he is on then.
struct WayIn {
  const char* name;
  std::function<QString(const Finished& taught, Answers& answers)> go;
};
const WayIn kWaysIn[] = {
    {"with another class",
     [](const Finished& taught, Answers&) {
       usePanel(taught, "Đăng ký Clip");
       return taught.host;
     }},
    {"into a group, from the clipboard",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.group, answers, {true});
       return taught.group;
     }},
    {"into a group, with the class",
     [](const Finished& taught, Answers& answers) {
       currentChoice = [code = taught.classCode] { return TreeChoice{.kind = "lo", .code = code}; };
       for (int question = 0; question < 2; ++question) answers.give(true);
       useOnGroup("nh_lop", taught.group);
       return taught.group;
     }},
    {"back into a group that he had cancelled",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.group, answers, {false});
       cancelInGroup(taught, taught.group, true);
       answers.give(true);
       cancelInGroup(taught, taught.group, false);
       return taught.group;
     }},
    {"into the next year's group",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.lastYears, answers, {false});
       moveToGroup(taught, taught.lastYears, taught.group, answers, {true});
       return taught.group;
     }},
    {"ticked in the register",
     [](const Finished& taught, Answers&) {
       tickInRegister(taught, true);
       return taught.classCode;
     }},
    {"by the results",
     [](const Finished& taught, Answers&) {
       exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
       return taught.classCode;
     }},
};

/// Takes it back, wherever he studies.
struct WayOut {
  const char* name;
  std::function<void(const Finished& taught, Answers& answers)> go;
  bool fromClass, fromGroup;
};
const WayOut kWaysOut[] = {
    {"off the other class's list", [](const Finished& taught, Answers&) { usePanel(taught, "Xoá"); }, true,
     false},
    {"out of the group",
     [](const Finished& taught, Answers&) { catalog::Nhom_XoaDangKy(taught.group, {taught.student}); }, false,
     true},
    {"cancelled in the group",
     [](const Finished& taught, Answers&) { cancelInGroup(taught, taught.group, true); }, false, true},
    {"with the group", [](const Finished& taught, Answers&) { catalog::deleteGroup(taught.group); }, false,
     true},
    {"off the list of re-studies", takeOffList, true, true},
    {"unticked in the register", [](const Finished& taught, Answers&) { tickInRegister(taught, false); },
     true, true},
};

/// What his class's sheet shows for the study before and for this one.
QString missed(const Finished& taught, const QString& student) {
  const grades::UnitSheet sheet(taught.unit, {}, {student});
  const grades::MarkLine& line = sheet.line(student);
  const bool barred = line.verdict.outcomeText.startsWith("Học lại (");
  return QString("%1, %2%3")
      .arg(line.missedAtFirst.total())
      .arg(line.missed.total())
      .arg(barred ? " barred" : "");
}
QString missed(const Finished& taught) { return missed(taught, taught.student); }

}  // namespace

class StudyAgain : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useSmallSchool(); }

  void everyWayInSetsTheFirstMarksAside_data() {
    QTest::addColumn<int>("way");
    for (int way = 0; way < int(std::size(kWaysIn)); ++way) QTest::newRow(kWaysIn[way].name) << way;
  }
  void everyWayInSetsTheFirstMarksAside() {
    QFETCH(const int, way);
    const Finished taught;
    QCOMPARE(taught.stored(0), kFirstStudy);
    Answers answers;
    taught.enterNewMarks(kWaysIn[way].go(taught, answers));
    QCOMPARE(taught.stored(0), kNewStudy);
    QVERIFY(taught.stored(0, "LAN1").contains("KD02 " + taught.unit + "=8"));
  }

  void everyWayOutBringsThemBack_data() {
    QTest::addColumn<int>("in");
    QTest::addColumn<int>("out");
    for (const int in : {0, 1})
      for (int out = 0; out < int(std::size(kWaysOut)); ++out)
        if (in == 0 ? kWaysOut[out].fromClass : kWaysOut[out].fromGroup)
          QTest::addRow("%s, %s", kWaysIn[in].name, kWaysOut[out].name) << in << out;
  }
  void everyWayOutBringsThemBack() {
    QFETCH(const int, in);
    QFETCH(const int, out);
    const Finished taught;
    Answers answers;
    const QString owner = kWaysIn[in].go(taught, answers);
    QCOMPARE(taught.places(), QStringList{owner});
    kWaysOut[out].go(taught, answers);
    QCOMPARE(taught.stored(0), kFirstStudy);
    QCOMPARE(taught.stored(0, "LAN1"), "");
    QCOMPARE(taught.places(), QStringList());
    // The sheet where he studied may still stand open.
    answers.expectError("không còn học");
    guarded("sheet", [&] {
      grades::storeMarks(taught.sheetOf(owner), {{taught.student, "KD98", 5}},
                         {.seen = [](const grades::MarkEdit&) { return std::optional<double>(); }});
    });
  }

  void newMarksStay() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    taught.enterNewMarks(taught.group);
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);
    tickInRegister(taught, false);
    QVERIFY(answers.shown.last().contains("Không chuyển được điểm lần 1"));
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  void theClerkDecides() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {QVariant()});
    QCOMPARE(taught.places(), QStringList());
    QVERIFY(answers.shown.last().startsWith("Đã học xong học phần"));
    addToGroup(taught, taught.group, answers, {false});  // for a retake
    QCOMPARE(taught.stored(0), kFirstStudy);
    cancelInGroup(taught, taught.group, true);
    answers.give(QVariant());
    cancelInGroup(taught, taught.group, false);
    QCOMPARE(taught.places(), QStringList());
  }

  /// Whose exam is still to come hasn't finished, neither the first study nor another.
  void aMoveWithinOneStudyKeepsItsMarks() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {true});
    grades::storeMarks(taught.sheetOf(taught.lastYears), {{taught.student, "KD98", 7}});
    moveToGroup(taught, taught.lastYears, taught.group, answers, {false});
    QCOMPARE(taught.stored(0), "KD98=7");
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD98", {}}});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);

    db().exec("delete from udediem10101 where mahp = ? and lan <> 98", {taught.unit});
    addToGroup(taught, taught.group, answers, {});
    QCOMPARE(taught.stored(0), "KD98=4");
  }

  void aThirdStudyLeavesTheSecondBehind() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {true});
    taught.enterNewMarks(taught.lastYears);
    moveToGroup(taught, taught.lastYears, taught.group, answers, {true});
    QCOMPARE(taught.stored(0), "");
    QVERIFY(taught.stored(0, "LAN1").contains("KD02"));
    const grades::MarkBook book = grades::loadMarks({taught.student});
    QCOMPARE(grades::GetDiemMon(book.students()[0], taught.unit, grades::MarkKind::Final).text(), "3.8");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);

    // The old group keeps him as a member, and nothing else.
    addToGroup(taught, taught.lastYears, answers, {false});
    addToGroup(taught, taught.group, answers, {true});
    QVERIFY_THROWS_EXCEPTION(Refusal, taught.enterNewMarks(taught.lastYears));
    QCOMPARE(taught.stored(0), "");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  void whoHasLeftTheGroupStopsNobodyElse() {
    const Finished taught;
    const QStringList members = taught.students.first(2);
    Answers answers;
    catalog::Nhom_DangKy(taught.group, members,
                         grades::StudiesAgain{{{members[0], true}, {members[1], true}}});
    marksheet::StoredEntry entered{.entry = taught.sheetOf(taught.group),
                                   .edits = {{members[0], "KD98", 5}, {members[1], "KD98", 5}}};
    marksheet::storeAsEntry(entered, [&] { grades::storeMarks(entered.entry, entered.edits); });
    catalog::Nhom_XoaDangKy(taught.group, {members[0]});
    marksheet::takeBack(entered, entered.students());
    QCOMPARE(taught.stored(0), "KD98=5");
    QCOMPARE(taught.stored(1), "");
    marksheet::storeEntries(entered.entry, {}, {{members[0], "a"}, {members[1], "b"}}, {}, {});
    const grades::StudyRegister notes(members, taught.unit);
    QCOMPARE(notes.entry(members[0], taught.unit).note, "");
    QCOMPARE(notes.entry(members[1], taught.unit).note, "b");
  }

  void whoseFirstMarksCameBackMayBeginAnew() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    tickInRegister(taught, false);
    QCOMPARE(taught.places(), QStringList());
    addToGroup(taught, taught.group, answers, {true});
    QCOMPARE(taught.places(), QStringList{taught.group});
    taught.enterNewMarks(taught.group);
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  /// By the clerk of the faculty that teaches the unit.
  void aGroupGoesWithStudentsOfOtherFaculties() {
    const Finished taught;
    const Taught other("KC01", "10201");
    db().exec("insert into udediem10201 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 2, 1)",
              {other.students[0], taught.unit});
    catalog::Nhom_DangKy(taught.group, {other.students[0]},
                         grades::StudiesAgain{{{other.students[0], true}}});
    QCOMPARE(other.stored(0, taught.unit), "");
    logInAs("GIAOVU1");
    catalog::deleteGroup(taught.group);
    QCOMPARE(other.stored(0, taught.unit), "KD01=2");
  }

  /// His teacher goes on with him, and the clerk sees what else holds.
  void examConditionsStandBesideAStudyThatHasBegun() {
    const Finished taught;
    Answers answers;
    const auto tick = [&](const char* column, const char* value = "1") {
      udeCamThi window({.kind = "lo", .code = taught.classCode});
      chooseIn(window, "cboHocPhan", taught.unit);
      window.grid().editCell(window.grid().findRow(taught.student), column, value);
      window.DoToolBar("save");
    };
    const auto entry = [&] {
      return grades::StudyRegister({taught.student}, taught.unit).entry(taught.student, taught.unit);
    };
    tick("kt");
    addToGroup(taught, taught.group, answers, {true});
    QCOMPARE(entry().state, grades::Process::Normal);  // the ban was for the first exam
    for (const char* column : {"ct", "kt"}) tick(column);
    QVERIFY(entry().restudy && entry().state == grades::Process::Banned);
    QCOMPARE(taught.places(), QStringList{taught.group});
    QCOMPARE(taught.stored(0), "");
    tick("kt", "0");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);
    QCOMPARE(entry().state, grades::Process::Banned);  // as before

    // Until it has begun it is a tick like any other.
    tick("hl");
    QCOMPARE(taught.stored(0), "");
    tick("ct");
    QCOMPARE(taught.stored(0), kFirstStudy);
    QVERIFY(!entry().restudy && entry().state == grades::Process::Deferred);

    addToGroup(taught, taught.group, answers, {true});
    tick("kt");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(entry().state, grades::Process::Deferred);
    QVERIFY(answers.shown.last().startsWith("Không còn bị cấm thi"));
  }

  void missedPeriodsBarFromTheExamOfTheirStudy() {
    const Finished taught;
    Answers answers;
    const auto miss = [&](const char* shown, const char* typed) {
      udeCamThi window({.kind = "lo", .code = taught.classCode});
      chooseIn(window, "cboHocPhan", taught.unit);
      const int row = window.grid().findRow(taught.student);
      QCOMPARE(window.grid().text(row, "VangLTK"), shown);
      window.grid().editCell(row, "VangLTK", typed);
      window.DoToolBar("save");
    };
    miss("", "90");
    QCOMPARE(missed(taught), "0, 90 barred");
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    miss("90", "80");  // corrected while he is merely registered
    QCOMPARE(missed(taught), "80, 0");
    udeCamThi openBefore({.kind = "lo", .code = taught.classCode});
    chooseIn(openBefore, "cboHocPhan", taught.unit);
    usePanel(taught, "Đăng ký Clip");
    miss("", "70");
    QCOMPARE(missed(taught), "80, 70 barred");
    openBefore.grid().editCell(openBefore.grid().findRow(taught.student), "VangTHK", "1");
    openBefore.DoToolBar("save");
    QCOMPARE(missed(taught), "81, 70 barred");
    tickInRegister(taught, false);
    QCOMPARE(missed(taught), "0, 81 barred");
  }

  void whatWasMissedInAGroupStaysWithItsStudy() {
    const Finished taught;
    Answers answers;
    const auto miss = [&](const QString& group, int periods) {
      attendance::storeRoll(
          {group, taught.unit},
          {{taught.student, {.day = kSmallSchoolDay}, attendance::Missed{periods, false}, {}}});
    };
    addToGroup(taught, taught.lastYears, answers, {false});
    miss(taught.lastYears, 90);
    QCOMPARE(missed(taught), "0, 90 barred");
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    QCOMPARE(missed(taught), "90, 0");
    udeCamThi window({.kind = "lo", .code = taught.classCode});
    chooseIn(window, "cboHocPhan", taught.unit);
    QCOMPARE(window.grid().text(window.grid().findRow(taught.student), "VangLTK"), "90");
    addToGroup(taught, taught.group, answers, {});
    miss(taught.group, 70);
    QCOMPARE(missed(taught), "90, 70 barred");
    tickInRegister(taught, false);
    QCOMPARE(missed(taught), "0, 90 barred");

    const QString another = taught.unit + "2498";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, ?)", {another, another});
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    moveToGroup(taught, taught.lastYears, another, answers, {});
    QCOMPARE(missed(taught), "0, 0");
  }

  void lastYearsAbsencesBarNobodyInTheNextCohort() {
    const Finished taught;
    QString student = taught.students[1];  // has failed
    const auto miss = [&](int periods) {
      attendance::storeRoll({student.left(10), taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{periods, false}, {}}});
    };
    const auto move = [&](const QString& to) {
      student = records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
    };
    miss(90);
    QCOMPARE(missed(taught, student), "0, 90 barred");
    move(taught.nextCohort());
    QCOMPARE(missed(taught, student), "0, 0");
    transcripts::repeatOpenTerms({student}, records::kStudentList);
    QCOMPARE(missed(taught, student), "90, 0");
    miss(70);
    QCOMPARE(missed(taught, student), "90, 70 barred");
    move(taught.classCode);
    QCOMPARE(missed(taught, student), "90, 0");
  }

  /// He hasn't passed what only his absences kept him from, and back in his class he has all as before.
  void whoMissedTooMuchStudiesItAgainInTheNextCohort_data() {
    QTest::addColumn<QString>("meanwhile");
    for (const char* meanwhile : {"nothing", "taken back", "in a group", "absent", "tested"})
      QTest::newRow(meanwhile) << meanwhile;
  }
  void whoMissedTooMuchStudiesItAgainInTheNextCohort() {
    QFETCH(const QString, meanwhile);
    const Finished taught;
    const QString next = taught.nextCohort();
    const auto miss = [&](const QString& student, int periods) {
      attendance::storeRoll({student.left(10), taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{periods, false}, {}}});
    };
    const auto move = [](const QString& student, const QString& to) {
      return records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
    };
    const auto everything = [&] {
      return QStringList{taught.stored(0), taught.stored(0, "LAN1"), missed(taught),
                         QString::number(count("udeHocLai where mahs = ?", {taught.student})),
                         GetKetQuaMon({taught.student}, taught.unit).value(taught.student)};
    };
    miss(taught.student, 90);
    const QStringList before = everything();
    const grades::RegisterEntry entry = taught.entry();
    const QString there = move(taught.student, next);
    QCOMPARE(codesOf(marksheet::LoadDanhSachHocLai(next, taught.unit)), QStringList{there});
    QCOMPARE(missed(taught, there), "90, 0");
    if (meanwhile == "taken back")
      grades::saveRegister({{there, taught.unit, [](grades::RegisterEntry& now) { now.restudy.reset(); }}});
    if (meanwhile == "in a group") {
      catalog::Nhom_DangKy(taught.group, {there});
      catalog::Nhom_XoaDangKy(taught.group, {there});
    }
    if (meanwhile == "absent") miss(there, 70);
    if (meanwhile == "tested") grades::storeMarks(taught.sheetOf(next), {{there, "KD98", 7}});
    const grades::MarkBook book = grades::loadMarks({there});
    QVERIFY(!GetDiemMon(book.students()[0], taught.unit, grades::MarkKind::Final).passes());
    QCOMPARE(move(there, taught.classCode), taught.student);
    if (meanwhile == "tested") {
      QCOMPARE(taught.stored(0), "KD98=7");
      QCOMPARE(missed(taught), "90, 0");
    } else {
      QCOMPARE(everything(), before);
      QCOMPARE(taught.entry(), entry);
    }
  }

  /// With a second study, which he is asked about like those who failed; but not what he missed beside
  /// another class once he had passed.
  void whatBarsSomebodyGoesWithHim() {
    const Finished taught;
    const QString next = taught.nextCohort();
    const auto miss = [&](const QString& student) {
      attendance::storeRoll({student.left(10), taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    };
    const auto move = [](const QString& student, const QString& to) {
      return records::moveStudents({student}, to, records::kStudentList);
    };
    const QString passed = move(taught.student, next).newCodes.value(taught.student);
    miss(passed);
    QCOMPARE(missed(taught, passed), "0, 90 barred");
    move(passed, taught.classCode);
    QCOMPARE(missed(taught), "0, 0");

    const QString again = taught.students[1];
    grades::DangKyThiLai({again}, taught.unit, grades::Repetition::Restudy);
    grades::storeMarks(taught.sheetOf(taught.classCode), {{again, "KD98", 8}, {again, "KD01", 8}});
    miss(again);
    const MoveResult moved = move(again, next);
    const QString there = moved.newCodes.value(again);
    QCOMPARE(missed(taught, there), "0, 90 barred");
    QCOMPARE(transcripts::mayRepeat(moved), QStringList{there});
    move(there, taught.classCode);
    QCOMPARE(missed(taught, again), "0, 90 barred");
  }

  void whoIsRegisteredBeforeHeRepeatsAYearIsBarredThere() {
    const Finished taught;
    exams::registerRepeaters({{taught.students[1], taught.unit}}, grades::Repetition::Restudy);
    const QString next = taught.nextCohort(),
                  student = records::moveStudents({taught.students[1]}, next, records::kStudentList)
                                .newCodes.value(taught.students[1]);
    QCOMPARE(exams::notEligible(taught.unit, {student}), QSet<QString>());  // before the first test
    udeCamThi window({.kind = "lo", .code = next});
    chooseIn(window, "cboHocPhan", taught.unit);
    window.grid().editCell(window.grid().findRow(student), "VangLTK", "5");
    window.DoToolBar("save");
    QCOMPARE(missed(taught, student), "0, 5");
    attendance::storeRoll({next, taught.unit},
                          {{student, {.day = kSmallSchoolDay}, attendance::Missed{70, false}, {}}});
    QCOMPARE(missed(taught, student), "0, 75 barred");
  }

  /// Marks that newcomers bring say nothing of the exams of a class that is still empty.
  void whoComesToAnEmptyClassHasItsExamsBeforeHim_data() {
    QTest::addColumn<QString>("classCode");
    QTest::addColumn<int>("term");  // in which it has the unit
    QTest::addColumn<int>("moving");
    QTest::addColumn<QDate>("begins");
    QTest::addColumn<bool>("isBeforeHim");
    const QDate january(2026, 1, 5), autumn(2026, 8, 17);
    const auto row = [](const char* name, const char* classCode, int term, int moving, QDate begins,
                        bool isBeforeHim) {
      QTest::newRow(name) << classCode << term << moving << begins << isBeforeHim;
    };
    row("of the next cohort", "1010126A21", 1, 2, january, true);
    row("of the next cohort, with another curriculum", "1010126A21", 3, 2, january, true);
    row("of a short course's next intake", "1010125N21", 1, 2, january, true);
    row("of a one-day course's next intake", "1010125N21", 1, 2, {2025, 12, 21}, true);
    row("beside a graduate, of a short course's next intake", "1010125N21", 1, 2, january, true);
    row("of his own cohort, which goes on after the old one's end", "1010125N21", 1, 2, autumn, false);
    row("with his whole class", "1010126A21", 1, 99, january, false);
    row("as a graduate, at another level", "1010126A11", 1, 2, january, false);
    row("as a graduate, in a short course's next intake", "1010125N21", 1, 2, january, false);
    row("as a graduate, in another major", "1010226A21", 1, 2, january, false);
  }
  void whoComesToAnEmptyClassHasItsExamsBeforeHim() {
    QFETCH(QString, classCode);
    QFETCH(int, term);
    QFETCH(int, moving);
    QFETCH(QDate, begins);
    QFETCH(bool, isBeforeHim);
    const Finished taught;
    const QStringList students = taught.students.mid(0, moving);
    const QByteArray row = QTest::currentDataTag();
    const bool hasGraduated = row.startsWith("as a graduate"), isOneDay = row.contains("one-day");
    for (const QString& student : students)
      attendance::storeRoll({taught.classCode, taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    db().exec("update udeLop set NgayKt = '2025-12-20' where Malop = ?", {taught.classCode});
    if (isOneDay) db().exec("update udeLop set NgayBD = NgayKt where Malop = ?", {taught.classCode});
    db().exec("insert into udeLop (Malop, tenLop, NgayBD) values (?, 'N', ?)", {classCode, begins});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {classCode, taught.classCode});
    db().exec("update udeHocBong set lanhb = ? where Malop = ? and mahp = ?", {term, classCode, taught.unit});
    const QSet<QString> anyway(students.begin(), students.end());
    if (hasGraduated || row.startsWith("beside a graduate"))
      records::archiveStudents(students.first(hasGraduated ? moving : 1),
                               {.reason = "LD01", .day = kSmallSchoolDay, .anyway = anyway});
    const MoveResult move = records::moveStudents(students, classCode, records::kStudentList, {}, {}, anyway);
    QCOMPARE(move.moved, students.size());
    QCOMPARE(!move.split.isEmpty(), row.startsWith("of his own cohort"));
    const QString student = move.newCodes.value(students[1]);  // has failed
    QCOMPARE(grades::openUnitsOf(grades::loadMarks({student}).students()[0]).contains(taught.unit),
             isBeforeHim);
    QCOMPARE(transcripts::mayRepeat(move).contains(student), isBeforeHim);
    if (!hasGraduated) QCOMPARE(missed(taught, student), isBeforeHim ? "0, 0" : "0, 90 barred");
  }

  void norDoThoseOfLastYearsGroup() {
    const Finished taught;
    Answers answers;
    const auto move = [](const QString& student, const QString& to) {
      return records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
    };
    addToGroup(taught, taught.lastYears, answers, {false});
    attendance::storeRoll({taught.lastYears, taught.unit},
                          {{taught.student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    QCOMPARE(missed(taught), "0, 90 barred");
    const QString there = move(taught.student, taught.nextCohort());
    QCOMPARE(missed(taught, there), "90, 0");  // had passed but for them
    QCOMPARE(move(there, taught.classCode), taught.student);
    QCOMPARE(missed(taught), "0, 90 barred");
  }

  /// One that was made by hand from January on may have the number of the next autumn's.
  void aGroupBesideTheClassIsOneStudyWithIt_data() {
    QTest::addColumn<int>("term");  // in which the class takes the unit
    QTest::addColumn<QString>("plan");
    QTest::addColumn<QDate>("day");
    QTest::addColumn<int>("missed");
    const QDate spring(2026, 4, 8), autumn(2026, 9, 9), january(2026, 1, 12);
    QTest::newRow("in spring") << 2 << "" << spring << 91;
    QTest::newRow("in the next autumn") << 2 << "" << autumn << 1;
    QTest::newRow("in January") << 1 << "" << january << 91;
    QTest::newRow("in the spring after") << 1 << "" << spring << 1;
    QTest::newRow("planned for the next autumn") << 2 << "2026111" << spring << 1;
  }
  void aGroupBesideTheClassIsOneStudyWithIt() {
    QFETCH(int, term);
    QFETCH(QString, plan);
    QFETCH(QDate, day);
    const Taught taught;
    const QString student = taught.students[0], group = taught.unit + "2699";
    db().exec("update udeHocBong set lanhb = ? where Malop = ? and mahp = ?",
              {term + 2 * (2025 - cohortYear(taught.classCode)), taught.classCode, taught.unit});
    db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, 'N', ?)", {group, plan});
    catalog::Nhom_DangKy(group, {student});
    const auto miss = [&](const QString& owner, QDate when, int periods) {
      attendance::storeRoll({owner, taught.unit},
                            {{student, {.day = when}, attendance::Missed{periods, false}, {}}});
    };
    miss(taught.classCode, kSmallSchoolDay, 90);
    miss(group, day, 1);
    QTEST(grades::UnitSheet(taught.unit, {}, {student}).line(student).missed.total(), "missed");
  }

  /// Then those of both terms have one number.
  void whoWasBarredInSpringIsAskedAboutInAutumn_data() {
    QTest::addColumn<QList<QDate>>("missed");
    QTest::addColumn<QDate>("comes");
    QTest::addColumn<bool>("isAsked");
    QTest::addColumn<QDate>("ended");  // the group in which he was barred
    QTest::addColumn<QDate>("begins");
    const auto row = [](const char* name, const QList<QDate>& missed, QDate comes, bool isAsked,
                        QDate ended = {}, QDate begins = {}) {
      QTest::newRow(name) << missed << comes << isAsked << ended << begins;
    };
    const QDate spring(2026, 4, 8), september(2026, 9, 14);
    row("in autumn", {spring, spring.addDays(1)}, september, true);
    row("still in spring", {spring}, {2026, 6, 15}, false);
    row("in summer", {{2026, 7, 20}}, {2026, 8, 10}, false);
    row("both in autumn", {september}, {2026, 11, 16}, false);
    row("with a wrong day of spring", {spring, september}, {2026, 11, 16}, false);
    row("with a day of the wrong year alone", {spring.addYears(-1)}, {2026, 6, 15}, false);
    row("with a wrong day to come", {spring, {2062, 4, 9}}, september, true);
    const QDate july(2026, 7, 20), august(2026, 8, 17);
    row("in a summer's group that has ended", {july}, august, true, august.addDays(-1), august);
    row("in one that goes on", {july}, august, false, august, august);
    row("in one without a last day", {july}, august, false, {}, august);
    row("before one without a first day", {july}, august, false, july, {});
  }
  void whoWasBarredInSpringIsAskedAboutInAutumn() {
    QFETCH(QList<QDate>, missed);
    QFETCH(QDate, comes);
    QFETCH(bool, isAsked);
    QFETCH(QDate, ended);
    QFETCH(QDate, begins);
    for (const bool moves : {false, true}) {  // with his absences
      useSmallSchool();
      const Taught taught;
      const QString student = taught.students[0], from = taught.unit + "2601", to = taught.unit + "2602";
      db().execMany("insert into udeLopHocPhan (malopHP, tenLop, NgayBD, NgayKt) values (?, 'N', ?, ?)",
                    {{from, {}, ended}, {to, begins, {}}});
      catalog::Nhom_DangKy(from, {student});
      for (const QDate day : missed)
        attendance::storeRoll({from, taught.unit},
                              {{student, {.day = day}, attendance::Missed{45, false}, {}}});
      sys::setToday(comes);
      Answers answers;
      if (isAsked) answers.give(true);
      grades::askWhoStudiesAgain([&](const grades::StudiesAgain& decided) {
        moves ? void(catalog::moveMembers(from, to, {student}, decided))
              : void(catalog::Nhom_DangKy(to, {student}, decided));
      });
      QCOMPARE(answers.shown.size(), isAsked);
      QCOMPARE(grades::UnitSheet(taught.unit, to, {student}).line(student).missed.total() == 0, isAsked);
    }
  }

  /// Nobody studies a unit twice in one term.
  void whoIsBarredStaysSoWhenGroupsAreMerged() {
    const Taught taught;
    const QString student = taught.students[0], from = taught.unit + "2501", to = taught.unit + "2502";
    for (const QString& group : {from, to})
      db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, ?, '2025111')",
                {group, group});
    catalog::Nhom_DangKy(from, {student});
    attendance::storeRoll({from, taught.unit},
                          {{student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    catalog::moveMembers(from, to, {student}, grades::StudiesAgain(std::in_place));
    QCOMPARE(grades::UnitSheet(taught.unit, to, {student}).line(student).missed.total(), 90);
  }

  /// Made by hand in February, the new group has the number of the calendar year. So has one for a re-study.
  void aGroupThatIsSplitInSpringLosesNoAbsences_data() {
    QTest::addColumn<QString>("plan");
    QTest::addColumn<QDate>("day");
    QTest::addColumn<QDate>("begins");
    QTest::addColumn<bool>("isRegistered");  // to study it again
    QTest::addColumn<int>("missed");
    const QString autumns = "2025111", springs = "2025211";
    const QDate january(2026, 1, 8), spring(2026, 3, 9), june(2026, 6, 8), summer(2026, 7, 13);
    QTest::newRow("in spring") << springs << spring << QDate() << false << 90;
    QTest::newRow("in spring, and barred") << springs << spring << QDate() << true << 90;
    QTest::newRow("for the spring") << autumns << january << QDate() << true << 0;
    QTest::newRow("for the summer") << springs << june << summer << true << 0;
    QTest::newRow("in summer") << springs << summer << QDate() << true << 0;
  }
  void aGroupThatIsSplitInSpringLosesNoAbsences() {
    QFETCH(QString, plan);
    QFETCH(QDate, day);
    QFETCH(QDate, begins);
    QFETCH(bool, isRegistered);
    const Taught taught;
    const QString student = taught.students[0], from = taught.unit + "2599", to = taught.unit + "2699";
    db().execMany("insert into udeLopHocPhan (malopHP, tenLop, idcode, NgayBD) values (?, 'N', ?, ?)",
                  {{from, plan, {}}, {to, "", begins}});
    catalog::Nhom_DangKy(from, {student});
    sys::setToday(day);
    attendance::storeRoll({from, taught.unit},
                          {{student, {.day = day.addDays(-7)}, attendance::Missed{90, false}, {}}});
    if (isRegistered) exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    catalog::moveMembers(from, to, {student}, grades::StudiesAgain(std::in_place));  // asks nothing
    QTEST(grades::UnitSheet(taught.unit, to, {student}).line(student).missed.total(), "missed");
  }

  void whoHasYetToStudyAgainIsNamedOnHisClassesExamList() {
    const Taught taught;  // the class has its exam before it
    const QString student = taught.students[0];
    const grades::MarkEntry entry{grades::kMarkSheetCommand, taught.unit, taught.classCode};
    QList<grades::MarkEdit> tests;
    for (const QString& one : taught.students) tests += {one, "KD98", 6};
    grades::storeMarks(entry, tests);
    const auto isNamed = [&] { return exams::notEligible(taught.unit, taught.students).contains(student); };
    grades::saveRegister({{student, taught.unit,
                           [](grades::RegisterEntry& stored) { stored.absences.theoryUnexcused = 90; }}});
    QVERIFY(isNamed());
    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    QVERIFY(isNamed());
    grades::storeMarks(entry, {{student, "KD98", 7}});  // studies again with his class
    QVERIFY(!isNamed());
  }

  void whoChangesHisMajorRetakesOnce() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    grades::DangKyThiLai({taught.student}, taught.group, grades::Repetition::Retake);
    const QString target = one("select max(Malop) from udeLop where Malop like '10102%'");
    const MoveResult move = records::moveStudents({taught.student}, target, records::kStudentList);
    QStringList listed;
    const QScopedValueRollback cohort(gListChoice.classes, {taught.classCode});  // chosen beside the groups
    for (const exams::RegisteredStudent& one : exams::loadRetakes({taught.group, taught.group}).students)
      listed += one.student.code;
    QCOMPARE(listed, move.newCodes.values());
  }

  void nobodyRetakesTheNewExamBeforeIt() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {false});  // to sit the first study's exam again
    addToGroup(taught, taught.group, answers, {true});
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD98", 6}});
    for (const QString& owner : {taught.classCode, taught.group}) {
      marksheet::ChuyenThiLaiHocLai(taught.sheetOf(owner), {taught.student}, grades::Repetition::Retake);
      QCOMPARE(grades::retakesOf(taught.student, taught.unit, grades::StudyRegister({taught.student})),
               QStringList());
    }
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD01", 1}});
    QCOMPARE(marksheet::ChuyenThiLaiHocLai(taught.sheetOf(taught.group), {taught.student},
                                           grades::Repetition::Retake),
             1);
  }

  /// Whoever studies a unit again was mostly registered for a retake before.
  void aBanHoldsUntilTheOthersHaveSatTheNewExam() {
    const Finished taught;
    const auto isBanned = [&](const QString& student) {
      grades::saveRegister({{student, taught.unit,
                             [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
      return grades::bannedFrom(taught.unit, {student}).contains(student);
    };
    const QStringList members = taught.students.first(3);
    const QString guest = taught.students[3], alone = taught.students[4], host = taught.host + '%';
    const QStringList registered{members[0], guest, alone};
    grades::DangKyThiLai(registered, taught.unit, grades::Repetition::Retake);
    for (const QString& student : registered) QVERIFY(!isBanned(student));

    grades::StudiesAgain again{std::in_place};
    for (const QString& member : members) again->insert(member, false);
    catalog::Nhom_DangKy(taught.lastYears, members, again);  // for the retake, which they failed
    for (const QString& member : members) again->insert(member, true);
    catalog::Nhom_DangKy(taught.group, members, again);
    db().exec("delete from udediem10101 where mahp = ? and mahs like ?", {taught.unit, host});
    marksheet::DangKyHocLai(taught.sheetOf(taught.host), {guest});
    exams::registerRepeaters({{alone, taught.unit}}, grades::Repetition::Restudy);
    for (const QString& student : registered) QVERIFY(isBanned(student));

    for (const QString& member : members.mid(1))
      grades::storeMarks(taught.sheetOf(taught.group), {{member, "KD98", 8}, {member, "KD01", 8}});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select mahs, ?, 'KD01', 8, 1 from "
        "udeHoSoSV "
        "where mahs like ?",
        {taught.unit, host});
    QVERIFY(!isBanned(members[0]) && !isBanned(guest) && isBanned(alone));
  }

  /// The others' old marks say nothing of the exam that he has before him.
  void aBanHoldsAmongThoseWhoOnlySitTheExamAgain() {
    const Finished taught;
    const QStringList others = taught.students.mid(1, 2);
    catalog::Nhom_DangKy(taught.lastYears, {others[1]}, grades::StudiesAgain{{{others[1], true}}});
    grades::storeMarks(taught.sheetOf(taught.lastYears), {{others[1], "KD98", 5}, {others[1], "KD01", 2}});
    catalog::Nhom_DangKy(
        taught.group, taught.students.first(3),
        grades::StudiesAgain{{{taught.student, true}, {others[0], false}, {others[1], false}}});
    grades::DangKyThiLai({taught.student}, taught.unit, grades::Repetition::Retake);
    grades::saveRegister({{taught.student, taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    const auto isBanned = [&] { return !grades::bannedFrom(taught.unit, {taught.student}).isEmpty(); };
    QVERIFY(isBanned());
    for (const QString& other : others)
      grades::storeMarks(taught.sheetOf(taught.group), {{other, "KD02", 6}});
    QVERIFY(!isBanned());
  }

  /// Barred in last year's group, he comes to this year's, or to a class.
  void whoMissedTheExamBeginsAnew() {
    for (const bool inGroup : {true, false}) {
      useSmallSchool();
      const Finished taught;
      Answers answers;
      addToGroup(taught, taught.lastYears, answers, {true});
      grades::storeMarks(taught.sheetOf(taught.lastYears), {{taught.student, "KD98", 7}});
      const auto setState = [&](grades::Process state) {
        grades::saveRegister(
            {{taught.student, taught.unit, [&](grades::RegisterEntry& entry) { entry.state = state; }}});
      };
      setState(grades::Process::Deferred);  // he goes on
      addToGroup(taught, taught.group, answers, {});
      catalog::Nhom_XoaDangKy(taught.group, {taught.student});
      setState(grades::Process::Banned);
      if (inGroup)
        addToGroup(taught, taught.group, answers, {true});
      else
        marksheet::DangKyHocLai(taught.sheetOf(taught.classCode), {taught.student});
      QCOMPARE(taught.stored(0), "");
      QCOMPARE(taught.entry().state, grades::Process::Normal);
      QCOMPARE(taught.stored(0, "LAN2"), "KD98 " + taught.unit + "=7");
      inGroup ? void(catalog::Nhom_XoaDangKy(taught.group, {taught.student}))
              : marksheet::removeRestudy(taught.sheetOf(taught.classCode), taught.student);
      QCOMPARE(taught.stored(0), "KD98=7");
      QCOMPARE(taught.entry().state, grades::Process::Banned);
    }
  }

  void whoWasBarredBeforeAnyMarkBeginsAnew_data() {
    QTest::addColumn<bool>("byHand");
    QTest::addColumn<bool>("inGroup");
    QTest::addColumn<bool>("isDeferred");
    for (const bool byHand : {true, false})
      for (const bool inGroup : {true, false})
        QTest::addRow("%s, in a %s", byHand ? "by hand" : "by absences", inGroup ? "group" : "class")
            << byHand << inGroup << false;
    QTest::newRow("by absences, though his exam was deferred") << false << false << true;
  }
  void whoWasBarredBeforeAnyMarkBeginsAnew() {
    QFETCH(bool, byHand);
    QFETCH(bool, inGroup);
    QFETCH(bool, isDeferred);
    const Finished taught;
    const QString student = taught.students[1];
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD98", {}}, {student, "KD01", {}}});
    const grades::StudiesAgain undecided(std::in_place);
    if (inGroup) catalog::Nhom_DangKy(taught.lastYears, {student}, undecided);
    if (byHand)
      grades::saveRegister({{student, taught.unit,
                             [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    else
      attendance::storeRoll({inGroup ? taught.lastYears : taught.classCode, taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    if (isDeferred)
      grades::saveRegister({{student, taught.unit,
                             [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    QVERIFY_THROWS_EXCEPTION(grades::FinishedBefore,
                             catalog::Nhom_DangKy(taught.group, {student}, undecided));
    if (inGroup) {
      QVERIFY_THROWS_EXCEPTION(grades::FinishedBefore,
                               catalog::moveMembers(taught.lastYears, taught.group, {student}, undecided));
      catalog::Nhom_DangKy(taught.group, {student}, grades::StudiesAgain{{{student, true}}});
    } else {
      marksheet::DangKyHocLai(taught.sheetOf(taught.host), {student});
    }
    QVERIFY(grades::StudyRegister({student}).entry(student, taught.unit).restudy);
    QVERIFY(grades::bannedFrom(taught.unit, {student}).isEmpty());
    QVERIFY(missed(taught, student).endsWith(", 0"));
  }

  void whoOwesTheFirstExamGoesOnElsewhere_data() {
    QTest::addColumn<bool>("isNew");
    QTest::addColumn<bool>("inGroup");
    for (const bool isNew : {true, false})
      for (const bool inGroup : {true, false})
        QTest::addRow("%s, in a %s", isNew ? "came after his class's" : "was deferred",
                      inGroup ? "group" : "class")
            << isNew << inGroup;
  }
  void whoOwesTheFirstExamGoesOnElsewhere() {
    QFETCH(bool, isNew);
    QFETCH(bool, inGroup);
    const Finished taught;
    const QString student = taught.students[1];
    const grades::StudiesAgain undecided(std::in_place);
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD01", {}}});
    if (isNew) {
      db().exec("update udeTKB set NgayKt = ? where mahp = ?", {kSmallSchoolDay.addDays(-9), taught.unit});
      db().exec("update udeHoSoSV set Ngaytao = ? where mahs = ?", {kSmallSchoolDay.addDays(-1), student});
      catalog::Nhom_DangKy(taught.lastYears, {student}, undecided);
    } else {
      grades::saveRegister({{student, taught.unit,
                             [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    }
    if (inGroup)
      catalog::Nhom_DangKy(taught.group, {student}, undecided);  // asks nothing
    else
      marksheet::DangKyHocLai(taught.sheetOf(taught.nextCohort()), {student});
    QVERIFY(!grades::StudyRegister({student}).entry(student, taught.unit).restudy);
    QCOMPARE(taught.stored(1), "KD98=4");
  }

  /// His class has still to sit it.
  void whoIsBarredFromTheExamBeginsAnewWithTheNextCohort() {
    const Finished taught;
    db().exec("delete from udediem10101 where mahp = ? and maheso <> 'KD98'", {taught.unit});
    grades::saveRegister({{taught.student, taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    marksheet::DangKyHocLai(taught.sheetOf(taught.nextCohort()), {taught.student});
    QCOMPARE(taught.entry().state, grades::Process::Normal);
    QCOMPARE(taught.stored(0, "LAN1"), "KD98 " + taught.unit + "=4");
  }

  void whoMissesTheSecondExamKeepsTheMarkOfTheFirst() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {true});
    grades::storeMarks(taught.sheetOf(taught.lastYears), {{taught.student, "KD98", 7}});
    addToGroup(taught, taught.group, answers, {true});
    const grades::MarkBook book = grades::loadMarks({taught.student});
    QCOMPARE(grades::GetDiemMon(book.students()[0], taught.unit, grades::MarkKind::Final).text(), "6.4");
  }

  /// He has sat it once, and may fail once more.
  void aDeferredExamIsSatWithTheRetakes() {
    const Finished taught;
    const QString student = taught.students[1];
    const auto enter = [&](const QString& column, std::optional<double> mark) {
      grades::storeMarks(taught.sheetOf(taught.classCode), {{student, column, mark}});
    };
    const auto setState = [&](grades::Process state) {
      grades::saveRegister(
          {{student, taught.unit, [&](grades::RegisterEntry& entry) { entry.state = state; }}});
    };
    const auto transfer = [&] {
      return marksheet::ChuyenThiLaiHocLai(taught.sheetOf(taught.classCode), {student},
                                           grades::Repetition::Retake);
    };
    // What the sheet says and stores, then the sittings and the two averages as papers have them.
    const auto shown = [&] {
      const grades::UnitSheet sheet(taught.unit, taught.classCode, {student});
      const grades::MarkBook book = grades::loadMarks({student});
      const auto mark = [&](grades::MarkKind kind) {
        return grades::GetDiemMon(book.students()[0], taught.unit, kind).text();
      };
      using grades::MarkKind;
      return QStringList{sheet.line(student).outcomeText(),
                         GetKetQuaMon({student}, taught.unit).value(student),
                         sheet.column("KD99")->text(sheet.line(student).marks.value("KD99")),
                         mark(MarkKind::FirstSitting),
                         mark(MarkKind::SecondSitting),
                         mark(MarkKind::FirstAverage),
                         mark(MarkKind::Final)}
          .join('|');
    };
    const auto note = [&] {
      using certificates::ExamNotes;
      return ExamNotes({student}, taught.unit, ExamNotes::Wording::Plain).addedTo({}, student);
    };
    enter("KD01", {});
    setState(grades::Process::Deferred);
    QCOMPARE(transfer(), 1);
    QCOMPARE(note(), "-Chưa thi");
    enter("KD01", 8);  // before the others after all
    QVERIFY(!exams::needNoRetake(taught.unit, {student}, true).isEmpty());
    enter("KD01", {});
    enter("KD02", 7);
    QCOMPARE(note(), "");
    QCOMPARE(shown(), "||5.8|7.0||5.8|5.8");
    QCOMPARE(transfer(), 0);
    enter("KD02", 3);
    QCOMPARE(shown(), "Thi lại|Thi lại|3.4|3.0||3.4|3.4");
    setState(grades::Process::Normal);
    QCOMPARE(shown(), "Học lại|Học lại|1.6||3.0|1.6|3.4");
    setState(grades::Process::Deferred);
    QCOMPARE(transfer(), 1);
    QCOMPARE(taught.stored(1), "KD01=3 KD10=3.4 KD98=4 KD99=3.4");
    QCOMPARE(shown(), "Thi lại|Thi lại|3.4|3.0||3.4|3.4");
    QCOMPARE(grades::StudyRegister({student}).entry(student, taught.unit).state, grades::Process::Normal);
    enter("KD02", 2);
    QCOMPARE(shown(), "Học lại|Học lại|3.4|3.0|2.0|3.4|3.4");
  }

  void whoseExamWasDeferredBeforeAnyMarkStudiesNothingAgain() {
    const Finished taught;
    const QString student = taught.students[1];
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD98", {}}, {student, "KD01", {}}});
    for (const auto& [state, registered] :
         {std::pair(grades::Process::Deferred, 0), {grades::Process::Normal, 1}}) {
      grades::saveRegister(
          {{student, taught.unit, [state](grades::RegisterEntry& entry) { entry.state = state; }}});
      QCOMPARE(marksheet::ChuyenThiLaiHocLai(taught.sheetOf(taught.classCode), {student},
                                             grades::Repetition::Restudy),
               registered);
    }
  }

  void whoseTestsWereDeferredGoesOnWithThem() {
    const Taught taught("KC01", "10102");
    db().exec("update udeHocPhan set macongthuc = 'KC99' where mahp = ?", {taught.unit});
    db().exec(
        "insert into udeCongThuc (mact, MaDiem, CongThuc) values ('KC99', 'KD98', ''), ('KC99', 'KD10', "
        "'[KD98]')");
    const QString student = taught.students[0], group = taught.unit + "2599";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
    grades::saveRegister({{student, taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    const auto failing = [&](const char* column, const QStringList& tested) {
      for (const QString& one : tested)
        db().exec("insert into udediem10102 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, 4)",
                  {one, taught.unit, column, one == student ? 2 : 8});
      grades::TinhLaiDiemLop(taught.students, {taught.unit}, false);
      return marksheet::ChuyenThiLaiHocLai({grades::kMarkSheetCommand, taught.unit, taught.classCode},
                                           taught.students, grades::Repetition::Restudy);
    };
    failing("KDZZ0", taught.students.mid(1));
    QCOMPARE(failing("KDZZ1", taught.students), 0);
    QCOMPARE(GetKetQuaMon({student}, taught.unit).value(student), "");
    const auto resultAfter = [&](std::optional<double> secondTest) {
      const grades::MarkEntry entry{grades::kMarkSheetCommand, taught.unit, taught.classCode};
      return grades::storeMarks(entry, {{student, "KDZZ0", secondTest}}).first().result();
    };
    QCOMPARE(resultAfter(2), "Học lại");
    QCOMPARE(resultAfter({}), "");
    catalog::Nhom_DangKy(group, {student}, grades::StudiesAgain(std::in_place));  // asks nothing
    catalog::Nhom_XoaDangKy(group, {student});
    QCOMPARE(failing("KDZZ0", {student}), 1);
  }

  /// After an appeal, when he is registered by the old one.
  void aCorrectedExamMarkIsToldToCountForTheNewStudy() {
    const Finished taught;
    const QString student = taught.students[1];
    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    const auto type = [&](const char* column, const char* mark) {
      Answers answers;
      udeDiemNhap_QD22 sheet({.kind = "lo", .code = taught.classCode, .courseUnit = taught.unit});
      sheet.grid().editCell(sheet.grid().findRow(student), column, mark);
      return answers.shown.join('\n');
    };
    QVERIFY(type("KD01", "6").contains("điểm thi này tính cho lần học mới: " + GetHoSoSV(student).name));
    // As the word says.
    QCOMPARE(type("KD01", ""), "");
    udeCamThi window({.kind = "lo", .code = taught.classCode});
    chooseIn(window, "cboHocPhan", taught.unit);
    window.grid().editCell(window.grid().findRow(student), "hl", "0");
    window.DoToolBar("save");
    QCOMPARE(type("KD01", "6"), "");
    QCOMPARE(taught.stored(1), "KD01=6 KD10=5.2 KD98=4 KD99=5.2");

    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    for (const char* column : {"KD98", "KD01"}) QCOMPARE(type(column, "7"), "");
  }

  /// Where exams are entered before the tests.
  void whoLeavesSuchAMarkStandingIsToldOnce() {
    const Finished taught;
    Answers answers;
    const QStringList again = taught.students.mid(1, 2);
    const QString elsewhere = taught.students[3];
    exams::registerRepeaters({{again[0], taught.unit}, {again[1], taught.unit}}, grades::Repetition::Restudy);
    catalog::Nhom_DangKy(taught.group, {elsewhere}, grades::StudiesAgain{{{elsewhere, true}}});
    udeDiemNhap_QD22 sheet({.kind = "lo", .code = taught.classCode, .courseUnit = taught.unit});
    grid::Grid& grid = sheet.grid();
    grid.editCells({{grid.findRow(again[0]), "KD01", "6"}, {grid.findRow(elsewhere), "KD01", "6"}});
    QCOMPARE(answers.shown.size(), 2);
    QVERIFY(answers.shown[0].endsWith("đang học lại ở nhóm hoặc lớp khác: " + GetHoSoSV(elsewhere).name));
    QVERIFY(answers.shown[1].contains("cho lần học mới: " + GetHoSoSV(again[0]).name + '\n'));
    grid.editCell(grid.findRow(again[1]), "KD01", "7");
    QCOMPARE(answers.shown.size(), 2);
    for (const char* mark : {"", "8"}) grid.editCell(grid.findRow(again[0]), "KD01", mark);
    QCOMPARE(answers.shown.size(), 3);
  }

  void whoStudiesAgainAfterAFailedRetakeIsOffItsList() {
    const Finished taught;
    const QString student = taught.students[1];
    const auto retakes = [&] {
      return exams::loadRetakes({.node = taught.classCode, .unit = taught.unit}).students.size();
    };
    grades::DangKyThiLai({student}, taught.unit, grades::Repetition::Retake);
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD02", 1}});
    QCOMPARE(retakes(), 1);
    catalog::Nhom_DangKy(taught.group, {student}, grades::StudiesAgain{{{student, true}}});
    QCOMPARE(retakes(), 0);
    QCOMPARE(exams::needNoRetake(taught.unit, {student}, true).value(student), "đang học lại");
    QVERIFY(exams::needNoRetake(taught.unit, {student}, false).isEmpty());  // the new exam is his
    grades::storeMarks(taught.sheetOf(taught.group), {{student, "KD98", 5}, {student, "KD01", 1}});
    QCOMPARE(retakes(), 1);
  }

  void whoPassesTheNewStudyRetakesNothing() {
    const Finished taught;
    Answers answers;
    const auto retakes = [&] {
      QStringList codes;
      for (const exams::RegisteredStudent& one :
           exams::loadRetakes({.node = taught.classCode, .unit = taught.unit}).students)
        codes += one.student.code;
      return codes;
    };
    for (const QString& student : {taught.students[1], taught.students[2]})
      grades::DangKyThiLai({student}, taught.unit, grades::Repetition::Retake);
    QCOMPARE(retakes(), taught.students.mid(1, 2));
    catalog::Nhom_DangKy(taught.group, {taught.students[1]},
                         grades::StudiesAgain{{{taught.students[1], true}}});
    grades::storeMarks(taught.sheetOf(taught.group),
                       {{taught.students[1], "KD98", 8}, {taught.students[1], "KD01", 8}});
    QCOMPARE(retakes(), taught.students.mid(2, 1));
  }

  void whoMustStudyItAgainStillDoesSoWithoutAPlace() {
    const Finished taught;
    Answers answers;
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    addToGroup(taught, taught.group, answers, {});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), "");
    // From the one place to the other and away.
    tickInRegister(taught, false);
    usePanel(taught, "Đăng ký Clip");
    addToGroup(taught, taught.group, answers, {});
    QCOMPARE(taught.places(), QStringList{taught.group});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);
  }
};

QTEST_MAIN(StudyAgain)
#include "tst_studyagain.moc"
