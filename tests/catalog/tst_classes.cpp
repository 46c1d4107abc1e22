#include <QRandomGenerator>
#include <QTest>

#include "rules/catalog/classes.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/schoolyearplan.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "sql/columntexts.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "windows/catalog/classlist.h"
#include "windows/catalog/classstudyplan.h"

namespace {

const QString kMajor = "10101", kClass = "1010123A21";

/// One course unit in a class's plan as "term:common exam".
QStringList planOf(const QString& classCode, const QString& unit) {
  QStringList rows;
  for (const sql::Row row :
       db().query("select lanhb, Thichung from udeHocBong where Malop = ? and mahp = ? order by lanhb",
                  {classCode, unit}))
    rows << row.text(0) + ':' + row.text(1);
  return rows;
}

}  // namespace

class TestClasses : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice{"lo", kClass, "CNTT 23A"}; };
  }

  void newClassTakesItsPlanFromTheCurriculum();
  void hiddenClassKeepsItsCode();
  void classNeedsTheGateOfItsStudents();
  void classGoesWholeOrNotAtAll();
  void aClassCodeIsNoPattern();
  void dataMovesToAnotherClass();
  void whatBothClassesPlanIsJoined();
  void savingTouchesOnlyWhatChanged();
  void savingTakesWhatIsBeingTyped();
  void planIsReplacedWhereItIsShown();
  void schoolPlanFollowsWhatTheClassStudies();
  void planIsStoredWholeOrNotAtAll();
  void commonExamReachesTheOtherClasses();
  void everybodyInACommonExamHasTheSameList();
  void othersGoOnWithACommonExam();
  void ticksOfATerm();
  void whatWasStudiedStaysInItsTerm();
  void newCodesOfACurriculumStayOutOfPastTerms();
  void termsThatAreOverKeepTheirAverages_data();
  void termsThatAreOverKeepTheirAverages();
  void whoCorrectsAUnitMovesNoOther();
  void aSlipInThePlanCostsNoExam();
  void schoolYearShowsTheExams();
  void scopesNarrowClassesAndTheirPlans();
  void unitListFollowsTheUser_data();
  void unitListFollowsTheUser();
  void teacherOfASubstituteIsOfferedIt();
};

void TestClasses::newClassTakesItsPlanFromTheCurriculum() {
  Answers answers;
  udeListLop window("Danh sách lớp", "ql_loplist", {"ng", kMajor, "Công nghệ thông tin"});
  grid::Grid& grid = window.grid();
  const int before = grid.rowCount();
  const QString code = kMajor + QString::number(sys::today().year()).right(2) + "Z21";

  answers.expectError("Chưa đủ thông tin để xác lập mã lớp: Hình thức, Thứ tự");
  window.DoToolBar("new");

  const auto combos = window.findChildren<ui::ComboList*>();
  QVERIFY(combos[1]->selectNumber(2));
  QVERIFY(combos[2]->selectNumber(1));
  window.findChild<QLineEdit*>()->setText("z");
  window.DoToolBar("new");
  QCOMPARE(grid.rowCount(), before + 1);
  const int row = grid.currentRow();
  QCOMPARE(grid.text(row, "malop"), code);
  QVERIFY(grid.editCell(row, "tenlop", "CNTT mới"));
  QVERIFY(grid.editCell(row, "ngaybd", "5/9/2025"));
  window.DoToolBar("save");

  QCOMPARE(db().value("select tenLop from udeLop where Malop = ?", {code}).text(), QString("CNTT mới"));
  QCOMPARE(db().value("select NgayBD from udeLop where Malop = ?", {code}).date(), QDate(2025, 9, 5));
  const int units =
      int(db().value("select count(*) from udeNganh_HocPhan where manganh = ?", {kMajor}).integer());
  QVERIFY(units > 10);
  QCOMPARE(db().value("select count(*) from udeHocBong where Malop = ?", {code}).integer(), units);
  QCOMPARE(db().value("select count(*) from udeTKB where Malop = ? and Tuan is null", {code}).integer(),
           units);
  QCOMPARE(LoadHocPhanLop(code, {.term = 1}).size(),
           db().value("select count(*) from udeNganh_HocPhan where manganh = ? and HocKy = 1", {kMajor})
               .integer());

  window.choose({"ng", kMajor, "Công nghệ thông tin"});
  QVERIFY(grid.findRow(code));
}

