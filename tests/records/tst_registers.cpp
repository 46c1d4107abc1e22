#include <QDialogButtonBox>
#include <QtTest>

#include "rules/attendance/conductmarks.h"
#include "rules/catalog/classes.h"
#include "rules/catalog/classplan.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/grades/entry/entrygate.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyregister.h"
#include "rules/grades/results/periodresult.h"
#include "rules/records/access.h"
#include "rules/records/allocation.h"
#include "rules/records/archive.h"
#include "rules/records/internships.h"
#include "rules/records/missedexams.h"
#include "rules/records/reductions.h"
#include "rules/records/studentnumbers.h"
#include "rules/records/students.h"
#include "rules/transcripts/repeatedterms.h"
#include "sql/columntexts.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/schoolrows.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"
#include "windows/records/archivewindow.h"
#include "windows/records/bilinguallist.h"
#include "windows/records/classallocation.h"
#include "windows/records/groupmove.h"
#include "windows/records/internshipwindow.h"
#include "windows/records/partnerlist.h"
#include "windows/records/prioritylist.h"
#include "windows/records/priorityreport.h"
#include "windows/records/studentdialogs.h"
#include "windows/records/studentlist.h"
#include "windows/shared/students/clipmoves.h"

/// What is kept beside the students' records: archive, English data, reductions, exemptions and internships.
class Registers : public QObject {
  Q_OBJECT
  /// In its last year.
  static TreeChoice oldestClass() {
    const QString code = one("select min(Malop) from udeLop where ketthuc = 0 and Malop like '10101__A%'");
    return {"lo", code, one("select tenLop from udeLop where Malop = ?", {code})};
  }
  static QString opened(char letter, const char* year) {
    const sql::Recordset seen = catalog::loadClasses("10101");
    sql::Recordset classes = seen;
    const int row = classes.addRow();
    const QString code = "10101" + QString(year) + letter + oldestClass().code.right(2);
    for (const auto& [column, value] : {std::pair("Malop", code), {"tenLop", code}})
      classes.set(row, column, value);
    catalog::saveClasses(seen, classes, {row}, "10101");
    return code;
  }
  static QHash<QString, QString> move(const QStringList& students, const QString& classCode) {
    return records::moveStudents(students, classCode, records::kStudentList).newCodes;
  }
  static void look(QWidget& window, const QString& name) {
    if (!qobject_cast<QDialog*>(&window)) window.resize(1100, 520);
    window.show();
    grab(window, "records-" + name);
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    LoadOptions();
  }

  void aStudentMovesIsArchivedAndComesBackWhole() {
    const TreeChoice from = oldestClass();
    const TreeChoice to{"lo", one("select max(Malop) from udeLop where Malop like '10101__A%'"), "mới"};
    const QString number = one("select masv from udeHoSoSV where mahs = ?", {from.code + "01"});
    const auto code = [&] { return one("select mahs from udeHoSoSV where masv = ?", {number}); };
    const auto holdings = [&] {
      return QList{count("udediem10101 where mahs = ?", {code()}),
                   count("udeChiTietHP where mahs = ?", {code()})};
    };
    const QList<int> held = holdings();
    const int history = count("udeQTHT where mahs = ?", {code()});
    Answers answers;
    udeListHosoSV list(to);
    gClipSV = {code()};
    answers.give(true);
    answers.give(true);
    list.DoToolBar("clipmove");
    QVERIFY(list.grid().findRow(code()) > 0);
    QCOMPARE(one("select khoa from udeHoSoSV where masv = ?", {number}),
             one("select khoa from udeLop where Malop = ?", {to.code}));

    udeLuuTru archive(to);
    archive.studying().setCurrentCell(archive.studying().findRow(code()), "hoten");
    answers.expectError("Phải chọn lý do lưu");
    archive.DoToolBar("vao");
    chooseIn(archive, "cboLuu", "Bảo lưu kết quả");
    archive.DoToolBar("vao");
    chooseIn(archive, "cboLuu", "Tất cả");
    const int row = archive.archived().findRow(code());
    QVERIFY(archive.archived().isRowVisible(row) && archive.studying().findRow(code()) == 0);
    look(archive, "archive");
    archive.archived().editCell(row, "GhiChu", "ốm");
    answers.give(true);
    chooseIn(archive, "cboNam", "2023-2024");  // saved under the year that it was read in
    QCOMPARE(one("select namLB + GhiChuluu from udeHoSoSV where masv = ?", {number}), "2025-2026ốm");
    chooseIn(archive, "cboNam", "2025-2026");
    const auto left = [&](const char* reason, bool ended) {
      db().exec("update udeHoSoSV set lydoluu = ? where masv = ?", {QString(reason), number});
      db().exec("update udeLop set ketthuc = ? where Malop = ?", {ended, to.code});
      archive.DoToolBar("loadluu");
      return archive.archived().findRow(code()) > 0;
    };
    QVERIFY(!left("LD01", true) && left("LD03", true));
    QVERIFY(left("LD03", false));  // though he stopped before the new year

    chooseIn(archive, "cboNam", "2025-2026");
    archive.archived().setCurrentCell(archive.archived().findRow(code()), "hoten");
    archive.DoToolBar("ra");
    archive.studying().setCurrentCell(archive.studying().findRow(from.code), "hoten");
    answers.give(true);
    emit archive.studying().activated(archive.studying().currentRow(), 3);
    QVERIFY(code().startsWith(from.code) && !GetHoSoSV(code()).archived);
    QCOMPARE(holdings(), held);
    QCOMPARE(count("udeQTHT where mahs = ?", {code()}), history + 4);
    QCOMPARE(list.grid().findRow(code()), 0);
  }

