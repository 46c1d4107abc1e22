#include <QtTest>

#include "rules/catalog/courseunits.h"
#include "rules/catalog/curriculum.h"
#include "rules/catalog/studygroups.h"
#include "rules/catalog/units.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/absencerules.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/absences.h"
#include "rules/grades/register/retakes.h"
#include "rules/marksheet/restudies.h"
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/testcolumns.h"
#include "rules/records/students.h"
#include "rules/upgrade/markcleanup.h"
#include "rules/upgrade/upgrade.h"
#include "taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"

using namespace grades;

namespace {

constexpr Process kExempt = Process::Exempt;

MarkEntry sheetOf(const Taught& taught, const QString& unit = {}) {
  return {kMarkSheetCommand, unit.isEmpty() ? taught.unit : unit, taught.classCode};
}

/// Marks, results and exam means that are stored otherwise than they would be computed now.
QStringList staleFigures(const Taught& taught) {
  QStringList stale;
  const QString table = "udediem" + taught.classCode.left(5);
  UnitSheet sheet(taught.unit, taught.classCode, taught.students);
  const GraduationSheet exam(taught.students);
  for (const QString& student : taught.students) {
    for (const sql::Row row :
         db().query("select isnull(ketqua, '') from " + table + " where mahs = ? and mahp = ? and lan = 100",
                    {student, taught.unit}))
      if (row.text(0) != sheet.line(student).result()) stale += "result of " + student + ": " + row.text(0);
    const Marks before = sheet.line(student).marks;
    sheet.recompute(student);
    if (sheet.line(student).marks != before) stale += "marks of " + student;
    const sql::Value mean =
        db().value("select diem from " + table + " where mahs = ? and mahp = 'TN' and lan = 100", {student});
    if (!mean.isNull() && mean.number() != exam.line(student).mean) stale += "mean of " + student;
  }
  return stale;
}

Lines linesOf(const sql::Recordset& records) {
  Lines lines(records.rowCount());
  std::iota(lines.begin(), lines.end(), 0);
  return lines;
}

void judgeAll() {
  sql::Transaction transaction(db());
  for (const QString& marks : markTables()) judgeAnew(marks.right(kMajorCode));
  transaction.commit();
}

/// Who studies has missed up to 30 % of each unit, and is judged by that.
void missSomeOfEachUnit() {
  for (const QString& marks : markTables())
    db().exec(
        "insert into udeMienThi (mahs, mahp, vangLT) select m.mahs, m.mahp, u.lythuyet * (m.ID % 7) / 20 "
        "from " +
        marks +
        " m join udeHocPhan u on u.mahp = m.mahp join udeHoSoSV s on s.mahs = m.mahs "
        "where lan = 100 and isnull(s.luu, 0) = 0 and not exists (select 1 from udeMienThi r where "
        "r.mahs = m.mahs and r.mahp = m.mahp)");
  judgeAll();
}

/// By people, whatever their codes are by now.
QStringList storedFailures() {
  QStringList all;
  for (const QString& marks : markTables())
    for (const sql::Row row : db().query("select s.ID, mahp, ketqua from " + marks +
                                         " m join udeHoSoSV s on s.mahs = m.mahs where lan = 100 and "
                                         "ketqua <> ''"))
      all += row.text(0) + ' ' + row.text(1) + ": " + row.text(2);
  all.sort();
  return all;
}

/// A quarter fewer lessons of each unit.
void correctHours() {
  sql::Recordset units = catalog::loadCourseUnits("101");
  const sql::Recordset seen = units;
  for (int unit = 0; unit < units.rowCount(); ++unit)
    units.set(unit, "lythuyet", int(units.row(unit).number("lythuyet") * 3 / 4));
  catalog::saveCourseUnits(seen, units, linesOf(units), "101");
}

/// A subject of the graduation exam counts in no mean any more.
void leaveOutOfMeans(const QString& subject) {
  catalog::Curriculum major = catalog::loadCurriculum("10101");
  QList<catalog::Component> subjects;
  for (const sql::Row row : major.components)
    subjects.append({.id = row["ID"].integer(),
                     .number = row.text("MaDiem"),
                     .name = row.text("tendiem"),
                     .shortName = row.text("VietTat"),
                     .credits = row.text("MaDiem").trimmed() == subject ? 0 : row.number("heso"),
                     .isTopic = row.flag("chuyende"),
                     .order = row.integer("stt")});
  catalog::saveCurriculum(major, {}, subjects, {.allowed = {subject}});
}

}  // namespace

