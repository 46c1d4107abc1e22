#include <QTest>

#include "grid/listing.h"
#include "rules/catalog/lessons.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/takers.h"
#include "rules/common/session.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/importing.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "windows/catalog/commands.h"
#include "windows/catalog/groupmembers.h"
#include "windows/catalog/participationreport.h"
#include "windows/catalog/plannedlessons.h"
#include "windows/catalog/studygrouplist.h"

using catalog::LessonPlan;

namespace {

const QString kClass = "1010123A21", kUnit = "1010001", kOtherFacultysUnit = "1030001";

/// Makes the plan these lessons: title and hours.
void give(const LessonPlan& plan, const QList<std::pair<const char*, int>>& lessons) {
  sql::Recordset stored = catalog::loadLessons(plan);
  Lines lines;
  for (const auto& [title, hours] : lessons) {
    lines += stored.addRow();
    stored.set(lines.last(), "TieuDe", title);
    stored.set(lines.last(), "SotietLT", hours);
  }
  catalog::saveLessons(stored, lines, plan);
}

}  // namespace

class TestStudyGroups : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice{.kind = "lo", .code = kClass, .name = "CNTT 23A"}; };
  }

  void newGroupWithMembers();
  void theListHasWhateverGroupsRun();
  void movingTakesAllPayments();
  void payersStay();
  void registeringNeedsItsRight();
  void whoseClassHasTheUnitUnderAnotherCodeIsNamed();
  void ofAClassOnlyWhoTakesGeneralEducationComes();
  void lessonsAreStoredAsShown();
  void templateIsTakenWholeOrNotAtAll();
  void copiedLessonsAreTaughtByWhoeverHasTheClass();
};

void TestStudyGroups::newGroupWithMembers() {
  Answers answers;
  udeListLopHP window;
  for (ui::ComboList* box : window.findChildren<ui::ComboList*>())
    if (std::ranges::any_of(box->items(), [](auto& item) { return item.key == kOtherFacultysUnit; }))
      QVERIFY(box->selectKey(kUnit));
  window.DoToolBar("new");
  grid::Grid& groups = window.grid();
  const int row = groups.currentRow();
  const QString code = groups.text(row, "malopHP");
  QVERIFY(groups.editCell(row, "tenlop", "Học lại tối"));
  QVERIFY(groups.editCell(row, "lephi", "450000"));
  window.DoToolBar("save");
  window.DoToolBar("xem");
  QVERIFY(groups.findRow(code));
  QCOMPARE(GetLopHPInfo(code), QString("Học lại tối"));

  const int studying =
      int(count("udeHoSoSV where left(mahs, 10) = ? and (luu = 0 or luu is null)", {kClass}));
  QCOMPARE(catalog::Nhom_DangKy_Lop(code, kClass).members, studying);
  QCOMPARE(catalog::Nhom_DangKy_Lop(code, kClass).members, 0);

  const QString second = catalog::newGroupCode(kUnit, 2000 + code.mid(kUnit.size(), 2).toInt());
  db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, 'B', '2025111')", {second});
  const QStringList both = catalog::Nhom_DangKy(second, {kClass + "01"}).alsoInOthers;
  QCOMPARE(both, QStringList{GetHoSoSV(kClass + "01").name + ": Học lại tối"});
  catalog::Nhom_XoaDangKy(second, {kClass + "01"});

  const qint64 before = db().statementCount();
  Nhom_QuaTrinh members({.kind = "nh", .code = code, .name = "Học lại tối"});
  QVERIFY(db().statementCount() - before < 20);
  QCOMPARE(members.grid().rowCount(), studying);
  QVERIFY(members.grid().editCell(1, "quatrinh", "Chăm"));
  members.grid().setCurrentCell(1, "quatrinh");
  members.DoToolBar("copy");
  QCOMPARE(count("udeLopHocPhanCT where malopHP = ? and quatrinh = N'Chăm'", {code}), studying);

  // Who has cancelled is left out here until the box says otherwise, and always in the group's other lists.
  QVERIFY(members.grid().editCell(1, "huy", "1"));
  members.DoToolBar("refresh");
  QCOMPARE(grid::shownRows(members.grid()).size(), studying - 1);
  members.findChild<QCheckBox*>()->setChecked(false);
  QCOMPARE(grid::shownRows(members.grid()).size(), studying);
  QCOMPARE(listStudents(code).size(), studying - 1);

  gListChoice.recordKinds = {"LT"};
  QCOMPARE(catalog::loadMembers(code).size(), 0);
  gListChoice = {};

  Nhom_TK report({.kind = "nh", .code = code, .name = "Học lại tối"});
  const grid::Grid& students = report.grid();
  QCOMPARE(students.text(students.rowCount(), "hoc" + code), QString::number(studying - 1));
}

