#include <QScopedValueRollback>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/upgrade/recomputation.h"
#include "tests/support/smallschool.h"

using grades::ResultKind;
using upgrade::Candidates;

class TestRecomputation : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }
  void listsAgree();
  void onlineEntriesSinceTheLastRun();
  void theSampleStaysAsItIs();
  void onlyDifferentMarksChange();
  void whoStudiesAgainWithTheClassIsAmongThem();
  void untaughtUnitsGetNoMarks();
  void doubledRowsCountOnce();
  void rightsScopeAndFilterHold();
  void aFacultyListsWhatItTeaches();
  void onlyDifferentResultsChange();
  void statementsDoNotGrowWithStudents();
};

namespace {

constexpr char kClass[] = "1010124A21";

QStringList unitsOf(const upgrade::ClassUnitList& list, const QString& classCode) {
  QStringList units;
  for (const upgrade::ClassUnitGroup& group : list)
    for (const upgrade::ClassUnit& item : group.items)
      if (item.classCode == classCode) units.append(item.unit);
  units.sort();
  return units;
}

QString someUnit() {
  return db()
      .value(
          "select top 1 mahp from udediem10101 where mahs = '1010124A2101' and lan = 100 and len(mahp) = 7 "
          "order "
          "by mahp")
      .text();
}

}  // namespace

void TestRecomputation::listsAgree() {
  // The class's first term is over, so its units are offered only on request.
  const QString plan =
      db().value("select top 1 idcode from udeTKB where Malop = ? order by idcode", {kClass}).text();
  for (const auto list : {upgrade::unitsOfPlan, upgrade::unitsOfTerm}) {
    const QStringList all = unitsOf(list({plan, "10101", true}), kClass);
    QVERIFY(all.size() > 2);
    const QScopedValueRollback cohort(gListChoice.classes, {"1010123A21"});
    QVERIFY(unitsOf(list({plan, "10101", true}), kClass).isEmpty());
    QCOMPARE(unitsOf(list({plan, kClass, true}), kClass), all);
    QVERIFY(unitsOf(list({plan, "10102", true}), kClass).isEmpty());

    db().exec("update udeTKB set hoanthanh = 1 where Malop = ? and mahp = ?", {kClass, all.first()});
    db().exec("update udeTKB set hoanthanh = 0 where Malop = ? and mahp <> ?", {kClass, all.first()});
    QCOMPARE(unitsOf(list({plan, kClass, false}), kClass), all.mid(1));
    const QStringList curriculum = unitsOf(upgrade::unitsOfCurriculum({{}, kClass, false}), kClass);
    QVERIFY(curriculum.size() > all.size() && !curriculum.contains(all.first()));
  }
}

void TestRecomputation::onlineEntriesSinceTheLastRun() {
  const sql::Recordset shares = db().query(
      "select top 4 s.ID from udeTKB_GV s inner join udeTKB w on w.ID = s.makh "
      "where w.Malop = ? order by s.ID",
      {kClass});
  const char* const times[] = {"31/01/2026 09:59:59", "31/01/2026 10:00", "01/02/2026 10:00:00", "chiều qua"};
  for (int i = 0; i < 4; ++i)
    db().exec("update udeTKB_GV set NgayNhapDiem = ? where ID = ?", {times[i], shares.row(i)[0]});

  QStringList offered;
  for (const upgrade::ClassUnitGroup& group :
       upgrade::unitsEnteredOnline(QDateTime(QDate(2026, 1, 31), QTime(10, 0, 1))))
    for (const upgrade::ClassUnit& item : group.items)
      offered.append(item.enteredAt + (item.ticked ? " x" : ""));
  offered.sort();
  QCOMPARE(offered, (QStringList{"01/02/2026 10:00:00 x", "31/01/2026 10:00 x", "chiều qua"}));
}