void TestClasses::hiddenClassKeepsItsCode() {
  db().exec("update udeLop set lock = 1 where Malop = ?", {kClass});
  SetConfig("locdulieuloc", "1");
  LoadOptions();
  sql::Recordset classes = catalog::loadClasses(kMajor);
  QCOMPARE(classes.find("Malop", kClass), -1);
  QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::newClassCode(kMajor, "2023", "A", 2, 1));
  const int twin = classes.addRow();
  classes.set(twin, "Malop", kClass);
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveClasses(classes, classes, {twin}, kMajor));
}

/// With the class go its students, so that takes what deleting them takes.
void TestClasses::classNeedsTheGateOfItsStudents() {
  db().exec("delete from udeChiTietHP");
  db().exec("update udeRights set quyen = 15");
  db().exec(
      "insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) select Malop, mahp, 'KD01', 1, 1 from "
      "udeHocBong where Malop = ?",
      {kClass});
  logInAs("GIAOVU1");
  db().exec("update udeLop set KhoaHoso = 1 where Malop = ?", {kClass});
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteClass(kClass));
  db().exec("update udeLop set KhoaHoso = 0 where Malop = ?", {kClass});
  db().exec("update udeRights set quyen = 10 where menukey = 'ql_sv'");
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteClass(kClass));
  db().exec("update udeRights set quyen = 15 where menukey = 'ql_sv'");
  QVERIFY(catalog::usesOfClass(kClass).join(' ').contains("điểm ("));
  catalog::deleteClass(kClass);
  QCOMPARE(db().value("select count(*) from udeHoSoSV where left(mahs, 10) = ?", {kClass}).integer(), 0);
}

void TestClasses::classGoesWholeOrNotAtAll() {
  const auto students = [] {
    return db().value("select count(*) from udeHoSoSV where left(mahs, 10) = ?", {kClass}).integer();
  };
  const qint64 before = students();
  db().exec("delete from udeChiTietHP where left(mahs, 10) = ?", {kClass});
  db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, '0', 1, 100)", {kClass + "02"});
  QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::deleteClass(kClass));
  QCOMPARE(students(), before);
  QVERIFY(!planOf(kClass, catalog::loadClassPlan(kClass)[0].code).isEmpty());

  db().exec("delete from udeChiTietHP where left(mahs, 10) = ?", {kClass});
  db().exec("insert into udeTKBCT (TkbID) select max(ID) from udeTKB where Malop = ?", {kClass});
  const QString other = "1010124A21";
  db().exec("delete from udeKhoaThi");
  db().execMany("insert into udeKhoaThi (Lop, mahp) values (?, '1010001')",
                {{kClass}, {kClass + ',' + other}});
  db().exec("update udeHocBong set Thichung = ? where Malop = ?", {other + ", " + kClass, other});
  catalog::deleteClass(kClass);
  // An exam or a plan in common goes on without the class, and one that was the class's alone ends.
  QCOMPARE(db().value("select min(Lop) + max(Lop) from udeKhoaThi").text(), other + other);
  QCOMPARE(db().value("select max(Thichung) from udeHocBong where Malop = ?", {other}).text(), QString());
  QCOMPARE(students(), 0);
  QCOMPARE(db().value("select count(*) from udeTKBCT where TkbID not in (select ID from udeTKB)").integer(),
           0);
  for (const char* table : {"udeLop", "udeHocBong", "udeTKB"})
    QCOMPARE(db().value(QString("select count(*) from %1 where Malop = ?").arg(table), {kClass}).integer(),
             0);
}

/// Older codes may have a letter for which any other stands in a search.
void TestClasses::aClassCodeIsNoPattern() {
  const QString odd = "1010123_21";
  db().exec("insert into udeLop (Malop, tenLop) values (?, N'Lớp cũ')", {odd});
  const sql::Recordset seen = catalog::loadClasses(kMajor);
  sql::Recordset classes = seen;
  const int row = classes.find("Malop", odd);
  classes.set(row, "khoa", "K99");
  catalog::saveClasses(seen, classes, {row}, kMajor);
  QCOMPARE(count("udeHoSoSV where khoa = 'K99'"), 0);

  db().exec("delete from udeChiTietHP");
  const int students = count("udeHoSoSV"), marks = count("udediem10101");
  QCOMPARE(catalog::usesOfClass(odd), QStringList());
  catalog::deleteClass(odd);
  QCOMPARE(count("udeLop where Malop = ?", {odd}), 0);
  QCOMPARE(count("udeHoSoSV"), students);
  QCOMPARE(count("udediem10101"), marks);
}

