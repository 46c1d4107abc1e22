#include <QTest>

#include "rules/common/codeplaces.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/staffsettings.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/settings.h"
#include "rules/records/archive.h"
#include "tests/support/smallschool.h"

namespace {

constexpr auto kClass = "1010123A21";

QStringList studentsOf(const QString& classCode) {
  QStringList codes;
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where left(mahs, 10) = ? order by mahs", {classCode}))
    codes += row.text(0);
  return codes;
}

QString otherClass(const char* condition) {
  return db()
      .value(QString("select min(Malop) from udeLop where Malop like '1%' and Malop <> ? and ") + condition,
             {kClass})
      .text();
}

QStringList personTables() {
  QStringList tables;
  for (const QString& table : db().tables())
    if (std::ranges::any_of(db().columns(table), [](const sql::ColumnInfo& column) {
          return column.name.compare("mahs", Qt::CaseInsensitive) == 0;
        }))
      tables += table.toLower();
  return tables;
}

/// Rows of every table under a code, the mark tables too.
QHash<QString, int> rowsUnder(const QString& code) {
  QHash<QString, int> rows;
  for (const QString& table : personTables())
    if (const int count = int(
            db().value("select count(*) from " + db().table(table) + " where mahs = ?", {code}).integer()))
      rows[table] = count;
  return rows;
}

const QStringList kFeeTables{"udeHocPhi", "udeChiTietHP"};

QStringList studentTables() {
  QStringList tables;
  for (const CodePlace& place : placesOf(CodeOf::Student))
    if (place.deletion == CodePlace::Deletion::Row && place.table != kMarkTables) tables += place.table;
  return tables;
}

/// Gives a student a row in every table, so that a forgotten one shows.
void fillAllTables(const QString& student) {
  for (const QString& table : studentTables())
    if (db().value("select count(*) from " + table + " where mahs = ?", {student}).integer() == 0)
      db().exec("insert into " + table + " (mahs) values (?)", {student});
}

void forgetFees(const QString& student) {
  for (const QString& table : kFeeTables) db().exec("delete from " + table + " where mahs = ?", {student});
}

}  // namespace

class TestRecords : public QObject {
  Q_OBJECT

 private slots:
  void historyAndResultsOfOneStudent() {
    useSmallSchool();
    const sql::Recordset mark =
        db().query("select top 1 mahs, mahp, ketQua from udediem10101 where lan = 100 and len(ketQua) > 0");
    QVERIFY(!mark.isEmpty());
    const QString student = mark.first().text(0), unit = mark.first().text(1);
    QCOMPARE(GetKetQuaMon({student, "101012199999"}, unit),
             (QHash<QString, QString>{{student, mark.first().text(2)}}));

    AddQTHT2(student, "Bảo lưu", QDate(2026, 3, 5));
    const sql::Recordset line = db().query(
        "select top 1 ThoiGian, noidunghoc, NoiHocTap from udeQTHT where mahs = ? order by ID desc",
        {student});
    QCOMPARE(line.first().text(0), "05/03/2026");
    QCOMPARE(line.first().text(1), "Bảo lưu");
    QVERIFY(!line.first().text(2).isEmpty());
  }

  void init() { useSmallSchool(); }

  void partnerCompaniesOutliveStudents() {
    const QString student = studentsOf(kClass).constFirst();
    forgetFees(student);
    db().exec("insert into UdeDoiTac (MaDT, TenDT, mahs) values ('DT99', N'Công ty A', ?)", {student});
    QVERIFY(DeleteHoSoSV({student}).isEmpty());
    QCOMPARE(db().value("select count(*) from UdeDoiTac where MaDT = 'DT99'").integer(), 1);
  }

  void everythingMovesWithinAMajor() {
    const QString target = otherClass("left(Malop, 5) = '10101'");
    const QStringList moving = studentsOf(kClass).first(3);
    for (const QString& student : moving) fillAllTables(student);
    const auto before = rowsUnder(moving[0]);
    QVERIFY(before.contains("udediem10101"));
    const QStringList codes = nextStudentCodes(target, 3);

    const qint64 last =
        db().value("select max(stt) from udeHoSoSV where mahs like ?", {target + '%'}).integer();
    const MoveResult result = ChangeMaHsAll(moving + studentsOf(target).first(1), target);
    QCOMPARE(result.moved, 3);
    QCOMPARE(db().value("select stt from udeHoSoSV where mahs = ?", {codes[2]}).integer(), last + 3);
    QVERIFY2(result.failed.isEmpty(), qPrintable(result.failed.join('\n')));
    QVERIFY(rowsUnder(moving[0]).isEmpty());
    auto after = rowsUnder(codes[0]);
    --after["udeqtht"];  // says that the student moved
    QCOMPARE(after, before);
  }

