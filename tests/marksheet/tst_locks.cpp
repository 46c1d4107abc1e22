#include <QCheckBox>
#include <QTemporaryDir>
#include <QtTest>

#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/grades/entry/markstore.h"
#include "rules/marksheet/testcolumns.h"
#include "system/machine.h"
#include "taught.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/marksheet/columnlockwindow.h"
#include "windows/marksheet/lockplanwindow.h"

namespace {

/// "KD01/1=1": column, study and state of each stored row.
QString locksOf(const Taught& taught) {
  QStringList locks;
  for (const sql::Row row :
       db().query("select MaDiem, Loai, lock from udeDiemLock where Malop = ? and mahp = ?",
                  {taught.classCode, taught.unit}))
    locks += row.text(0) + '/' + row.text(1) + '=' + row.text(2);
  locks.sort();
  return locks.join(' ');
}

bool mayEnter(const Taught& taught, const char* column) {
  logInAs(taught.account);
  QStringList refused;
  grades::storeMarks({grades::kMarkSheetCommand, taught.unit, taught.classCode},
                     {{taught.students[0], column, 5}}, {.refused = &refused});
  logInAs("DAOTAO");
  return refused.isEmpty();
}

}  // namespace

class Locks : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;

  /// The plan of one assignment, which stands in row 3.
  static void narrow(udeKeHoach_Diem& plan, const Taught& taught) {
    plan.findChildren<ui::ComboList*>().last()->selectKey(taught.unit);
    plan.DoToolBar("open1");
    QCOMPARE(plan.grid().text(3, "magv"), taught.teacher);
  }

 private slots:
  void initTestCase() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
  }
  void init() { useSmallSchool(); }

  void aTeacherLocksButDoesNotUnlock() {
    const Taught taught;
    logInAs(taught.account);
    udeDiemNhap_KhoaCot window(nullptr);
    window.choose(taught.classCode, taught.unit);
    grid::Grid& grid = window.grid();
    const int test = grid.findRow("KDZZ0"), all = grid.rowCount();
    grid.editCell(test, "lan1Khoa", "1");
    for (const char* tick : {"1", "0"}) grid.editCell(all, "lan2Khoa", tick);
    window.save();
    QCOMPARE(locksOf(taught), "KDZZ0/1=1");
    QVERIFY(!grid.editCell(test, "lan1Khoa", "0"));
    QVERIFY_THROWS_EXCEPTION(Refusal, marksheet::saveLocks({{taught.classCode, taught.unit, "KDZZ0"}}));
    grid.editCell(all, "lan2Khoa", "1");
    grab(window, "columnlocks");
    window.save();
    QCOMPARE(locksOf(taught).count("/2=1"), all - 1);
    QVERIFY(!mayEnter(taught, "KDZZ0"));
  }

  void aNewTestHasNoneOfTheLocksOfTheLastOne() {
    const Taught taught;
    taught.lock("KDZZ0");
    const grades::MarkEntry entry{grades::kMarkSheetCommand, taught.unit, taught.classCode};
    marksheet::XoaCotKiemTra(entry, "KDZZ0");
    marksheet::ThemCotKiemTra(entry, {1, "HS1"});
    QVERIFY(mayEnter(taught, "KDZZ0"));
  }

  /// He has cancelled here, or studies it again there.
  void aDeletedTestTakesNoMarkThatSomebodyGotElsewhere() {
    const Taught taught;
    const grades::MarkEntry here{grades::kMarkSheetCommand, taught.unit, taught.unit + "2598"},
        there{grades::kMarkSheetCommand, taught.unit, taught.unit + "2599"};
    for (const grades::MarkEntry& group : {here, there}) {
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group.owner});
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)",
                {group.owner, taught.students[0]});
      marksheet::ThemCotKiemTra(group, {1, "HS1"});
    }
    db().exec("update udeLopHocPhanCT set Huy = 1 where malopHP = ?", {here.owner});
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {here.owner, taught.students[1]});
    grades::storeMarks(there, {{taught.students[0], "KDZZ0", 7}});
    grades::storeMarks(here, {{taught.students[1], "KDZZ0", 7}});
    marksheet::XoaCotKiemTra(here, "KDZZ0");
    QVERIFY2(taught.stored(0).contains("KDZZ0=7"), qPrintable(taught.stored(0)));
    QCOMPARE(taught.stored(1), "");
    db().exec("update udeLopHocPhanCT set hoclai = 1 where malopHP = ?", {there.owner});
    marksheet::XoaCotKiemTra({grades::kMarkSheetCommand, taught.unit, taught.classCode}, "KDZZ0");
    QVERIFY2(taught.stored(0).contains("KDZZ0=7"), qPrintable(taught.stored(0)));
  }

  void thePlanSharesItsLocksWithTheOtherWindows() {
    const Taught taught;
    taught.lock("HS1KDZZ0");
    db().exec("update udeTKB_GV set Ghichu = 'note'");
    logInAs("DAOTAO");
    udeKeHoach_Diem plan({.code = taught.classCode});
    narrow(plan, taught);
    QVERIFY(plan.grid().isChecked(3, "KDZZ0"));
    plan.grid().editCell(3, "KDZZ0", "0");
    plan.grid().editCell(2, "KD01", "1");
    plan.findChildren<QCheckBox*>().last()->setChecked(true);  // without reading anew
    plan.DoToolBar("save");
    QCOMPARE(locksOf(taught), "KD01/1=1 KDZZ0/1=0");
    QVERIFY(mayEnter(taught, "KDZZ0") && !mayEnter(taught, "KD01"));

    plan.grid().editCell(1, "Chon", "1");
    plan.DoToolBar("save");
    QCOMPARE(locksOf(taught).count("/2=1"), 8);
    QVERIFY(mayEnter(taught, "KD02"));
    QCOMPARE(db().value("select count(*) from udeTKB_GV where Ghichu <> 'note'").integer(), 0);
    plan.choose({.code = "101"});
    plan.findChildren<ui::ComboList*>().last()->setCurrentIndex(0);
    plan.DoToolBar("open");
    plan.resize(1120, 560);
    grab(plan, "lockplan");
  }

  void whoeverOpensAColumnGivesItBackToItsTeacher() {
    const Taught taught;
    const auto columnsOf = [&](const QString& teacher) {
      return LookupValue(
          "Cotdiem", "udeTKB_GV",
          "MaGV = ? and makh = (select ID from udeTKB where Tuan is null and Malop = ? and mahp = ?)",
          {teacher, taught.classCode, taught.unit});
    };
    db().exec("delete from udeTKB_GV where MaGV <> ?", {taught.teacher});
    db().exec(
        "insert into udeTKB_GV (makh, MaGV, Cotdiem) select ID, '1019999', 'KD98' from udeTKB where Tuan is "
        "null and Malop = ? and mahp = ?",
        {taught.classCode, taught.unit});
    const QString before = columnsOf(taught.teacher);
    logInAs("DAOTAO");
    udeKeHoach_Diem plan({.code = taught.classCode});
    narrow(plan, taught);
    plan.grid().editCell(2, "KD01", "1");
    plan.DoToolBar("save");
    QVERIFY(!columnsOf(taught.teacher).contains("KD01") && !mayEnter(taught, "KD01"));

    marksheet::saveLocks({{taught.classCode, taught.unit, "KD01"}});  // as the sheet's strip does
    QCOMPARE(columnsOf(taught.teacher) + columnsOf("1019999"), before + "KD98");
    QVERIFY(mayEnter(taught, "KD01"));

    // Older versions struck locked columns out.
    taught.lock("KD01");
    db().exec("update udeTKB_GV set Cotdiem = 'KD98'");
    marksheet::saveLocks({{taught.classCode, taught.unit, "KD01"}});
    QCOMPARE(columnsOf(taught.teacher) + ' ' + columnsOf("1019999"), "KD98,KD01 KD98");
  }

  void teachersCanHaveLocksOfTheirOwn() {
    const Taught taught;
    SetConfig("quyennhapdiemmotmon", "1");
    marksheet::saveLocks(
        {{taught.classCode, taught.unit, "KD01", "1019999", grades::Study::First, true},
         {taught.classCode, taught.unit, "KD02", taught.teacher, grades::Study::First, true}});
    QVERIFY(mayEnter(taught, "KD01") && !mayEnter(taught, "KD02"));
  }

  void whatWasLockedForAllStaysSoTeacherByTeacher() {
    const Taught taught;
    taught.lock("KD01");
    SetConfig("quyennhapdiemmotmon", "1");
    QVERIFY(!mayEnter(taught, "KD01"));
    udeKeHoach_Diem plan({.code = taught.classCode});
    narrow(plan, taught);
    QVERIFY(plan.grid().isChecked(3, "KD01"));
    plan.grid().editCell(3, "KD01", "0");
    plan.DoToolBar("save");
    QVERIFY(mayEnter(taught, "KD01"));
    const grades::ClosedColumns closed({taught.classCode});
    QVERIFY(closed.IsDiemLocked(taught.classCode, taught.unit, "KD01", "1019999", grades::Study::First));
  }

  void conductLocksKeepWhatOthersSet() {
    const Taught taught;
    db().exec("delete from udeLockRL");
    logInAs("GIAOVU1");
    udeKeHoach_Diem plan({});
    plan.DoToolBar("openrl");
    grid::Grid& grid = plan.grid();
    db().exec("insert into udeLockRL (Malop, ListHK, Ghichu) values (?, ',TN,', 'note')", {taught.classCode});
    grid.editCell(2, "RL2", "1");  // the first major
    plan.resize(1120, 560);
    grab(plan, "conductlocks");
    plan.DoToolBar("save");
    QCOMPARE(LookupValue("ListHK", "udeLockRL", "Malop = ? and Ghichu = 'note'", {taught.classCode}),
             "2,TN,");
    QCOMPARE(db().value("select count(*) from udeLockRL where Malop not like '10101%'").integer(), 0);
    grid.editCell(2, "RL2", "1");
    grid.editCell(2, "RL2", "0");
    plan.DoToolBar("save");
    QCOMPARE(db().value("select count(*) from udeLockRL").integer(), 1);
    QVERIFY_THROWS_EXCEPTION(Refusal, marksheet::saveConductLocks({{"1020125A33", "1", true}}));
  }
};

QTEST_MAIN(Locks)
#include "tst_locks.moc"