void TestClasses::dataMovesToAnotherClass() {
  const QString other = "1010124A21";
  const auto plans = [](const QString& code) {
    return db().value("select count(*) from udeTKB where Malop = ?", {code}).integer();
  };
  const auto all = plans(kClass) + plans(other);
  const qint64 exam = db().insert("insert into udeKhoaThi (Lop) values (?)", {"1010125A21," + kClass});
  const qint64 fee = db().insert("insert into udeMucHP (manganh, sotien) values (?, 100)", {kClass});
  catalog::moveClassData(kClass, other);
  QCOMPARE(plans(kClass), 0);
  QCOMPARE(plans(other), all);
  QCOMPARE(db().value("select Lop from udeKhoaThi where ID = ?", {exam}).text(), "1010125A21," + other);
  QCOMPARE(db().value("select manganh from udeMucHP where ID = ?", {fee}).text(), other);
}

void TestClasses::whatBothClassesPlanIsJoined() {
  const QString other = "1010124A21";
  const auto plan = [](const QString& code, const char* teacher, const char* plan) {
    return db().insert("insert into udeTKB (idcode, mahp, Malop, MaGV) values (?, '1010001', ?, ?)",
                       {plan, code, teacher});
  };
  const auto share = [](qint64 row, const char* teacher, int hours, const char* column) {
    db().exec("insert into udeTKB_GV (makh, MaGV, LT, Cotdiem) values (?, ?, ?, ?)",
              {row, teacher, hours, column});
  };
  const qint64 kept = plan(other, "1030001", "2029111"), joined = plan(kClass, "1030002", "2029111"),
               alone = plan(kClass, "1030002", "2029211");
  share(kept, "1030001", 20, "KD01");
  share(joined, "1030001", 10, "KD01,KD02");
  share(joined, "1030002", 15, "KD03");
  const qint64 lesson = db().insert("insert into udeTKBCT (TkbID) values (?)", {joined});
  const qint64 exam = db().insert("insert into udeKhoaThi (Lop) values (?)", {kClass + ',' + other});

  catalog::moveClassData(kClass, other);
  QCOMPARE(count("udeTKB where Malop = ? and ID in (?, ?, ?)", {other, kept, joined, alone}), 2);
  QStringList shares;
  for (const sql::Row row :
       db().query("select MaGV, LT, Cotdiem from udeTKB_GV where makh = ? order by MaGV", {kept}))
    shares += row.text(0) + ' ' + row.text(1) + ' ' + row.text(2);
  QCOMPARE(shares, (QStringList{"1030001 30 KD01,KD02", "1030002 15 KD03"}));
  QCOMPARE(one("select MaGV from udeTKBCT where ID = ? and TkbID = ?", {lesson, kept}), "1030002");
  QCOMPARE(one("select Lop from udeKhoaThi where ID = ?", {exam}), other);
}

void TestClasses::savingTouchesOnlyWhatChanged() {
  Answers answers;
  udeListLop window("Danh sách lớp", "ql_loplist", {"lo", kClass, "CNTT 23A"});
  grid::Grid& grid = window.grid();
  db().exec("update udeLop set Mota = N'từ máy khác' where left(Malop, 5) = ?", {kMajor});
  const int row = grid.findRow(kClass);
  QVERIFY(grid.editCell(row, "Khoa", "K23"));
  const qint64 statements = db().statementCount();
  window.DoToolBar("save");
  QVERIFY(db().statementCount() - statements < 12);
  QCOMPARE(
      db().value("select count(*) from udeLop where Mota = N'từ máy khác' and left(Malop, 5) = ?", {kMajor}),
      db().value("select count(*) from udeLop where left(Malop, 5) = ?", {kMajor}));
  QCOMPARE(db().value("select count(*) from udeHoSoSV where khoa = 'K23'"),
           db().value("select count(*) from udeHoSoSV where left(mahs, 10) = ?", {kClass}));
}

void TestClasses::savingTakesWhatIsBeingTyped() {
  Answers answers;
  udeListLop window("Danh sách lớp", "ql_loplist", {"lo", kClass, "CNTT 23A"});
  window.show();
  QVERIFY(QTest::qWaitForWindowActive(&window));
  grid::Grid& grid = window.grid();
  grid.setFocus();
  grid.setCurrentCell(grid.findRow(kClass), "tenlop");
  QTest::keyClick(&grid, 'X');
  window.DoToolBar("save");
  QCOMPARE(db().value("select tenLop from udeLop where Malop = ?", {kClass}).text(), QString("X"));
}