  void anotherMajorStartsWithACopy() {
    const QString target = otherClass("left(Malop, 5) <> '10101'");
    const QString student = studentsOf(kClass).constFirst(), number = GetHoSoSV(student).number;
    fillAllTables(student);
    const auto before = rowsUnder(student);
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'TN', 'TN1', 9, 1)",
              {student});  // of the old major's exam
    const QString code = NextMaHs(target);
    QCOMPARE(ChangeMaHsAll({student}, target).moved, 1);
    QCOMPARE(GetHoSoSV(code).number, number);
    QCOMPARE(GetHoSoSV(student).number, number + "_C");
    const auto old = rowsUnder(student), copied = rowsUnder(code);
    QCOMPARE(copied["udediem" + target.left(5)], before["udediem10101"]);
    for (const QString& table : studentTables()) {
      const QString key = table.toLower();
      const bool follows =
          (kFeeTables + QStringList{"udemiengiam", "udeKhoaThiCT", "udeLopHocPhanCT", "udeHocLai"})
              .contains(table, Qt::CaseInsensitive);
      const int expected = key == "udevanbang" ? 0 : before.value(key) + (key == "udeqtht");
      QVERIFY2(copied.value(key) == expected, qPrintable(table));
      QVERIFY2(old.contains(key) != follows, qPrintable(table));
    }
  }

  /// With its seats and the marks that a subject's own formula is for.
  void theGraduationExamIsTheOldMajors() {
    const QString student = studentsOf(kClass).constFirst();
    db().exec("insert into udeKhoaThi (ten, TotNghiep) values ('TN', 1), ('HP', 0)");
    db().exec("delete from udeKhoaThiCT where mahs = ?", {student});
    db().exec(
        "insert into udeKhoaThiCT (maKT, mahs, mahp) select ID, ?, ten from udeKhoaThi where ten in ('TN', "
        "'HP')",
        {student});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'L11', 'KD01', 9, 1), "
        "(?, 'LAN1', 'KD01 1010001', 3, 1)",
        {student, student});
    const QString target = otherClass("left(Malop, 5) <> '10101'"), code = NextMaHs(target);
    QCOMPARE(ChangeMaHsAll({student}, target).moved, 1);
    const auto seat = [](const QString& whose) {
      return db().value("select max(mahp) from udeKhoaThiCT where mahs = ?", {whose}).text();
    };
    QCOMPARE(seat(student) + seat(code), "TNHP");
    QCOMPARE(
        db().value("select max(mahp) from udediem" + target.left(5) + " where mahs = ? and mahp like 'L%'",
                   {code})
            .text(),
        "LAN1");
  }

  void copiesKeepTheirOrder() {
    const QString student = studentsOf(kClass).constFirst();
    db().exec("delete from udeMienThi where mahs = ?", {student});
    for (const int kind : {4, 3, 2})
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, '1010001', ?)", {student, kind});
    const QString target = otherClass("left(Malop, 5) <> '10101'"), code = NextMaHs(target);
    QCOMPARE(ChangeMaHsAll({student}, target).moved, 1);
    QString kinds;
    for (const sql::Row row : db().query("select Loai from udeMienThi where mahs = ? order by ID", {code}))
      kinds += row.text(0);
    QCOMPARE(kinds, "432");
  }

  void whoChangesMajorStudiesOnce() {
    const QString target = otherClass("left(Malop, 5) <> '10101'");
    const QStringList students = studentsOf(kClass).first(2), codes = nextStudentCodes(target, 2);
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD03', ngayluu = ? where mahs = ?",
              {QDate(2024, 5, 6), students[1]});
    const auto studying = [] {
      return db().value("select count(*) from udeHoSoSV where isnull(luu, 0) = 0").integer();
    };
    const qint64 before = studying();
    QCOMPARE(ChangeMaHsAll(students, target).moved, 2);
    QCOMPARE(studying(), before + 1);  // one comes back from the archive
    QStringList states;
    for (const QString& code : students + codes) {
      const sql::Recordset one =
          db().query("select luu, lydoluu, ngayluu from udeHoSoSV where mahs = ?", {code});
      states +=
          one.first().text(0) + ' ' + one.first().text(1) + ' ' + one.first().date(2).toString("d.M.yy");
    }
    QCOMPARE(states, (QStringList{"1 LDCN 20.11.25", "1 LD03 6.5.24", "0  ", "0  "}));

    // A colleague still has their old codes, of records that are nobody's any more.
    const MoveResult again = ChangeMaHsAll(students, otherClass("left(Malop, 5) = '10101'"));
    QCOMPARE(again.moved, 0);
    QVERIFY2(again.failed.value(0).contains(codes[0]), qPrintable(again.failed.join('\n')));
    QCOMPARE(studying(), before + 1);
    QVERIFY_THROWS_EXCEPTION(
        Refusal, records::archiveStudents(students.first(1), {.reason = "LD01", .day = kSmallSchoolDay}));
    const MoveResult later = ChangeMaHsAll(codes, otherClass("left(Malop, 5) not in ('10101', '10102')"));
    QVERIFY(codesOfFormerMajors(students)[students[0]].endsWith(later.newCodes[codes[0]]));
    records::returnStudents(students.first(1));  // but who is brought back is somebody again
    QCOMPARE(codesOfFormerMajors(students).keys(), QStringList{students[1]});
    records::archiveStudents(students.first(1), {.reason = "LDCN", .day = kSmallSchoolDay});  // it was a slip
    QCOMPARE(codesOfFormerMajors(students).size(), students.size());
    records::returnStudents(students.first(1));
    records::archiveStudents(students.first(1), {.reason = "LD03", .day = kSmallSchoolDay});  // also on leave
    QCOMPARE(codesOfFormerMajors(students).keys(), QStringList{students[1]});
  }

  /// Who goes on, here before he was archived, and without a student number.
  void aFinishedStudyKeepsWhatWasEarnedAndPaidInIt_data() {
    QTest::addColumn<QString>("next");
    QTest::newRow("at another level") << "1010125K11";
    QTest::newRow("with a later cohort") << "1010125K21";
    QTest::newRow("in a short course's next intake") << "1010123K21";
  }
  void aFinishedStudyKeepsWhatWasEarnedAndPaidInIt() {
    QFETCH(QString, next);
    const QString student = studentsOf(kClass).constFirst();
    db().exec("update udeLop set NgayBD = '2023-09-05', NgayKt = '2023-12-20' where Malop = ?", {kClass});
    db().exec("insert into udeLop (Malop, tenLop, NgayBD, ketthuc) values (?, 'DH', '2024-01-08', 0)",
              {next});
    db().exec("delete from udeMienThi where mahs = ?", {student});
    db().exec(
        "insert into udeMienThi (mahs, mahp, Loai) values (?, '1010011', 0), (?, '1010012', 2), "
        "(?, 'TN2', null)",
        {student, student, student});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'TN', 'TN1', 9, 1)",
              {student});
    fillAllTables(student);
    db().exec("update udeVanBang set xeploai = ? where mahs = ?", {"Khá", student});
    db().exec("update udeHoSoSV set masv = null, ghichuTN = 'x' where mahs = ?", {student});
    const auto before = rowsUnder(student);
    const int units =
        int(db().value("select count(*) from udediem10101 where mahs = ? and len(mahp) = 7", {student})
                .integer());
    QVERIFY(units > 0 && units < before["udediem10101"]);
    QCOMPARE(ChangeMaHsAll({student}, next).moved, 1);
    QCOMPARE(rowsUnder(student), before);
    QCOMPARE(rowsUnder(next + "01"), (QHash<QString, int>{{"v_hoso", 1},
                                                          {"udehososv", 1},
                                                          {"udehososve", 1},
                                                          {"udeqtht", before["udeqtht"] + 1},
                                                          {"udengoaingu", before["udengoaingu"]},
                                                          {"udegiadinh", before["udegiadinh"]},
                                                          {"udemienthi", 1},
                                                          {"udediem10101", units}}));
    QCOMPARE(db().value("select ghichuTN from udeHoSoSV where mahs = ?", {next + "01"}).text(), QString());
    QCOMPARE(db().value("select lydoluu from udeHoSoSV where mahs = ? and luu = 1", {student}).text(),
             "LD01");
    const MoveResult again = ChangeMaHsAll({student}, next);  // by a colleague who has his old code
    QVERIFY2(again.failed.join(' ').endsWith("đã học tiếp, nay có mã " + next + "01"),
             qPrintable(again.failed.join('\n')));
  }

  void applicantsBringEverything() {
    const QString applicant = db().value("select min(mahs) from udeHoSoSV where mahs like '2%'").text();
    fillAllTables(applicant);
    const QString code = NextMaHs(kClass);
    QCOMPARE(ChangeMaHsAll({applicant}, kClass).moved, 1);
    QVERIFY(rowsUnder(applicant).isEmpty());
    QCOMPARE(
        db().value("select noidunghoc from udeQTHT where mahs = ? and noidunghoc is not null", {code}).text(),
        "Xếp lớp");
  }

  void studentsGoBackToTheApplicants() {
    const QString group = db().value("select min(Malop) from udeLop where Malop like '2%'").text();
    const QString student = studentsOf(kClass).constFirst();
    const int marks = rowsUnder(student)["udediem10101"];
    const QString code = NextMaHs(group);
    QCOMPARE(ChangeMaHsAll({student}, group, "Thôi học").moved, 1);
    QVERIFY(rowsUnder(student).isEmpty());
    QCOMPARE(rowsUnder(code)["udediem" + group.left(5)], marks);

    QCOMPARE(ChangeMaHsAll({code}, kClass).moved, 1);
    QVERIFY(rowsUnder(code).isEmpty());
    QCOMPARE(rowsUnder(student)["udediem10101"], marks);
  }

  void statementsDontGrowWithTheStudents() {
    const QString target = otherClass("left(Malop, 5) = '10101'");
    const QStringList students = studentsOf(kClass);
    const auto cost = [&](const QStringList& moving) {
      const qint64 before = db().statementCount();
      ChangeMaHsAll(moving, target);
      return db().statementCount() - before;
    };
    const qint64 one = cost(students.first(1));
    QVERIFY(cost(students.sliced(1, 8)) <= one + 2);
  }

  void whoCannotMoveStaysWhole() {
    const QString target = otherClass("left(Malop, 5) = '10101'");
    const QStringList moving = studentsOf(kClass).first(3);
    const QStringList codes = nextStudentCodes(target, 3);
    db().exec("insert into udeHoSoSVe (mahs) values (?)", {codes[1]});  // left behind by an older version
    fillAllTables(moving[1]);
    const auto before = rowsUnder(moving[1]);
    const MoveResult result = ChangeMaHsAll(moving, target);
    QCOMPARE(result.moved, 2);
    QCOMPARE(result.failed.size(), 1);
    QVERIFY(result.failed[0].contains(moving[1]));
    QCOMPARE(rowsUnder(moving[1]), before);
  }

  void deletedStudentsLeaveNothing() {
    const QStringList students = studentsOf(kClass).first(2);
    for (const QString& student : students) fillAllTables(student);
    forgetFees(students[0]);
    const auto payer = rowsUnder(students[1]);
    const QStringList refused = DeleteHoSoSV(students);
    QCOMPARE(refused.size(), 1);
    QVERIFY(refused[0].startsWith("Đã thu học phí cho hồ sơ: " + GetHoSoSV(students[1]).name));
    QVERIFY(rowsUnder(students[0]).isEmpty());
    QCOMPARE(rowsUnder(students[1]), payer);
  }

  void aUnitsResultsAreCancelled() {
    const QString student = studentsOf(kClass).constFirst();
    const QString unit =
        db().value("select min(mahp) from udediem10101 where mahs = ? and len(mahp) = 7", {student}).text();
    const QString others = "select count(*) from udediem10101 where mahs = ? and mahp <> ?";
    const qint64 kept = db().value(others, {student, unit}).integer();
    // Left behind, a first study would pass for the next one.
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'LAN1', ?, 3, 100)",
              {student, "KD10 " + unit});
    DeleteSVChildren(student, unit);
    QCOMPARE(db().value("select count(*) from udediem10101 where mahs = ?", {student}).integer(), kept);
  }

  void deletedStaffLeaveNoRights() {
    const QString clerk = GetMaHsByAccount("GIAOVU1");
    db().exec("insert into udeRights (mahs, menukey, quyen) values (?, 'phong', 2)", {clerk + "TKB"});
    SetConfig("nhacviec" + clerk, "riêng");
    DeleteHoSoGV({clerk});
    QCOMPARE(GetConfig("nhacviec" + clerk), QString());
    QVERIFY(rowsUnder(clerk).isEmpty() && rowsUnder(clerk + "TKB").isEmpty());
    const QString next = PadBoPhanMa("101");
    QVERIFY(PadBoPhanMa("101", {next}) > next);

    QVERIFY_THROWS_EXCEPTION(std::runtime_error, DeleteHoSoGV({GetMaHsByAccount("ADMIN")}));
    QVERIFY(!GetMaHsByAccount("ADMIN").isEmpty());
  }

  void settingsFollowAStaffCode() {
    const QString from = "1010077", to = "1020088";
    const QStringList own{"%1pathanh", "QI%1", "udeKehoachbmCheck12%1", "clip%1udehososv3",
                          "%1yeucau_listcanhbao%1"};
    // A class, a course unit in somebody else's key and a week, whose codes read alike.
    const QStringList others{"diemtn101" + from, from + "121khoa", "1010002InChung" + from, "Tuan" + from};
    for (const QString& key : own) SetConfig(key.arg(from), from + "N501");
    for (const QString& key : others) SetConfig(key, "x");
    SetConfig("nhacviec" + to, "của người trước");

    moveStaffSettings({{from, to}});
    for (const QString& key : own)
      QVERIFY2(GetConfig(key.arg(from)).isEmpty() && !GetConfig(key.arg(to)).isEmpty(), qPrintable(key));
    QCOMPARE(GetConfig(own.last().arg(to)), to + "N501");
    for (const QString& key : others) QCOMPARE(GetConfig(key), "x");
    QCOMPARE(GetConfig("nhacviec" + to), QString());
  }

  void webPasswordsAreSetTogether() {
    const QStringList students = studentsOf(kClass).first(5);
    QCOMPARE(proposedWebPassword(), "462");
    const qint64 before = db().statementCount();
    DatMatKhauWebSV(students, "462");
    QCOMPARE(db().statementCount() - before, 1);
    QCOMPARE(db().value("select count(*) from udeHoSoSV where matkhau = ?", {ScramblePass("462")}).integer(),
             5);
  }

  void newCodes() {
    const QString target = "1010199A21";
    const auto fill = [&](int from, int to) {
      QList<sql::Params> codes;
      for (int i = from; i <= to; ++i) codes += {target + QString("%1").arg(i, 2, 10, QChar('0'))};
      db().execMany("insert into udeHoSoSV (mahs) values (?)", codes);
    };
    QCOMPARE(NextMaHs(target), target + "01");
    fill(1, 98);
    QCOMPARE(nextStudentCodes(target, 3), QStringList({target + "99", target + "0A", target + "0B"}));
    fill(99, 99);
    db().exec("insert into udeHoSoSV (mahs) values (?)", {target + "0A"});
    db().exec("delete from udeHoSoSV where mahs = ?", {target + "05"});
    QCOMPARE(NextMaHs(target), target + "05");
    db().exec("insert into udeHoSoSV (mahs) values (?)", {target + "0B"});
    QCOMPARE(NextMaHs(target), target + "0C");

    QCOMPARE(FormatBoPhanMa("ABC", {"ABC0011", "ABC0021"}, 3, true), "ABC003");
    QCOMPARE(FormatBoPhanMa("ABC", {"ABC0011", "ABC0021", "XYZ0031"}, 3, true), "ABC004");
  }

  void changedCategoryCodesAreCarriedAlong() {
    db().exec("insert into udeSysFields (tab, TenField, Kieu) values ('khong_co', 'x', 'CV')");
    const QString count = "select count(*) from udeHosoGV where MaChucvu = ?";
    const qint64 holders = db().value(count, {"CV09"}).integer();
    QVERIFY(holders > 0);
    UpdateSysFieldValue("CV", "CV09", "CV99");
    QCOMPARE(db().value(count, {"CV99"}).integer(), holders);
  }
};

QTEST_MAIN(TestRecords)
#include "tst_records.moc"