  /// Though its major's curriculum has changed since.
  void aClassThatIsSplitGoesOnAsItWas() {
    const QString from = oldestClass().code;
    const auto unitOf = [&](int term) {
      return one("select min(mahp) from udeHocBong where Malop = ? and lanhb = ?", {from, term});
    };
    const QString completed = unitOf(1), locked = unitOf(2), taught = unitOf(5), later = unitOf(6);
    db().exec("update udeNganh_HocPhan set HocKy = 6 where manganh = '10101' and mahp in (?, ?)",
              {completed, locked});
    db().exec("update udeNganh_HocPhan set HocKy = 5 where manganh = '10101' and mahp = ?", {later});
    db().exec("update udeTKB set hoanthanh = case when mahp = ? then 1 else 0 end where Malop = ?",
              {completed, from});
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, 'KD01', 1, 1)",
              {from, locked});
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, '1,2,')", {from});
    db().exec("update udeLop set KhoaHoso = 1 where Malop = ?", {from});
    const QString to = opened('K', "23"), next = opened('K', "24");
    for (const QString& unit : {completed, taught, later})
      db().exec("update udeTKB set MaGV = '1010001' where Malop = ? and mahp = ?", {to, unit});
    db().exec("update udeHocBong set Thichung = ? where Malop in (?, ?) and mahp = ?",
              {from + ',' + to, from, to, taught});

    const auto results = [](const QStringList& students) {
      QStringList told;
      for (const grades::StudentMarks& student : grades::loadMarks(students))
        for (int term = 1; term <= 4; ++term) {
          const grades::PeriodResult result = grades::resultOf(student, grades::Period::term(term));
          told += QString("%1 %2").arg(result.average.value_or(-1)).arg(int(result.code));
        }
      return told;
    };
    const auto planned = [&](const QString& classCode) {
      QStringList terms;
      for (const QString& unit : {completed, locked, taught, later})
        terms += one("select max(lanhb) from udeHocBong where Malop = ? and mahp = ?", {classCode, unit});
      return terms.join(' ');
    };
    const QStringList students{from + "01", from + "02", from + "03"}, before = results(students);
    QVERIFY(!before.first().startsWith("-1"));
    const QHash<QString, QString> moved = move(students, to);
    QStringList now;
    for (const QString& student : students) now += moved[student];
    QCOMPARE(results(now), before);
    QCOMPARE(planned(to), "1 2 5 5");  // the last, which is still to come, has a teacher there already
    QCOMPARE(count("udeTKB where Malop = ? and MaGV <> ''", {to}), 3);
    QCOMPARE(count("udeTKB where Malop = ? and mahp = ?", {to, taught}), 1);
    QCOMPARE(one("select Thichung from udeHocBong where Malop = ? and mahp = ?", {to, taught}),
             from + ',' + to);
    QVERIFY(IsLockedRL(to, "2"));
    QCOMPARE(count("udeLop where Malop = ? and KhoaHoso = 1", {to}), 1);
    QCOMPARE(move({from + "05"}, next).size(), 1);
    QCOMPARE(planned(next), "6 6 5 5");

    db().exec("update udeHocBong set lanhb = 6 where Malop = ? and mahp = ?", {to, taught});
    move({from + "04"}, to);  // somebody is there by now
    QCOMPARE(planned(to), "1 2 6 5");

    db().exec("delete from udeRights where menukey = 'nhapdiemDaKhoa'");
    logInAs("GIAOVU1");
    for (const QString& classCode : {from, to}) {
      const auto gate = [&](const QString& unit) {
        return grades::EntryGate({grades::kMarkSheetCommand, unit, classCode}, {});
      };
      QVERIFY(gate(completed).refusal().contains("hoàn thành"));
      QCOMPARE(gate(locked).refusal(), QString());
      QVERIFY(grades::ClosedColumns({classCode}).isClosed({classCode, locked, "KD01"}));
    }
  }

  void whatIsPreparedForANewClassStays_data() {
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("entered");
    QTest::addColumn<bool>("isOldPlanned");
    for (const auto& [field, entered, isOldPlanned] : {std::tuple("NgayBD", "2026-02-03", true),
                                                       {"ngaythi", "2026-06-10", true},
                                                       {"Phonghoc", "2", true},
                                                       {"Ghichu", "Xưởng 1", true},
                                                       {"Ghichu", "Xưởng 1", false}})
      QTest::addRow("%s%s", field, isOldPlanned ? "" : " first") << field << entered << isOldPlanned;
  }
  /// Where both study the unit and the old class hasn't finished it.
  void whatIsPreparedForANewClassStays() {
    QFETCH(QString, field);
    QFETCH(QString, entered);
    QFETCH(bool, isOldPlanned);
    const QString from = oldestClass().code, spring = "2025211";
    const QStringList both = sql::textsIn(
        db().query("select mahp from udeHocBong where Malop = ? and lanhb = 6 order by mahp", {from}));
    QCOMPARE(both.size(), 2);
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy, stt) values ('10101', '1020001', 6, 99)");
    const QString to = opened('K', "23");
    if (isOldPlanned) catalog::ChuyenLopVaoKeHoach(spring, from);
    db().exec("update udeTKB set tgThi = N'Chiều' where Malop = ?", {from});
    db().exec("update udeTKB set " + field + " = ? where Malop = ? and mahp <> ?", {entered, to, both[1]});
    move({from + "02"}, to);
    const auto units = [&](const QString& column, const QString& value) {
      return sql::textsIn(db().query(
          "select mahp from udeTKB where Malop = ? and idcode >= '2025' and " + column + " = ? order by mahp",
          {to, value}));
    };
    QCOMPARE(
        units(field, entered),
        sql::textsIn(db().query("select mahp from udeHocBong where Malop = ? and lanhb >= 5 and mahp <> ? "
                                "order by mahp",
                                {from, both[1]})));
    QCOMPARE(units("tgThi", "Chiều").contains(both[1]), isOldPlanned);
  }

  /// Two classes were joined in their first year and are parted again.
  void aClassWithoutStudentsGoesOnAsTheOldOne() {
    const QString from = oldestClass().code, to = opened('K', "23");
    const auto plan = [&](const QString& classCode) {
      return sql::textsIn(db().query(
          "select mahp from udeTKB where Malop = ? and hoanthanh = 1 and Tuan is null order by mahp",
          {classCode}));
    };
    const QStringList finished = plan(from);
    QVERIFY(finished.size() > 5);
    sys::setToday({2023, 9, 20});
    db().exec("update udeTKB set hoanthanh = 0 where Malop = ?", {from});
    QHash<QString, QString> moved = move({from + "02", from + "03"}, to);
    db().exec("update udeTKB set MaGV = '1010001' where Malop = ? and idcode < '2024'", {to});
    moved = move(moved.values(), from);

    sys::setToday(kSmallSchoolDay);
    for (const QString& unit : finished)
      db().exec("update udeTKB set hoanthanh = 1 where Malop = ? and mahp = ?", {from, unit});
    db().exec("update udeTKB set ngaythi = case when Malop = ? then '2024-01-08' else '2024-01-05' end",
              {from});
    Answers answers;
    for (const bool sure : {true, true}) answers.give(sure);
    gClipSV = moved.values();
    AddToClipboardList(to, records::kStudentList);
    QVERIFY2(answers.shown.last().endsWith(to + " học tiếp theo kế hoạch của lớp " + oldestClass().name),
             qPrintable(answers.shown.last()));
    QCOMPARE(plan(to), finished);
    QCOMPARE(count("udeTKB where Malop = ? and hoanthanh = 1 and ngaythi = '2024-01-05'", {to}), 0);
    QVERIFY(count("udeTKB where Malop = ? and MaGV = '1010001'", {to}) > 0);

    // Whoever is archived there has studied in it.
    db().exec("update udeTKB set hoanthanh = 0 where Malop = ?", {to});
    db().exec("update udeHoSoSV set luu = 1 where mahs like ?", {to + '%'});
    move({from + "04"}, to);
    QCOMPARE(plan(to), QStringList());
  }

  void aSchoolThatIsNotUpgradedSplitsItsClasses() {
    const QString to = opened('K', "23");
    db().exec("drop table udeMaCu");
    move({oldestClass().code + "02"}, to);
    QVERIFY(count("udeTKB where Malop = ? and hoanthanh = 1", {to}) > 0);
  }

  /// In its first year, 23K has finished a unit that 23A hasn't.
  void aClassThatIsPartedAgainKeepsWhatItFinished_data() {
    QTest::addColumn<QString>("teacher");
    QTest::addColumn<bool>("areTheSame");
    for (const char* teacher : {"", "1010001"})
      for (const bool areTheSame : {true, false})
        QTest::addRow("%s%s", areTheSame ? "" : "others ", teacher) << teacher << areTheSame;
  }
  void aClassThatIsPartedAgainKeepsWhatItFinished() {
    QFETCH(QString, teacher);
    QFETCH(bool, areTheSame);
    const QString from = oldestClass().code, to = opened('K', "23"), unit = "1020001";
    sys::setToday({2024, 2, 12});
    QStringList students = move({from + "02", from + "03"}, to).values();
    db().exec("insert into udeHocBong (Malop, mahp, lanhb, stt) values (?, ?, 1, 99)", {to, unit});
    db().exec("insert into udeTKB (Malop, mahp, idcode, MaGV, hoanthanh) values (?, ?, '2023111', ?, 1)",
              {to, unit, teacher});
    for (const QString& student : std::as_const(students))
      db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD98', 1, 7)",
                {student, unit});
    students = move(students, from).values();
    sys::setToday(kSmallSchoolDay);
    move(areTheSame ? students : QStringList{from + "04", from + "05"}, to);
    QCOMPARE(count("udeHocBong where Malop = ? and mahp = ? and lanhb = 1", {to, unit}), areTheSame);
    QCOMPARE(count("udeTKB where Malop = ? and mahp = ? and hoanthanh = 1", {to, unit}), areTheSame);
  }

  /// All of 23K go to the parallel class by a slip, and at once back.
  void aWholeClassThatGoesAndComesBackIsAsItWas() {
    const QString other = oldestClass().code, from = opened('K', "23");
    QStringList students = move({other + "02", other + "03"}, from).values();
    db().exec("update udeTKB set ngaythi = '2026-01-14', Ghichu = N'Xưởng 2', hoanthanh = 1 where Malop = ?",
              {from});
    db().exec("update udeHocBong set lanhb = 5 where Malop = ? and lanhb = 6", {from});
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, '1,2,')", {from});
    const SchoolRows before;
    students = move(students, other).values();
    move(students, from);
    QCOMPARE(before.changes().filter(QRegularExpression("ude(TKB|HocBong|LockRL) ")), QStringList());
  }

  /// The class of the next cohort has finished the first year.
  void whoRepeatsAYearLeavesItsDecisionsBehind() {
    const QString student = "1010123A2101";
    for (const auto& [repeats, wasOnLeave, isDecided] :
         {std::tuple(false, false, true), {true, false, true}, {true, true, true}, {true, false, false}}) {
      useSmallSchool();
      if (wasOnLeave) db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD03' where mahs = ?", {student});
      for (const char* table : {"udeKetQua", "udeKyLuat"})
        db().exec(QString("delete from %1 where mahs = ?").arg(table), {student});
      for (const int year : isDecided ? QList{1, 2} : QList<int>()) {
        db().exec(
            "insert into udeKetQua (mahs, HocKy, Loai, ketqua, nhaptay) values (?, ?, 'NH', ?, 'ketqua')",
            {student, year, "Bảo lưu"});
        db().exec("insert into udeKyLuat (mahs, HocKy, xet, noidungkl) values (?, ?, 1, N'Đi muộn')",
                  {student, 2 * year});
        db().exec("insert into udeRenluyen (mahs, HocKy, MaTieuChi, lydo) values (?, ?, 'KL', N'Đi muộn')",
                  {student, 2 * year});
      }
      const QStringList open = sql::textsIn(db().query(
          "select top 3 mahp from udeHocBong where Malop = '1010124A21' order by lanhb desc, stt"));
      // The exam of the second is still to come, and he was barred from that of the third.
      const QString &failed = open[0], &tested = open[1], &barred = open[2];
      for (const auto& [unit, component, lan] : {std::tuple(failed, "KD01", grades::Lan::First),
                                                 {tested, "KD98", grades::Lan::Assessment},
                                                 {barred, "KD98", grades::Lan::Assessment}}) {
        db().exec("delete from udediem10101 where mahs = ? and mahp = ?", {student, unit});
        db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, 2, ?)",
                  {student, unit, component, lan});
      }
      db().exec(
          "insert into udediem10101 (mahs, mahp, maheso, diem, lan, ketqua) values (?, ?, 'KD10', 5.5, 100, "
          "N'Thi lại')",
          {student, failed});
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)", {student, barred});
      Answers answers;
      for (int question = 0; question < 2 + wasOnLeave; ++question) answers.give(true);
      answers.give(repeats);
      gClipSV = {student};
      QVERIFY(AddToClipboardList("1010124A21", records::kStudentList));
      QVERIFY2(answers.shown.last().contains("\nKhông: quyết định và kỷ luật cũ tính cho năm học này"),
               qPrintable(answers.shown.last()));
      const sql::Recordset left = db().query(
          "select r.HocKy from udeKetQua r join udeKyLuat d on d.mahs = r.mahs and d.HocKy = 2 * r.HocKy "
          "where r.mahs like '1010124A21%' and r.nhaptay = 'ketqua' and d.xet = 1 and r.ketqua = ? order by "
          "1",
          {"Bảo lưu"});
      const QString stands = !isDecided ? "" : repeats ? "1" : "1 2";
      QCOMPARE(sql::textsIn(left).join(' '), stands);
      const sql::Recordset reasons = db().query(
          "select HocKy / 2 from udeRenluyen where mahs like '1010124A21%' and lydo = N'Đi muộn' order by 1");
      QCOMPARE(sql::textsIn(reasons).join(' '), stands);
      QCOMPARE(count("udediem10101 where mahs like '1010124A21%' and maheso = ?", {"KD01 " + failed}),
               repeats);
      QCOMPARE(count("udediem10101 where mahs like '1010124A21%' and maheso = ?", {"KD98 " + tested}), 0);
      const QString now = one(
          "select max(mahs) from udediem10101 where mahs like '1010124A21%' and mahp = ? and maheso = 'KD98'",
          {tested});
      QCOMPARE(grades::bannedFrom(barred, {now}).isEmpty(), repeats);
      // He goes on with whichever is his class, also in another major.
      QString code = now;
      for (const QString& next :
           {student.left(10), one("select max(Malop) from udeLop where Malop like '10102%'")}) {
        code = ChangeMaHsAll({code}, next).newCodes.value(code);
        QCOMPARE(count("udeHocLai where Malop = ? and mahs = ? and mahp = ?", {next, code, failed}), repeats);
      }
    }
  }

  /// His own class has, or the one that he comes to.
  void whoComesBackSitsLaterWhatHisClassHasSat() {
    const QString own = "1010123A21", other = "1010124A21", ofOtherMajor = "1010223A23";
    const QStringList students{own + "01", own + "02"};
    const auto unitOf = [&](int term, int place) {
      return sql::textsIn(db().query("select mahp from udeHocBong where Malop = ? and lanhb = ? order by stt",
                                     {own, term}))[place];
    };
    const QString before = unitOf(2, 0), missed = unitOf(3, 0), early = unitOf(3, 1), marked = unitOf(3, 2),
                  exempt = unitOf(4, 0), banned = unitOf(4, 1), untyped = unitOf(5, 0),
                  onTwoDays = unitOf(5, 1), failed = unitOf(2, 1), sentAgain = unitOf(4, 2);
    for (const auto& [user, classCode, isDeferred] :
         {std::tuple("ADMIN", own, true), {"ADMIN", own, false}, {"GIAOVU1", other, true}}) {
      useSmallSchool();
      db().exec("delete from udeMienThi");
      for (const QString& unit : {before, missed, early, marked, exempt, banned, failed, sentAgain})
        db().exec(
            "delete from udediem10101 where mahs in (?, ?) and mahp = ? and lan not in (4, 98) and (mahp <> "
            "? or "
            "lan <> 100)",
            {students[0], students[1], unit, marked});
      for (const QString& student : students) {
        db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0), (?, ?, 2)",
                  {student, exempt, student, banned});
        // One lesson before he left; then the roll was still taken.
        db().exec("insert into udeMienThi (mahs, mahp, vangLTK) values (?, ?, 92)", {student, sentAgain});
        db().exec(
            "insert into udeDiemdanh (mahs, mahp, ngay, Loai, SoTietVang) values (?, ?, '2024-09-30', 'KLT', "
            "2), (?, ?, '2024-10-01', 'KLT', 90)",
            {student, sentAgain, student, sentAgain});
      }
      const QString tests = "udediem10101 where mahs like '1010%' and mahp = ?";
      const int tested = count(tests, {sentAgain});
      for (const QString& unit : {failed, sentAgain})
        grades::DangKyThiLai(students, unit, grades::Repetition::Restudy);
      for (const auto& [unit, day] : {std::pair(early, QDate(2024, 9, 30)),
                                      {untyped, kSmallSchoolDay.addDays(-1)},
                                      {onTwoDays, kSmallSchoolDay.addDays(-1)},
                                      {onTwoDays, kSmallSchoolDay}})
        db().exec("insert into udeKhoaThi (mahp, Lop, ngaythi) values (?, ?, ?)", {unit, own, day});
      db().exec("insert into udeKhoaThi (mahp, Lop, ngaythi) values (?, ?, '2024-10-30')",  // a retake
                {early, own + ',' + ofOtherMajor});
      const QStringList leaving = students + QStringList{ofOtherMajor + "01"};
      records::archiveStudents(leaving, {.reason = "LD03", .day = {2024, 10, 1}});
      logInAs(user);
      Answers answers;
      answers.give(true);
      if (classCode == own) {
        answers.give(isDeferred);
        ChuyenNhom dialog({.students = leaving});
        dialog.findChild<ui::ComboList*>()->selectKey("DTH");
        dialog.accept();
      } else {
        answers.give(false);  // whether they repeat the running term
        answers.give(isDeferred);
        udeLuuTru archive({"lo", classCode});
        chooseIn(archive, "cboNam", "2024-2025");
        for (const QString& student : students)
          archive.archived().setRowSelected(archive.archived().findRow(student), true);
        archive.DoToolBar("ra");
        archive.studying().setCurrentCell(archive.studying().findRow(classCode), "hoten");
        emit archive.studying().activated(archive.studying().currentRow(), 3);
      }
      QStringList names, deferred;
      for (const QString& unit :
           classCode == own ? QStringList{missed, sentAgain, untyped} : QStringList{before}) {
        names += GetHocPhanInfo(unit).name + (unit == sentAgain ? " (thay cho học lại)" : "");
        if (isDeferred) deferred += {unit, unit};
      }
      deferred.sort();
      const QString line = "\n- " + names.join(", ") + ": ";
      QVERIFY2(answers.shown.last().contains(line), qPrintable(answers.shown.last()));
      QCOMPARE(sql::textsIn(db().query("select mahp from udeMienThi where Loai = 1 order by mahp")),
               deferred);
      const bool isTakenBack = deferred.contains(sentAgain);
      QCOMPARE(count("udeMienThi where Loai = 3 and len(mahp) = 7"), isTakenBack ? 2 : 4);
      QCOMPARE(count(tests, {sentAgain}) == tested, isTakenBack);
      QCOMPARE(count("udeMienThi where Loai = 1 and vangLTK = 2"), isTakenBack ? 2 : 0);
    }
  }

  /// His new class has had the exam since he left the old one.
  void whatSomebodyFailedBeforeHisLeaveHeStudiesAgain() {
    const QString own = "1010123A21", other = "1010124A21", student = own + "01";
    const QString unit = one("select min(mahp) from udeHocBong where Malop = ? and lanhb = 2", {own});
    db().exec("delete from udediem10101 where mahs = ? and mahp = ?", {student, unit});
    grades::DangKyThiLai({student}, unit, grades::Repetition::Restudy);
    records::archiveStudents({student}, {.reason = "LD03", .day = {2025, 1, 10}});
    const QString there =
        records::moveStudents({student}, other, records::kStudentList, {}, {}, {student}).newCodes[student];
    const records::DaysOfLeaving left = records::daysOfLeaving({there});
    QVERIFY(left.value(there).isValid());
    records::returnStudents({there}, {});
    QVERIFY(records::missedExams(left).isEmpty());
  }

  /// Once the term's plan is over, or without its days the term.
  void whoComesBackWhileMarksComeInIsAskedAboutTheirExams_data() {
    QTest::addColumn<QDate>("left");
    QTest::addColumn<QDate>("comes");
    QTest::addColumn<QString>("changed");
    QTest::addColumn<bool>("isAsked");
    const QDate autumn(2025, 10, 1), january(2026, 1, 20), march(2026, 3, 2);
    const char* withoutDays = "update udeKehoach set NgayKt = null";
    QTest::newRow("after the plan's last day") << autumn << january << "" << true;
    QTest::newRow("before it") << autumn << QDate(2026, 1, 10) << "" << false;
    QTest::newRow("of a plan without days") << autumn << january << withoutDays << false;
    QTest::newRow("after a short course")
        << autumn << QDate(2026, 1, 10)
        << "update udeLop set NgayKt = '2025-12-20' where Malop = '1010123A21'" << true;
    QTest::newRow("after the term") << autumn << march << withoutDays << true;
    QTest::newRow("had left when it was over") << january << march << "" << false;
    QTest::newRow("from another class") << QDate() << march << "" << true;
    QTest::newRow("into one that began later")
        << QDate() << march << "update udeLop set NgayBD = '2026-02-20' where Malop = '1010123A21'" << false;
    const char* again =
        "insert into udeMienThi (mahs, mahp, Loai) select '1010123A2101', mahp, 3 from udeHocBong where "
        "Malop = '1010123A21'";
    QTest::newRow("registered to study again") << autumn << march << again << true;
    QTest::newRow("in another class") << QDate() << march << again << false;
    QTest::newRow("after a ban") << autumn << march
                                 << QString(again).replace("Loai)", "Loai, lydo)").replace(", 3", ", 3, '2'")
                                 << false;
    QTest::newRow("brought back on the same day")
        << QDate(2025, 12, 20) << QDate(2025, 12, 20)
        << "insert into udediem10101 (mahs, mahp, maheso, lan, diem) select s.mahs, p.mahp, 'KD01', 1, 7 "
           "from "
           "udeHoSoSV s join udeHocBong p on p.Malop = left(s.mahs, 10) where s.mahs like '1010123A21%' and "
           "s.mahs <> '1010123A2101' and p.lanhb = 5"
        << false;
  }
  void whoComesBackWhileMarksComeInIsAskedAboutTheirExams() {
    QFETCH(QDate, left);
    QFETCH(QDate, comes);
    QFETCH(QString, changed);
    const QString student = "1010123A2101";
    db().exec("delete from udeKhoaThi");
    db().exec(
        "delete from udediem10101 where mahs like '1010123A21%' and lan <> 98 and exists (select 1 from "
        "udeHocBong p where p.Malop = '1010123A21' and p.mahp = udediem10101.mahp and p.lanhb = 5)");
    if (!changed.isEmpty()) db().exec(changed);
    sys::setToday(comes);
    QTEST(!records::missedExams({{student, left}}).isEmpty(), "isAsked");
  }

  /// Of the new class's open year one term may be over, or assessed already.
  void onlyWhatRepeatingChangesIsAskedAbout() {
    const QString classCode = "1010124A21", old = "1010123A2101";
    for (const auto& [what, asked] : {std::pair("", ""),
                                      {"D1", ""},
                                      {"TDKL", "open "},
                                      {"TDKT", "open "},
                                      {"discipline", "open assessed "}}) {
      QString askedWhen;
      for (const QString when : {"open", "over", "assessed"}) {
        useSmallSchool();
        for (const char* rows : {"udeKetQua", "udeKyLuat", "udeMienThi", "udediem10101"})
          db().exec(QString("delete from %1 where mahs = ?").arg(rows), {old});
        if (when == "over")
          db().exec("update udeHocBong set lanhb = 4 where Malop = ? and lanhb = 3", {classCode});
        if (when == "assessed")
          db().exec(
              "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select mahs, 'RLHK', 'TC', 80, 3 "
              "from udeHoSoSV where mahs like ?",
              {classCode + '%'});
        db().exec("insert into udeKyLuat (mahs, HocKy, xet) values (?, 3, ?)",
                  {old, QString(what) == "discipline"});
        db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'RLHK', ?, 5, 3)",
                  {old, what});
        const MoveResult moved = records::moveStudents({old}, classCode, records::kStudentList);
        if (!transcripts::mayRepeat(moved).isEmpty()) askedWhen += when + ' ';
      }
      QCOMPARE(askedWhen, asked);
    }
  }

  /// Unless most of his new class have a score in the term, not counting who has left.
  void hisConductIsAssessedAnew() {
    constexpr int kTerm = 3, kClassmates = 6;
    const QString classCode = "1010124A21";
    for (const int assessed : {0, kClassmates / 2, kClassmates / 2 + 1}) {
      useSmallSchool();
      db().exec("delete from udeLockRL");
      const QStringList students = grades::studentsOf(classCode);
      db().exec("delete from udediem10101 where mahs like ?", {classCode + '%'});  // the first year's, too
      for (int i = 0; i < students.size(); ++i) {
        if (i >= kClassmates) db().exec("update udeHoSoSV set luu = 1 where mahs = ?", {students[i]});
        if (i < assessed || i >= kClassmates)
          grades::storeConductMarks("ql_rl", kTerm, {{students[i], "RLHK", "TC", 80}});
      }
      const auto enter = [](const QString& student) {
        attendance::storeConduct("ql_rl", student.left(10), kTerm,
                                 {{student, attendance::ConductEdit::Of::Points, "D1", 25},
                                  {student, attendance::ConductEdit::Of::RewardReason, "Giải nhất"}});
      };
      const QString old = "1010123A2101";
      db().exec("delete from udediem10101 where mahs = ? and mahp like 'RL%' and lan = ?", {old, kTerm});
      enter(old);
      const QString student = move({old}, classCode).value(old);
      transcripts::repeatOpenTerms({student}, records::kStudentList);
      const bool goes = 2 * assessed <= kClassmates;
      const attendance::TermConduct now = attendance::loadConduct({student}, kTerm)[student];
      QCOMPARE(now.score.value_or(0), goes ? 0 : 25);
      QCOMPARE(now.rewardReason, goes ? "" : "Giải nhất");
      QCOMPARE(count("udeGiamSat where NoiDung like ?",
                     {"Xóa điểm rèn luyện học kỳ 3 - " + student + ": D1 = 25; % = 25%"}),
               goes);
      QVERIFY(attendance::loadConduct({student}, 1)[student].score);
    }
  }

  /// A colleague moved him while the window showed him.
  void theArchiveTakesNobodyUnderAnOldCode() {
    const TreeChoice choice = oldestClass();
    const QString code = one("select min(mahs) from udeHoSoSV where mahs like ? and isnull(luu, 0) = 0",
                             {choice.code.left(5) + '%'});
    Answers answers;
    udeLuuTru archive(choice);
    db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {code.left(10) + "9Z", code});
    chooseIn(archive, "cboLuu", "Bảo lưu kết quả");
    archive.studying().setCurrentCell(archive.studying().findRow(code), "hoten");
    answers.expectError(code + " vừa được chuyển lớp");
    archive.DoToolBar("vao");
    QCOMPARE(count("udeHoSoSV where mahs = ? and luu = 1", {code}), 0);
  }

  void theGroupDialogMovesTheClipboard() {
    gClipSV = {oldestClass().code + "01", "short"};
    Answers answers;
    ChuyenNhom dialog({});
    answers.expectError("Chọn lý do lưu trữ");
    dialog.accept();
    dialog.findChild<ui::ComboList*>()->selectKey("LD02");
    look(dialog, "groupmove");
    auto* withHistory = dialog.findChild<QCheckBox*>();
    withHistory->click();
    answers.expectError(withHistory->text());
    dialog.accept();
    withHistory->click();
    answers.give(true);
    dialog.accept();
    QVERIFY(answers.shown.last().contains(GetHoSoSV(gClipSV[0]).name));
    QCOMPARE(one("select lydoluu from udeHoSoSV where mahs = ? and luu = 1", {gClipSV[0]}), "LD02");
  }

  void applicantsFillTheTickedClassesInTurn() {
    QStringList applicants;
    for (const sql::Row row :
         db().query("select top 5 mahs from udeHoSoSV where mahs like '20101%' order by mahs"))
      applicants += row.text(0);
    QCOMPARE(applicants.size(), 5);
    db().exec("update udeHoSoSV set TrungTuyen = 1, NhapHoc = 0 where mahs like '20101%'");
    const QString cohort = "10101" + applicants[0].mid(5, 2);
    db().exec("delete from udeLop where Malop like ?", {cohort + '%'});
    db().exec(
        "insert into udeLop (Malop, tenLop, phong, idPhong) values (?, 'X', 'A101', 9), (?, 'Y', '', 2)",
        {cohort + "X27", cohort + "Y27"});
    Answers answers;
    udePhanLop window({.students = applicants});
    QCOMPARE(window.grid().text(1, "SoGhe"), one("select sochohoc from udePhongHoc where maPhong = 'A101'"));
    QCOMPARE(window.grid().text(2, "phong"), one("select maPhong from udePhongHoc where ID = 2"));
    for (const int row : {1, 2}) {
      window.grid().editCell(row, "SoGhe", "2");
      window.grid().editCell(row, "XepLop", "1");
    }
    window.show();
    grab(window, "records-allocation");
    gClipSV = applicants;
    for (int run = 0; run < 2; ++run) {
      answers.give(true);
      answers.expectError("chưa có ghế trống: " + GetHoSoSV(applicants[4]).name);
      window.DoToolBar("xeplop");
      QCOMPARE(gClipSV, applicants.mid(4));
    }
    QCOMPARE(count("udeHoSoSV where mahs like ?", {cohort + "[XY]%"}), 4);
    QCOMPARE(count("udeHoSoSV where mahs = ?", {applicants[4]}), 1);
    QVERIFY(one("select Ghichu from udeQTHT where mahs = ?", {cohort + "Y2701"}).contains(applicants[2]));
    QCOMPARE(udePhanLop({.students = applicants}).grid().number(1, "SoGhe"),
             one("select sochohoc - 2 from udePhongHoc where maPhong = 'A101'").toDouble());
  }

  /// Some schools tick nobody.
  void whoNeverCameGetsNoPlaceBesideThoseWhoDid() {
    const QStringList applicants =
        sql::codesIn(db().query("select top 4 mahs from udeHoSoSV where mahs like '20101%' order by mahs"));
    db().exec("update udeHoSoSV set TrungTuyen = 1, NhapHoc = 1 where mahs like '20101%'");
    db().exec("update udeHoSoSV set TrungTuyen = 0, NhapHoc = 0 where mahs = ?", {applicants[0]});
    db().exec("update udeHoSoSV set NhapHoc = 0 where mahs = ?", {applicants[1]});
    db().exec("insert into udeLop (Malop, tenLop) values (?, 'X')",
              {"10101" + applicants[0].mid(5, 2) + "X27"});
    Answers answers;
    udePhanLop window({.students = applicants});
    const int row = window.grid().findRow("10101" + applicants[0].mid(5, 2) + "X27");
    window.grid().editCell(row, "SoGhe", "9");
    window.grid().editCell(row, "XepLop", "1");
    const auto left = [&] {
      return sql::codesIn(db().query("select mahs from udeHoSoSV where mahs in (?, ?, ?, ?) order by mahs",
                                     {applicants[0], applicants[1], applicants[2], applicants[3]}));
    };
    answers.give({});
    window.DoToolBar("xeplop");
    QVERIFY2(answers.shown.last().contains("\nchưa nhập học: " + GetHoSoSV(applicants[1]).name + '\n'),
             qPrintable(answers.shown.last()));
    QCOMPARE(left(), applicants);
    answers.give(false);
    for (int run = 0; run < 2; ++run) {
      answers.give(true);
      answers.expectError("chưa trúng tuyển: " + GetHoSoSV(applicants[0]).name);
      window.DoToolBar("xeplop");
      QCOMPARE(left(), applicants.first(2));
    }
  }

  void englishDataAreMadeFromTheVietnamese() {
    const QString student = oldestClass().code + "01";
    db().exec("delete from udeHoSoSVe");
    db().exec("update udeHoSoSV set Hoten = ?, ngaySinh = '05/3/2005' where mahs = ?", {"Đỗ Ánh", student});
    db().exec("update udeNganh set ThoiGian = ?", {"24 tháng"});
    udeListHoso_SongNgu list(oldestClass());
    QVERIFY(!list.grid().editCell(1, "Hoten", "x"));
    list.DoToolBar("chuyen");
    list.DoToolBar("save");
    QCOMPARE(
        one("select HoTenE + ', ' + ngaySinhE + ', ' + ThoiGianE from udeHoSoSVe where mahs = ?", {student}),
        "Do Anh, 05 Mar 2005, 24 Month");
    list.DoToolBar("chuyen");
    QVERIFY(!list.hasChanges());  // nobody is asked to save what is so already

    // A correction of the record reaches them, too, but not what somebody has translated.
    db().exec("update udeHoSoSVe set DiaChiE = 'Hue, Vietnam' where mahs = ?", {student});
    const sql::Recordset seen =
        db().query(records::selectRecords("udeHoSoSV") + " where mahs = ?", {student});
    sql::Recordset now = seen;
    now.set(0, "Hoten", "Đỗ Mỹ Ánh");
    now.set(0, "ngaySinh", "06/03/2005");
    now.set(0, "diaChi", "Hà Nội");
    records::saveStudents(oldestClass().code, {"udeHoSoSV", seen, now, {0}}, records::Order::Leave);
    QCOMPARE(
        one("select HoTenE + ', ' + ngaySinhE + ', ' + DiaChiE from udeHoSoSVe where mahs = ?", {student}),
        "Do My Anh, 06 Mar 2005, Hue, Vietnam");
  }

  /// It is about the fields of the records, and about who leaves the class.
  void aLockedClassTakesWhatIsKeptBesideItsRecords() {
    using namespace records;
    const QString own = oldestClass().code + "01",
                  others = one("select min(mahs) from udeHoSoSV where mahs like '102%' and luu = 0");
    db().exec("update udeLop set KhoaHoso = 1 where ketthuc = 0 and Malop like '1%'");
    db().exec("update udeLop set KhoaHoso = 0 where Malop = '1010125A21'");
    db().exec("delete from udeThucTap");
    db().exec("update udeHoSoSV set matkhau = 'x'");
    db().exec("update udeHoSoSV set matkhau = '' where mahs in (?, ?)", {own, others});
    logInAs("GIAOVU1");
    const auto refused = [](const std::function<void()>& action) {
      try {
        action();
      } catch (const Refusal&) {
        return true;
      }
      return false;
    };
    QCOMPARE(KhoiTaoMatKhau(), 1);
    for (const QString& student : {own, others}) {
      QCOMPARE(refused([&] {
                 QList<Edited<Reduction>> edits{{.now = {student, 2, "DO02"}}};
                 saveReductions(kStudentList, edits);
               }),
               student == others);
      QCOMPARE(refused([&] {
                 QList<Edited<Internship>> edits{{.now = {.student = student, .attempt = 1, .group = "A"}}};
                 saveInternships(1, edits);
               }),
               student == others);
      QCOMPARE(refused([&] { resetWebPasswords({student}, "462"); }), student == others);
      QVERIFY(refused([&] { archiveStudents({student}, {.reason = "LD04", .day = sys::today()}); }));
      QVERIFY(refused([&] { moveStudents({student}, "1010125A21", kStudentList); }));
    }
    udeListHoso_SongNgu list(oldestClass());
    QVERIFY(list.grid().editCell(2, "Hoten", "Le An"));
    list.DoToolBar("save");
    QCOMPARE(one("select HoTenE from udeHoSoSVe where mahs = ?", {list.grid().rowKey(2)}), "Le An");
  }

  /// Diplomas follow it, too.
  void theFormOfEnglishDatesIsTheOneThatSomebodyTyped() {
    const QString student = oldestClass().code + "01";
    db().exec("delete from udeHoSoSVe");
    db().exec("update udeHoSoSV set ngaySinh = '05/3/2005' where mahs = ?", {student});
    const auto stored = [&] {
      return GetConfig(records::kEnglishDates, "?") + ": " +
             one("select ngaySinhE from udeHoSoSVe where mahs = ?", {student});
    };
    Answers answers;
    udeListHoso_SongNgu list(oldestClass());
    const auto convert = [&] {
      list.DoToolBar("chuyen");
      list.DoToolBar("save");
    };
    convert();
    QCOMPARE(stored(), "?: 05 Mar 2005");
    auto* form = list.findChild<QLineEdit*>();
    form->selectAll();
    QTest::keyClicks(form, "dd mmmm yyyy");
    convert();
    QCOMPARE(stored(), "dd mmmm yyyy: 05 March 2005");
    SetConfig(records::kEnglishDates, "mmmm dd, yyyy");  // a colleague
    list.DoToolBar("save");
    answers.give(true);
    convert();
    QCOMPARE(stored(), "mmmm dd, yyyy: March 05, 2005");
  }

  void reductionsTouchOnlyTheirTerms() {
    const QString lop = oldestClass().code, first = lop + "01", second = lop + "02";
    db().exec("delete from udemiengiam");
    QList<Edited<records::Reduction>> added{{.now = {first, 11, "DO02"}},
                                            {.now = {second, 2, "DO04", "Sổ 12"}}};
    records::saveReductions("ql_sv", added);
    const auto groups = [](const QString& student) {
      QStringList all;
      for (const records::Reduction& term : records::reductionsOf({student}).value(student))
        all += QString::number(term.term) + term.group;
      return all.join(' ');
    };
    Answers answers;
    udeCNMien dialog(first);
    dialog.grid().editCell(3, "mg", "Hộ nghèo");
    look(dialog, "reductions");
    answers.give(true);
    dialog.reject();
    QCOMPARE(groups(first), "3DO03 11DO02");

    QCOMPARE(dialog.grid().text(dialog.grid().currentRow(), "nam"), "2025-2026");
    UdeListUuTien list(oldestClass());
    chooseIn(list, "cboHK", "1");
    list.grid().editCell(1, "DO02", "1");
    list.grid().editCell(1, "DO04", "1");
    answers.give(true);
    chooseIn(list, "cboHK", "2");
    answers.give(true);
    list.DoToolBar("update");
    QCOMPARE(groups(first), "1DO04 2DO04 3DO03 11DO02");
    QCOMPARE(groups(second) + records::reductionsOf({second})[second][2].note, "2DO04Sổ 12");
    const double amount = list.grid().number(1, "sotien");
    QVERIFY(amount > 0);
    QCOMPARE(list.grid().number(list.grid().findRow("xxx"), "sotien"),
             amount + list.grid().number(2, "sotien"));

    QList<Edited<records::Reduction>> withoutGroup{{{second, 1}, {second, 1, "", "Chờ giấy"}}};
    QVERIFY_THROWS_EXCEPTION(Refusal, records::saveReductions("ql_sv", withoutGroup));

    list.grid().editCell(1, "DO04", "0");
    list.DoToolBar("save");
    answers.give(false);
    list.DoToolBar("update");
    QVERIFY(answers.shown.last().endsWith('\n' + GetHoSoSV(first).name));
    list.grid().editCell(1, "DO04", "1");
    list.DoToolBar("save");

    udeUuTien report(oldestClass());
    report.findChild<QCheckBox*>()->click();
    chooseIn(report, "cboHK", "Học kỳ 2");
    QCOMPARE(report.grid().rowCount(), 2);
    QCOMPARE(report.grid().number(1, "mg"), amount);
  }

  /// What is stored is the term of the class's course.
  void reductionsAreThoseOfTheRunningTerm() {
    db().exec("delete from udemiengiam");
    const QString older = oldestClass().code, younger = "1010125A21";
    UdeListUuTien list(oldestClass());
    const auto shown = [&](const QString& code) {
      list.choose({"lo", code, code});
      return list.findChild<ui::ComboList*>("cboHK")->current().text;
    };
    QCOMPARE(shown(older), "5 (2025-2026)");
    QCOMPARE(shown(younger), "1 (2025-2026)");
    Answers answers;
    list.choose(oldestClass());
    list.grid().editCell(1, "DO02", "1");
    list.DoToolBar("save");
    const QString student = list.grid().rowKey(1);
    QCOMPARE(records::reductionsOf({student})[student].keys(), QList<int>{5});

    chooseIn(list, "cboHK", "4");
    QCOMPARE(shown("1010124A21"), "2 (2024-2025)");
    QCOMPARE(shown(younger), "1 (2025-2026)");  // it hadn't begun
    QCOMPARE(shown(older), "4 (2024-2025)");
    QCOMPARE(shown("1010121A21"), "6 (2023-2024)");  // it had ended
  }

  /// Whose third term was years ago gets no reduction of it now.
  void aMajorsReductionsGoOnWhereTheTermRuns() {
    db().exec("delete from udemiengiam");
    QStringList students;
    for (const char* cohort : {"1010123A%", "1010124A%"})
      students += one("select min(mahs) from udeHoSoSV where isnull(luu, 0) = 0 and mahs like ?", {cohort});
    QList<Edited<records::Reduction>> before;
    for (const QString& student : std::as_const(students)) before.append({.now = {student, 2, "DO02"}});
    records::saveReductions("ql_sv", before);
    Answers answers;
    UdeListUuTien list({"ng", "10101", "Tin học"});
    QCOMPARE(list.grid().columnAt("mahs").caption, "Lớp");
    chooseIn(list, "cboHK", "3");
    answers.give(true);
    list.DoToolBar("update");
    const auto stored = records::reductionsOf(students);
    QCOMPARE(stored[students[0]].size(), 1);
    QCOMPARE(stored[students[1]].size(), 2);
  }

  void exemptionsLeaveTheRestOfTheRegister() {
    const QString student = oldestClass().code + "01";
    db().exec("delete from udeMienThi");
    const QString unit = udeMienThi(student).grid().rowKey(2),
                  deferred = udeMienThi(student).grid().rowKey(4);
    db().exec(
        "insert into udeMienThi (mahs, mahp, Loai, vangLT) values (?, ?, null, 3), (?, 'TN1', 0, 0), (?, ?, "
        "1, 0)",
        {student, unit, student, student, deferred});
    Answers answers;
    udeMienThi dialog(student);
    QVERIFY(!dialog.grid().isChecked(2, "MienThi"));
    dialog.grid().editCell(3, "MienThi", "1");
    dialog.grid().editCell(3, "GhiChu1", "Có chứng chỉ");
    look(dialog, "exemptions");
    QVERIFY(dialog.SaveData());
    const grades::StudyRegister stored({student});
    QCOMPARE(stored.entry(student, dialog.grid().rowKey(3)).note, "Có chứng chỉ");
    QCOMPARE(stored.entry(student, unit).absences.total(), 3);
    QVERIFY(stored.entry(student, "TN1").state == grades::Process::Exempt);
    const QString again = dialog.grid().rowKey(5);
    db().exec("insert into udeMienThi (mahs, mahp, Loai, LePhi) values (?, ?, 3, 1000)", {student, again});
    dialog.grid().editCell(5, "MienThi", "1");
    QVERIFY(dialog.SaveData());
    const grades::RegisterEntry exempt = grades::StudyRegister({student}).entry(student, again);
    QVERIFY(exempt.state == grades::Process::Exempt && exempt.restudy);
    dialog.grid().editCell(4, "MienThi", "1");
    answers.expectError("chưa miễn thi được");
    QVERIFY(!dialog.SaveData());

    // The next cohorts study it no longer.
    db().exec("delete from udeNganh_HocPhan where mahp = ?", {again});
    udeMienThi earlier(student);
    QVERIFY(earlier.grid().isChecked(earlier.grid().findRow(again), "MienThi"));
  }

  void internshipsAreSavedWhereTheyWereRead() {
    const TreeChoice lop = oldestClass();
    const QString all = "udeThucTap where mahs like '" + lop.code + "%' and lan = 1 and Congty <> ''";
    const int placed = count(all);
    Answers answers;
    TT_ThucTap window(lop);
    auto& rows = *window.findChild<grid::Grid*>("Grid");
    window.findChild<QCheckBox*>("cCoCty")->click();
    QVERIFY(rows.rowCount() > 0 && rows.text(1, "congty").isEmpty());
    const QString student = rows.rowKey(1);
    rows.editCell(1, "congty", "Ga ra ô tô Tám Lộc");
    QCOMPARE(rows.text(1, "DiaChi"), "311 Quang Trung");
    answers.give(true);
    chooseIn(window, "cboLan", "2");
    QCOMPARE(count(all), placed + 1);
    QCOMPARE(count("udeThucTap where mahs = ? and lan = 2", {student}), 0);
    rows.editCell(rows.findRow(student), "GhichuTT", "Chờ công ty trả lời");
    window.DoToolBar("save");
    QCOMPARE(one("select Ghichu from udeThucTap where mahs = ? and lan = 2", {student}),
             "Chờ công ty trả lời");

    auto* tabs = window.findChild<ui::TabStrip*>();
    tabs->select("congty");
    look(window, "companies");
    tabs->select("thongke");
    look(window, "counts");
    db().exec("delete from udeThucTap");
    db().exec(
        "insert into udeThucTap (mahs, lan, Congty) values (?, 1, 'DT01'), (?, 2, 'DT02'), (?, 2, 'DT06')",
        {lop.code + "01", lop.code + "01", lop.code + "02"});
    const records::InternshipCount total = records::CountInternships(lop.code).last();
    QCOMPARE((QList{total.placedBySchool, total.selfArranged, total.without}),
             (QList{1, 1, total.students - 2}));
  }

  void aCompanyIsNamedUntilItsInternshipIsOver() {
    const QString student = oldestClass().code + "01",
                  company = one("select TenDT from UdeDoiTac where MaDT = 'DT01'");
    const QDate none, past = sys::today().addDays(-1), last = sys::today();
    const struct {
      QDate firstEnds;
      bool hasSecond;
      bool isNamed;
    } cases[] = {{last, false, true}, {past, false, false}, {none, false, true},
                 {last, true, true},  {past, true, false},  {none, true, false}};
    for (const auto& [firstEnds, hasSecond, isNamed] : cases) {
      db().exec("delete from udeThucTap");
      db().exec("insert into udeThucTap (mahs, lan, Congty, NgayKt) values (?, 1, 'DT01', ?)",
                {student, firstEnds});
      if (hasSecond) db().exec("insert into udeThucTap (mahs, lan, Congty) values (?, 2, '')", {student});
      QCOMPARE(GetCongTyThucTap(student), isNamed ? company : QString());
    }
  }

  void whoHasJustGotACompanyStaysForHisDays() {
    TT_ThucTap window(oldestClass());
    window.show();
    auto& rows = *window.findChild<grid::Grid*>("Grid");
    auto* tabs = window.findChild<ui::TabStrip*>();
    window.findChild<QCheckBox*>("cCoCty")->click();
    const QString student = rows.rowKey(1);
    const auto place = [&] { return rows.findRow(student); };
    rows.editCell(1, "congty", "Ga ra ô tô Tám Lộc");
    Answers answers;
    answers.give({});
    window.findChild<QCheckBox*>("bmCheck1")->click();  // and then stays with what he hasn't saved
    window.DoToolBar("save");
    window.hide();
    window.show();
    QVERIFY(place() > 0);
    tabs->select("congty");
    window.findChild<QCheckBox*>("ccty")->click();  // another list's
    tabs->select("dangky");
    QVERIFY(rows.editCell(place(), "ngayBD", "01/06/2026"));
    window.DoToolBar("save");
    window.hide();
    window.show();
    QVERIFY(place() > 0);
    window.DoToolBar("load");
    QCOMPARE(place(), 0);
  }

  void partnersInUseStayAndKeepTheirInterns() {
    const int interns = count("udeThucTap where Congty = 'DT01'");
    Answers answers;
    TT_DoiTac list;
    int row = 1;
    while (list.grid().text(row, "Madt") != "DT01") ++row;
    list.grid().editCell(row, "Madt", "HT");
    list.DoToolBar("add");
    list.grid().editCell(list.grid().rowCount(), "TenDT", "Xưởng nhà");
    list.grid().editCell(list.grid().rowCount(), "tutuc", "1");
    list.DoToolBar("save");
    list.show();
    grab(list, "records-partners");
    QCOMPARE(count("udeThucTap where Congty = 'HT'"), interns);
    QCOMPARE(count("UdeDoiTac where TenDT = ? and TuTuc = 1 and MaDT <> ''", {"Xưởng nhà"}), 1);
    list.grid().setCurrentCell(row, "TenDT");
    answers.give(true);
    answers.expectError("không xóa được");
    list.DoToolBar("del");
    QCOMPARE(list.grid().text(row, "Madt"), "HT");
  }
};

QTEST_MAIN(Registers)
#include "tst_registers.moc"
