#include "rules/catalog/classes.h"
#include "rules/catalog/dictionary.h"
#include "rules/catalog/majors.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/records/staff.h"
#include "rules/records/students.h"
#include "rules/upgrade/schema.h"
#include "sql/columntexts.h"
#include "tests/online/sites.h"
#include "tests/support/answers.h"

using Site = CodePlace::Site;

namespace {

constexpr auto kOwners = {CodeOf::Student, CodeOf::Staff,      CodeOf::Class, CodeOf::Major,
                          CodeOf::Group,   CodeOf::CourseUnit, CodeOf::Unit};
const QString kClass = "1010123A21", kStudent = kClass + "01";

sql::Connection& connectionTo(Site site) {
  return site == Site::School       ? db()
         : site == Site::Admissions ? dbTuyenSinh()
         : site == Site::Portal     ? dbDangKy()
                                    : dbTracNghiem();
}

bool isText(const sql::ColumnInfo& column) { return column.type.contains("char") || column.type == "ntext"; }

/// Puts the code, between two others where there is a list, into every place of its owner, and a photo
/// beside.
void fillPlaces(CodeOf owner, const QString& code) {
  QFile photo(GetConfig("pathanh") + '/' + code + ".jpg");
  if (!photo.open(QFile::WriteOnly)) throw std::runtime_error("cannot write a photo");
  const QString marks = "udediem" + (owner == CodeOf::Group ? "10101" : code.left(kMajorCode));
  for (const CodePlace& place : placesOf(owner)) {
    const QString table = place.table == kMarkTables ? marks : place.table;
    const QString text = place.text.arg(code);
    QStringList columns{place.column}, texts{"?"};
    sql::Params values{place.form == CodePlace::Form::Listed ? "aa," + text + ",bb" : text};
    if (place.only.startsWith("Loai = ")) {
      columns += "Loai";
      texts += place.only.last(1);
    }
    sql::Connection& connection = connectionTo(place.site);
    for (const sql::ColumnInfo& column : connection.columns(table))
      if (!column.nullable && !column.identity &&
          column.name.compare(place.column, Qt::CaseInsensitive) != 0) {
        columns += column.name;
        texts += isText(column) ? "'x'" : "0";
      }
    if (connection
            .value("select count(*) from " + table + " where cast(" + place.column + " as nvarchar(max)) = ?",
                   values)
            .flag())
      continue;
    connection.exec(
        "insert into " + table + " (" + columns.join(", ") + ") values (" + texts.join(", ") + ')', values);
  }
}

/// The columns, in all databases, in which a code still stands alone or in a list.
QStringList traces(const QString& code) {
  QStringList found;
  for (const Site site : {Site::School, Site::Admissions, Site::Portal, Site::OnlineTests}) {
    sql::Connection& connection = connectionTo(site);
    for (const QString& table : connection.tables()) {
      if (table.startsWith('v', Qt::CaseInsensitive) || table == "udeGiamSat" || table == "udeMaCu") continue;
      QStringList counts, names;
      for (const sql::ColumnInfo& column : connection.columns(table))
        if (isText(column)) {
          names += table + '.' + column.name;
          counts += "sum(case when charindex('," + code + ",', ',' + replace(cast([" + column.name +
                    "] as nvarchar(max)), ' ', ',') + ',') > 0 then 1 else 0 end)";
        }
      if (counts.isEmpty()) continue;
      const sql::Recordset sums = connection.query("select " + counts.join(", ") + " from [" + table + ']');
      for (int i = 0; i < names.size(); ++i)
        if (sums.first().integer(i) > 0) found += names[i].toLower();
    }
  }
  return found;
}

/// Stores new students in the list of the class, and gives the codes that they got for those that were typed.
QStringList storedWith(const QStringList& typed) {
  const sql::Recordset seen = records::loadStudents({"mahs is null", {}});
  sql::Recordset now = seen;
  Lines lines;
  for (const QString& code : typed) {
    lines += now.addRow();
    now.set(lines.last(), "mahs", code);
    now.set(lines.last(), "Hoten", "Người Mới");
  }
  records::saveStudents(kClass, {records::kStudentTable, seen, now, lines}, records::Order::Leave);
  return sql::codesIn(now, "mahs");
}

}  // namespace

/// Codes are given out again, though late. Whoever gets one finds nothing of its last owner.
class Codes : public QObject {
  Q_OBJECT
  Sites sites_;

 private slots:
  void init() {
    sites_.renew();
    gDataTuyenSinh = GetConfig("dataTuyenSinh");
    db().exec("delete from udeChiTietHP");
  }