// Its marks are those of its sheets, also where nobody has sat the exam yet.
void TestRecomputation::theSampleStaysAsItIs() {
  QHash<QString, QStringList> unitsOfClass;
  for (const sql::Row major : db().query("select distinct left(Malop, 5) from udeLop"))
    for (const upgrade::ClassUnitGroup& group : upgrade::unitsOfCurriculum({{}, major.text(0), true}))
      for (const upgrade::ClassUnit& item : group.items) unitsOfClass[item.classCode] += item.unit;
  const upgrade::Recomputed all = upgrade::recomputeClasses(unitsOfClass, true);
  QVERIFY(all.students > 300 && all.failures.isEmpty());
  QCOMPARE(all.changedMarks, 0);
}

void TestRecomputation::onlyDifferentMarksChange() {
  const QString unit = someUnit();
  upgrade::recomputeClasses({{kClass, {unit}}}, false);
  const auto finalMark = [&] {
    return db().value("select diem from udediem10101 where mahs = '1010124A2101' and mahp = ? and lan = 100",
                      {unit});
  };
  const sql::Value right = finalMark();
  db().exec("update udediem10101 set diem = 0.5 where mahs = '1010124A2101' and mahp = ? and lan = 100",
            {unit});

  // Another class's units are not this one's, though their major is read at once.
  upgrade::recomputeClasses({{kClass, {"1019999"}}, {"1010123A21", {unit}}}, false);
  QCOMPARE(finalMark().number(), 0.5);

  const upgrade::Recomputed first = upgrade::recomputeClasses({{kClass, {unit}}}, false);
  QVERIFY(first.students > 5 && first.failures.isEmpty());
  QCOMPARE(first.changedMarks, 1);
  QCOMPARE(finalMark(), right);
  QCOMPARE(upgrade::recomputeClasses({{kClass, {unit}}}, false).changedMarks, 0);
  db().exec(
      "update udediem10101 set ketqua = N'Học lại' where mahs = '1010124A2101' and mahp = ? and lan = 100",
      {unit});
  QCOMPARE(upgrade::recomputeClasses({{kClass, {unit}}}, false).changedMarks, 1);
}

void TestRecomputation::whoStudiesAgainWithTheClassIsAmongThem() {
  const QString unit = someUnit(), guest = "1010124A2101", host = "1010125A21";
  const auto changed = [&] {
    db().exec("update udediem10101 set diem = 0.5 where mahs = ? and mahp = ? and lan = 100", {guest, unit});
    return upgrade::recomputeClasses({{host, {unit}}}, false).changedMarks;
  };
  db().exec("delete from udediem10101 where mahs like ?", {host + '%'});
  QCOMPARE(changed(), 0);
  db().exec("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, ?)", {guest, host, unit});
  QCOMPARE(changed(), 1);
  const QScopedValueRollback before(gListChoice);
  gListChoice.cohorts = {{.number = 2025}};  // which hides his own
  QCOMPARE(changed(), 1);
  gListChoice.cohorts = {{.number = 2024}};
  QCOMPARE(changed(), 0);
}

void TestRecomputation::untaughtUnitsGetNoMarks() {
  const QString unit = someUnit();
  db().exec("delete from udediem10101 where mahp = ? and (mahs <> '1010124A2101' or lan <> 1)", {unit});
  upgrade::recomputeClasses({{kClass, {unit}}}, false);
  QCOMPARE(db().value("select (select mahs from udediem10101 where mahp = ? and lan = 100)", {unit}).text(),
           "1010124A2101");
}

void TestRecomputation::doubledRowsCountOnce() {
  const QString unit = someUnit();
  upgrade::recomputeClasses({{kClass, {unit}}}, false);
  db().exec(
      "insert into udediem10101 (mahs, mahp, maheso, lan, diem) select mahs, mahp, maheso, lan, 0.5 "
      "from udediem10101 where mahs = '1010124A2101' and mahp = ?",
      {unit});
  QCOMPARE(upgrade::recomputeClasses({{kClass, {unit}}}, false).changedMarks, 0);

  db().exec("update udediem10101 set diem = 0.5 where mahs = '1010124A2101' and mahp = ? and lan = 100",
            {unit});
  upgrade::recomputeClasses({{kClass, {unit}}}, false);
  QCOMPARE(db().value("select count(*) from udediem10101 where mahp = ? and lan = 100 and diem = 0.5", {unit})
               .integer(),
           0);
}

