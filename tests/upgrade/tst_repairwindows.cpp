#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/base/commands.h"
#include "windows/upgrade/markupdate.h"
#include "windows/upgrade/resultupdate.h"
#include "windows/upgrade/timetabledeletion.h"

class TestRepairWindows : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { sys::setAppFolder(folder_.path()); }
  void init() { useSmallSchool(); }
  void recomputesTheTickedUnits();
  void graduatesStayUnlessTheUserSaysOtherwise();
  void onlineEntriesAreOfferedUntilAllRan();
  void curriculumNeedsAMajorOrClass();
  void repairsAskWithTheNumberOfRows();
  void resultsOfAClass();
  void timetableOfAClass();

 private:
  const QTemporaryDir folder_;
};

namespace {

const TreeChoice kClass{"lo", "1010125A21", "CNTT 25A"};

}  // namespace

void TestRepairWindows::recomputesTheTickedUnits() {
  Answers answers;
  udeCapNhat window(kClass);
  window.choosePlan(db().value("select max(idcode) from udeTKB where Malop = ?", {kClass.code}).text());
  window.DoToolBar("xem");
  grid::Grid& grid = window.candidates();
  QVERIFY(grid.rowCount() > 4);

  window.DoToolBar("bochon");
  grid.editCell(1, "Loai", "1");  // a heading takes its group along, and no other
  QVERIFY(grid.isChecked(2, "Loai"));
  QVERIFY(!grid.isChecked(4, "Loai"));

  answers.give(true);
  window.DoToolBar("capnhat");
  QVERIFY2(answers.shown.last().contains("1 lớp, 1 học phần của lớp"), qPrintable(answers.shown.last()));
  QVERIFY(grid.cellBack(2, "HP") != grid.cellBack(4, "HP"));
  QCOMPARE(GetConfig("NgayCapNhatMoiNhat"), QString());
  QVERIFY(!window.hasChanges());
}

void TestRepairWindows::graduatesStayUnlessTheUserSaysOtherwise() {
  const QString code = "1010124A21";
  db().exec("update udeTKB set hoanthanh = 0 where Malop = ?", {code});
  Answers answers;
  udeCapNhat window({"lo", code, "CNTT 24A"});
  window.choose(udeCapNhat::List::Curriculum);
  window.DoToolBar("xem");
  const auto computedAfter = [&](const QVariant& answer) {
    const QString marks = "udediem10101 where lan = 100 and len(mahp) = 7 and mahs between ? and ?";
    const sql::Params five{code + "01", code + "05"};
    db().exec("update udediem10101 set diem = 0.5 from " + marks, five);
    answers.give(answer);
    window.DoToolBar("capnhat");
    QStringList students;
    for (const sql::Row row :
         db().query("select distinct right(mahs, 1) from " + marks + " and diem <> 0.5 order by 1", five))
      students += row.text(0);
    return students.join(' ');
  };
  QCOMPARE(computedAfter(true), "1 2 3 4 5");
  QVERIFY(answers.shown.contains("Chắc chắn cập nhật lại điểm theo lựa chọn trên lưới dữ liệu"));

  db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs in (?, ?)",
            {code + "01", code + "02"});
  db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD03' where mahs = ?", {code + "03"});
  db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Không đạt'), (?, N'Khá')",
            {code + "02", code + "04"});
  QCOMPARE(computedAfter(false), "2 3 5");
  QVERIFY2(answers.shown.at(answers.shown.size() - 2).contains("2 người đã tốt nghiệp"),
           qPrintable(answers.shown.join('\n')));
  QCOMPARE(computedAfter({}), "");
  QCOMPARE(computedAfter(true), "1 2 3 4 5");
}