  void noColumnIsForgotten() {
    static const QRegularExpression code("^(mahs|malop|malopHP|manganh|mahp|MaGV)$",
                                         QRegularExpression::CaseInsensitiveOption);
    QSet<QString> known;
    for (const CodeOf owner : kOwners)
      for (const CodePlace& place : placesOf(owner)) known += (place.table + '.' + place.column).toLower();
    QList<schema::Table> tables = schema::tables();
    for (const char* outside : {"admissions", "portal", "moodle"}) tables += schema::outsideTables(outside);
    schema::Table marks = schema::table("udediem10101");
    marks.name = kMarkTables;
    int columns = 0;
    for (const schema::Table& table : tables << marks)
      for (const schema::Column& column : table.columns)
        if (code.match(column.name).hasMatch() && ++columns) {
          const QString name = table.name + '.' + column.name;
          QVERIFY2(known.contains(name.toLower()), qPrintable(name));
          // A server's own letters may lack the "Đ" of course units.
          QVERIFY2(column.definition.startsWith('n') || name == "udeDiemdanh.mahs", qPrintable(name));
        }
    QVERIFY(columns > 90);
  }

  void theNextOwnerInheritsNothing_data() {
    QTest::addColumn<CodeOf>("owner");
    QTest::newRow("student") << CodeOf::Student;
    QTest::newRow("staff") << CodeOf::Staff;
    QTest::newRow("class") << CodeOf::Class;
    QTest::newRow("major") << CodeOf::Major;
    QTest::newRow("group") << CodeOf::Group;
  }
  void theNextOwnerInheritsNothing() {
    QFETCH(const CodeOf, owner);
    // Codes that no course unit or department has, too.
    const QString staff = db().value(
                                  "select max(mahs) from udeHosoGV where account <> 'ADMIN' and mahs not in "
                                  "(select mahp from udeHocPhan)")
                              .text(),
                  major = db().value(
                                  "select max(manganh) from udeNganh where manganh like '102%' and manganh "
                                  "not in (select madv from udeDonvi)")
                              .text(),
                  group = db().value("select max(malopHP) from udeLopHocPhan").text().trimmed();
    const QString code = owner == CodeOf::Student ? kStudent
                         : owner == CodeOf::Staff ? staff
                         : owner == CodeOf::Class ? kClass
                         : owner == CodeOf::Major ? major
                                                  : group;
    fillPlaces(owner, code);
    db().exec("delete from udeChiTietHP where mahs <> ''");  // whoever has paid stays

    Answers answers;
    QStringList stays{"mdl_user.username"};  // the account is somebody's still
    switch (owner) {
      case CodeOf::Student:
        QCOMPARE(DeleteHoSoSV({code}), QStringList());
        QCOMPARE(db().value("select NoiDung from udeBaoCao where Loai = 1 order by ID desc").text(), "aa,bb");
        break;
      case CodeOf::Staff:
        DeleteHoSoGV({code});
        for (const CodePlace& place : placesOf(owner))
          if (place.deletion == CodePlace::Deletion::Withheld)
            stays += (place.table + '.' + place.column).toLower();
        QVERIFY(!FreeCodes(owner, code.left(kUnitCode)).next(99).contains(code));
        break;
      case CodeOf::Class:
        catalog::deleteClass(code);
        break;
      case CodeOf::Major:
        catalog::deleteMajor(code);
        break;
      default:
        db().exec("update udeLopHocPhanCT set Huy = 1");  // who has missed lessons there keeps a group
        catalog::deleteGroup(code);
        stays += "udechitiethp.khoan";
        QVERIFY(catalog::newGroupCode(code.left(7), 2000 + code.mid(7, 2).toInt()) != code);
    }
    QStringList left = traces(code);
    left.removeIf([&](const QString& place) { return stays.contains(place); });
    QCOMPARE(left.join(' '), QString());
    if (owner == CodeOf::Student || owner == CodeOf::Staff) QVERIFY(GetHinhPath(code).isEmpty());
  }

  void whatIsGivenUpRests_data() {
    QTest::addColumn<CodeOf>("owner");
    QTest::addColumn<QString>("start");
    QTest::addColumn<QString>("afterwards");
    QTest::newRow("students") << CodeOf::Student << "1010199A21"
                              << "1010199A210A";
    QTest::newRow("staff") << CodeOf::Staff << "109"
                           << "";
    QTest::newRow("groups") << CodeOf::Group << "101000199"
                            << "";
  }
  void whatIsGivenUpRests() {
    QFETCH(const CodeOf, owner);
    QFETCH(const QString, start);
    const auto next = [&] { return FreeCodes(owner, start).next(1).value(0); };
    const auto take = [&](const QStringList& codes) {
      const CodePlace record = placesOf(owner).first();
      QList<sql::Params> rows;
      for (const QString& code : codes) rows += sql::Params{code};
      db().execMany(QString("insert into %1 (%2) values (?)").arg(record.table, record.column), rows);
    };
    const QStringList codes = FreeCodes(owner, start).next(99);
    take(codes.first(98));
    deleteCodes(owner, {codes[5]});
    deleteCodes(owner, {codes[2]});
    QCOMPARE(next(), codes[98]);
    take({codes[98]});
    QCOMPARE(next(), codes[5]);  // no other is left, and this one has rested longest
    take({codes[5]});
    deleteCodes(owner, {codes[5]});
    QCOMPARE(next(), codes[2]);
    take({codes[2], codes[5]});
    QTEST(next(), "afterwards");

    db().exec("drop table udeMaCu");  // a school that isn't upgraded yet
    deleteCodes(owner, {codes[5]});
    QCOMPARE(next(), codes[5]);
  }