/// The autumn's go on until summer, and those that were made since New Year begin beside them.
void TestStudyGroups::theListHasWhateverGroupsRun() {
  db().exec("delete from udeLopHocPhan");
  for (const char* year : {"24", "25", "26"})
    db().exec("insert into udeLopHocPhan (malopHP) values (?)", {kUnit + year + "01"});
  const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
  const struct {
    QDate day;
    const char* years;
  } days[] = {
      {{2025, 12, 30}, "25"}, {{2026, 1, 2}, "25 26"}, {{2026, 7, 31}, "25 26"}, {{2026, 8, 1}, "26"}};
  for (const auto& [day, years] : days) {
    sys::setToday(day);
    udeListLopHP window;
    QStringList listed;
    for (int row = 1; row <= window.grid().rowCount(); ++row) listed += window.grid().rowKey(row).mid(7, 2);
    QCOMPARE(listed.join(' '), years);
  }
}

void TestStudyGroups::movingTakesAllPayments() {
  const sql::Recordset groups = db().query("select top 2 malopHP from udeLopHocPhan order by ID");
  const QString from = groups.row(0).text(0), to = groups.row(1).text(0), student = kClass + "01";
  catalog::Nhom_DangKy(from, {student});
  catalog::Nhom_XoaDangKy(to, {student});
  for (const int amount : {100, 200})
    db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, ?, 1, ?)",
              {student, from, amount});
  QCOMPARE(catalog::moveMembers(from, to, {student}), QStringList());
  QCOMPARE(count("udeLopHocPhanCT where malopHP = ? and mahs = ?", {to, student}), 1);
  QCOMPARE(count("udeLopHocPhanCT where malopHP = ? and mahs = ?", {from, student}), 0);
  QCOMPARE(
      db().value("select sum(sotien) from udeChiTietHP where Khoan = ? and mahs = ?", {to, student}).number(),
      300);
  QCOMPARE(count("udeQTHT where mahs = ? and noidunghoc in (N'Chuyển Nhóm', N'Chuyển lệ phí')", {student}),
           2);

  Answers answers;
  Nhom_QuaTrinh window({.kind = "nh", .code = to});
  window.grid().setCurrentCell(window.grid().findRow(student), "hoten");
  answers.giveDialog([&](QDialog& dialog) { return dialog.findChild<ui::ComboList*>()->selectKey(from); });
  answers.give(true);
  answers.give(false);  // he has finished the unit, and keeps his marks
  window.DoToolBar("chuyen");
  QCOMPARE(count("udeLopHocPhanCT where malopHP = ? and mahs = ?", {from, student}), 1);
  QVERIFY(window.grid().rowCount() > 0 && window.grid().currentRow() == 0);  // nobody takes his place
}

void TestStudyGroups::payersStay() {
  const QString group = db().value("select min(malopHP) from udeLopHocPhan").text();
  const QString payer = kClass + "01", other = kClass + "02";
  catalog::Nhom_DangKy(group, {payer, other});
  db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, ?, 1, 100)", {payer, group});
  QCOMPARE(catalog::Nhom_XoaDangKy(group, {payer, other}), QStringList{payer});
  QCOMPARE(count("udeLopHocPhanCT where malopHP = ? and mahs in (?, ?)", {group, payer, other}), 1);
  QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::deleteGroup(group));
  db().exec("delete from udeChiTietHP where Khoan = ?", {group});
  logInAs("GIAOVU2");  // of another faculty
  QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::deleteGroup(group));
  QCOMPARE(count("udeLopHocPhan where malopHP = ?", {group}), 1);

  // Nor does he end it. The faculty that teaches the unit does, whoever takes it.
  const auto end = [&] {
    const sql::Recordset seen = catalog::loadGroups({.code = group});
    sql::Recordset groups = seen;
    groups.set(0, "ketthuc", true);
    catalog::saveGroups(seen, groups, {0});
  };
  QVERIFY_THROWS_EXCEPTION(Refusal, end());
  logInAs("GIAOVU1");
  end();
  QCOMPARE(count("udeLopHocPhan where malopHP = ? and ketthuc = 1", {group}), 1);
}