void TestClasses::planIsReplacedWhereItIsShown() {
  QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const QString moved = units[0].code, dropped = units[1].code, foreign = "9990001";
  db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 1)", {kClass, foreign});
  db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 20)", {kClass, dropped});
  units[0].terms = {2, 3};
  units[1].terms = {};
  catalog::saveClassPlan(kClass, units, false, catalog::loadClassPlan(kClass));
  QCOMPARE(planOf(kClass, moved), (QStringList{"2:", "3:"}));
  QCOMPARE(planOf(kClass, dropped), QStringList{"20:"});
  QCOMPARE(planOf(kClass, foreign), QStringList{"1:"});
  QCOMPARE(catalog::loadClassPlan(kClass)[0].terms, (QSet<int>{2, 3}));

  catalog::saveClassPlan(kClass, units, true, catalog::loadClassPlan(kClass));
  QCOMPARE(db().value("select count(*) from udeTKB where Malop = ? and mahp = ? and Tuan is null",
                      {kClass, moved}),
           sql::Value(2));
}

void TestClasses::schoolPlanFollowsWhatTheClassStudies() {
  const QList<catalog::PlanUnit> seen = catalog::loadClassPlan(kClass);
  const QString unit = seen[0].code, teacher = "1030009";
  db().exec(
      "update udeTKB set MaGV = ?, NgayBD = '2023-09-04', ngaythi = '2023-12-20', tgThi = '7h30' "
      "where Malop = ? and mahp = ? and Tuan is null",
      {teacher, kClass, unit});
  const auto plansWith = [&](const QSet<int>& terms) {
    QList<catalog::PlanUnit> units = seen;
    units[0].terms = terms;
    catalog::saveClassPlan(kClass, units, true, catalog::loadClassPlan(kClass));
    QStringList rows;
    for (const sql::Row row : db().query(
             "select idcode, MaGV from udeTKB where Malop = ? and mahp = ? and Tuan is null order by idcode",
             {kClass, unit}))
      rows += row.text(0) + ' ' + row.text(1);
    return rows;
  };
  QCOMPARE(plansWith({1, 3}), (QStringList{"2023111 1030009", "2024111 "}));
  QCOMPARE(plansWith({2, 3}), (QStringList{"2023211 1030009", "2024111 "}));
  const sql::Recordset moved = db().query(
      "select w.NgayBD, k.NgayBD, w.NgayKt, k.NgayKt, w.ngaythi, w.tgThi from udeTKB w join udeKehoach k on "
      "k.idcode = w.idcode and isnull(k.MaHocPhan, '') = '' where w.Malop = ? and w.mahp = ? and w.MaGV = ?",
      {kClass, unit, teacher});
  QVERIFY(moved.first().date(0).isValid() && moved.first().date(0) == moved.first().date(1));
  QCOMPARE(moved.first().date(2), moved.first().date(3));
  QCOMPARE(moved.first().text(4) + moved.first().text(5), "");
  db().exec("update udeTKB set idcode = '2023311' where Malop = ? and mahp = ? and idcode = '2023211'",
            {kClass, unit});  // taught in the summer
  QCOMPARE(plansWith({2, 3}), (QStringList{"2023311 1030009", "2024111 "}));
}

void TestClasses::planIsStoredWholeOrNotAtAll() {
  const QList<catalog::PlanUnit> seen = catalog::loadClassPlan(kClass);
  QList<catalog::PlanUnit> units = seen;
  const QStringList before = planOf(kClass, units[0].code);
  units[0].terms = {2, 3};
  db().exec("drop table udeTKB");  // the school's plan is written last
  QVERIFY_THROWS_EXCEPTION(std::exception, catalog::saveClassPlan(kClass, units, true, seen));
  QCOMPARE(planOf(kClass, units[0].code), before);
}

void TestClasses::commonExamReachesTheOtherClasses() {
  const QString other =
      db().value("select min(Malop) from udeLop where Malop <> ? and (ketthuc = 0 or ketthuc is null)",
                 {kClass})
          .text();
  QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const QString unit = units[0].code, exam = kClass + ',' + other;
  db().exec("delete from udeHocBong where Malop = ? and mahp = ?", {other, unit});
  units[0].commonExam = exam;
  catalog::saveClassPlan(kClass, units, false, catalog::loadClassPlan(kClass));
  QCOMPARE(planOf(kClass, unit), QStringList{"1:" + exam});
  QCOMPARE(planOf(other, unit), QStringList{':' + exam});
  QCOMPARE(db().value("select count(*) from udeHocBong where Malop = '' or Malop is null").integer(), 0);

  units[0].commonExam.clear();
  catalog::saveClassPlan(kClass, units, false, catalog::loadClassPlan(kClass));
  QCOMPARE(planOf(kClass, unit), QStringList{"1:"});
  QCOMPARE(planOf(other, unit), QStringList());

  const QStringList most = sql::codesIn(db().query("select top 40 Malop from udeLop"));
  units[0].commonExam = most.join(',');
  catalog::saveClassPlan(kClass, units, false, catalog::loadClassPlan(kClass));
  QCOMPARE(planOf(most.last(), unit).join(' ').section(':', 1).split(','), most);
}