void TestRecomputation::rightsScopeAndFilterHold() {
  const QString unit = someUnit();
  const auto changed = [&] {
    db().exec("update udediem10101 set diem = 0.5 where mahs = '1010124A2101' and mahp = ? and lan = 100",
              {unit});
    upgrade::recomputeClasses({{kClass, {unit}}}, false);
    return db().value("select diem from udediem10101 where mahs = '1010124A2101' and mahp = ? and lan = 100",
                      {unit})
               .number() != 0.5;
  };
  db().exec("update udeTKB_GV set NgayNhapDiem = '01/02/2026 10:00:00'");
  const auto isOffered = [] { return !unitsOf(upgrade::unitsEnteredOnline({}), kClass).isEmpty(); };

  logInAs("HIEUTRUONG");
  QVERIFY_THROWS_EXCEPTION(Refusal, changed());
  QVERIFY_THROWS_EXCEPTION(Refusal, upgrade::reclassify({"1010124A2101"}, ResultKind::Term, 1));
  logInAs("GIAOVU2");
  QVERIFY(!changed() && !isOffered());
  logInAs("GIAOVU1");
  QVERIFY(changed() && isOffered() && !upgrade::listsWholeSchool());

  const QScopedValueRollback before(gListChoice);
  gListChoice.classes = QStringList{"1010123A21"};
  QVERIFY(changed() && isOffered());
  gListChoice.cohorts = {{.text = "2023", .number = 2023}};
  QVERIFY(!changed() && !isOffered());
  gListChoice.cohorts.clear();
  gListChoice.recordKinds = QStringList{"HT"};
  db().exec("update udeHoSoSV set luu = 1 where mahs = '1010124A2101'");
  QVERIFY(!changed());
}

void TestRecomputation::aFacultyListsWhatItTeaches() {
  db().exec("insert into udeHocPhan (mahp, TenHP, macongthuc) values ('1990001', N'Chung', 'KC01')");
  db().exec("insert into udeTKB (idcode, Malop, mahp) values ('20301', ?, '1990001')", {kClass});
  QCOMPARE(unitsOf(upgrade::unitsOfPlan({"20301", "199"}), kClass), QStringList{"1990001"});
}

void TestRecomputation::onlyDifferentResultsChange() {
  const QStringList students = grades::studentsOf("10101");
  for (const auto& [kind, number, code] : {std::tuple(ResultKind::Term, 1, "KQHK"),
                                           {ResultKind::Year, 1, "KQNH"},
                                           {ResultKind::Course, 0, "KQTK"}}) {
    upgrade::reclassify(students, kind, number);
    const QString results = "from udediem10101 where mahp = ? and isnull(lan, 0) = ?";
    db().exec("update udediem10101 set maheso = 'Sai' where ID = (select min(ID) " + results + ')',
              {code, number});
    const upgrade::Reclassified second = upgrade::reclassify(students, kind, number);
    QCOMPARE(second.students, int(students.size()));
    QVERIFY(second.classes > 1);
    QCOMPARE(second.changed, 1);
    QCOMPARE(db().value("select count(*) from udediem10101 where maheso = 'Sai'").integer(), 0);
  }
}

void TestRecomputation::statementsDoNotGrowWithStudents() {
  const QString unit = someUnit();
  const auto statements = [&] {
    db().exec("update udediem10101 set diem = 0.5 where mahp = ? and lan = 100", {unit});
    db().exec("delete from udediem10101 where mahp = 'KQHK'");
    const qint64 before = db().statementCount();
    upgrade::recomputeClasses({{kClass, {unit}}}, false);
    upgrade::reclassify(grades::studentsOf(kClass), ResultKind::Term, 1);
    return db().statementCount() - before;
  };
  statements();  // fills what is kept in memory
  const qint64 all = statements();
  db().exec("delete from udeHosoSV where mahs like ? and mahs > '1010124A2102'", {QString(kClass) + '%'});
  QCOMPARE(statements(), all);
}

QTEST_MAIN(TestRecomputation)
#include "tst_recomputation.moc"