void TestStudyGroups::registeringNeedsItsRight() {
  Answers answers;
  CommandRegistry commands;
  catalog::addCommands(commands);
  const QString group = db().value("select min(malopHP) from udeLopHocPhan").text();
  const auto members = [&] { return count("udeLopHocPhanCT where malopHP = ?", {group}); };
  const qint64 before = members();
  gClipSV = {kClass + "01"};
  logInAs("HIEUTRUONG");  // may only read
  for (const char* command : {"nh_add", "nh_lop"}) {
    answers.shown.clear();
    commands.find(command)->action({.kind = "nh", .code = group});
    QCOMPARE(answers.shown, QStringList{"Bạn không có quyền thực hiện chức năng này"});
  }
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::Nhom_DangKy(group, gClipSV));
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::Nhom_DangKy_Lop(group, kClass));
  const QStringList member{
      db().value("select min(mahs) from udeLopHocPhanCT where malopHP = ?", {group}).text()};
  QVERIFY_THROWS_EXCEPTION(Refusal, catalog::Nhom_XoaDangKy(group, member));
  QCOMPARE(members(), before);
  gClipSV.clear();

  answers.shown.clear();
  Nhom_QuaTrinh window({.kind = "nh", .code = group});
  window.grid().setCurrentCell(1, "quatrinh");
  window.DoToolBar("chuyen");
  QCOMPARE(answers.shown, QStringList());
  QCOMPARE(catalog::loadGroups({.byUnit = true}).rowCount(), catalog::loadGroups({}).rowCount());
}

void TestStudyGroups::whoseClassHasTheUnitUnderAnotherCodeIsNamed() {
  const QString unit = "1010999", group = unit + "2501", nextClass = "1010124A21", otherMajors = "1010223A23";
  db().exec("insert into udeHocPhan (mahp, TenHP) values (?, 'N')", {unit});
  db().exec("insert into udeNganh_HocPhan (manganh, mahp, HocKy) values ('10101', ?, 1)", {unit});
  db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
  db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 1)", {nextClass, unit});
  db().exec("update udeNganh_HocPhan set tuChon = ? where manganh = '10102'", {kUnit + ", " + unit});
  Answers answers;
  CommandRegistry commands;
  catalog::addCommands(commands);
  gClipSV = {kClass + "01", nextClass + "01", otherMajors + "01"};
  answers.give(true);
  commands.find("nh_add")->action({.kind = "nh", .code = group, .name = "N"});
  QCOMPARE(answers.shown.last().section("\n\n", 1).split('\n').mid(1),
           QStringList{GetHoSoSV(kClass + "01").name + ": " + GetLopHPInfo(kClass)});
  gClipSV.clear();
}

void TestStudyGroups::ofAClassOnlyWhoTakesGeneralEducationComes() {
  const QString unit = "1010999", taker = kClass + "01", other = kClass + "02";
  db().exec("insert into udeHocPhan (mahp, TenHP, btvh) values (?, N'Toán bổ túc', 1)", {unit});
  for (const char* group : {"2501", "2502"})
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {unit + group});
  db().exec("update udeHoSoSV set btvh = 1 where mahs = ?", {taker});
  Answers answers;
  QCOMPARE(catalog::Nhom_DangKy_Lop(unit + "2501", kClass).members, 1);
  QVERIFY(answers.shown.join('|').startsWith("Bỏ qua vì không học Toán bổ túc: " + GetHoSoSV(other).name));
  const QString ofUntickedClass = one("select max(mahs) from udeHoSoSV where mahs like '10101%'");
  QCOMPARE(besideTakers(unit, {other, ofUntickedClass}).keys(), QStringList(other));
  db().exec("update udeHoSoSV set btvh = 0");
  QVERIFY(catalog::Nhom_DangKy_Lop(unit + "2502", kClass).members > 2);
}