void TestClasses::othersGoOnWithACommonExam() {
  const QString second = "1010124A21", third = "1010125A21",
                exam = QStringList{kClass, second, third}.join(',');
  const QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const QString unit = units[0].code;
  const auto save = [&](const QString& classCode, const QString& together, const QSet<int>& terms) {
    const QList<catalog::PlanUnit> read = catalog::loadClassPlan(classCode);
    QList<catalog::PlanUnit> edited = read;
    edited[0].commonExam = together;
    edited[0].terms = terms;
    catalog::saveClassPlan(classCode, edited, false, read);
  };
  const auto plans = [&] { return planOf(kClass, unit) + planOf(second, unit) + planOf(third, unit); };
  const QString rest = "1:" + second + ',' + third;
  save(kClass, exam, {1});
  save(kClass, {}, {1});
  QCOMPARE(plans(), (QStringList{"1:", rest, rest}));
  save(kClass, exam, {1});
  save(kClass, exam, {});  // it studies the unit no longer
  QCOMPARE(plans(), (QStringList{rest, rest}));
  save(second, {}, {1});
  QCOMPARE(plans(), (QStringList{"1:", "1:"}));

  db().exec("delete from udeHocBong where mahp = ? and Malop in (?, ?)", {unit, second, third});
  save(kClass, exam, {1});
  QCOMPARE(planOf(second, unit), QStringList{':' + exam});
  save(second, {}, {});  // which was in it as a guest
  QCOMPARE(plans(), (QStringList{"1:" + kClass + ',' + third, ':' + kClass + ',' + third}));
  save(kClass, {}, {1});
  QCOMPARE(plans(), QStringList{"1:"});

  const QString later = third + ',' + second;
  save(kClass, kClass + ',' + second, {1});
  save(third, later, {1});  // takes the second one from the first
  QCOMPARE(plans(), (QStringList{"1:", ':' + later, "1:" + later}));
}

/// Whatever clerks of several classes choose, with plans that they read a while ago, and whoever is deleted.
void TestClasses::everybodyInACommonExamHasTheSameList() {
  const QStringList all =
      sql::codesIn(db().query("select Malop from udeLop where Malop like ?", {kMajor + '%'}));
  const QString unit = catalog::loadClassPlan(kClass)[0].code;
  const auto disagreement = [&] {
    QMap<QString, QString> lists;
    QSet<QString> studying;
    for (const sql::Row row :
         db().query("select Malop, lanhb, Thichung from udeHocBong where mahp = ?", {unit})) {
      if (!row.text(2).isEmpty()) lists[row.text(0)] += row.text(2);
      if (row.integer(1) > 0) studying += row.text(0);
    }
    QStringList wrong;
    for (const auto& [classCode, list] : lists.asKeyValueRange()) {
      const QStringList together = list.split(',');
      const auto agrees = [&](const QString& other) { return lists.value(other) == list; };
      if (together.size() < 2 || !together.contains(classCode) || !std::ranges::all_of(together, agrees) ||
          !studying.intersects({together.begin(), together.end()}))
        wrong += classCode + ": " + list;
    }
    return wrong.join("; ");
  };
  QRandomGenerator random(7);
  QHash<QString, QList<catalog::PlanUnit>> opened;
  for (int action = 0; action < 600; ++action) {
    const QString classCode = all[random.bounded(all.size())];
    if (!opened.contains(classCode)) {
      opened[classCode] = catalog::loadClassPlan(classCode);
      continue;
    }
    const QList<catalog::PlanUnit> seen = opened.take(classCode);
    QList<catalog::PlanUnit> edited = seen;
    if (random.bounded(4) > 0) {
      QStringList together{classCode};
      for (const QString& other : all)
        if (other != classCode && random.bounded(2) == 0) together += other;
      edited[0].commonExam = together.size() > 1 ? together.join(',') : QString();
    }
    if (random.bounded(3) == 0) edited[0].terms = QList<QSet<int>>{{}, {2}, {1, 3}}[random.bounded(3)];
    try {
      catalog::saveClassPlan(classCode, edited, false, seen);
    } catch (const Overtaken&) {
    }
    QCOMPARE(disagreement(), "");
  }
  for (const QString& classCode : all) {
    catalog::deleteClassCodes({classCode});
    QCOMPARE(disagreement(), "");
  }
}