void TestRepairWindows::onlineEntriesAreOfferedUntilAllRan() {
  db().exec(
      "update udeTKB_GV set NgayNhapDiem = '01/11/2025 10:00:00' where makh in (select top 3 ID from udeTKB "
      "where Malop = ? order by ID)",
      {kClass.code});
  Answers answers;
  udeCapNhat window({});
  window.showOnlineEntries();
  grid::Grid& grid = window.candidates();
  QCOMPARE(grid.rowCount(), 6);

  grid.editCell(2, "Loai", "0");
  answers.give(true);
  window.DoToolBar("capnhat");
  QCOMPARE(GetConfig("NgayCapNhatMoiNhat"), QString());

  db().exec("update udeTKB_GV set NgayNhapDiem = N'chiều qua' where ID = (select max(ID) from udeTKB_GV)");
  const QScopedValueRollback before(gListChoice);
  for (const QStringList& others : {QStringList{"LT", "HT"}, {"LD02"}}) {
    gListChoice.recordKinds = others;  // than those who study
    window.DoToolBar("xem");
    answers.give(true);
    window.DoToolBar("capnhat");
    QCOMPARE(GetConfig("NgayCapNhatMoiNhat"), QString());
  }

  gListChoice.recordKinds = {"LD02", "HT"};
  window.DoToolBar("xem");  // it stays without a tick, and holds nothing up
  answers.give(true);
  window.DoToolBar("capnhat");
  QVERIFY(DateFromText(GetConfig("NgayCapNhatMoiNhat")).isValid());
  window.DoToolBar("xem");
  QCOMPARE(grid.rowCount(), 2);
}

void TestRepairWindows::curriculumNeedsAMajorOrClass() {
  Answers answers;
  udeCapNhat window({"ko", "101", "Khoa CNTT"});
  window.choose(udeCapNhat::List::Curriculum);
  answers.expectError("Chọn một ngành hoặc một lớp trên cây tổ chức");
  window.DoToolBar("xem");
}

void TestRepairWindows::repairsAskWithTheNumberOfRows() {
  db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values ('', '1010001', 'KD01', 1, 5)");
  Answers answers;
  udeCapNhat window(kClass);
  answers.give(true);  // a backup, which lies beside the program's settings while no folder is chosen
  answers.give(false);
  window.DoToolBar("xoarac");
  QVERIFY2(answers.shown.last().contains("Sẽ xóa 1 dòng"), qPrintable(answers.shown.last()));
  QCOMPARE(QDir(folder_.path()).entryList({"*.bak"}).size(), 1);

  const QString chosen = folder_.filePath("backups");
  iniFile().write("Option", "pathbackup", chosen);
  answers.give(true);
  answers.give(true);
  window.DoToolBar("xoarac");
  QCOMPARE(QDir(chosen).entryList({"*.bak"}).size(), 1);
  QCOMPARE(db().value("select count(*) from udediem10101 where mahs = ''").integer(), 0);

  logInAs("DAOTAO");
  udeCapNhat other(kClass);
  other.DoToolBar("xoarac");  // only ADMIN has it, so nothing is asked
}

void TestRepairWindows::resultsOfAClass() {
  Answers answers;
  udeUpdate window(kClass);
  answers.expectError("Phải chọn học kỳ cập nhật");
  window.DoToolBar("capnhat");

  db().exec("delete from udediem10101 where mahp = 'KQNH'");
  const auto results = [] {
    return db().value("select count(*) from udediem10101 where mahp = 'KQNH' and lan = 1").integer();
  };
  window.periods().selectText("Năm thứ 1");
  answers.give(true);
  window.DoToolBar("capnhat");
  QVERIFY(answers.shown.contains("Chắc chắn cập nhật lại: Năm thứ 1 của CNTT 25A"));
  QVERIFY(answers.shown.last().contains("- CĐ CNTT"));  // its year isn't over
  QCOMPARE(results(), 0);

  udeUpdate older({"lo", "1010124A21", "CNTT 24A"});
  older.periods().selectText("Năm thứ 1");
  answers.give(true);
  older.DoToolBar("capnhat");
  QVERIFY(results() > 5);
}

void TestRepairWindows::timetableOfAClass() {
  Answers answers;
  ChiNhanh window({"lo", "1010124A21", "CNTT 24A"});
  window.units().selectText("Tất cả");
  answers.expectError("Chọn một lớp trên cây tổ chức.");
  window.DoToolBar("doc");
  window.choose(kClass);  // the command is given again; what was chosen for the other class doesn't count
  answers.expectError("Kiểm tra tên lớp và tên môn học.");
  window.DoToolBar("xoa");
  db().exec("insert into udeTKB (idcode, mahp, Malop, Tuan) values ('20251', '1010001', ?, 3)",
            {kClass.code});
  window.units().selectText("Tất cả");
  answers.give(true);
  window.DoToolBar("xoa");
  QCOMPARE(
      db().value("select count(*) from udeTKB where Malop = ? and Tuan is not null", {kClass.code}).integer(),
      0);
  QVERIFY(db().value("select count(*) from udeTKB where Malop = ?", {kClass.code}).integer() > 0);
}

QTEST_MAIN(TestRepairWindows)
#include "tst_repairwindows.moc"
