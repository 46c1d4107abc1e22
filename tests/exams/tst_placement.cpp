#include <QScopedValueRollback>

#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/settings.h"
#include "rules/exams/anonymising.h"
#include "rules/exams/classexam.h"
#include "rules/exams/entrants.h"
#include "rules/exams/examplan.h"
#include "rules/exams/guards.h"
#include "rules/exams/placement.h"
#include "rules/exams/register/classregister.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/retakes.h"
#include "tests/exams/examschool.h"
#include "tests/support/answers.h"

using namespace exams;

namespace {

QList<Numbered> madeUp(int count, const QString& classCode = kFirstYear, int first = 1) {
  QList<Numbered> students;
  QList<sql::Params> records;
  for (int i = first; i < first + count; ++i) {
    students +=
        Numbered{classCode.left(8) + QString::number(i).rightJustified(4, '0'), QString::number(1000 + i)};
    records += sql::Params{students.last().student};
  }
  db().execMany("delete from udeHoSoSV where mahs = ?", records);
  db().execMany("insert into udeHoSoSV (mahs) values (?)", records);
  return students;
}

/// The room of each candidate, by number.
QString seating(const Sitting& sitting) {
  QString rooms;
  for (const Candidate& one : candidatesOf(sitting.round, sitting.subjects.first())) rooms += one.room;
  return rooms;
}

QList<qint64> idsOf(const Sitting& sitting, const Among& among = {}) {
  QList<qint64> ids;
  for (const Candidate& one : candidatesOf(sitting.round, sitting.subjects.first(), among)) ids += one.id;
  return ids;
}

QList<int> codesOf(const Sitting& sitting, const Among& among = {}) {
  QList<int> codes;
  for (const Candidate& one : candidatesOf(sitting.round, sitting.subjects.first(), among)) codes += one.code;
  return codes;
}

const SeatedRoom kA{"A", 3, 1}, kB{"B", 2, 2};

/// A list as the window has it, which has just read the exam.
ListChanges changesTo(const ClassExamKey& key, const QList<Candidate>& list) {
  const Exam exam = findClassExam(key).value_or(Exam());
  ListChanges changes{.exam = {exam, exam}};
  QHash<QString, Candidate> stored;
  for (const Candidate& one : candidatesOf(exam.id, key.courseUnit())) stored.insert(one.student, one);
  for (const Candidate& one : list) changes.written += {stored.value(one.student), one};
  return changes;
}

qint64 save(const ClassExamKey& key, ListChanges changes, ListDuty duty = ListDuty::All) {
  return saveClassExam(key, changes, duty);
}

constexpr int kDayless = 1000;  ///< of an exam that is so many days ahead

}  // namespace