void TestClasses::ticksOfATerm() {
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  grid::Grid& plan = window.plan();
  const int row = 2;
  QCOMPARE(plan.rowLevel(1), int(grid::Heading));
  QVERIFY(plan.isChecked(row, "L1"));
  QVERIFY(plan.editCell(row, "L3", "1"));
  QVERIFY(!plan.isChecked(row, "L1"));
  QVERIFY(plan.editCell(1, "L2", "1"));
  QVERIFY(plan.isChecked(row, "L2") && !plan.isChecked(row, "L3"));

  answers.give(false);
  window.DoToolBar("save");
  QCOMPARE(answers.shown, QStringList{"Thêm vào kế hoạch toàn trường."});
  QCOMPARE(planOf(kClass, plan.rowKey(row)), QStringList{"2:"});
  window.DoToolBar("opennam");
  QVERIFY(window.schoolYear().rowCount() > 10);
}

void TestClasses::whatWasStudiedStaysInItsTerm() {
  const QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const catalog::PlanUnit studied = units.first(), ahead = units.last(), early = units[units.size() - 2],
                          running = *std::ranges::find(units, 5, &catalog::PlanUnit::term);
  const QString added = "1020001";
  db().exec("delete from udediem10101 where mahs like ? and mahp = ?", {kClass + '%', running.code});
  db().execMany("update udeNganh_HocPhan set HocKy = ? where manganh = ? and mahp = ?",
                {{3, kMajor, studied.code},
                 {5, kMajor, ahead.code},
                 {6, kMajor, running.code},
                 {4, kMajor, early.code}});
  db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy, stt, tuChon) values (?, ?, 1, 99, ?)",
            {kMajor, added, studied.code});
  // It was put off after its teacher had been planned.
  db().exec("insert into udeTKB (Malop, mahp, idcode, MaGV) values (?, ?, '2024211', '1010010')",
            {kClass, early.code});
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  window.DoToolBar("chuyen");
  QCOMPARE(answers.shown,
           QStringList{"Lớp đang học hoặc đã học những học phần sau nên vẫn giữ học kỳ cũ:\n" + studied.name +
                       '\n' + running.name +
                       "\n\nKhung chương trình xếp những học phần sau vào học kỳ mà lớp đã qua, nên kế hoạch "
                       "của lớp giữ nguyên. Học phần nào lớp đã học hoặc sẽ học thì đánh dấu học kỳ đó:\n" +
                       GetHocPhanInfo(added).name + " + HP thay thế\n" + early.name + " + HP thay thế" +
                       "\n\nNhững học phần sau đổi sang học kỳ của khung chương trình:\n" + ahead.name});
  answers.give(false);
  window.DoToolBar("save");
  const auto plans = [&] {
    return planOf(kClass, studied.code) + planOf(kClass, running.code) + planOf(kClass, ahead.code) +
           planOf(kClass, early.code) + planOf(kClass, added);
  };
  QCOMPARE(plans(), (QStringList{"1:", "5:", "5:", "6:"}));

  const auto planAnew = [&] {
    window.choose({"lo", kClass, "CNTT 23A"});
    window.DoToolBar("chuyen");
    answers.give(false);
    window.DoToolBar("save");
  };
  // In summer: the fourth term is the last one, and has its results.
  db().exec(
      "delete from udediem10101 where mahs like ? and mahp in (select mahp from udeHocBong where Malop "
      "= ? and lanhb = 5)",
      {kClass + '%', kClass});
  db().exec("update udeTKB set MaGV = null, hoanthanh = 0 where Malop = ? and idcode like '20251%'",
            {kClass});
  planAnew();
  QCOMPARE(plans(), (QStringList{"1:", "6:", "5:", "6:"}));

  db().exec("delete from udeHocBong where Malop = ?", {kClass});  // an empty one is filled whole
  planAnew();
  QCOMPARE(plans(), (QStringList{"3:", "6:", "5:", "4:", "1:"}));
}