void TestStudyGroups::lessonsAreStoredAsShown() {
  Answers answers;
  const LessonPlan plan{kUnit, kClass};
  give(plan, {{"Một", 2}, {"Hai", 3}, {"Ba", 1}});
  udeHocBongCT window({.kind = "lo", .code = kClass, .name = "CNTT 23A", .courseUnit = kUnit});
  grid::Grid& lessons = window.grid();
  QCOMPARE(lessons.rowCount(), 4);
  QCOMPARE(lessons.number(4, "SotietLT"), 6);
  QCOMPARE(lessons.code(1, "magv"), catalog::teachingOf(plan).teacher);
  QVERIFY(!lessons.code(1, "LoaiBaiGiang").isEmpty());

  lessons.setCurrentCell(2, "tieude");
  answers.give(true);
  window.DoToolBar("xoa");
  window.DoToolBar("save");
  const sql::Recordset stored = catalog::loadLessons(plan);
  QCOMPARE(stored.rowCount(), 2);
  QCOMPARE(stored.row(1).text("TieuDe"), QString("Ba"));
  QCOMPARE(stored.row(1).integer("stt"), 2);

  // Neither lines from a spreadsheet nor sorting get lost at the line of sums.
  importInto(lessons, {{"Bốn", "2"}, {"Năm", "2"}}, {"tieude", "SotietLT"}, 3);
  QCOMPARE(lessons.number(5, "SotietLT"), 7);
  lessons.sort({{"SotietLT", true}});
  window.DoToolBar("save");
  QCOMPARE(catalog::loadLessons(plan).rowCount(), 4);
  QCOMPARE(lessons.number(5, "SotietLT"), 7);
}

void TestStudyGroups::templateIsTakenWholeOrNotAtAll() {
  const LessonPlan plan{kUnit, kClass}, major{kUnit, kClass.left(5)};
  give(plan, {{"Một", 2}});
  give(major, {});
  QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::replaceLessons(plan, major));
  QCOMPARE(catalog::loadLessons(plan).rowCount(), 1);
  give(major, {{"A", 1}, {"B", 1}});
  catalog::replaceLessons({"", kClass}, {"", major.owner});
  QCOMPARE(catalog::loadLessons(plan).rowCount(), 2);
}

void TestStudyGroups::copiedLessonsAreTaughtByWhoeverHasTheClass() {
  const QString other = one("select max(w.Malop) from udeTKB w where w.Tuan is null and w.mahp = ?", {kUnit});
  QVERIFY(other != kClass);
  db().exec("delete from udeTKB_GV");
  db().exec("update udeTKB set MaGV = '1030001' where mahp = ?", {kUnit});
  db().exec("update udeTKB set MaGV = '1030002' where mahp = ? and Malop = ?", {kUnit, other});
  // The first class's teacher helps in the other one, and somebody else in both.
  db().exec(
      "insert into udeTKB_GV (makh, MaGV) select w.ID, s.mahs from udeTKB w join udeHosoGV s on s.mahs in "
      "('1030001', '1030003') where w.Tuan is null and w.mahp = ?",
      {kUnit});
  const LessonPlan from{kUnit, kClass}, to{kUnit, other};
  const auto taught = [](const LessonPlan& plan) {
    QStringList lessons;
    for (const sql::Row lesson : catalog::loadLessons(plan))
      lessons += lesson.text("MaGV").right(1) + lesson.date("NgayHoc").toString(" d");
    return lessons.join(',');
  };
  give(from, {{"Một", 2}, {"Hai", 3}, {"Ba", 1}, {"Bốn", 1}});
  db().exec(
      "update udeHocPhanCT set MaGV = '103000' + convert(nvarchar(1), stt), NgayHoc = '2025-09-05' "
      "where Malop = ? and mahp = ? and stt > 1",
      {kClass, kUnit});
  QCOMPARE(taught(from), "1,2 5,3 5,4 5");
  catalog::replaceLessons(to, from);
  QCOMPARE(taught(to), "2,2 5,3 5,2 5");

  const QString major = kClass.left(5);
  catalog::replaceLessons({"", major}, {"", kClass});
  catalog::replaceLessons({"", other}, {"", major});
  QCOMPARE(taught(to), "2,2 5,3 5,2 5");
  catalog::replaceLessons({"1010002", other}, from);
  QCOMPARE(taught({"1010002", other}).left(2),
           catalog::teachingOf({"1010002", other}).teacher.right(1) + ',');
}

QTEST_MAIN(TestStudyGroups)
#include "tst_studygroups.moc"