class Placement : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    useSmallSchool();
    db().exec("insert into udePhongHoc (maPhong) values ('A'), ('B'), ('C')");
    sitting_ = {addRound(), {"X"}};
  }

  /// The list of a room window that was opened before still has their old codes.
  void whoChangesMajorHasOneSeat() {
    const QString student = kFirstYear + "01";
    const auto classLike = [](const char* major) {
      return db().value("select min(Malop) from udeLop where Malop like ?", {major}).text();
    };
    const QString code = ChangeMaHsAll({student}, classLike("10201%")).newCodes.value(student);
    const auto place = [&](const QString& one) { placeInRoom(sitting_, {{one, "1001"}}, kA); };
    place(student);
    QCOMPARE(seating(sitting_), "");
    place(code);
    QCOMPARE(seating(sitting_), "A");
  }

  void numbersCandidates_data() {
    QTest::addColumn<QStringList>("pattern");
    QTest::addColumn<QString>("expected");
    QTest::newRow("plain") << QStringList{"A", "1", "4"} << "A001 A002 A003";
    QTest::newRow("nine zeros at most") << QStringList{"", "1", "12"} << "0000000001 0000000002 0000000003";
    QTest::newRow("the last has no room")
        << QStringList{"A", "998", "4"} << "Xem lại Số ký tự của Số báo danh";
    QTest::newRow("only the prefix") << QStringList{"AB", "1", "2"}
                                     << "Độ dài số báo danh ko đúng với số báo danh";
    QTest::newRow("no start") << QStringList{"", "", "6"}
                              << "Phải điền đủ thông tin ban đầu để phát sinh số báo danh";
  }
  void numbersCandidates() {
    QFETCH(QStringList, pattern);
    QString numbers;
    numbers += refusalOf([&] {
      numbers = candidateNumbers({pattern[0], pattern[1], pattern[2]}, 3).join(' ');
    });
    QTEST(numbers, "expected");
  }

  void shufflesWholeBlocks() {
    const QList<int> codes = PhatSinhPhach(102, 100, 5);
    QVERIFY(!std::ranges::is_sorted(codes));
    QCOMPARE(QSet(codes.begin(), codes.end()).size(), 102);
    QCOMPARE(codes.last(2), (QList{201, 202}));
    for (int paper = 0; paper < 100; ++paper) QCOMPARE((codes[paper] - 101) % 5, paper % 5);
  }

  void fillsRoomsByTheirSeats() {
    QCOMPARE(placeAll(sitting_, madeUp(6), {kA, kB}, Fill::BySeats, Earlier::Keep), 1);
    QCOMPARE(seating(sitting_), "AAABB");
  }

  void placingAgainMovesRowsAndMindsWhoStays() {
    const QList<Numbered> all = madeUp(6);
    placeAll(sitting_, all.last(2), {kA}, Fill::BySeats, Earlier::Keep);
    PhatSinhPhachTuanTu(sitting_.round, "X", idsOf(sitting_));
    // The last two find no new seat, so they keep theirs, and only one other gets into their room.
    QCOMPARE(placeAll(sitting_, all, {kA}, Fill::BySeats, Earlier::Keep), 3);
    QCOMPARE(seating(sitting_), "AAA");
    placeInRoom(sitting_, all.last(2), kB);
    QCOMPARE(seating(sitting_), "ABB");
    QCOMPARE(codesOf(sitting_), (QList{0, 1, 2}));
    QCOMPARE(refusalOf([&] { placeInRoom(sitting_, all.first(1), kB); }), "Phòng B chỉ còn 0 ghế.");
    placeInRoom(sitting_, all.last(1), kB);  // who sits there already needs no other seat
    QCOMPARE(seating(sitting_), "ABB");
  }

  void latecomersMoveNobody() {
    const QList<Numbered> all = madeUp(5);
    placeAll(sitting_, all.last(4), {kA, kB}, Fill::BySeats, Earlier::Keep);
    QCOMPARE(placeAll(sitting_, all, {kA, kB}, Fill::BySeats, Earlier::Keep), 0);
    QCOMPARE(seating(sitting_), "BAAAB");
    QCOMPARE(placeAll(sitting_, all, {kB, kA}, Fill::ByClass, Earlier::Keep), 0);
    QCOMPARE(seating(sitting_), "BAAAB");
  }

  void givesEachClassARoom() {
    const QList<Numbered> students{{kFirstYear + "01", "1"},
                                   {kOtherFaculty + "01", "2"},
                                   {kOtherFaculty + "02", "3"},
                                   {kOtherFaculty + "03", "4"},
                                   {kFirstYear + "02", "5"}};
    // The three pass over B, which is too small for them.
    const SeatedRoom first{"C", 1, 1};
    QCOMPARE(placeAll(sitting_, students, {first, kB, kA}, Fill::ByClass, Earlier::Keep), 0);
    QCOMPARE(seating(sitting_), "CAAAB");
    QCOMPARE(placeAll(sitting_, students, {kA, kB}, Fill::ByClass, Earlier::Delete), 3);
    QCOMPARE(seating(sitting_), "AB");
  }

  void allComponentsLeaveOutTheExemptedOne() {
    const QList<Numbered> students = madeUp(3);
    db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, 'TN2', ?)",
                  {{students[0].student, nullptr}, {students[1].student, 0}});
    placeAll({sitting_.round, {"1", "2"}}, students, {kA}, Fill::BySeats, Earlier::Keep);
    QCOMPARE(seating({sitting_.round, {"1"}}) + ' ' + seating({sitting_.round, {"2"}}), "AAA A");
  }

  void aStudyGroupHasOneExamWhoeverNamesIt() {
    const sql::Recordset members =
        db().query("select top 1 malopHP, mahs from udeLopHocPhanCT order by mahs");
    const QString group = members.first().text(0).trimmed(), student = members.first().text(1),
                  unit = group.left(7);
    const qint64 lesson = db().insert(
        "insert into udeTKB (idcode, Tuan, Malop, mahp) values ('2025111', 1, ?, ?)", {group, unit});
    db().exec("insert into udeTKBCT (TkbID, NgayHoc) values (?, ?)", {lesson, kSmallSchoolDay});
    PlannedExam pair = loadExamPlan({.classesUnder = group}).value(0);
    QList<Edited<PlannedExam>> planning{{pair, pair}};
    planning[0].now.date = kSmallSchoolDay;
    saveExamPlan(planning, {});

    const ClassExamKey key = classExamKey(group, group, "KD01");
    const Exam planned = findClassExam(key).value_or(Exam());
    QCOMPARE(planned.classes, QStringList{student.left(5)});
    QCOMPARE(save(key, changesTo(key, {{.student = student, .room = "A"}})), planned.id);
    pair = loadExamPlan({.classesUnder = group}).value(0);
    QCOMPARE(pair.candidates, 1);
    QCOMPARE(pair.date, kSmallSchoolDay);
  }

  void aRefusedPlacementDeletesNothing() {
    placeInRoom(sitting_, madeUp(2), kB);
    const Numbered twin{kFirstYear + "01", "1001"};
    QVERIFY(refusalOf([&] { placeInRoom(sitting_, {twin}, kA); }).contains("1001 bị trùng"));
    QVERIFY(!refusalOf([&] {
               placeAll(sitting_, madeUp(1) << twin, {kA}, Fill::BySeats, Earlier::Delete);
             }).isEmpty());
    QCOMPARE(seating(sitting_), "BB");
  }

  /// The window stands open meanwhile.
  void nobodySitsInARoomThatWasRenamed() {
    db().exec("update udePhongHoc set maPhong = ' b' where maPhong = 'B'");  // shown as "b"
    placeInRoom(sitting_, madeUp(1), kB);
    db().exec("update udePhongHoc set maPhong = 'A1' where maPhong = 'A'");
    const auto one = [&] { placeInRoom(sitting_, madeUp(2), kA); };
    const auto all = [&] { placeAll(sitting_, madeUp(4), {kB, kA}, Fill::BySeats, Earlier::Delete); };
    for (const std::function<void()>& place : {std::function<void()>(one), std::function<void()>(all)})
      QCOMPARE(refusalOf(place), "Phòng A vừa bị xóa hoặc đổi tên ở máy khác.");
    QCOMPARE(seating(sitting_), "B");
  }

  void noCodeStandsTwice() {
    placeAll(sitting_, madeUp(5), {kA, kB}, Fill::BySeats, Earlier::Keep);
    for (const char* room : {"B", "A"})
      PhatSinhPhachNgauNhien(sitting_.round, "X", idsOf(sitting_, {room}), 5);
    QCOMPARE(codesOf(sitting_), (QList{3, 4, 5, 1, 2}));
    PhatSinhPhachTuanTu(sitting_.round, "X", idsOf(sitting_), OldCodes::Replace);
    const QList<qint64> ids = idsOf(sitting_);
    SavePhachTui(sitting_.round, "X", {{ids[0], 1, 0}});
    QCOMPARE(refusalOf([&] {
               SavePhachTui(sitting_.round, "X", {{ids[1], 2, 9}, {ids[0], 1, 5}});
             }),
             "Số phách 5 tại dòng 1 đã tồn tại, Không lưu được");
    QCOMPARE(codesOf(sitting_), (QList{0, 2, 3, 4, 5}));
  }

  void onlyALateCandidateGetsACode() {
    const QList<Numbered> all = madeUp(4);
    placeInRoom(sitting_, all.last(3), {"A"});
    QCOMPARE(PhatSinhPhachNgauNhien(sitting_.round, "X", idsOf(sitting_), 1), 3);
    const QList<int> before = codesOf(sitting_);
    placeInRoom(sitting_, all.first(1), {"A"});  // who stands first in the list
    QCOMPARE(codesOf(sitting_, {.order = Among::Order::Code}), (QList{1, 2, 3, 0}));  // but not by code
    QCOMPARE(PhatSinhPhachTuanTu(sitting_.round, "X", idsOf(sitting_)), 1);
    QCOMPARE(codesOf(sitting_), QList{4} + before);
    QCOMPARE(PhatSinhPhachNgauNhien(sitting_.round, "X", idsOf(sitting_), 1), 0);
    QCOMPARE(codesOf(sitting_), QList{4} + before);
  }

  void everyWriteAsksForRightScopeAndState() {
    const Numbered one{studentsIn(kOtherFaculty).first(), "1"};
    placeInRoom(sitting_, {one}, kA);
    const qint64 round = sitting_.round, id = idsOf(sitting_).first();
    const QList<std::function<void()>> named{
        [&] { numberEntrants(round, {one.student}, {}); },
        [&] { placeInRoom(sitting_, {one}, kB); },
        [&] { placeAll(sitting_, {one}, {kB}, Fill::ByClass, Earlier::Delete); },
        [&] { takeOutOfRoom(sitting_, {one.student}, "A"); },
        [&] { PhatSinhPhachTuanTu(round, "X", {id}); },
        [&] { deleteExam(round, kRoomsCommand, Right::Delete); }};
    const QList<std::function<void()>> whole{[&] { clearCodes(round, "X"); }, [&] { clearPlacement(round); }};
    logInAs("GIAOVU1");
    for (const auto& write : named) QVERIFY(refusalOf(write).contains("phạm vi"));
    for (const auto& write : whole) write();
    logInAs("HIEUTRUONG");
    for (const auto& write : named + whole) QVERIFY(refusalOf(write).contains("quyền"));
    logInAs("ADMIN");
    hold(round);
    for (const auto& write : named + whole) QVERIFY(refusalOf(write).contains("đã tổ chức thi"));
    QCOMPARE(seating(sitting_), "A");
  }

  void statementsDontGrowWithTheCandidates() {
    const auto statementsFor = [](int count) {
      const Sitting sitting{addRound(), {"X"}};
      const QList<Numbered> students = madeUp(count);
      QStringList codes;
      for (const Numbered& one : students) codes += one.student;
      const qint64 before = db().statementCount();
      numberEntrants(sitting.round, codes, {});
      placeAll(sitting, students, {{"A", count, 1}}, Fill::BySeats, Earlier::Delete);
      PhatSinhPhachNgauNhien(sitting.round, "X", idsOf(sitting), 5);
      return db().statementCount() - before;
    };
    statementsFor(1);  // fills the look-ups
    QCOMPARE(statementsFor(200), statementsFor(20));
  }

  void onlyThoseExemptFromTheSubjectAreLeftOut() {
    const QStringList students = studentsIn(kFirstYear).first(3);
    db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                  {{students[0], "TN1", nullptr}, {students[1], "TN2", nullptr}, {students[2], "TN1", 4}});
    const QList<Entrant> entrants = entrantsAmong(students, {sitting_.round, "1"});
    QCOMPARE(entrants.size(), 2);
    QCOMPARE(entrants.first().student, students[1]);
  }

  /// General education is only for who left school without it, and each major has its own graduation exam.
  void aSubjectIsForThoseWhoHaveIt() {
    const QStringList students{studentsIn(kFirstYear)[0], studentsIn(kFirstYear)[1],
                               studentsIn(kOtherFaculty)[0]};
    const QString unit = firstUnit();
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {unit});
    db().exec("update udeHoSoSV set btvh = case mahs when ? then 1 else 0 end", {students[1]});
    db().exec("delete from udeMienThi");
    db().exec("insert into udeNganhdiem (manganh, MaDiem) values (?, '8')", {kOtherFaculty.left(5)});
    const auto seated = [&](const QString& subject) {
      QList<Numbered> all;
      for (const QString& student : students) all += Numbered{student, QString::number(all.size())};
      placeAll({sitting_.round, {subject}}, all, {{"A", 9, 1}}, Fill::BySeats, Earlier::Keep);
      QStringList seated;
      for (const Candidate& one : candidatesOf(sitting_.round, subject)) seated += one.student;
      return entrantsAmong(students, {sitting_.round, subject}).size() == seated.size() ? seated
                                                                                        : QStringList();
    };
    QCOMPARE(seated(unit), students.mid(1, 1));
    clearPlacement(sitting_.round);
    QCOMPARE(proposeList({kFirstYear, unit, "KD01"}, students, {}, ListDuty::All).size(), 1);
    db().exec("update udeKhoaThi set TotNghiep = 1 where ID = ?", {sitting_.round});
    QCOMPARE(seated("8"), students.mid(2));
    for (const char* everybodys : {"1", "X"}) QCOMPARE(seated(everybodys), students);
  }

  void aRoundOfSeveralMajorsIsForWhoHasTheUnit_data() {
    QTest::addColumn<QString>("planned");
    QTest::addColumn<QString>("taken");
    QTest::addColumn<bool>("comes");
    QTest::addColumn<bool>("named");
    const auto row = [](const char* name, const char* planned, const char* taken, bool comes, bool named) {
      QTest::newRow(name) << planned << taken << comes << named;
    };
    row("has it", "unit", "", true, false);
    row("lacks it", "", "", false, false);
    row("has it under another code", "1029999", "", false, true);
    row("has one that it stands for", "1029998", "", true, false);
    row("has no plan", "none", "", true, false);
    for (const char* planned : {"", "1029999"})
      for (const char* taken : {"group", "class", "register"})
        QTest::addRow("takes it by %s, planned %s", taken, planned) << planned << taken << true << false;
    row("is listed alone", "", "alone", true, false);
    row("has it under another code, alone", "1029999", "alone", false, true);
  }
  /// The others of the round are seated already.
  void aRoundOfSeveralMajorsIsForWhoHasTheUnit() {
    QFETCH(QString, planned);
    QFETCH(QString, taken);
    const QString student = studentsIn(kOtherFaculty).first(), unit = firstUnit();
    const qint64 round = addRound({kFirstYear, kOtherFaculty});
    for (const char* table : {"udeMienThi", "udeHocLai", "udeLopHocPhanCT"})
      db().exec(QString("delete from ") + table);
    db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, SBD, phong) select ?, mahs, ?, stt, 'A' from "
              "udeHoSoSV where mahs like ?",
              {round, unit, kFirstYear + '%'});
    db().exec("insert into udeHocPhan (mahp, TenHP) select '1029999', upper(TenHP) + ' ' from udeHocPhan "
              "where mahp = ?",
              {unit});
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, tuChon) values ('10202', '1029998', ?)",
              {"1029997, " + unit});
    db().exec("delete from udeHocBong where Malop = ? and (mahp = ? or 'none' = ?)",
              {kOtherFaculty, unit, planned});
    const bool hasPlan = planned != "none";
    if (!planned.isEmpty())  // without one it may be on the list of a common exam
      db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, ?)",
                {kOtherFaculty.toLower(), planned == "unit" ? unit : hasPlan ? planned : "1029999", hasPlan});
    if (taken == "group")
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {unit + "25001", student});
    if (taken == "class")
      db().exec("insert into udeHocLai (mahs, mahp, Malop) values (?, ?, ?)", {student, unit, kFirstYear});
    if (taken == "register") grades::DangKyThiLai({student}, unit, grades::Repetition::Retake);

    Remarks remarks;
    QStringList listed;
    const QStringList codes = taken == "alone" ? QStringList{kOtherFaculty} : findExam(round)->classes;
    for (const Entrant& entrant : entrantsUnder(codes, {round, unit, true}, &remarks))
      listed += entrant.student;
    QTEST(listed.contains(student), "comes");
    QTEST(remarks.value(student).contains("1029999"), "named");
    const qint64 common = save({kFirstYear, unit, "KD01", {kOtherFaculty}}, {});
    QVERIFY(Admission(common, unit, {student}).admits(student));  // as its cards ask
  }

  void aGraduationExamNamesWhoIsNotAdmitted() {
    const QString classCode = "1020222A23";  // at the end of its course
    db().exec("update udeKhoaThi set TotNghiep = 1 where ID = ?", {sitting_.round});
    const auto named = [&] {
      Remarks remarks;
      entrantsUnder({classCode}, {sitting_.round, "2"}, &remarks);
      return remarks;
    };
    QStringList admitted = studentsIn(classCode);
    admitted.removeIf([before = named()](const QString& one) { return before.contains(one); });
    QVERIFY(admitted.size() > 1);
    db().exec("update udediem10202 set diem = 3 where lan = 100 and mahs = ?", {admitted[0]});
    QVERIFY(named().value(admitted[0]).contains("không đủ điều kiện dự thi tốt nghiệp"));
    QVERIFY(!named().contains(admitted[1]));
    Remarks alone;
    entrantsAmong({admitted[0]}, {sitting_.round, "2"}, &alone);
    QCOMPARE(alone, Remarks({{admitted[0], named().value(admitted[0])}}));

    // While the last unit is to come, only who is exempt is known to be admitted.
    const QString unit =
        db().value("select max(mahp) from udeHocBong where Malop = ? and lanhb > 1", {classCode}).text();
    db().exec("delete from udediem10202 where mahp = ?", {unit});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)", {admitted[1], unit});
    QCOMPARE(named().values().filter("không đủ điều kiện"), QStringList());
  }

  void whoHasLeftIsNamedThoughTheListsHideHim() {
    const QString student = studentsIn(kFirstYear).first();
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {student});
    const QScopedValueRollback lists(gListChoice);
    gListChoice = {.recordKinds = {"HT"}, .cohorts = {{.number = 2023}}};  // another one than the round's
    Remarks remarks;
    const QList<Entrant> entrants = entrantsUnder({kFirstYear}, {sitting_.round, firstUnit()}, &remarks);
    QVERIFY(!entrants.isEmpty() && entrants.first().student != student);
    QVERIFY(remarks.contains(student));
    for (const Entrant& entrant : entrantsUnder({kFirstYear.left(5)}, {sitting_.round, firstUnit()}))
      QCOMPARE(cohortOf(entrant.student), "23");
  }

  void whoSitsAnExamAndWhoIsNamed_data() {
    QTest::addColumn<QList<int>>("registered");  // kinds of the register's rows
    QTest::addColumn<QString>("archived");       // the reason
    QTest::addColumn<bool>("sits");
    QTest::addColumn<bool>("named");
    QTest::newRow("exempt") << QList{0} << "" << false << false;
    QTest::newRow("deferred") << QList{1} << "" << true << true;
    QTest::newRow("banned") << QList{2} << "" << false << true;
    QTest::newRow("banned, and registered to sit the next exam") << QList{2, 4} << "" << false << true;
    QTest::newRow("studies again") << QList{3} << "" << true << false;
    QTest::newRow("left the school") << QList<int>() << "LD02" << false << true;
    QTest::newRow("graduated") << QList<int>() << "LD01" << true << false;
  }
  void whoSitsAnExamAndWhoIsNamed() {
    QFETCH(QList<int>, registered);
    QFETCH(QString, archived);
    QFETCH(bool, sits);
    QFETCH(bool, named);
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    const qint64 round = sitting_.round;
    db().exec("delete from udeMienThi");
    const auto becomeSo = [&] {
      for (const int kind : registered)
        db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)", {student, unit, kind});
      if (!archived.isEmpty())
        db().exec("update udeHoSoSV set luu = 1, lydoluu = ? where mahs = ?", {archived, student});
    };
    placeInRoom({round, {unit}}, {{student, "1"}}, kA);  // before that came out
    becomeSo();
    Remarks remarks;
    QCOMPARE(PhatSinhPhachTuanTu(round, unit, idsOf({round, {unit}}), OldCodes::Keep, &remarks), int(sits));
    QCOMPARE(remarks.size(), int(!sits));
    clearPlacement(round);

    QCOMPARE(entrantsAmong({student}, {round, unit}, &remarks).size(), int(sits));
    QCOMPARE(remarks.contains(student), named);
    placeInRoom({round, {unit}}, {{student, "1"}}, kA, &remarks);
    QCOMPARE(seating({round, {unit}}), sits ? "A" : "");
    QCOMPARE(remarks.contains(student), named && !sits);
    clearPlacement(round);

    const ClassExamKey key{kFirstYear, unit, "KD01"};
    QCOMPARE(proposeList(key, {student}, {}, ListDuty::All).size(), int(sits));
    QCOMPARE(refusalOf([&] { save(key, changesTo(key, {{.student = student, .room = "A"}})); }).isEmpty(),
             sits);
  }

  void whoIsNotEligibleIsNamed_data() {
    QTest::addColumn<int>("missed");  // of 30 periods
    QTest::addColumn<QString>("tests");
    QTest::addColumn<bool>("named");
    QTest::newRow("eligible") << 0 << "8 8" << false;
    QTest::newRow("absent") << 9 << "8 8" << true;
    QTest::newRow("absent without tests") << 9 << "" << true;
    QTest::newRow("failed the tests") << 0 << "2 3" << true;
    QTest::newRow("has still one to write") << 0 << "2" << false;
    QTest::newRow("has still all to write") << 0 << "" << false;
  }
  void whoIsNotEligibleIsNamed() {
    QFETCH(int, missed);
    QFETCH(QString, tests);
    QFETCH(bool, named);
    const QStringList students = studentsIn(kOtherFaculty);  // trades want passed tests
    const QString unit =
        db().value("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {kOtherFaculty}).text();
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10202 where mahp = ?", {unit});
    db().exec("update udeHocPhan set lythuyet = 30, thuchanh = 0 where mahp = ?", {unit});
    QList<sql::Params> marks;
    for (const QString& student : students) {
      const QStringList own = (student == students.first() ? tests : "8 8").split(' ', Qt::SkipEmptyParts);
      double sum = 0;
      for (int test = 0; test < own.size(); ++test) {
        marks += {student, unit, QString("KDZZ%1").arg(test), own[test], 4};
        sum += own[test].toDouble();
      }
      if (!own.isEmpty()) marks += {student, unit, "KD98", sum / own.size(), 98};
    }
    db().execMany("insert into udediem10202 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
    grades::saveRegister({{students.first(), unit,
                           [&](grades::RegisterEntry& entry) { entry.absences.theoryUnexcused = missed; }}});
    Remarks remarks;
    QCOMPARE(entrantsAmong(students, {sitting_.round, unit}, &remarks).size(), students.size());
    QCOMPARE(remarks.keys(), named ? students.first(1) : QStringList());
  }

  void aMarkEndsADeferral() {
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {student, unit});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 4, 1)",
              {student, unit});
    Remarks remarks;
    QCOMPARE(entrantsAmong({student}, {sitting_.round, unit}, &remarks).size(), 1);
    QCOMPARE(remarks, Remarks());
    grades::studyAnew({student}, unit);
    grades::saveRegister(
        {{student, unit, [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    entrantsAmong({student}, {sitting_.round, unit}, &remarks);
    QVERIFY(remarks.value(student).contains("hoãn thi"));
  }

  void thePaperOfWhoHasLeftIsClosed() {
    placeInRoom(sitting_, madeUp(1), kA);
    const Candidate one = candidatesOf(sitting_.round, "X").first();
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {one.student});
    const auto typeCode = [&] {
      SavePhachTui(sitting_.round, "X", {{.candidate = one.id, .code = 7, .seen = one}});
    };
    logInAs("DAOTAO");
    QCOMPARE(refusalOf(typeCode), "Hồ sơ đã lưu, không thể sửa.");
    takeOutOfRoom(sitting_, {one.student}, "A");
    QCOMPARE(seating(sitting_), "");
  }

  /// Registered under the unit, or the study group in which somebody takes it.
  void aRetakeEndsABanOnceTheExamIsOver() {
    const QStringList students = studentsIn(kFirstYear);
    const QString student = students.first(), unit = firstUnit();
    for (const QString& registered : {unit, unit + "25001"}) {
      db().exec("delete from udediem10101 where mahp = ?", {unit});
      db().exec("delete from udeMienThi");
      db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                    {{student, unit, 2}, {student, registered, 4}});
      db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD98', 7, 98)",
                {student, unit});
      const auto sheetSays = [&](const QString& owner) {
        return grades::UnitSheet(unit, owner, {student}).line(student).conditionText();
      };
      for (const QString& owner : {kFirstYear, unit + "25001"}) QCOMPARE(sheetSays(owner), "Cấm thi lần 1");
      QCOMPARE(grades::bannedFrom(unit, {student}), QSet{student});
      QList<sql::Params> marks;
      for (const QString& one : students.mid(1)) marks += {one, unit, "KD01", 6, 1};
      db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
      QCOMPARE(grades::bannedFrom(unit, {student}), QSet<QString>());
      for (const QString& owner : {kFirstYear, unit + "25001"}) QVERIFY(sheetSays(owner) != "Cấm thi lần 1");
    }
  }

  void anAppealMayEndARetake() {
    const QStringList students = studentsIn(kFirstYear).first(2);
    const QString unit = firstUnit();
    const ClassExamKey first{kFirstYear, unit, "KD01"}, second{kFirstYear, unit, "KD02"};
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const auto type = [&](const QString& student, const QString& column, double mark) {
      grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = unit, .owner = kFirstYear},
                         {{student, column, mark}});
    };
    for (const QString& student : students) {
      type(student, "KD98", 6);
      type(student, "KD01", 2);
    }
    grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    QCOMPARE(admissionTo(second, students).leftOut(), Remarks());
    type(students[0], "KD01", 7);
    QCOMPARE(admissionTo(second, students).leftOut().keys(), students.first(1));
    QCOMPARE(admissionTo(first, students).leftOut(), Remarks());
    const auto inRound = [&](int days, const QString& subject) {
      db().exec("update udeKhoaThi set ngaythi = ? where ID = ?",
                {kSmallSchoolDay.addDays(days), sitting_.round});
      return Admission(sitting_.round, subject, students).leftOut().size();
    };
    QCOMPARE(inRound(7, unit), 1);
    QCOMPARE(inRound(7, unit.left(1)), 0);  // a graduation component
    QCOMPARE(inRound(-7, unit), 0);         // which may have been the first sitting

    type(students[1], "KD02", 3);
    QCOMPARE(inRound(7, unit), 2);  // he has to study it again
    QCOMPARE(Admission(addRound(), unit, students).leftOut().size(), 2);
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs, SoLanThi) values (?, ?, 2)",
              {unit + "25001", students[1]});
    QCOMPARE(inRound(7, unit), 1);  // he sits it once more with a group
    db().exec("delete from udeLopHocPhanCT where SoLanThi = 2");
    db().exec(
        "insert into udeCongThuc (mact, MaDiem, fMat, stt) select macongthuc, 'KD03', '0.0', 9 from "
        "udeHocPhan where mahp = ?",
        {unit});
    QCOMPARE(inRound(7, unit), 1);
  }

  void theNextGraduationExamIsForWhoHasNotGraduated() {
    const QStringList students = studentsIn(kFirstYear).first(3);
    db().exec("update udeKhoaThi set TotNghiep = 1 where ID = ?", {sitting_.round});
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Khá'), (?, N'Không đạt')",
              {students[0], students[1]});
    const auto leftOut = [&](int days) {
      db().exec("update udeKhoaThi set ngaythi = ? where ID = ?",
                {kSmallSchoolDay.addDays(days), sitting_.round});
      return Admission(sitting_.round, "2", students).leftOut().keys();
    };
    QCOMPARE(leftOut(7), students.first(1));
    QCOMPARE(leftOut(-7), QStringList());  // by which he may have graduated
  }

  /// Whoever has passed a retake stays registered for it.
  void aRetakeOfAnotherStudyIsAnotherExam() {
    const QStringList students = studentsIn(kFirstYear).first(2);
    const QString unit = firstUnit();
    const ClassExamKey key{kFirstYear, unit, "KD02"};
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const auto type = [&](const QString& student, const QString& column, double mark) {
      grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = unit, .owner = kFirstYear},
                         {{student, "KD98", 6}, {student, column, mark}});
    };
    for (const QString& student : students) type(student, "KD01", 2);
    grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    save(key, changesTo(key, {{.student = students[0], .room = "A"}, {.student = students[1], .room = "A"}}));
    type(students[0], "KD02", 8);
    type(students[1], "KD02", 3);
    const auto isAnother = [&] {
      return stillToSit(key, *findClassExam(key), students).beginsNew.has_value();
    };
    QVERIFY(!isAnother());
    grades::DangKyThiLai({students[1]}, unit, grades::Repetition::Restudy);
    QVERIFY(!isAnother());
    type(students[1], "KD01", 2);
    grades::DangKyThiLai({students[1]}, unit, grades::Repetition::Retake);
    QVERIFY(isAnother());
  }

  void whoIsBannedMeanwhileHoldsNobodyUp() {
    const QStringList students = studentsIn(kFirstYear).first(2);
    const QString unit = firstUnit();
    const ClassExamKey key{kFirstYear, unit, "KD01"};
    db().exec("delete from udeMienThi");
    ListChanges changes =
        changesTo(key, {{.student = students[0], .room = "A"}, {.student = students[1], .room = "A"}});
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)", {students[0], unit});
    Answers answers;
    const qint64 exam = saveClassExam(key, changes, ListDuty::All);
    QVERIFY(answers.shown.value(0).contains(GetHoSoSV(students[0]).name));
    QCOMPARE(candidatesOf(exam, unit).size(), 1);
    QCOMPARE(changes.written[0].now.room, "");  // as the list shows him now
  }

  void whoIsToSitTheSameElsewhereGetsNoSeat_data() {
    QTest::addColumn<QString>("earlier");  // the mark column of a class's exam, or a kind of round
    QTest::addColumn<int>("inDays");
    QTest::addColumn<QString>("marked");
    QTest::addColumn<QString>("next");
    QTest::addColumn<bool>("seated");
    const auto row = [](const char* name, const char* earlier, int inDays, const char* marked,
                        const char* next, bool seated) {
      QTest::newRow(name) << earlier << inDays << marked << next << seated;
    };
    row("class, then round", "KD01", 7, "", "round", true);
    row("round, then class", "round", 7, "", "KD01", true);
    row("round, then round", "round", 7, "", "round", true);
    row("first sitting of the class, then second", "KD01", 7, "", "KD02", false);
    row("round of the second sitting", "round", 7, "KD01", "KD02", true);
    row("second sitting, then round", "KD02", 7, "KD01", "round", true);
    row("past", "round", -1, "", "KD01", false);
    row("today", "round", 0, "", "KD01", true);
    row("today, marked", "round", 0, "KD01", "KD02", false);
    row("without a day", "round", kDayless, "", "KD01", true);
    row("without a day, marked", "round", kDayless, "KD01", "KD02", false);
    row("without a day, marked, then round", "KD01", kDayless, "KD01", "round", false);
    row("without a day, barred from it, then round", "KD01", kDayless, "barred", "round", false);
    row("his first retake after a ban, then round", "KD02", 7, "barred", "round", true);
    row("the same in a round, then the first exam's list", "round", 7, "barred", "KD01", true);
    row("only rooms, then class", "rooms", 7, "", "KD01", false);
    row("class, then only rooms", "KD01", 7, "", "rooms", false);
  }
  void whoIsToSitTheSameElsewhereGetsNoSeat() {
    QFETCH(QString, earlier);
    QFETCH(int, inDays);
    QFETCH(QString, marked);
    QFETCH(QString, next);
    QFETCH(bool, seated);
    const QStringList students = studentsIn(kFirstYear).first(2);
    const QString unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const auto examOf = [&](const QString& kind) {
      if (kind.startsWith("KD")) return save({kFirstYear, unit, kind}, {});
      const qint64 round = addRound();
      if (kind == "rooms") db().exec("update udeKhoaThi set TotNghiep = null where ID = ?", {round});
      return round;
    };
    const qint64 first = examOf(earlier);
    if (inDays != kDayless)
      db().exec("update udeKhoaThi set ngaythi = ? where ID = ?", {kSmallSchoolDay.addDays(inDays), first});
    db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, SBD, phong) values (?, ?, ?, '1', 'A')",
              {first, students[0], unit});
    if (marked == "barred") {
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2), (?, ?, 4)",
                {students[0], unit, students[0], unit});
      db().exec(
          "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select mahs, ?, 'KD01', 4, 1 from "
          "udeHoSoSV where mahs like ? and mahs <> ?",
          {unit, kFirstYear + '%', students[0]});
    } else if (!marked.isEmpty()) {
      db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, 4, ?)",
                {students[0], unit, marked, marked.right(1).toInt()});
    }

    const int free = seated ? 1 : 2;
    if (next.startsWith("KD")) {
      QCOMPARE(proposeList({kFirstYear, unit, next}, students, {}, ListDuty::All).size(), free);
      return;
    }
    const qint64 round = examOf(next);
    QCOMPARE(entrantsAmong(students, {round, unit}).size(), free);
    Remarks elsewhere;
    const QList<Numbered> numbered{{students[0], "1"}, {students[1], "2"}};
    QCOMPARE(placeAll({round, {unit}}, numbered, {{"B", 1, 1}}, Fill::BySeats, Earlier::Keep, &elsewhere),
             free - 1);  // nobody keeps a seat free that he doesn't get
    QCOMPARE(elsewhere.keys(), seated ? students.first(1) : QStringList());
  }

  void onlyTheNextMarkEndsASeatWithoutADay() {
    const QString student = studentsIn(kFirstYear).first(), unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const auto mark = [&](const QString& column) {
      db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, 4, ?)",
                {student, unit, column, column.right(1).toInt()});
    };
    const auto comes = [&] { return !entrantsAmong({student}, {addRound(), unit}).isEmpty(); };
    const ClassExamKey first{kFirstYear, unit, "KD01"};
    save(first, changesTo(first, {{.student = student, .room = "A"}}));
    QVERIFY(!comes());
    mark("KD01");
    QVERIFY(comes());
    placeInRoom({addRound(), {unit}}, {{student, "1"}}, kA);  // he failed, and is to sit it again
    QVERIFY(!comes());
    mark("KD02");
    QVERIFY(comes());

    placeInRoom({addRound(), {unit}}, {{student, "1"}}, kA);
    grades::DangKyThiLai({student}, unit, grades::Repetition::Restudy);  // his marks lie aside now
    QVERIFY(stillToSit(first, *findClassExam(first), {student}).newcomers.isEmpty());
    QVERIFY(!comes());
    mark("KD01");
    QVERIFY(comes());
    QCOMPARE(proposeList(first, {student}, {}, ListDuty::All).size(), 1);
  }

  void whoSitsOneComponentElsewhereGetsTheOthers() {
    const QList<Numbered> students = madeUp(2);
    const qint64 first = addRound();
    db().exec("update udeKhoaThi set TotNghiep = 1 where mahp is null");
    placeInRoom({first, {"1"}}, students.first(1), kA);
    Remarks elsewhere;
    placeAll({sitting_.round, {"1", "2"}}, students, {kA}, Fill::BySeats, Earlier::Keep, &elsewhere);
    QCOMPARE(seating({sitting_.round, {"1"}}) + ' ' + seating({sitting_.round, {"2"}}), "A AA");
    QCOMPARE(elsewhere.keys(), QStringList(students[0].student));
  }

  void newNumbersPassOverThoseTaken() {
    const QStringList students = studentsIn(kFirstYear).first(3);
    placeInRoom(sitting_, {{students[0], "A002"}}, kA);
    QCOMPARE(numberEntrants(sitting_.round, students.mid(1), {"A", "1", "4"}), (QStringList{"A001", "A003"}));
    const Replacing decided{.allowed = {students[0]}};
    QCOMPARE(numberEntrants(sitting_.round, students, {"A", "1", "4"}, decided).first(), "A001");
  }

  /// Somebody is seated in another subject after a second round has numbered him.
  void aRoundListsItsOwnNumbers() {
    const QString student = studentsIn(kFirstYear).first();
    placeInRoom(sitting_, {{student, "A1"}}, kA);
    numberEntrants(addRound(), {student}, {"B", "1", "2"});
    EntrantChoice choice{sitting_.round, firstUnit()};
    QCOMPARE(entrantsAmong({student}, choice).first().number, "A1");
    choice.renumbered += student;
    QCOMPARE(entrantsAmong({student}, choice).first().number, "B1");
  }

  void tellsWhichRoomsAreOverfull() {
    const ClassExamKey key{kFirstYear, firstUnit(), "KD02"};
    db().exec("update udePhongHoc set sochothi = case maPhong when 'A101' then 2 else 0 end");
    QList<Candidate> list = proposeList(key, studentsIn(kFirstYear).first(3), {}, ListDuty::All);
    for (Candidate& one : list) one.room = "A101";
    QCOMPARE(overfullRooms(key, changesTo(key, list)), QStringList("A101: 3/2"));
    save(key, changesTo(key, list));
    QCOMPARE(overfullRooms(key, changesTo(key, list.first(1))), QStringList());  // nobody comes in addition
    for (Candidate& one : list) one.room = "A102";
    QCOMPARE(overfullRooms(key, changesTo(key, list)), QStringList());
  }

  void aLatecomerChangesNobodyElse() {
    const ClassExamKey key{kFirstYear, firstUnit(), "KD02"};
    const QStringList students = studentsIn(kFirstYear).first(3);
    QList<Candidate> list = proposeList(key, students.last(2), {}, ListDuty::All);
    for (Candidate& one : list) one.room = "A";
    const qint64 exam = save(key, changesTo(key, list));

    list = proposeList(key, students.first(2), {}, ListDuty::All);
    QCOMPARE(list[0].number + list[0].codeText() + ' ' + list[1].number + list[1].codeText(),
             "0000033 0000011");
    list[0].room = "B";
    QCOMPARE(save(key, changesTo(key, list)), exam);
    QCOMPARE(seating({exam, {key.unit}}), "AAB");

    list[0].code = 2;
    QVERIFY(refusalOf([&] { save(key, changesTo(key, list)); }).contains("Số phách 2"));
    ListChanges changes = changesTo(key, list);
    changes.removed += students[2];
    save(key, changes, ListDuty::Numbers);  // the code is not his duty
    QCOMPARE(codesOf({exam, {key.unit}}), (QList{1, 3}));
  }

  /// Papers may still lie there.
  void whoMovesToTheNextListKeepsNumberAndCode() {
    db().exec("delete from udeMienThi");
    const QStringList students = studentsIn(kFirstYear).first(4);
    ClassExamKey key{kFirstYear, firstUnit(), "KD02"};
    const auto proposed = [&](const QStringList& some, ListDuty duty = ListDuty::All) {
      QStringList all;
      for (const Candidate& one : proposeList(key, some, {}, duty)) all += one.number + ' ' + one.codeText();
      return all.join('|');
    };
    QList<Candidate> list = proposeList(key, students.first(3), {}, ListDuty::All);
    for (Candidate& one : list) one.room = "A";
    key.left = save(key, changesTo(key, list));
    hold(key.left);
    QCOMPARE(proposed(students.last(3)), "000002 2|000003 3|000004 4");
    QCOMPARE(proposed(students.last(2), ListDuty::Numbers),
             "000003 |000004 ");  // a colleague gives the codes
    // Two older lists may have the same ones.
    save(key, changesTo(key, {{.student = students[3], .number = "000003", .room = "A", .code = 2}}));
    QCOMPARE(proposed(students.last(3)), "000002 4|000004 3|000003 2");

    key = {"1010124A21", firstUnit(), "KD02"};
    const QStringList others = studentsIn(key.classCode).first(1);
    QCOMPARE(proposed(others), "000001 1");
    key.common = {kFirstYear};
    QCOMPARE(proposed(others), "000004 4");
  }

  void anotherExamBeginsOnlyAfterTheLast_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<int>("seated");  // of five who are handed over
    QTest::addColumn<int>("marked");
    QTest::addColumn<QString>("state");
    QTest::addColumn<QString>("returnSays");  // nothing where nobody is asked
    const auto row = [](const char* name, const char* column, int seated, int marked, const char* state,
                        const char* returnSays) {
      QTest::addRow("%s, %s", column, name) << column << seated << marked << state << returnSays;
    };
    row("nobody is seated", "KD01", 0, 0, "past", "");
    row("most are new", "KD01", 2, 0, "", "");
    row("most are new, past", "KD01", 2, 0, "past", "yes");
    row("most are new, marked", "KD01", 2, 1, "", "yes");
    row("some are new, past", "KD01", 4, 0, "past", "");
    row("some are new, marked", "KD01", 4, 1, "", "no");
    row("some are new, marked", "KD02", 4, 1, "", "yes");
    row("some are new, all others marked", "KD01", 4, 4, "", "yes");
    row("some are new, held", "KD02", 4, 0, "held", "yes");
    row("some are new, marked before its day", "KD02", 4, 1, "ahead", "");
    row("half marked", "KD01", 5, 2, "past", "");
    row("half marked", "KD02", 5, 2, "past", "no");
    row("half marked, held", "KD01", 5, 2, "held", "no");
    row("all marked, held", "KD02", 5, 5, "held", "");
  }
  void anotherExamBeginsOnlyAfterTheLast() {
    QFETCH(QString, column);
    QFETCH(int, seated);
    QFETCH(int, marked);
    QFETCH(QString, state);
    const QStringList students = studentsIn(kFirstYear).first(5);
    const QString unit = firstUnit();
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    const auto type = [&](const QStringList& some, const QString& where, double mark) {
      QList<grades::MarkEdit> marks;
      for (const QString& student : some) marks += {{student, "KD98", 6}, {student, where, mark}};
      grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = unit, .owner = kFirstYear}, marks);
    };
    if (isRetake(column)) {
      type(students, "KD01", 2);
      grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    }
    const ClassExamKey key{kFirstYear, unit, column};
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(state == "past"    ? -1
                                                                         : state == "ahead" ? 1
                                                                                            : 0)}}};
    for (const QString& student : students.first(seated))
      changes.written += {{}, {.student = student, .room = "A"}};
    const qint64 exam = saveClassExam(key, changes, ListDuty::All);
    type(students.first(marked), column, 8);
    if (state == "held") hold(exam);
    const std::optional<bool> begins = stillToSit(key, *findExam(exam), students).beginsNew;
    QTEST(QString(!begins ? "" : *begins ? "yes" : "no"), "returnSays");
  }

  /// The late mark of a deferred exam, which counts as his first sitting by now.
  void whoHasASeatInAnExamToComeIsNoNewcomer() {
    const QString student = studentsIn(kFirstYear).first();
    const ClassExamKey key{kFirstYear, firstUnit(), "KD02"};
    db().exec("delete from udeMienThi");
    db().exec("delete from udediem10101 where mahp = ?", {key.unit});
    grades::saveRegister(
        {{student, key.unit, [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    grades::DangKyThiLai({student}, key.unit, grades::Repetition::Retake);
    ListChanges changes{.exam = {.now = {.date = kSmallSchoolDay.addDays(7)}},
                        .written = {{{}, {.student = student, .room = "A"}}}};
    const qint64 exam = saveClassExam(key, changes, ListDuty::All);
    grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = key.unit, .owner = kFirstYear},
                       {{student, "KD98", 6}, {student, "KD02", 3}});
    grades::DangKyThiLai({student}, key.unit, grades::Repetition::Retake);
    QCOMPARE(stillToSit(key, *findExam(exam), {student}).newcomers, Remarks());
  }

  void nobodyLosesASeatThatTheUserHasntSeen() {
    const QList<Numbered> all = madeUp(3);
    placeInRoom(sitting_, all.first(1), kA);
    const Placed seen = placedIn(sitting_);
    const auto placeAnew = [&] {
      placeAll(sitting_, all.last(1), {kB}, Fill::BySeats, Earlier::Delete, nullptr, seen);
    };
    placeInRoom(sitting_, all.mid(1, 1), kA);  // by a colleague
    QVERIFY(refusalOf(placeAnew).contains("ở máy khác"));
    QCOMPARE(seating(sitting_), "AA");
    takeOutOfRoom(sitting_, {all[1].student}, "A");
    placeAnew();
    QCOMPARE(seating(sitting_), "B");
  }

  void everySheetOffersTheExamOfItsStudents() {
    db().exec("delete from udeMienThi");
    db().exec("delete from udeKhoaThi");
    const QString unit = firstUnit();
    const auto seat = [&](const QString& node, const QString& student) {
      const ClassExamKey key{node, unit, "KD02"};
      return save(key, changesTo(key, {{.student = student, .room = "A"}}));
    };
    const QStringList students = studentsIn(kFirstYear);
    const qint64 ofClass = seat(kFirstYear, students[0]), ofMajor = seat("10101", students[1]);
    const auto ids = [](const QList<Exam>& exams) {
      QList<qint64> ids;
      for (const Exam& exam : exams) ids += exam.id;
      return ids;
    };
    QCOMPARE(ids(examsOnSheet(kFirstYear, unit)), (QList{ofClass, ofMajor}));
    QCOMPARE(ids(examsOnSheet(kOtherFaculty, unit)), QList<qint64>());
    QCOMPARE(ids(openForMarks()), QList{ofMajor});
  }

  void aListOnANodeIsAnExamOfItsOwn() {
    db().exec("delete from udeMienThi");
    const QStringList students = studentsIn(kFirstYear).first(2);
    ClassExamKey ofClass{kFirstYear, firstUnit(), "KD02"};
    const ClassExamKey ofMajor{"10101", firstUnit(), "KD02"};
    const auto seat = [](const ClassExamKey& key, const QString& student, qint64 exam = 0) {
      return save(key, {.exam = {{.id = exam}, {.id = exam}},
                        .written = {{.now = {.student = student, .room = "A"}}}});
    };
    const auto proposed = [&](const ClassExamKey& key) {
      QStringList list;
      for (const Candidate& one : proposeList(key, students, {}, ListDuty::All)) list += one.student;
      return list;
    };
    const qint64 exam = seat(ofClass, students[0]);
    QVERIFY(!findClassExam(ofMajor) && !findClassExam({"101", ofMajor.unit, "KD02"}));
    QCOMPARE(proposed(ofMajor), QStringList{students[1]});
    QVERIFY(refusalOf([&] { seat(ofMajor, students[0]); }).contains("kỳ thi khác"));
    const qint64 retakes = seat(ofMajor, students[1]);
    QCOMPARE(findExam(retakes)->classes, QStringList{"10101"});
    QCOMPARE(proposed(ofClass), QStringList{students[0]});

    hold(exam);
    QVERIFY(refusalOf([&] { seat(ofClass, students[1], exam); }).contains("đã tổ chức thi"));
    QCOMPARE(proposed(ofMajor), students);
    QCOMPARE(findClassExam(ofClass)->id, exam);
    ofClass.left = exam;
    QVERIFY(seat(ofClass, students[0]) > retakes);
  }

  /// Each class was given its day before their lists were joined.
  void aCommonExamOpensFromEachClass() {
    db().exec("delete from udeMienThi");
    const ClassExamKey first{kFirstYear, firstUnit(), "KD01"}, second{kOtherFaculty, firstUnit(), "KD01"};
    for (const ClassExamKey& planned : {first, second}) save(planned, {.exam = {.now = {.time = "7h30"}}});
    const qint64 common = save({kFirstYear, firstUnit(), "KD01", {kOtherFaculty}},
                               changesTo(first, {{.student = studentsIn(kFirstYear)[0], .room = "A"}}));
    QCOMPARE(findClassExam(second)->id, common);
    hold(common);
    QVERIFY(findClassExam(second)->id > common);
  }

  void thePlanKeepsWhatItDoesntShow() {
    db().exec("delete from udeKhoaThi");
    const QList<PlannedExam> taught = loadExamPlan({.classesUnder = kFirstYear});
    QVERIFY(taught.size() > 1 && taught[0].scheduled > 0);
    for (const char* total : {"45", "null"}) {
      db().exec(
          QString("update udeHocPhan set sogio = %1, lythuyet = 28, thuchanh = 15, tietkiemtra = 2 where "
                  "mahp = ?")
              .arg(total),
          {taught[0].unit});
      QCOMPARE(loadExamPlan({.classesUnder = kFirstYear})[0].hoursLeft(), 45 - taught[0].scheduled);
    }
    const qint64 common =
        save({kOtherFaculty, taught[0].unit, "KD01", {kFirstYear}}, {.exam = {.now = {.time = "7h30"}}});
    QList<Edited<PlannedExam>> edited;
    for (int order = 2; const PlannedExam& pair : taught.first(2)) {
      edited += {pair, pair};
      std::tie(edited.last().now.group, edited.last().now.order, edited.last().now.note) =
          std::tuple("Đợt 9", order--, "x");
    }
    saveExamPlan(edited, {});
    edited[0].now.note = "only moved";
    QList<Edited<PlannedExam>> none;
    saveExamPlan(none, {edited[0].now, edited[1].now});

    QCOMPARE(findExam(common)->classes, (QStringList{kOtherFaculty, kFirstYear}));
    QCOMPARE(findExam(common)->time + findExam(common)->note, "7h30x");
    const QList<PlannedExam> group =
        loadExamPlan({.group = examGroups().first(), .classesUnder = kFirstYear});
    QCOMPARE(group.size(), 2);
    QCOMPARE(group[0].unit, taught[1].unit);
    QVERIFY(findClassExam({kFirstYear, taught[1].unit, "KD01"})
                ->name.endsWith(taught[1].unitName + " (Thi lần 1)"));
  }

  void onlyARetakeTakesAUnitOffThePlan() {
    db().exec("delete from udeKhoaThi");
    db().exec("insert into udeTieuthuc (ma, ten, trongso) values ('KD05', N'Thi thực hành', 0.5)");
    const QString unit = loadExamPlan({.classesUnder = kFirstYear}).value(0).unit;
    for (const auto& [column, isPlanned] : {std::pair("KD05", true), std::pair("KD02", false)}) {
      db().exec("insert into udeKhoaThi (Lop, mahp, ma) values (?, ?, ?)", {kFirstYear, unit, column});
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp) select max(ID), ?, ? from udeKhoaThi",
                {kFirstYear + "01", unit});
      const PlannedExam planned = loadExamPlan({.classesUnder = kFirstYear}).value(0);
      QCOMPARE(planned.unit == unit && planned.candidates == 0, isPlanned);  // others count as listed
    }
  }

  void aCommonExamHasOneDate() {
    db().exec("delete from udeKhoaThi");
    const PlannedExam taught = loadExamPlan({.classesUnder = kFirstYear}).value(0);
    QList<Edited<PlannedExam>> rows;
    for (const QString& classCode : {kFirstYear, kOtherFaculty}) {
      rows += {taught, taught};
      rows.last().seen.classCode = rows.last().now.classCode = classCode;
      db().exec("insert into udeHocBong (Malop, mahp, Thichung) values (?, ?, ?)",
                {classCode, taught.unit, kFirstYear + ',' + kOtherFaculty});
    }
    // Also where the unit's other term comes first.
    QCOMPARE(studiedUnit(kFirstYear, taught.unit).commonExam, (QStringList{kFirstYear, kOtherFaculty}));
    const auto planTwoDates = [rows] {
      QList<Edited<PlannedExam>> edited = rows;
      for (int day = 0; Edited<PlannedExam> & row : edited) row.now.date = kSmallSchoolDay.addDays(++day);
      saveExamPlan(edited, {});
    };
    QVERIFY_THROWS_EXCEPTION(Refusal, planTwoDates());  // only the classes' study plans tell of it yet
    const qint64 common =
        save({kOtherFaculty, taught.unit, "KD01", {kFirstYear}}, {.exam = {.now = {.time = "7h30"}}});
    QVERIFY_THROWS_EXCEPTION(Refusal, planTwoDates());

    rows[0].now.date = kSmallSchoolDay;
    rows[1].now.duration = "60";
    saveExamPlan(rows, {});
    QCOMPARE(findExam(common)->date, kSmallSchoolDay);
    QCOMPARE(findExam(common)->duration, "60");
  }

 private:
  Sitting sitting_;
};

QTEST_MAIN(Placement)
#include "tst_placement.moc"