void TestClasses::newCodesOfACurriculumStayOutOfPastTerms() {
  const QString studied = "1010001", renewed = "1020001";
  db().exec("delete from udeNganh_HocPhan where manganh = ? and HocKy < 6 and mahp <> ?", {kMajor, studied});
  db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy) values (?, ?, 1)", {kMajor, renewed});
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  grid::Grid& plan = window.plan();
  QVERIFY(plan.editCell(plan.findRow(studied), "L1", ""));  // as who begins the plan anew
  window.DoToolBar("chuyen");
  QVERIFY(plan.isChecked(plan.findRow(studied), "L1"));
  QVERIFY(!plan.isChecked(plan.findRow(renewed), "L1"));
  QVERIFY(answers.shown.join('\n').endsWith('\n' + GetHocPhanInfo(renewed).name));

  // Nor does one come into a later term that the class has there under its former code.
  const QString former = "1010016", ahead = "1020002";
  db().exec("update udeHocPhan set TenHP = N'Hóa  học' where mahp = ?", {former});
  db().exec("update udeHocPhan set TenHP = N'Hoá học' where mahp = ?", {ahead});
  db().exec("update udeNganh_HocPhan set mahp = ? where manganh = ? and mahp = ?", {ahead, kMajor, former});
  udeHocBong later({"lo", kClass, "CNTT 23A"});
  later.DoToolBar("chuyen");
  QVERIFY(!later.plan().isChecked(later.plan().findRow(ahead), "L6"));
  QVERIFY(answers.shown.last().contains("theo mã cũ, nên mã mới không vào kế hoạch của lớp:\nHoá học"));
}

void TestClasses::termsThatAreOverKeepTheirAverages_data() {
  QTest::addColumn<QString>("unit");
  QTest::addColumn<QString>("into");
  QTest::addColumn<QString>("before");
  QTest::addColumn<bool>("asks");
  const QString taught = "insert into udeTKB (Malop, mahp, idcode, MaGV) values ('" + kClass +
                         "', '1010016', '2023111', '1010010')",
                unmarked = "delete from udediem10101 where mahp = '1010001'", nothing;
  const auto add = [](const char* name, const char* unit, const char* into, const QString& before,
                      bool asks) { QTest::newRow(name) << unit << into << before << asks; };
  add("not studied yet", "1010016", "L1", nothing, true);
  add("studied now, with marks of tests", "1010012", "L1", nothing, true);
  add("from an open term into one that is over", "1010001", "L2", unmarked, true);
  add("taught in that term", "1010016", "L1", taught, false);
  add("into a term with another open unit", "1010016", "L1", unmarked, false);
  add("into the present term", "1010016", "L5", nothing, false);
  add("with exam marks from another term", "1010001", "L2", nothing, false);
}

void TestClasses::termsThatAreOverKeepTheirAverages() {
  QFETCH(const QString, unit);
  QFETCH(const QString, into);
  QFETCH(const QString, before);
  QFETCH(const bool, asks);
  if (!before.isEmpty()) db().exec(before);
  const QStringList plan = planOf(kClass, unit);
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  QVERIFY(window.plan().editCell(window.plan().findRow(unit), into, "1"));
  answers.give(false);  // to whether the school's plan follows
  if (asks) answers.give(false);
  window.DoToolBar("save");
  QCOMPARE(answers.shown.size(), asks ? 2 : 1);
  QCOMPARE(answers.shown.last().contains('\n' + GetHocPhanInfo(unit).name), asks);
  QCOMPARE(planOf(kClass, unit) == plan, asks);
  QCOMPARE(window.hasChanges(), asks);
}

/// His class's plan and the school's differ in another one, which is taught.
void TestClasses::whoCorrectsAUnitMovesNoOther() {
  const QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const QString corrected = units[0].code, other = units[1].code;
  db().exec("update udeHocBong set lanhb = 6 where Malop = ? and mahp = ?", {kClass, other});
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  QVERIFY(window.plan().editCell(window.plan().findRow(corrected), "L6", "1"));
  answers.give(true);
  window.DoToolBar("save");
  const auto planned = [](const QString& unit) {
    return sql::textsIn(db().query("select idcode from udeTKB where Tuan is null and Malop = ? and mahp = ?",
                                   {kClass, unit}));
  };
  QCOMPARE(planned(corrected), QStringList{"2025211"});
  QCOMPARE(planned(other), QStringList{"2023111"});
  QVERIFY2(answers.shown.last().contains(": " + units[1].name), qPrintable(answers.shown.last()));
}

void TestClasses::aSlipInThePlanCostsNoExam() {
  const QList<catalog::PlanUnit> units = catalog::loadClassPlan(kClass);
  const catalog::PlanUnit unit = *std::ranges::find(units, 5, &catalog::PlanUnit::term);
  const auto planned = [&] {
    return one(
        "select idcode + ' ' + isnull(tgThi, '') from udeTKB where Tuan is null and Malop = ? and mahp = ?",
        {kClass, unit.code});
  };
  db().exec("update udeTKB set tgThi = '7h30' where Malop = ? and mahp = ?", {kClass, unit.code});
  const QString before = planned();
  Answers answers;
  udeHocBong window({"lo", kClass, "CNTT 23A"});
  const auto save = [&](const char* term, bool intoSchoolPlan) {
    QVERIFY(window.plan().editCell(window.plan().findRow(unit.code), term, "1"));
    answers.give(intoSchoolPlan);
    window.DoToolBar("save");
  };
  save("L6", false);
  QVERIFY2(answers.shown.last().endsWith(": " + unit.name), qPrintable(answers.shown.last()));
  save("L5", true);
  QCOMPARE(answers.shown.last(), "Thêm vào kế hoạch toàn trường.");
  QCOMPARE(planned(), before);
  save("L6", true);
  QCOMPARE(planned(), "2025211 ");
}