  void whoComesBackGetsHisOwn_data() {
    QTest::addColumn<QString>("away");
    QTest::newRow("another class") << "1%' and left(Malop, 5) = '10101";
    QTest::newRow("the applicants") << "2%";
  }
  void whoComesBackGetsHisOwn() {
    QFETCH(const QString, away);
    const QString other =
        db().value("select max(Malop) from udeLop where Malop like '" + away + "' and Malop <> ?", {kClass})
            .text();
    const auto students = [] {
      return db().query("select ID, mahs from udeHoSoSV where mahs like ? order by ID", {kClass + '%'});
    };
    const sql::Recordset before = students();
    QStringList codes = sql::codesIn(before, "mahs");
    for (int round = 0; round < 3; ++round) {
      QStringList there = ChangeMaHsAll(codes, other).newCodes.values();
      QCOMPARE(there.size(), codes.size());
      if (round == 0) {
        const QString newcomer = storedWith({{}}).first();
        QVERIFY(!codes.contains(newcomer));
        QCOMPARE(DeleteHoSoSV({newcomer}), QStringList());
      }
      std::ranges::reverse(there);
      QCOMPARE(ChangeMaHsAll(there, kClass).moved, there.size());
    }
    const sql::Recordset after = students();
    for (const sql::Row student : before)
      QCOMPARE(after.row(student.index()).text("mahs"), student.text("mahs"));
  }
  void staffComeBack() {
    const QString clerk = GetMaHsByAccount("GIAOVU1");
    const MoveResult moved = records::ChuyenBoPhanGV({clerk, "1010098"}, "102");
    QCOMPARE(moved.failed, QStringList{"1010098: không còn hồ sơ này"});
    QCOMPARE(records::ChuyenBoPhanGV(moved.newCodes.values(), "101").newCodes.values(), QStringList{clerk});
  }

  /// In a list of people such a code counts as taken; the number of a group stands in its name.
  void aCodeThatRestsIsTyped() {
    QCOMPARE(DeleteHoSoSV({kStudent}), QStringList());
    const QStringList got = storedWith({kStudent, kClass + "9Z", {}});
    QVERIFY(got[0] != kStudent && got[1] == kClass + "9Z" && got[2] != kStudent);

    const QString group = db().value("select min(malopHP) from udeLopHocPhan").text().trimmed();
    const QString unit = group.left(kCourseUnitCode);
    const int year = 2000 + group.mid(kCourseUnitCode, 2).toInt();
    catalog::deleteGroup(group);
    QVERIFY(catalog::newGroupCode(unit, year) != group);
    QCOMPARE(catalog::newGroupCode(unit, year, group.right(2)), group);
  }

  void allFollowsAMove_data() {
    QTest::addColumn<QString>("major");
    QTest::newRow("within the major") << "10101";
    QTest::newRow("to another") << "10102";
  }
  void allFollowsAMove() {
    QFETCH(const QString, major);
    const QString target =
        db().value("select max(Malop) from udeLop where Malop like ? and Malop <> ?", {major + '%', kClass})
            .text();
    fillPlaces(CodeOf::Student, kStudent);
    const MoveResult result = ChangeMaHsAll({kStudent}, target);
    QCOMPARE(result.failed, QStringList());
    const QString code = result.newCodes[kStudent];
    const QStringList old = traces(kStudent), now = traces(code);
    for (const CodePlace& place : placesOf(CodeOf::Student)) {
      if (place.table == kMarkTables || place.move == CodePlace::Move::Ends) continue;
      const QString name = (place.table + '.' + place.column).toLower();
      const bool stays = place.move == CodePlace::Move::None && !code.startsWith(kStudent.left(5));
      QVERIFY2((stays ? old : now).contains(name), qPrintable(name));
      if (place.move == CodePlace::Move::Follows) QVERIFY2(!old.contains(name), qPrintable(name));
    }
    QCOMPARE(dbTracNghiem().value("select Malop from mdl_user where MaHS = ?", {code}).text(), target);
  }

