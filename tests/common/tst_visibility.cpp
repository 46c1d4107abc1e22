#include <QTest>

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "tests/support/smallschool.h"

namespace {

QStringList studentsWhere(const Condition& where) {
  QStringList codes;
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where " + where.sql + " order by mahs", where.values))
    codes += row.text(0);
  return codes;
}

int count(const char* where) { return int(studentsWhere({where}).size()); }

}  // namespace

class TestVisibility : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    gListChoice = {};
  }

  void scopesNarrowLists_data() {
    QTest::addColumn<QString>("account");
    QTest::addColumn<QString>("scope");
    QTest::addColumn<QString>("seen");
    // clang-format off
    QTest::newRow("whole school")    << "DAOTAO"  << "9999"     << "1 = 1";
    QTest::newRow("a unit")          << "GIAOVU1" << "101"      << "left(mahs, 3) = '101' or mahs like '2%'";
    QTest::newRow("unit and cohort") << "GIAOVU1" << "101,2025" << "left(mahs, 3) = '101' or substring(mahs, 6, 2) = '25' or mahs like '2%'";
    QTest::newRow("unit and teaching") << "GIAOVU1" << "8888,101" << "left(mahs, 3) = '101' or mahs like '2%'";
    QTest::newRow("one cohort")      << "KHOA2025"<< "2025"     << "substring(mahs, 6, 2) = '25' or mahs like '2%'";
    QTest::newRow("teacher")         << "GV10103" << "8888"     << "left(mahs, 10) in (select Malop from udeTKB where MaGV = '1010004')";
    QTest::newRow("no scope")        << "GIAOVU1" << ""         << "1 = 0";
    // clang-format on
  }
  void scopesNarrowLists() {
    QFETCH(const QString, account);
    QFETCH(const QString, scope);
    QFETCH(const QString, seen);
    logInAs(account);
    gAccountRight = scope;
    db().exec("update udeLop set MaGV = null");
    db().exec("delete from udeLopHocPhanCT");
    const QStringList visible = studentsWhere(BuildHoSoFilter());
    QCOMPARE(visible, studentsWhere({seen}));

    QStringList seenInMemory;
    const QStringList all = studentsWhere({});
    const qint64 before = db().statementCount();
    for (const QString& code : all)
      if (maySee(code)) seenInMemory += code;
    QCOMPARE(seenInMemory, visible);
    QVERIFY(db().statementCount() - before <= 2);
  }

  void teachersSeeTheirGroupsAndClasses() {
    logInAs("GV10103");
    const QStringList all = studentsWhere({});
    const QString other =
        *std::ranges::find_if(all, [](const QString& code) { return !maySee(code.left(3)); });
    const qint64 plan = db().insert("insert into udeTKB (idcode, Malop) values ('2025111', '10300012501  ')");
    db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, gMaHs});
    db().exec("insert into udeLopHocPhanCT (mahs, MaLopHP) values (?, '10300012501  ')", {other});
    QVERIFY(maySee(other) && !maySee(other.left(10)));
    QVERIFY(maySee("10300012501") && !maySee("10300012502"));
    QVERIFY(studentsWhere(BuildHoSoFilter()).contains(other));
    const Condition own = Condition{"ID = ?", {plan}} && visibleCodes("Malop");
    QCOMPARE(db().value("select count(*) from udeTKB where " + own.sql, own.values).integer(), 1);

    db().exec("update udeLop set MaGV = ?, ketthuc = null where Malop = ?", {gMaHs, other.left(10)});
    QVERIFY(maySee(other.left(10)) && maySee(other.left(3)) && IsGVChuNhiem(other.left(10)));
  }

  void whoeverManagesAGroupTeachesIt() {
    const QString group = "10300012599", student = studentsWhere({"mahs like '10201%'"}).constFirst();
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
    db().exec("insert into udeLopHocPhanCT (mahs, malopHP) values (?, ?)", {student, group});
    logInAs("GV10103");
    db().exec("delete from udeTKB_GV where MaGV = ?", {gMaHs});
    const auto seen = [&] {
      const QList<bool> ways{maySee(group), maySee(student), GetLopGVDayAll().contains(group),
                             CanEnterGrades(gMaHs, group.left(7), group),
                             studentsWhere(BuildHoSoFilter()).contains(student)};
      return ways.count(true);
    };
    QCOMPARE(seen(), 0);
    db().exec("update udeLopHocPhan set MaGV = ? where malopHP = ?", {gMaHs, group});
    QCOMPARE(seen(), 5);
    QVERIFY(!maySee(student.left(10)) && !CanEnterGrades(gMaHs, "1030002", group));
    db().exec("update udeLopHocPhan set ketthuc = 1 where malopHP = ?", {group});
    QCOMPARE(seen(), 0);
  }

  /// Their codes have a course unit where those of classes have major and cohort.
  void groupsHaveNeitherCohortNorMajor() {
    const QString group = "10101252501", younger = "1010125A21", older = "1010123A21";
    db().exec("delete from udeTKB");
    db().exec("insert into udeTKB (Malop) values (?), (?)", {group + "  ", younger});
    const auto plans = [](const Condition& where) {
      return db().value("select count(*) from udeTKB where " + where.sql, where.values).integer();
    };
    QCOMPARE(plans(underCode("Malop", "10101")), 1);
    QCOMPARE(plans(underCode("Malop", "101")), 2);
    QCOMPARE(plans(underCode("Malop", group)), 1);

    db().exec("delete from udeLopHocPhanCT");
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) select ?, mahs from udeHoSoSV where mahs like ?",
              {group, younger + '%'});
    logInAs("KHOA2025");
    QVERIFY(mayKeep(group) && maySee(group + "  "));
    QCOMPARE(plans(visibleCodes("Malop")), 2);
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, older + "01"});
    QVERIFY(!mayKeep(group) && !maySee(group));
    QCOMPARE(plans(visibleCodes("Malop")), 1);
  }

  /// A faculty's own students take another one's course unit together.
  void whoHasAllMembersKeepsTheGroup() {
    const QString group = "10300012599";
    db().exec("insert into udeTKB (idcode, Malop) values ('20251zz', ?)", {group});
    const Condition plan = {"idcode = '20251zz'"};
    const std::pair<const char*, const char*> kCases[] = {
        {"-", "KHOA2025"}, {"1010125", "GIAOVU1 KHOA2025"}, {"101", "GIAOVU1"}, {"1", ""}};
    for (const auto& [members, keepers] : kCases) {
      db().exec("delete from udeLopHocPhanCT where malopHP = ?", {group});
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) select ?, mahs from udeHoSoSV where mahs like ?",
                {group, QString(members) + '%'});
      for (const char* account : {"GIAOVU1", "GIAOVU2", "KHOA2025", "GV10103"}) {
        logInAs(account);
        const Condition seen = plan && visibleCodes("Malop");
        const bool isKept = QString(keepers).contains(account);
        QCOMPARE(mayKeep(group), isKept);
        QCOMPARE(maySee(group), isKept);
        QCOMPARE(!db().query("select 1 from udeTKB where " + seen.sql, seen.values).isEmpty(), isKept);
      }
    }
  }

  void theMainWindowsChoicesNarrowLists() {
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs like '1010123A21%'");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs like '1010124A21%'");
    db().exec("update udeHoSoSV set luu = null where mahs like '1010125%'");
    const struct {
      QStringList kinds;
      const char* expected;
    } kCases[] = {
        {{"TC", "LT"}, "1 = 1"},
        {{"HT"}, "isnull(luu, 0) = 0"},
        {{"HT", "LD01"}, "isnull(luu, 0) = 0 or lydoluu = 'LD01'"},
        {{"LD02", "LT"}, "luu = 1"},
    };
    for (const auto& [kinds, expected] : kCases) {
      gListChoice = {.recordKinds = kinds};
      QCOMPARE(int(studentsWhere(BuildHoSoFilter()).size()), count(expected));
    }
    gListChoice = {.cohorts = {{.text = "Năm 2023", .number = 2023}, {.text = "....", .level = 1}}};
    QCOMPARE(int(studentsWhere(BuildHoSoFilter()).size()), count("substring(mahs, 6, 2) = '23'"));
    gListChoice = {.cohorts = {{.key = "không có", .number = 2023}}};
    QCOMPARE(int(studentsWhere(BuildHoSoFilter()).size()), 0);
    gListChoice = {.classes = {"1010123A21"}};
    QCOMPARE(int(studentsWhere(BuildHoSoFilter("10101")).size()), count("mahs like '1010123A21%'"));
  }

  void lockedRecordsAndFields() {
    logInAs("GIAOVU1");
    const QString student = studentsWhere({"mahs like '1010123A21%'"}).constFirst();
    db().exec("delete from udeSysFields where tab = 'udeHoSoSV'");
    db().execMany(
        "insert into udeSysFields (tab, TenField, trich, ViewList, Tuyensinh, listacc) values "
        "('udeHoSoSV', ?, ?, ?, ?, ?)",
        {{"diaChi", 1, 0, 0, ""},
         {"CMND", 0, 0, 0, ',' + gMaHs + ',' + gMaHs + "TS,"},  // in no list, only in the record
         {"Email", 0, 1, 1, "," + gMaHs + "9,"}});
    const auto mayEdit = [&](const char* field, bool inAdmissions = false) {
      return IsFieldVisible(field, "udehososv", student, inAdmissions);
    };
    QVERIFY(mayEdit("diachi") && mayEdit("CMND") && !mayEdit("Email") && !mayEdit("noisinh"));
    QVERIFY(mayEdit("CMND", true) && !mayEdit("diaChi", true));
    QVERIFY(mayChange(student));
    db().exec("update udeLop set KhoaHoso = 1 where Malop = ?", {student.left(10)});
    QVERIFY(!mayEdit("diaChi") && !mayChange(student));
    logInAs("ADMIN");
    QVERIFY(mayEdit("diaChi") && mayChange(student));
  }

  void teachersEnterTheMarksOfWhatTheyTeach() {
    const sql::Recordset taught =
        db().query("select top 1 MaGV, mahp, Malop from udeTKB where MaGV is not null");
    const QString teacher = taught.first().text(0), unit = taught.first().text(1),
                  in = taught.first().text(2);
    QVERIFY(CanEnterGrades(teacher, unit, in));
    QVERIFY(!CanEnterGrades(teacher, unit, "2010125A21"));
    db().exec("delete from udeRights where menukey = 'nhapdiem' and mahs = ?", {teacher});
    QVERIFY(!CanEnterGrades(teacher, unit, in));
  }

  void staffByRecordKind() {
    const auto count = [](const QStringList& kinds) {
      gListChoice.recordKinds = kinds;
      const Condition chosen = BuildHoSoGVFilter();
      gListChoice = {};
      return db()
          .value("select count(*) from udeHosoGV" + (chosen.sql.isEmpty() ? "" : " where " + chosen.sql),
                 chosen.values)
          .integer();
    };
    const qint64 all = count({});
    db().exec("update udeHosoGV set luu = 1, lydo = 'LD02' where account = 'GV10103'");
    QCOMPARE(count({"HT"}), all - 1);
    QCOMPARE(count({"LT"}), 1);
    QCOMPARE(count({"LD02"}), 1);
    QCOMPARE(count({"LD01"}), 0);
    QCOMPARE(count({"HT", "LD02"}), all);
  }

  void plansOfAPeriod() {
    db().exec("delete from udeTKB");
    db().execMany("insert into udeTKB (idcode, mahp, NgayBD, NgayKt) values ('2025111', ?, ?, ?)",
                  {{"ended", QDate(2025, 9, 1), QDate(2025, 9, 30)},
                   {"runs", QDate(2025, 9, 1), QDate(2025, 10, 1)},
                   {"open", QDate(2025, 10, 31), nullptr},
                   {"later", QDate(2025, 11, 1), nullptr},
                   {"unknown", nullptr, nullptr}});
    const Condition october =
        GetKeHoachFilter("t", QDate(2025, 10, 1), QDate(2025, 10, 31)) && GetKeHoachFilter("t", "20251");
    const sql::Recordset plans =
        db().query("select mahp from udeTKB t where " + october.sql + " order by ID", october.values);
    QCOMPARE(plans.rowCount(), 2);
    QCOMPARE(plans.row(0).text(0) + plans.row(1).text(0), "runsopen");
  }
};

QTEST_MAIN(TestVisibility)
#include "tst_visibility.moc"