void TestClasses::schoolYearShowsTheExams() {
  const catalog::PlannedUnit before = catalog::schoolYearPlan(kClass, {}).constFirst();
  db().exec("delete from udeKhoaThi where Lop like ?", {'%' + kClass + '%'});
  db().exec("insert into udeKhoaThi (Lop, mahp, ngaythi, ThoiGianThi) values (?, ?, ?, N'90 phút')",
            {"1010123B21," + kClass, before.unit, QDate(2024, 1, 15)});
  db().exec("insert into udeKhoaThi (Lop, mahp) values (?, ?)", {kClass, before.unit});  // a retake to come
  const catalog::PlannedUnit unit = catalog::schoolYearPlan(kClass, {}).constFirst();
  QVERIFY(unit.examIsSet);
  QCOMPARE(unit.examDate, QDate(2024, 1, 15));
  QCOMPARE(unit.examTime, QString("90 phút"));
}

void TestClasses::scopesNarrowClassesAndTheirPlans() {
  logInAs("KHOA2025");
  const auto isOwn = [](const QString& classCode) { return classCode.mid(5, 2) == "25"; };
  const sql::Recordset classes = catalog::loadClasses(kMajor);
  QVERIFY(!classes.isEmpty());
  for (const sql::Row one : classes) QVERIFY(isOwn(one.text("Malop")));
  const QList<catalog::PlannedUnit> plan = catalog::schoolYearPlan("1", {});  // the root of the tree
  QVERIFY(!plan.isEmpty());
  for (const catalog::PlannedUnit& unit : plan) QVERIFY(isOwn(unit.classCode));
}

void TestClasses::unitListFollowsTheUser_data() {
  QTest::addColumn<QString>("account");
  QTest::addColumn<bool>("seesAll");
  QTest::addColumn<bool>("seesGraduation");
  QTest::newRow("administrator") << "ADMIN" << true << true;
  QTest::newRow("whole school") << "DAOTAO" << true << true;
  QTest::newRow("own faculty") << "GIAOVU1" << true << true;
  QTest::newRow("other faculty") << "GIAOVU2" << false << false;
  QTest::newRow("a cohort's clerk") << "KHOA2025" << true << false;
}

void TestClasses::unitListFollowsTheUser() {
  QFETCH(const QString, account);
  QFETCH(const bool, seesAll);
  QFETCH(const bool, seesGraduation);
  // It narrows the list to the faculties of a scope, if that names any.
  db().exec(
      "insert into udeRights (mahs, menukey, quyen) select mahs, 'nhapdiemKHOA', 1 from udeHosoGV where "
      "accountRight in ('9999', '2025')");
  logInAs(account);
  const ui::ComboItems items = LoadHocPhanLop(kClass, {.graduation = true});
  const qint64 planned = db().value("select count(*) from udeHocBong where Malop = ?", {kClass}).integer();
  const auto units = std::ranges::count_if(items, [](const ui::ComboItem& item) {
    return item.number != 0 && unitInKey(item.key).size() == 7 && item.level == 0;
  });
  QCOMPARE(units >= planned, seesAll);
  QCOMPARE(!items.isEmpty() && items.last().key == "TN", seesGraduation);
}

void TestClasses::teacherOfASubstituteIsOfferedIt() {
  logInAs("GV10103");
  const QString main = catalog::loadClassPlan(kClass).constFirst().code, substitute = "1020001";
  db().exec("update udeNganh_HocPhan set tuChon = ? where manganh = ? and mahp = ?",
            {substitute, kMajor, main});
  db().exec("delete from udeTKB_GV where MaGV = ?", {gMaHs});
  const qint64 plan = db().insert("insert into udeTKB (Malop, mahp) values (?, ?)", {kClass, substitute});
  db().exec("insert into udeTKB_GV (makh, MaGV) values (?, ?)", {plan, gMaHs});
  const ui::ComboItems items = LoadHocPhanLop(kClass);
  QCOMPARE(items.size(), 1);
  QCOMPARE(unitInKey(items[0].key), substitute);
}

QTEST_MAIN(TestClasses)
#include "tst_classes.moc"