class StoredFigures : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void followWhatTheyStandOn_data() {
    QTest::addColumn<QString>("stored");  // of the first student before and after
    // clang-format off
    QTest::newRow("formula and recomputation") << "5 - -> 3 Thi lại";
    QTest::newRow("marks of another unit")     << "none -> 9 -";
    QTest::newRow("absence deleted")           << "5 Học lại (67%LT; ) -> 5 -";
    QTest::newRow("subject exempted")          << "5.3 -> 8";
    QTest::newRow("subject weighs more")       << "5.3 -> 4";
    QTest::newRow("subject's test deleted")    << "5.2 -> 6.5";
    // clang-format on
  }
  void followWhatTheyStandOn() {
    QFETCH(QString, stored);
    const Taught taught;
    const QString change = QTest::currentDataTag(), student = taught.students[0];
    const bool ofExam = change.startsWith("subject");
    const auto now = [&] {
      const sql::Recordset rows =
          db().query("select diem, ketqua from udediem10101 where mahs = ? and mahp = ? and lan = 100",
                     {student, ofExam ? QString("TN") : taught.unit});
      if (rows.rowCount() == 0) return QString("none");
      const QString mark = rows.first().text(0), result = rows.first().text(1);
      return ofExam ? mark : mark + ' ' + (result.isEmpty() ? "-" : result);
    };

    if (ofExam) {
      db().exec("delete from udediem10101 where mahs = ? and mahp = 'TN'", {student});
      if (change.contains("test")) {
        db().exec("update udeNganhdiem set macongthuc = 'KC01' where manganh = '10101' and MaDiem = '3'");
        marksheet::ThemCotKiemTra(sheetOf(taught, "L13"), {1, "T", 2});
        storeMarks(sheetOf(taught, "L13"),
                   {{student, "KDZZ0", 10}, {student, "KDZZ1", 0}, {student, "KD01", 3}});
      }
      storeGraduationMarks({kMarkSheetCommand}, {{student, "TN2", 8}});
      if (!change.contains("test")) storeGraduationMarks({kMarkSheetCommand}, {{student, "TN3", 4}});
    } else {
      storeMarks(sheetOf(taught), {{student, "KD98", change.startsWith("marks") ? 8 : 5}});
      if (!change.startsWith("marks")) storeMarks(sheetOf(taught), {{student, "KD01", 5}});
    }
    if (change.startsWith("absence")) {
      db().exec(
          "insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) select ?, mahp, ?, 1, 'KLT', "
          "lythuyet * 2 / 3 from udeHocPhan where mahp = ?",
          {student, kSmallSchoolDay, taught.unit});
      CapNhatTietVang({student}, taught.unit);
    }
    const QString before = now();
    QCOMPARE(staleFigures(taught), QStringList());

    if (change.startsWith("formula")) {
      db().exec(
          "update udeCongThuc set CongThuc = '[KD98]*0.3+[KD01]*0.3' where mact = 'KC01' and MaDiem in "
          "('KD99', 'KD10')");
      TinhLaiDiemLop(taught.students, {taught.unit}, false);
    } else if (change.startsWith("marks")) {
      db().exec("insert into udeHocPhan (mahp, TenHP, macongthuc) values ('1019990', 'X', 'KC01')");
      storeMarks(sheetOf(taught, "1019990"), {{student, "KD98", 9}, {student, "KD01", 9}});
      marksheet::PasteDiem(sheetOf(taught), "1019990", taught.students);
    } else if (change.startsWith("absence")) {
      const auto recorded = recordedAbsences({student}, taught.unit);
      db().exec("delete from udeDiemdanh where mahs = ?", {student});
      CapNhatTietVang({student}, taught.unit, recorded);
    } else if (change.contains("exempted")) {
      saveRegister({{student, "TN3", [](RegisterEntry& entry) { entry.state = kExempt; }}});
    } else if (change.contains("weighs")) {
      const char* const ended =
          "select sum(t.diem) from udediem10101 t join udeLop c on c.Malop = left(t.mahs, "
          "10) where c.ketthuc = 1 and t.mahp = 'TN' and t.lan = 100";
      const double means = db().value(ended).number();
      leaveOutOfMeans("2");
      QVERIFY(means > 0);
      QCOMPARE(db().value(ended).number(), means);
    } else {
      marksheet::XoaCotKiemTra(sheetOf(taught, "L13"), "KDZZ1");
    }
    QCOMPARE(before + " -> " + now(), stored);
    QCOMPARE(staleFigures(taught), QStringList());
  }

  /// What was missed in study groups counts where the student takes the unit now.
  void followTheStudentIntoHisGroup() {
    const Taught taught;
    const QString student = taught.students[0], old = taught.unit + "2401", first = taught.unit + "2501",
                  second = taught.unit + "2502";
    for (const QString& group : {old, first, second})
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, ?)", {group, group});
    db().exec("update udeHocPhan set lythuyet = 100, thuchanh = 0 where mahp = ?", {taught.unit});
    storeMarks(sheetOf(taught), {{student, "KD98", 5}, {student, "KD01", 5}});
    const auto miss = [&](const QString& group, int periods) {
      db().exec(
          "insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) values (?, ?, ?, 1, 'KLT', ?)",
          {student, group, kSmallSchoolDay, periods});
      CapNhatTietVang({student}, group);
    };
    const auto result = [&] {
      const QStringList stale = staleFigures(taught);
      const QString stored =
          db().value("select ketqua from udediem10101 where mahs = ? and mahp = ? and lan = 100",
                     {student, taught.unit})
              .text();
      return stale.isEmpty() ? stored : stale.join(", ");
    };
    const auto cancel = [&](const QString& group, bool cancelled) {
      QList<Edited<catalog::GroupMember>> edits{
          {{.code = student, .cancelled = !cancelled}, {.code = student, .cancelled = cancelled}}};
      catalog::saveMembers(group, edits);
    };

    catalog::Nhom_DangKy(old, {student});
    miss(old, 50);
    QCOMPARE(result(), "Học lại (50%LT; )");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteGroup(old));
    catalog::Nhom_XoaDangKy(old, {student});
    QCOMPARE(result(), "");
    catalog::Nhom_DangKy(old, {student});
    QCOMPARE(result(), "Học lại (50%LT; )");
    cancel(old, true);
    QCOMPARE(result(), "");
    cancel(old, false);
    QCOMPARE(result(), "Học lại (50%LT; )");

    catalog::Nhom_DangKy(first, {student});  // a year later, and he is always there
    QCOMPARE(result(), "");
    miss(first, 40);
    DangKyThiLai({student}, first, Repetition::Retake);
    catalog::moveMembers(first, second, {student});
    QCOMPARE(result(), "Học lại (40%LT; )");
    const StudyRegister moved({student});
    QVERIFY(moved.entry(student, second).retake && !moved.entry(student, first).retake);
    QCOMPARE(recordedAbsences({student}, second).value(student).total(), 40);

    // Of two groups in one year the worse one counts, on the sheet of either.
    catalog::Nhom_DangKy(first, {student});
    miss(first, 60);
    QCOMPARE(result(), "Học lại (60%LT; )");
    const auto onSheetOf = [&](const QString& group) {
      return UnitSheet(taught.unit, group, {student}).line(student).missed.total();
    };
    QCOMPARE(onSheetOf(second), 60);
    catalog::Nhom_XoaDangKy(first, {student});
    QCOMPARE(onSheetOf(first), 40);

    // Who studies it again is judged by the group that he joined for it, or by none.
    DangKyThiLai({student}, taught.unit, Repetition::Restudy);
    catalog::Nhom_DangKy(first, {student});
    cancel(first, true);
    QCOMPARE(onSheetOf({}), 0);
    cancel(first, false);
    QCOMPARE(onSheetOf({}), 60);
    catalog::Nhom_XoaDangKy(old, {student});
    catalog::moveMembers(first, old, {student});  // into another year they don't go along
    QCOMPARE(recordedAbsences({student}, first).value(student).total(), 60);
    QCOMPARE(onSheetOf({}), 50);
    db().exec("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, ?)",
              {student, taught.classCode, taught.unit});
    QCOMPARE(onSheetOf({}), 0);
    catalog::Nhom_DangKy(first, {student});
    QCOMPARE(onSheetOf({}), 60);

    DeleteSVChildren(student, taught.unit);
    catalog::Nhom_DangKy(second, {student});
    QCOMPARE(onSheetOf(second), 0);
    QCOMPARE(count("udeDiemdanh where mahs = ? and mahp like ?", {student, taught.unit + '%'}), 0);
  }

  void agreeWithTheSheetsOfTheSample_data() {
    QTest::addColumn<std::function<void()>>("change");
    QTest::addColumn<bool>("matters");  // other results than before
    const auto add = [](const char* name, bool matters, const std::function<void()>& change) {
      QTest::newRow(name) << change << matters;
    };
    add("as it is", false, [] {});
    add("old program, and a faculty's clerk comes first", false, [] {
      // Of a unit that has no formula any more, and of one that is studied again.
      db().execMany(
          "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values ('1010124A2101', ?, ?, 8, 100)",
          {{"1019999", "KD10"}, {"LAN1", "KD10 1010001"}});
      for (const QString& marks : markTables())
        db().exec("update " + marks +
                  " set ketqua = N'Chưa thi lần 1' where len(mahp) in (4, 7) and lan = 100 and diem >= 5");
      db().exec("delete from udeConfig where VarName = 'UPDATE_11.1.3_ketquahp'");
      logInAs("GIAOVU1");
      QCOMPARE(upgrade::run(db(), {}).failures, QStringList());
      logInAs("ADMIN");
    });
    add("other study modes", true, [] {
      records::moveStudents(studentsOf("1010224A23"), "1010223Z22", records::kStudentList);
      records::moveStudents(studentsOf("1010323Z31"), "1010323Z33", records::kStudentList);
    });
  }
  void agreeWithTheSheetsOfTheSample() {
    QFETCH(std::function<void()>, change);
    QFETCH(bool, matters);
    missSomeOfEachUnit();
    const QStringList before = storedFailures();
    change();
    QCOMPARE(storedFailures() != before, matters);
    int results = 0;
    QStringList stale;
    for (const sql::Row plan :
         db().query("select Malop, mahp from udeHocBong where lanhb > 0 union "
                    "select l.Malop, u.mahp from udeLop l cross join udeHocPhan u where u.btvh = 1")) {
      const QString classCode = plan.text(0).trimmed(), unit = plan.text(1).trimmed();
      const QStringList students = studentsOf(classCode);
      if (students.isEmpty() || markTable(classCode).isEmpty()) continue;
      const UnitSheet sheet(unit, classCode, students);
      if (sheet.columns().isEmpty()) continue;
      for (const sql::Row row : db().query("select mahs, ketqua from " + markTable(classCode) +
                                               " where mahs like ? and mahp = ? and lan = 100",
                                           {classCode + '%', unit})) {
        ++results;
        const QString expected = sheet.line(row.text(0)).result();
        if (row.text(1) != expected)
          stale += row.text(0) + ' ' + unit + ": " + row.text(1) + " / " + expected;
      }
    }
    QVERIFY(results > 1000);
    QCOMPARE(stale, QStringList());
  }

  /// Whoever computes a class anew asks for today's rules. Nothing else brings them.
  void stayAsTheyWereDecided_data() {
    QTest::addColumn<std::function<void()>>("change");
    const auto add = [](const char* name, const std::function<void()>& change) {
      QTest::newRow(name) << change;
    };
    const QString one = "1010124A21", unit = "1010001", group = unit + "2401";
    add("hours", correctHours);
    add("limits", [=] { saveAbsenceRules(regulationOf(one), {.theory = 5}); });
    add("absences don't count", [=] { saveAbsenceSetting(one, false); });
    add("a study group's limit", [=] {
      const QString student = one + "01";
      saveAbsenceRules(regulationOf(one), {.examBan = 20, .bySum = true});
      db().exec("delete from udeMienThi where mahs = ? and mahp = ?", {student, unit});
      db().exec("insert into udeLopHocPhan (malopHP, tenLop, Vang) values (?, 'N', 100)", {group});
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, student});
      db().exec("insert into udeMienThi (mahs, mahp, vangLT) values (?, ?, 8)", {student, group});
      sql::Recordset groups = catalog::loadGroups({.code = group});
      const sql::Recordset seen = groups;
      groups.set(0, "Vang", 10);
      catalog::saveGroups(seen, groups, linesOf(groups));
    });
    add("regulation of a faculty", [] {
      sql::Recordset units = catalog::loadUnits();
      const sql::Recordset seen = units;
      const int faculty = units.find("madv", "101");
      units.set(faculty, "Quydinhmoi", !units.row(faculty).flag("Quydinhmoi"));
      catalog::saveUnits(seen, units, linesOf(units), {.allowed = {"101"}});
    });
    add("classes joined after hours were corrected", [=] {
      const QString parallel = QString(one).replace('A', 'B');
      db().exec("insert into udeLop (Malop, tenLop) values (?, 'B')", {parallel});
      correctHours();
      QCOMPARE(records::moveStudents(studentsOf(one), parallel, records::kStudentList).failed, QStringList());
    });
    add("a group deleted after hours were corrected", [=] {
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
      for (const QString& student : studentsOf(one))
        db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {group, student});
      correctHours();
      catalog::deleteGroup(group);
    });
  }
  void stayAsTheyWereDecided() {
    QFETCH(std::function<void()>, change);
    missSomeOfEachUnit();
    const QStringList before = storedFailures();
    change();
    QCOMPARE(storedFailures(), before);
    judgeAll();
    QVERIFY(storedFailures() != before);
  }

  /// Even where the sheet enters zeros for who missed too much, until the class is computed anew.
  void stayWhenTheSheetIsOpened() {
    const Taught taught;
    const QString passed = taught.students[0], barred = taught.students[1], retaking = taught.students[2],
                  failed = taught.students[3];
    const MarkEntry entry = sheetOf(taught);
    saveAbsenceRules(regulationOf(taught.classCode), {.examBan = 30, .restudy = 40, .bySum = true});
    const auto setHours = [&](int hours) {
      db().exec("update udeHocPhan set lythuyet = ?, thuchanh = 0 where mahp = ?", {hours, taught.unit});
    };
    setHours(100);
    storeMarks(entry, {{failed, "KD02", 2}});
    for (const auto& [student, missed] :
         {std::pair(passed, 25), {barred, 50}, {retaking, 35}, {failed, 25}}) {
      if (student != failed) storeMarks(entry, {{student, "KD98", 8}, {student, "KD01", 8}});
      saveRegister(
          {{student, taught.unit, [missed](RegisterEntry& one) { one.absences.theoryUnexcused = missed; }}});
    }
    const auto open = [&] {
      const UnitSheet sheet(taught.unit, taught.classCode, taught.students);
      marksheet::tidySheet(entry, sheet, EntryGate(entry, taught.students));
      return storedFailures() +
             QStringList{taught.stored(0), taught.stored(1), taught.stored(2), taught.stored(3)};
    };
    const QStringList before = open();
    QCOMPARE(taught.stored(1), "KD01=8 KD02=0 KD10=8 KD97=3.2 KD98=8 KD99=8");
    for (const int hours : {50, 500}) {
      setHours(hours);
      QCOMPARE(open(), before);
    }
    setHours(50);
    for (const bool counted : {false, true}) {
      saveAbsenceSetting(taught.classCode, counted);
      QCOMPARE(open(), before);
    }
    QCOMPARE(marksheet::ChuyenThiLaiHocLai(entry, {passed, barred}, Repetition::Restudy), 1);
    QVERIFY(StudyRegister({barred}).entry(barred, taught.unit).restudy);
  }

  /// A good exam no longer stands beside a 0 then. A final mark that somebody has typed over zeros stays,
  /// also when he has missed less.
  void whoIsComputedAnewIsFreedOfOldLimits() {
    const Taught taught;
    const MarkEntry entry = sheetOf(taught);
    saveAbsenceRules(regulationOf(taught.classCode), {.restudy = 40, .bySum = true});
    db().exec("update udeHocPhan set lythuyet = 50, thuchanh = 0 where mahp = ?", {taught.unit});
    const QStringList students = taught.students.mid(0, 3);
    for (const QString& student : students) {
      if (student != students[2]) storeMarks(entry, {{student, "KD98", 8}, {student, "KD01", 8}});
      saveRegister({{student, taught.unit, [](RegisterEntry& one) { one.absences.theoryUnexcused = 25; }}});
    }
    const UnitSheet sheet(taught.unit, taught.classCode, students);
    marksheet::tidySheet(entry, sheet, EntryGate(entry, students));
    storeMarks(entry, {{students[2], "KD10", 7}});
    db().exec("update udeHocPhan set lythuyet = 100 where mahp = ?", {taught.unit});
    TinhLaiDiemLop({students[0]}, {taught.unit}, false);
    recomputeMarks(entry, students.mid(1));
    for (const int student : {0, 1}) QCOMPARE(taught.stored(student), "KD01=8 KD10=8 KD98=8 KD99=8");
    saveRegister({{students[2], taught.unit, [](RegisterEntry& one) { one.absences.theoryUnexcused = 5; }}});
    QCOMPARE(taught.stored(2), "KD01=0 KD02=0 KD10=7 KD97=0 KD99=0");
  }

  /// Only tests and exams come from there, one by one, also of retakes.
  void marksFromTheWebAreJudgedAsTheyAre() {
    const Taught taught;
    const MarkEntry entry = sheetOf(taught);
    const auto enter = [&](int student, const char* column, int lan, double mark) {
      const sql::Params where{taught.students[student], taught.unit, column};
      db().exec("delete from udediem10101 where mahs = ? and mahp = ? and maheso = ?", where);
      db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                where + sql::Params{lan, mark});
    };
    const auto judged = [&] {
      const UnitSheet sheet(taught.unit, taught.classCode, taught.students);
      marksheet::tidySheet(entry, sheet, EntryGate(entry, taught.students));
      QStringList lines;
      for (const int student : {0, 1}) {
        const MarkLine& line = sheet.line(taught.students[student]);
        lines += sheet.column("KD98")->text(markOf(line.marks, "KD98")) + ' ' + line.conditionText() + ", " +
                 line.outcomeText();
      }
      return lines.join("; ");
    };
    for (const int student : {0, 1}) enter(student, "KDZZ0", kTestLan, 4);
    QCOMPARE(judged(), "4.0 Đủ điều kiện dự thi, Chưa thi lần 1; 4.0 Đủ điều kiện dự thi, Chưa thi lần 1");
    TinhLaiDiemLop(taught.students, {taught.unit}, false);
    QCOMPARE(taught.stored(0), "KDZZ0=4");
    for (const int student : {0, 1}) enter(student, "KDZZ1", kTestLan, 8);
    QCOMPARE(judged(), "6.0 Đủ điều kiện dự thi, Chưa thi lần 1; 6.0 Đủ điều kiện dự thi, Chưa thi lần 1");
    for (const StudentMarks& student : loadMarks(taught.students.mid(0, 2)))
      QCOMPARE(GetCamThiText(student, taught.unit), "");

    enter(0, "KD01", Lan::First, 7);
    enter(1, "KD01", Lan::First, 2);
    QCOMPARE(judged(), "6.0 Đủ điều kiện dự thi, ; 6.0 Đủ điều kiện dự thi, Thi lại");
    QCOMPARE(taught.stored(0), "KD01=7 KDZZ0=4 KDZZ1=8");
    for (const bool archived : {true, false}) {
      db().exec("update udeHoSoSV set luu = ? where mahs like ?", {archived, taught.classCode + "__"});
      QStringList finals;  // as lists for the next exam and transcripts read them
      for (const StudentMarks& student : loadMarks(taught.students.mid(0, 2), {.units = {taught.unit}})) {
        const Mark final = GetDiemMon(student, taught.unit, MarkKind::Final);
        finals += final.text() + final.result;
      }
      QCOMPARE(finals, (QStringList{"6.6", "3.6Thi lại"}));
    }
    const auto statements = [&](int students) {
      const qint64 before = db().statementCount();
      loadMarks(taught.students.mid(0, students), {.units = {taught.unit}});
      return db().statementCount() - before;
    };
    QCOMPARE(statements(2), statements(1));
    QCOMPARE(marksheet::ChuyenThiLaiHocLai(entry, taught.students.mid(0, 2), Repetition::Retake), 1);
    TinhLaiDiemLop(taught.students, {taught.unit}, false);
    QCOMPARE(taught.stored(1), "KD01=2 KD10=3.6 KD98=6 KD99=3.6 KDZZ0=4 KDZZ1=8");
    enter(1, "KD02", Lan::Second, 7);
    QCOMPARE(judged(), "6.0 Đủ điều kiện dự thi, ; 6.0 Đủ điều kiện dự thi, ");
    const QString deferred = taught.students[2];
    saveRegister({{deferred, taught.unit, [](RegisterEntry& one) { one.state = Process::Deferred; }}});
    enter(2, "KDZZ0", kTestLan, 6);
    enter(2, "KD02", Lan::Second, 7);
    QCOMPARE(UnitSheet(taught.unit, taught.classCode, {deferred}).line(deferred).verdict.outcome,
             Outcome::Passed);
    enter(0, "KDZZ0", kTestLan, 10);  // corrected
    TinhLaiDiemLop(taught.students, {taught.unit}, false, nullptr, {}, true);
    QCOMPARE(taught.stored(0), "KD01=7 KD10=7.8 KD98=9 KD99=7.8 KDZZ0=10 KDZZ1=8");
  }

  /// Of a mark that its teacher takes back nothing is left; what the office typed for others stays.
  void marksAreTakenBackOnTheWeb() {
    const Taught taught;
    const MarkEntry entry = sheetOf(taught);
    const auto& [absent, lifted, brought, exempt] =
        std::tie(taught.students[0], taught.students[1], taught.students[2], taught.students[3]);
    storeMarks(entry, {{absent, "KDZZ0", 6}, {absent, "KD01", 8}, {lifted, "KD98", 6}, {lifted, "KD01", 4}});
    storeMarks(entry, {{lifted, "KD10", 5}, {brought, "KD10", 7}, {exempt, "KD10", 8}});
    saveRegister({{exempt, taught.unit, [](RegisterEntry& one) { one.state = kExempt; }}});
    db().exec("delete from udediem10101 where mahs = ? and mahp = ? and maheso = 'KD01'",
              {absent, taught.unit});
    for (const QString& student : {brought, exempt})
      for (const auto& [column, lan, mark] : {std::tuple("KDZZ0", kTestLan, 5), {"KD01", Lan::First, 0}})
        db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                  {student, taught.unit, column, lan, mark});
    TinhLaiDiemLop(taught.students, {taught.unit}, false, nullptr, {}, true);
    QCOMPARE(taught.stored(0), "KDZZ0=6");
    QCOMPARE(db().value("select count(*) from udeGiamSat where NoiDung like N'Bỏ tổng kết 7.2 %'").text(),
             "1");
    QCOMPARE(taught.stored(1), "KD01=4 KD10=5 KD98=6 KD99=4.8");
    QCOMPARE(taught.stored(2), "KD01=0 KD10=7 KDZZ0=5");
    QCOMPARE(taught.stored(3), "KD01=0 KD10=8 KDZZ0=5");
    recomputeMarks(entry, {brought});
    QCOMPARE(taught.stored(2), "KD01=0 KD10=7 KDZZ0=5");
    const MarkBook book = loadMarks({brought});
    QCOMPARE(GetDiemMon(*book.find(brought), taught.unit, MarkKind::FirstAverage).number(), 7.0);
  }

  /// Short courses are computed, too. A final mark may have been lifted by the board: it stays, and is named.
  void marksAreCorrectedOnTheWeb() {
    const Taught course("KC03", "10203"), tested;
    storeMarks(sheetOf(course), {{course.students[0], "KDZZ0", 6}, {course.students[0], "KD01", 8}});
    db().exec("insert into udediem10203 (mahs, mahp, maheso, lan, diem) values (?, ?, 'KDZZ1', 4, 10)",
              {course.students[0], course.unit});
    QVERIFY(TinhLaiDiemLop(course.students, {course.unit}, false, nullptr, {}, true).isEmpty());
    QCOMPARE(course.stored(0), "KD01=8 KD10=8 KD98=8 KD99=8 KDZZ0=6 KDZZ1=10");

    db().exec("delete from udeCongThuc where mact = 'KC01' and MaDiem not in ('KD98', 'KD10')");
    db().exec("update udeCongThuc set CongThuc = '[KD98]' where mact = 'KC01' and MaDiem = 'KD10'");
    for (const int student : {0, 1}) storeMarks(sheetOf(tested), {{tested.students[student], "KD98", 8.5}});
    db().exec("update udediem10101 set diem = 3.5 where mahs = ? and mahp = ? and maheso = 'KD98'",
              {tested.students[0], tested.unit});
    const auto kept = TinhLaiDiemLop(tested.students, {tested.unit}, false, nullptr, {}, true);
    QCOMPARE(tested.stored(0), "KD10=8.5 KD98=3.5");
    QCOMPARE(kept.size(), 1);
    const QString name = one("select HoTen from udeHoSoSV where mahs = ?", {tested.students[0]});
    QVERIFY2(kept[0].reason.endsWith(": " + name), qPrintable(kept[0].reason));
  }

  /// Pasted back beside a corrected mark, averages from the sheet's list would stand like typed ones. So
  /// would the mean of the first tests beside a 0 for absences, when more come.
  void whatFollowsFromMarksOfTheWebIsNoEntry() {
    const Taught taught;
    const MarkEntry entry = sheetOf(taught);
    const QString pasted = taught.students[0], barred = taught.students[1];
    const auto enter = [&](const QString& student, const char* column, int lan, double mark) {
      db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                {student, taught.unit, column, lan, mark});
    };
    for (const QString& student : taught.students) enter(student, "KDZZ0", kTestLan, 4);
    storeMarks(entry, {{pasted, "KDZZ0", 4}, {pasted, "KD98", 4}});
    QCOMPARE(taught.stored(0), "KDZZ0=4");
    saveAbsenceRules(regulationOf(taught.classCode), {.examBan = 20, .bySum = true});
    db().exec("update udeHocPhan set lythuyet = 50, thuchanh = 0 where mahp = ?", {taught.unit});
    saveRegister({{barred, taught.unit, [](RegisterEntry& one) { one.absences.theoryUnexcused = 15; }}});
    const UnitSheet sheet(taught.unit, taught.classCode, taught.students);
    marksheet::tidySheet(entry, sheet, EntryGate(entry, taught.students));
    QCOMPARE(taught.stored(1), "KD01=0 KDZZ0=4");
    saveRegister({{barred, taught.unit, [](RegisterEntry& one) { one.absences = {}; }}});
    QCOMPARE(taught.stored(1), "KDZZ0=4");

    for (const QString& student : taught.students) enter(student, "KD01", Lan::First, 7);
    const Answers told;  // that he has other averages now
    storeMarks(entry,
               {{pasted, "KD98", 4}, {pasted, "KD01", 8}, {pasted, "KD99", 5.8}, {pasted, "KD10", 5.8}});
    QCOMPARE(taught.stored(0), "KD01=8 KD10=6.4 KD98=4 KD99=6.4 KDZZ0=4");
    storeMarks(entry, {{taught.students[2], "KD10", 9}});
    QCOMPARE(taught.stored(2), "KD01=7 KD10=9 KD98=4 KD99=5.8 KDZZ0=4");
  }

  /// Whoever is in the archive has papers that tell his marks. Who is only recognised is still judged, and so
  /// is a mark that somebody types.
  void whoIsArchivedStaysAsHeIs() {
    const Taught taught;
    const MarkEntry entry = sheetOf(taught);
    const QString graduate = taught.students[0], recognised = taught.students[1], absent = taught.students[2];
    saveAbsenceRules(regulationOf(taught.classCode), {.examBan = 30, .restudy = 40, .bySum = true});
    db().exec("update udeHocPhan set lythuyet = 100, thuchanh = 0 where mahp = ?", {taught.unit});
    for (const QString& student : {graduate, recognised, absent})
      saveRegister({{student, taught.unit, [](RegisterEntry& one) { one.absences.theoryUnexcused = 25; }}});
    for (const QString& student : {graduate, recognised}) {
      storeMarks(entry, {{student, "KD98", 8}, {student, "KD01", 8}});
      storeMarks(entry, {{student, "KD10", 9}});
      storeGraduationMarks(entry, {{student, "TN2", 8}});
      db().exec("update udediem10101 set diem = 5 where mahs = ? and mahp = 'TN' and lan = 100", {student});
      db().exec("insert into udeVanBang (mahs, xeploai) values (?, ?)", {student, "Khá"});
    }
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs in (?, ?)", {graduate, absent});
    db().exec("update udeHocPhan set lythuyet = 50 where mahp = ?", {taught.unit});

    logInAs("GIAOVU1");
    const UnitSheet sheet(taught.unit, taught.classCode, taught.students);
    marksheet::tidySheet(entry, sheet, EntryGate(entry, taught.students));
    recomputeMarks(entry, taught.students);
    recomputeGraduation(entry, taught.students);
    const auto stored = [&](int student) {
      const sql::Value result =
          db().value("select ketqua from udediem10101 where mahs = ? and mahp = ? and lan = 100",
                     {taught.students[student], taught.unit});
      return taught.stored(student) + ' ' + result.text() + "; " + taught.stored(student, "TN");
    };
    QCOMPARE(stored(0), "KD01=8 KD10=9 KD98=8 KD99=8 ; =5 TN2=8");
    QCOMPARE(stored(1), "KD01=8 KD10=8 KD98=8 KD99=8 Học lại (Vắng 50%); =2.7 TN2=8");
    QCOMPARE(taught.stored(2), "");
    storeMarks(entry, {{graduate, "KD10", 7}});
    const QString typed = "KD01=8 KD10=7 KD98=8 KD99=8 Học lại (Vắng 50%); =5 TN2=8";
    QCOMPARE(stored(0), typed);

    logInAs("ADMIN");
    leaveOutOfMeans("2");
    db().exec("insert into udeHocPhan (mahp, TenHP, macongthuc) values ('1019990', 'X', 'KC01')");
    storeMarks(sheetOf(taught, "1019990"), {{graduate, "KD01", 3}, {recognised, "KD01", 3}});
    QCOMPARE(marksheet::PasteDiem(entry, "1019990", {graduate, recognised}), QStringList(graduate));
    QCOMPARE(stored(0), typed);
    QVERIFY(stored(1).startsWith("KD01=3") && stored(1).endsWith("=0 TN2=8"));
  }

  // One part of the exam is sat again: what the sheet stored stands after the recomputation, whatever the
  // retake and its other half say.
  void theRecomputationKeepsWhatTheSheetStored() {
    const Taught taught;
    const std::tuple<const char*, double, const char*> parts[] = {{"KD11", 0.1, ""},
                                                                  {"KD12", 0.2, ""},
                                                                  {"KD01", 1, "([KD11]+[KD12])/2"},
                                                                  {"KD21", 1.1, ""},
                                                                  {"KD22", 1.2, ""},
                                                                  {"KD02", 2, "([KD21]+[KD22])/2"},
                                                                  {"KD98", 98, ""},
                                                                  {"KD99", 99, "[KD98]*0.4+[KD01]*0.6"},
                                                                  {"KD10", 100, "[KD98]*0.4+[KD01]*0.6"}};
    int order = 0;
    for (const auto& [component, weight, formula] : parts) {
      if (weight != int(weight))
        db().exec("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)",
                  {component, component, weight});
      db().exec("insert into udeCongThuc (mact, MaDiem, CongThuc, fMat, stt) values ('KC09', ?, ?, '0.0', ?)",
                {component, formula, ++order});
    }
    db().exec("update udeHocPhan set macongthuc = 'KC09' where mahp = ?", {taught.unit});
    const QString student = taught.students[0];
    for (const auto& [column, mark] : {std::pair("KD98", 5.0), {"KD11", 7}, {"KD12", 2}, {"KD22", 6}})
      storeMarks(sheetOf(taught), {{student, column, mark}});
    QCOMPARE(taught.stored(0), "KD01=4.5 KD02=6.5 KD10=5.9 KD11=7 KD12=2 KD22=6 KD98=5 KD99=4.7");
    // A deferred exam that was sat with the retakes counts as the first with all its parts.
    const QString deferred = taught.students[1];
    saveRegister({{deferred, taught.unit, [](RegisterEntry& entry) { entry.state = Process::Deferred; }}});
    for (const auto& [column, mark] : {std::pair("KD98", 5.0), {"KD21", 3}, {"KD22", 4}})
      storeMarks(sheetOf(taught), {{deferred, column, mark}});
    QCOMPARE(taught.stored(1), "KD02=3.5 KD10=4.1 KD21=3 KD22=4 KD98=5 KD99=2");
    DangKyThiLai({deferred}, taught.unit, Repetition::Retake);
    QCOMPARE(taught.stored(1), "KD01=3.5 KD10=4.1 KD11=3 KD12=4 KD98=5 KD99=4.1");
    // The whole mark of an exam without its parts counts, too.
    storeMarks(sheetOf(taught), {{taught.students[2], "KD01", 7}, {taught.students[3], "KD01", 7}});
    storeMarks(sheetOf(taught), {{taught.students[2], "KD98", 5}, {taught.students[3], "KD10", 8}});
    QCOMPARE(taught.stored(2), "KD01=7 KD10=6.2 KD98=5 KD99=6.2");
    QCOMPARE(taught.stored(3), "KD01=7 KD10=8 KD99=4.2");
    int changed = -1;
    TinhLaiDiemLop(taught.students, {taught.unit}, false, &changed);
    QCOMPARE(changed, 0);
  }

  // Whoever added a test, its marks are no rubbish and stand on the sheets under its title.
  void testsOfEveryOwnerAreDefined() {
    const Taught taught;
    const QString group = taught.unit + "2599", guest = taught.students[1], host = "1010199A21";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop, ketthuc) values (?, 'N', 0)", {group});
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs, stt) values (?, ?, 1)",
              {group, taught.students[2]});
    db().exec("insert into udeLop (Malop, tenlop) values (?, 'H')", {host});
    db().exec("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, ?)", {guest, host, taught.unit});
    const std::tuple<QString, QString, QString> tests[] = {{taught.classCode, "MKDZZ4", taught.students[0]},
                                                           {"10101", "NKDZZ5", taught.students[0]},
                                                           {host, "HKDZZ6", guest},
                                                           {group, "GKDZZ7", taught.students[2]}};
    const QString add = "insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, 5, ?)";
    for (const auto& [owner, name, student] : tests) {
      db().exec(add, {owner, taught.unit, name, sql::Value()});
      db().exec(add, {student, taught.unit, name.right(5), 7});
      const UnitSheet sheet(taught.unit, taught.classCode, taught.students);
      QVERIFY2(sheet.column(name.right(5)), qPrintable(name));
      QCOMPARE(sheet.column(name.right(5))->caption, name.left(1));
    }
    QCOMPARE(upgrade::cleanMarkTables(db(), upgrade::Cleanup::Trial).text(), QString());
  }
};

QTEST_MAIN(StoredFigures)
#include "tst_storedfigures.moc"