  void whoMovedByMistakeLogsInAgain() {
    const auto login = [] {
      return db().value("select masv + ' ' + account from udeHoSoSV where mahs = ?", {kStudent}).text();
    };
    db().exec("update udeHoSoSV set masv = N'Đ23', account = 'D23' where mahs = ?", {kStudent});
    dbTracNghiem().exec("insert into mdl_user (username, MaHS) values ('an', ?)", {kStudent});
    const QString major = "1010223A23", now = ChangeMaHsAll({kStudent}, major).newCodes[kStudent];
    QCOMPARE(login(), "Đ23_C Đ23_C");
    const QString again = ChangeMaHsAll({now}, "1010324Z31").newCodes[now];
    QCOMPARE(DeleteHoSoSV({again}), QStringList());
    QCOMPARE(login(), "Đ23_C Đ23_C");  // of the second record
    QCOMPARE(DeleteHoSoSV({now}), QStringList());
    QCOMPARE(login(), "Đ23 D23");
    QCOMPARE(dbTracNghiem().value("select MaHS from mdl_user where username = 'an'").text(), kStudent);
  }

  void whatFollowedByMistakeComesBack() {
    db().exec("delete from udeKhoaThiCT where mahs = ?", {kStudent});
    fillPlaces(CodeOf::Student, kStudent);
    db().exec("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, '1010001')", {kStudent, kClass});
    const qint64 exam = db().insert("insert into udeKhoaThi (ten, TotNghiep) values ('TN', 1)");
    const auto seats = [&] {
      return db()
          .value("select count(*) from udeKhoaThiCT where maKT = ? and mahs = ?", {exam, kStudent})
          .integer();
    };
    const auto followers = [](const QString& code) {
      QStringList found = traces(code);
      found.removeIf([](const QString& trace) {
        return std::ranges::none_of(placesOf(CodeOf::Student), [&](const CodePlace& place) {
          return place.move == CodePlace::Move::Follows &&
                 trace == (place.table + '.' + place.column).toLower();
        });
      });
      return found;
    };
    const QStringList before = followers(kStudent);
    QVERIFY(before.contains("udechitiethp.mahs") && before.size() > 10);
    const QString now = ChangeMaHsAll({kStudent}, "1010223A23").newCodes[kStudent];
    QCOMPARE(followers(kStudent), QStringList());
    db().exec("insert into udeKhoaThiCT (maKT, mahs) values (?, ?)", {exam, now});  // of the other major

    {
      const sql::Transaction trial(db());
      QCOMPARE(DeleteHoSoSV({kStudent, now}).size(), 1);  // payments that nobody would get back
    }
    QCOMPARE(DeleteHoSoSV({now}), QStringList());
    QCOMPARE(followers(kStudent), before);
    QCOMPARE(seats(), 0);
    QCOMPARE(db().value("select count(*) from udeHocLai where mahs = ? and Malop = ?", {kStudent, kClass})
                 .integer(),
             1);
  }

  /// The school's own change stands, and the user hears of the rest.
  void aDatabaseThatIsAwayStopsNothing() {
    SetConfig("qelServerSql_DatabaseDK", sites_.path("nowhere/portal.db"));
    Answers answers;
    QCOMPARE(DeleteHoSoSV({kStudent}), QStringList());
    QCOMPARE(answers.shown.size(), 1);
    QVERIFY2(answers.shown[0].contains("đăng ký qua mạng"), qPrintable(answers.shown[0]));
    QCOMPARE(db().value("select count(*) from udeHoSoSV where mahs = ?", {kStudent}).integer(), 0);
    QCOMPARE(dbTracNghiem().value("select count(*) from mdl_user where MaHS = ?", {kStudent}).integer(), 0);
  }

  void nothingOutsideChangesWhenADeletionIsRefused() {
    db().exec("insert into udeChiTietHP (mahs) values (?)", {kClass + "02"});
    fillPlaces(CodeOf::Student, kStudent);
    const QStringList before = traces(kStudent);
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteClass(kClass));
    QCOMPARE(traces(kStudent), before);
    QVERIFY(!GetHinhPath(kStudent).isEmpty());
  }

  void requestsOfThePortalHoldTheirKind() {
    const QString kind = dbDangKy().value("select max(MaCV) from udeYeucau").text();
    db().exec("delete from udeXulyOnline");
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteCategoryItem(kind));
    const qint64 requests =
        dbDangKy().value("select count(*) from udeYeucau where MaCV = ?", {kind}).integer();
    catalog::replaceCategoryCode(kind, "N5XY");
    QCOMPARE(dbDangKy().value("select count(*) from udeYeucau where MaCV = 'N5XY'").integer(), requests);
  }
};

QTEST_MAIN(Codes)
#include "tst_codes.moc"
