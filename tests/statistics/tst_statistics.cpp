#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/statistics/organisation.h"
#include "rules/statistics/promotion.h"
#include "rules/transcripts/figures.h"
#include "sql/columntexts.h"
#include "tests/statistics/driving.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/statistics/classificationwindows.h"
#include "windows/statistics/organisationcounts.h"
#include "windows/statistics/promotionwindows.h"
#include "windows/statistics/summarywindow.h"

using namespace statistics;
using enum Stretch::Kind;

namespace {

/// A major of its own, whose figures can be reckoned by hand.
const QString kMajor = "10199", kClass = kMajor + "24A21", kUnit = "1019901";
const Intake kIntake{"24", 2, 1};

void addMajor() {
  db().exec("insert into udeNganh (manganh, tennganh) values (?, N'Ngành thử')", {kMajor});
  db().exec("insert into udeLop (malop, tenlop) values (?, N'Lớp thử')", {kClass});
  db().exec("insert into udeHocPhan (mahp, TenHP, sogio, heso) values (?, N'Môn thử', 30, 2)", {kUnit});
  db().exec("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, 1)", {kClass, kUnit});
  db().exec("insert into udeNganh_HocPhan (manganh, mahp) values (?, ?)", {kMajor, kUnit});
  db().exec(
      "create table udediem10199 (ID int identity(1, 1), mahs nvarchar(12), mahp nvarchar(7), maheso "
      "nvarchar(20), diem float, lan "
      "int, ketqua nvarchar(50), viewWeb bit)");
  const QString usual = GetDefaultTieuThuc("DT");
  db().execMany(
      "insert into udeHoSoSV (mahs, GioiTinh, DanToc, ngaySinh, luu, lydoluu) values (?, ?, ?, ?, ?, ?)",
      {{kClass + "01", 1, usual, "01/02/2005", 0, {}},
       {kClass + "02", {}, usual, "2005", {}, {}},
       {kClass + "03", 0, "DT99", "không rõ", 0, {}},
       {kClass + "04", 1, {}, "", 1, "LD02"}});
  db().execMany("insert into udediem10199 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
                {{kClass + "01", "KQHK", "Trung bình", 5.2, 1},
                 {kClass + "02", "KQHK", "Trung bình", 4.9, 1},
                 {kClass + "04", "KQHK", "Giỏi", 8.1, 1},
                 {kClass + "03", "KQHK", "Giỏi", 8.5, 2},
                 {kClass + "01", kUnit, "KD99", 10, 100},
                 {kClass + "02", kUnit, "KD99", 4, 100}});
  db().execMany(
      "insert into udeKetQua (mahs, Loai, HocKy, xeploai1, xeploai, DiemTB, ketqua) values (?, ?, ?, ?, ?, "
      "7, ?)",
      {{kClass + "01", "HK", 2, "HA07", "Khá", {}},  // "Kém" at the first attempt
       {kClass + "01", "HK", 2, "HA07", "Khá", {}},
       {kClass + "01", "NH", 1, "HA03", "Khá", "Học tiếp"},
       {kClass + "02", "HK", 1, "HA02", "Giỏi", "Học tiếp"},
       {kClass + "04", "HK", 2, {}, "Kém", "Thôi học"}});
  db().execMany("insert into udeVanBang (mahs, namTN, xeploai, SoQD, DanhHieu) values (?, ?, ?, ?, ?)",
                {{kClass + "01", "2025", "Giỏi", "7", "DH01"},
                 {kClass + "02", "2026", "Khá", {}, "DH02"},
                 {kClass + "03", "2025", "Không đạt", "7", "DH01"}});
}

/// "key=figure" for the columns that have one.
QString figures(const Table& table, const TableRow& row) {
  QStringList cells;
  for (const TableColumn& column : table.columns)
    if (const auto figure = row.figure(column)) cells += column.key + '=' + QString::number(*figure, 'g', 3);
  return cells.join(' ');
}

QString figures(const Table& table, const QString& key) {
  const auto row = std::ranges::find(table.rows, key, &TableRow::key);
  return row == table.rows.end() ? "no row" : figures(table, *row);
}

void open(QWidget& window) {
  window.resize(1090, 520);
  window.show();
}

/// Those behind the column "after" that hold a figure above 0.
int filledCells(const grid::Grid& list, int after) {
  int filled = 0;
  for (int row = 1; row <= list.rowCount(); ++row)
    for (int column = after + 1; column <= list.columnCount(); ++column)
      filled += list.columnAt(column).key != "chua" && list.columnAt(column).key != "A4" &&
                !list.text(row, column).isEmpty() && list.text(row, column) != "0";
  return filled;
}

}  // namespace

class StatisticsTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    gListChoice = {};
    currentChoice = [] { return TreeChoice{"ro", "1", "Trường"}; };
  }

  void summaries_data() {
    QTest::addColumn<QString>("state");
    QTest::addColumn<QString>("total");
    const auto row = [](const char* kind, const char* state, const char* total) {
      QTest::newRow(kind) << state << total;
    };
    row("tkkhoa", "HT", "tSL=3 A24=3");
    row("luu", "HT", "tSL=4 SLDH=3 SLLT=1 LD02=1");
    row("tkhs", "TC", "tSL=4 nam=2 nu=2 SL1=2 nam1=1 nu1=1 SL=1 nu2=1 chua=1");
    row("tktuoi", "TC", "tSL=4 nam=2 nam20=2");
    row("tknam", "HT", "tSL=3 A1=2 chua=1");
    row("tkxl", "TC", "tSL=4 HA02=1 HA03=1 HA07=1 chua=1");
    row("tktl", "TC", "tSL=4 HA01=1 HA06=1 HA07=1 chua=1");
    row("tklenlop", "TC", "tSL=4 A1=1 A2=1 A3=2");
    row("tn_khoa1", "HT", "tSL=4 tTN=2 tTN1=50 S24=2 P24=100");
    row("tn_qd1", "HT", "tSL=4 tTN=2 tTN1=50 QD7=1 chua=3");
    row("tn_xl1", "HT", "tSL=4 tTN=2 tTN1=50 HA02S=1 HA02P=50 HA03S=1 HA03P=50");
  }
  void summaries() {
    addMajor();
    // In the mountains applicants get another people's group.
    db().exec(
        "update udeTieuthuc set Defa = case when ten like N'Kinh%' then 0 else 1 end where ma like 'DT%'");
    QFETCH(QString, state);
    gListChoice.recordKinds = {state};
    const Table table = summary(QTest::currentDataTag(), {.node = kClass, .term = "20242"});
    QTEST(figures(table, table.rows.last()), "total");
  }

  /// The choice is remembered from day to day, and with it hardly anybody has graduated.
  void titlesNameTheFilterThatNarrowsThem() {
    addMajor();
    const QString studying = "Loại hồ sơ: Đang theo học", everybody = "Gồm cả hồ sơ lưu trữ";
    const auto titleOf = [](const char* kind, Outline outline) {
      return summary(kind, {.outline = outline, .node = kMajor, .term = "20242"}).title;
    };
    QCOMPARE(titleOf("tkhs", Outline::Units), everybody);
    gListChoice.recordKinds = {"HT"};
    QCOMPARE(titleOf("tn_khoa1", Outline::ManagingFaculties), studying);
    QCOMPARE(titleOf("tkhs", Outline::Units), studying);
    QCOMPARE(titleOf("tn_khoa1", Outline::Units) + titleOf("luu", Outline::Units), everybody);
    QVERIFY(ThongKeTheoLop({Term, 1}, kIntake, false).title.endsWith(" - " + studying));
    gListChoice.cohorts = {{.number = 2024}, {.key = "K12", .number = 2024}, {.key = "K13", .number = 2025}};
    QCOMPARE(titleOf("tkhs", Outline::Units), studying + " - Khóa 2024, Khoá K13");
    QCOMPARE(titleOf("tn_khoa1", Outline::Units) + titleOf("luu", Outline::Units), everybody);
    QCOMPARE(withRecordKinds("Lớp"), "Lớp - " + studying);  // a list of whoever was chosen
    gListChoice.cohorts = {{.number = 2024}};
    gListChoice.recordKinds = {};
    QCOMPARE(ThongKeNganhLop(kMajor).title, "Khóa 2024 - Không gồm lớp đã kết thúc");
    gListChoice.cohorts = {};
    gListChoice.recordKinds = {"HT", "LD02"};
    QCOMPARE(withRecordKinds("Lớp"), "Lớp - " + studying + ", " + GetTieuThuc("LD02"));
    gListChoice.recordKinds = {"HT", "LT"};
    QCOMPARE(withRecordKinds("Lớp"), "Lớp - Loại hồ sơ: Hồ sơ lưu trữ");
    gListChoice.recordKinds = {"TC", "HT"};
    QCOMPARE(withRecordKinds("Lớp"), "Lớp");
  }

  void graduatesOfAYearUnderAMajorWithoutFaculty() {
    addMajor();
    const Table table = summary("tn_khoa1", {Outline::ManagingFaculties, kMajor, 2025});
    QCOMPARE(table.rows.size(), 4);
    for (const TableRow& row : table.rows) QCOMPARE(figures(table, row), "tSL=4 tTN=1 tTN1=25 S24=1 P24=100");
  }

  void classifications() {
    addMajor();
    // Who left before the exam has no result, whatever was computed for him.
    QCOMPARE(figures(ThongKeTheoLop({Term, 1}, kIntake, false), kClass),
             "Sl=4 HA01SL=1 HA01=25 HA06SL=1 HA06=25 HA07SL=1 HA07=25 DATSL=1 DATK1=25 LB=1");
    QCOMPARE(figures(ThongKeTheoNganh({Term, 1}, kIntake), kClass),
             "Sl=3 HA01SL=1 HA01=33.3 HA06SL=1 HA06=33.3 HA07SL=1 HA07=33.3 DATSL=1 DATK1=33.3 LB=1");
    QCOMPARE(figures(ThongKeTheoLop({Year, 1}, {}, true), kClass),
             "Sl=4 HA03SL=1 HA03=25 DATSL=1 DATK1=25 LB=1");
    QCOMPARE(figures(ThongKeTheoLop({Graduation}, kIntake, false), kClass),
             "Sl=4 HA02SL=1 HA02=50 HA03SL=1 HA03=50 DATSL=2 DATK1=50 LB=1");
    db().exec("update udeHocPhan set macongthuc = 'KC01' where mahp = ?", {kUnit});
    for (const auto& [column, lan, mark] : {std::tuple("KD98", 98, 8.0), {"KD10", 100, 3.2}})
      db().exec("insert into udediem10199 (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                {kClass + "03", kUnit, column, lan, mark});  // what the tests alone come to
    const Table units = ThongKeHocPhan({Course}, kIntake, kClass);
    QCOMPARE(figures(units, kClass), "HA01SL=1 HA06SL=1");
    QCOMPARE(figures(units, units.rows.last()), "Sl=4 HA01SL=1 HA01=25 HA06SL=1 HA06=25");
    QCOMPARE(ThongKeHocPhan({Term, 2}, kIntake, kClass).rows.size(), 1);
  }

  /// Some of a cohort's classes graduate before the others.
  void aCohortIsCountedWhole() {
    addMajor();
    const QString beside = kMajor + "24B21", older = kMajor + "20A21";
    for (const QString& one : {beside, older})
      db().exec("insert into udeLop (Malop, tenLop, ketthuc) values (?, N'Lớp đã ra trường', 1)", {one});
    for (const auto& [student, reason] : {std::pair(beside + "01", "LD01"),
                                          {beside + "02", "LD02"},
                                          {beside + "03", ""},
                                          {older + "01", "LD01"}}) {
      db().exec("insert into udeHoSoSV (mahs, luu, lydoluu) values (?, 1, ?)", {student, reason});
      if (QString(reason) != "LD02")
        db().exec("insert into udeVanBang (mahs, namTN, xeploai) values (?, '2023', N'Giỏi')", {student});
    }
    QVERIFY(isGraduation("LD01") && !isGraduation("LD02"));
    const auto size = [](const Table& table, const QString& code) {
      return figures(table, code).section(' ', 0, 0);
    };
    for (const Intake& intake : {kIntake, Intake{.level = 2, .mode = 1}}) {
      QCOMPARE(size(ThongKeTheoLop({Term, 1}, intake, false), beside), "Sl=3");
      QCOMPARE(size(ThongKeTheoNganh({Term, 1}, intake), beside), "Sl=2");
      QCOMPARE(figures(ThongKeTheoNganh({Graduation}, intake), beside),
               "Sl=2 HA02SL=2 HA02=100 DATSL=2 DATK1=100 LB=3");
      const bool isOfAll = intake.cohort.isEmpty();
      QCOMPARE(size(ThongKeTheoLop({Graduation}, intake, false), older), isOfAll ? "Sl=1" : "no");
      QCOMPARE(size(ThongKeTheoLop({Term, 1}, intake, false), older), "no");
    }
    gListChoice.cohorts = {{.number = 2024}};
    QCOMPARE(size(ThongKeTheoLop({Graduation}, {.level = 2, .mode = 1}, false), older), "no");
  }

  void aClassIsCountedAsLongAsItHasAPlan() {
    addMajor();
    const QString without = kMajor + "24B21";
    db().exec("insert into udeLop (Malop, tenLop) values (?, N'Lớp chưa có kế hoạch')", {without});
    db().exec("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, 0)", {without, kUnit});
    const auto counted = [](const Stretch& stretch) {
      QStringList classes;
      for (const Table& table : {ThongKeTheoLop(stretch, kIntake, false), ThongKeTheoNganh(stretch, kIntake)})
        for (const TableRow& row : table.rows)
          if (row.key.startsWith(kMajor)) classes += row.key.mid(7, 1);
      return classes.join("");
    };
    QCOMPARE(counted({Term, 1}) + counted({Year, 1}) + counted({Course}), "ABABABABABAB");
    QCOMPARE(counted({Term, 2}) + counted({Year, 2}), "BBBB");
    db().exec("update udeHocBong set lanhb = 4 where malop = ?", {kClass});
    QCOMPARE(counted({Year, 2}), "ABAB");
  }

  /// Nobody has sat the next term's exam yet.
  void whoStillStudiesHasTheRankSoFar() {
    addMajor();
    db().exec("insert into udeHocPhan (mahp, TenHP, sogio, heso) values ('1019902', N'Môn sau', 30, 2)");
    db().exec("insert into udeHocBong (malop, mahp, lanhb) values (?, '1019902', 3)", {kClass});
    const Table table = summary("tktl", {.node = kClass});
    QCOMPARE(figures(table, table.rows.last()), "tSL=4 HA01=1 HA06=1 HA07=1 chua=1");
  }

  void classesWithoutCohortNameOrEndAreCounted() {
    addMajor();
    QCOMPARE(figures(ThongKeLenLop({.level = 2, .mode = 1}), kClass), "Sl=4 Slht=3 LD02=1");
    QCOMPARE(figures(ThongKeNganhLop(kClass), kClass), "SL=4 SLDH=3 SLLT=1");
    const Table major = ThongKeSinhVien(kMajor, Grouping::ByCohortName, true);
    QCOMPARE(major.rows.size(), 5);
    QCOMPARE(figures(major, major.rows.last()), "SL=4 SLDH=3 SLLT=1");
  }

  /// Saved in June, before the retakes.
  void whatWasSavedStandsWhereMarksCannotTell() {
    addMajor();
    const QString student = kClass + "01";
    db().exec("update udeKetQua set DiemTB = 1.76, xeploai = N'Kém', ketqua = N'Thôi học' where Loai = 'NH'");
    const auto told = [&] {
      const auto [average, rank, result] =
          transcripts::toldOf(*grades::loadMarks({student}).begin(), grades::Period::year(1));
      return QStringList{grades::shownMark(average, "0.00"), rank, result}.join(' ');
    };
    QCOMPARE(told(), "10.00 Xuất sắc Thôi học");  // as an older version saved it, perhaps by a decision
    db().exec("update udeKetQua set nhaptay = ''");
    QCOMPARE(told(), "10.00 Xuất sắc Học tiếp");
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)", {student, kUnit});
    QCOMPARE(told(), "  ");
    db().exec("delete from udeMienThi where mahs = ?", {student});
    for (const char* change : {"delete from udediem10199 where mahp = ?",  // he repeats it with another class
                               "delete from udeHocBong where mahp = ?"}) {
      db().exec(change, {kUnit});
      QCOMPARE(told(), "1.76 Kém Thôi học");
    }
  }

  void theLatestYearWithAResultTellsWhoGoesOn() {
    addMajor();
    db().execMany("insert into udeKetQua (mahs, Loai, HocKy, ketqua) values (?, 'NH', ?, ?)",
                  {{kClass + "02", 1, "Thôi học"},
                   {kClass + "03", 2, "Điều chỉnh tiến độ"},
                   {kClass + "03", 1, "Học tiếp"},
                   {kClass + "03", 3, {}},  // not decided yet
                   {kClass + "04", 1, "Học tiếp"}});
    const auto listed = [](Standing standing, const char* column = "mahs") {
      QStringList students;
      const Promotion lists = promotionOf(kMajor);
      for (const TableRow& row : (standing == Standing::GoesOn ? lists.goingOn : lists.repeating).rows)
        students += row.texts[column];
      return students.join(' ');
    };
    QCOMPARE(listed(Standing::GoesOn), "Lớp thử " + kClass + "01");
    QCOMPARE(listed(Standing::GoesOn, "NamHoc") + listed(Standing::Repeats, "NamHoc"),
             " Năm thứ 1 Năm thứ 2");
    QCOMPARE(listed(Standing::Repeats), "Lớp thử " + kClass + "03");

    // As people type it.
    db().exec("update udeKetQua set ketqua = N'Lên lớp' where mahs = ?", {kClass + "02"});
    db().exec("update udeKetQua set ketqua = N'Lưu ban' where mahs = ? and HocKy = 2", {kClass + "03"});
    QCOMPARE(listed(Standing::GoesOn), "Lớp thử " + kClass + "01 " + kClass + "02");
    QCOMPARE(listed(Standing::Repeats), "Lớp thử " + kClass + "03");

    // Today's marks tell it, whether it was saved or not.
    db().exec("delete from udeKetQua where mahs = ?", {kClass + "01"});
    db().exec("update udeKetQua set nhaptay = '' where mahs = ?", {kClass + "02"});
    QCOMPARE(listed(Standing::GoesOn), "Lớp thử " + kClass + "01");
    QCOMPARE(listed(Standing::Repeats), "Lớp thử " + kClass + "02 " + kClass + "03");
  }

  void staffOfEverySectionAreListed() {
    for (const char* code : {"1017701", "1030101"})
      db().exec("insert into udeHosoGV (mahs, Hoten) values (?, N'Trần Thử')", {code});
    db().exec("insert into udeDonvi (madv, tendv) values ('10301', N'Tổ thử')");
    db().exec("update udeNganh set ketthuc = 1 where manganh = '10102'");
    db().exec("update udeHosoGV set mahs = '1010201' where mahs = '1010001'");
    const Table staff = ThongKeGiaoVien(true);
    QCOMPARE(staff.rows.last().counts["SL"],
             db().value("select count(*) from udeHosoGV where mahs <> '0000000'").number());
    QStringList headings;
    for (const TableRow& row : staff.rows) headings += row.texts["KN"];
    QVERIFY(headings.contains("(10301) Tổ thử") && headings.contains("(10102) Điện công nghiệp"));
  }

  void aChosenCohortIsCountedAloneAndNamed() {
    const QStringList classes =
        sql::codesIn(db().query("select Malop from udeLop where Malop like '1010124%'"));
    const TreeChoice cohort{"no", "10101", "Khoá thử", classes};
    const QScopedValueRollback before(gListChoice.classes, classes);
    currentChoice = [=] { return cohort; };
    const double students = db().value("select count(*) from udeHoSoSV where mahs like '1010124%'").number();
    udeTK_HosoTC organisation;
    BC_BaoCaoChung general;
    for (QWidget* window : std::initializer_list<QWidget*>{&organisation, &general}) {
      open(*window);
      grid::Grid &catalogue = listOf(*window), &list = listOf(*window, "Grid2");
      for (int entry = 1; entry <= catalogue.rowCount(); ++entry) {
        if (catalogue.rowKey(entry).isEmpty()) continue;
        doubleClick(catalogue, entry);
        const bool ofFaculty = catalogue.rowKey(entry) == "soluonghs";
        QVERIFY2(list.title().endsWith(" - Khoá thử") != ofFaculty, qPrintable(list.title()));
        // Some of graduates list nobody else.
        if (list.column("tSL") && !catalogue.rowKey(entry).startsWith("tn_"))
          QCOMPARE(list.number(list.rowCount(), "tSL"), students);
      }
    }
    QCOMPARE(ThongKeSinhVien("10101", Grouping::ByYear, true).rows.last().counts["SL"], students);
  }

  void lessonsAndPublishedMarksOfAClass() {
    addMajor();
    db().execMany(
        "insert into udeHocPhanCT (malop, mahp, TieuDe, SotietLT, SotietTH) values (?, ?, 'a', 10, ?)",
        {{kClass, kUnit, 10}, {kClass, kUnit, {}}, {kMajor, kUnit, 5}});
    const QList<TableRow> lessons = ThongKeBaiGiangLop(kClass, CurriculumView::Lessons).rows;
    QCOMPARE(lessons.size(), 6);
    QVERIFY(lessons[3].texts["sl"] == "15" && lessons[3].marked.contains("DVHT"));
    QCOMPARE(lessons[4].texts["sl"], "2");
    QVERIFY(lessons[5].texts["sl"] == "30" && lessons[5].marked.isEmpty());

    db().exec("update udeHocPhan set macongthuc = (select min(mact) from udeCongThuc) where mahp = ?",
              {kUnit});
    db().execMany(
        "insert into udediem10199 (mahs, mahp, maheso, lan, diem, viewWeb) values (?, ?, ?, 4, ?, ?)",
        {{kClass, kUnit, "KT1KDZZ0", {}, {}},
         {kClass, kUnit, "T1KDZZ1", {}, {}},
         {kClass + "01", kUnit, "KDZZ0", 7, 0},
         {kClass + "01", kUnit, "KDZZ1", 7, 1}});
    const Table marks = ThongKeBaiGiangLop(kClass, CurriculumView::PublishedMarks);
    QCOMPARE(marks.columns[3].caption + ' ' + marks.columns[4].caption, "KT1 T1");
    QCOMPARE(marks.rows.last().texts["KT1KDZZ0"] + '/' + marks.rows.last().texts["T1KDZZ1"], "/1");
  }

  void cohortsHaveTheirWordOnce() {
    const QString classCode = db().value("select min(Malop) from udeLop where khoa <> ''").text();
    QStringList cohorts;
    for (const char* name : {"Khóa 7", "7"}) {
      db().exec("update udeLop set khoa = ? where Malop = ?", {QString(name), classCode});
      for (const TableRow& row : ThongKeNganhLop(classCode.left(5)).rows)
        if (row.key == name) cohorts += row.texts["KN"].trimmed();
    }
    QCOMPARE(cohorts, QStringList({"+ Khóa 7", "+ Khoá 7"}));
  }

  void aClassesLessonsComeWhenItIsUnfolded() {
    addMajor();
    db().exec("insert into udeHocPhanCT (malop, mahp, SotietLT) values (?, ?, 12)", {kClass, kUnit});
    udeTK_HosoTC window;
    open(window);
    grid::Grid &catalogue = listOf(window), &list = listOf(window, "Grid2");
    doubleClick(catalogue, catalogue.findRow("baigiang"));
    list.sort({{"KN", true}});
    const int heading = list.findRow(kClass), rows = list.rowCount();
    QVERIFY(list.isFolded(heading) && !list.isRowVisible(heading + 1));
    for (const bool folded : {false, true, false}) list.setFolded(heading, folded);
    QCOMPARE(list.rowCount(), rows);  // its one course unit, once
    QCOMPARE(list.rowKey(heading + 1) + ' ' + list.text(heading + 1, "sl"), kUnit + " 12");
    QVERIFY(list.isRowVisible(heading + 1));
  }

  void everySummaryHasFiguresThatAddUp() {
    for (const char* account : {"GIAOVU1", "ADMIN"}) {
      logInAs(account);
      udeTK_HosoTC organisation;
      BC_BaoCaoChung general;
      for (QWidget* window : std::initializer_list<QWidget*>{&organisation, &general}) {
        open(*window);
        grid::Grid &catalogue = listOf(*window), &list = listOf(*window, "Grid2");
        QString group;
        for (int entry = 1; entry <= catalogue.rowCount(); ++entry) {
          const QString kind = catalogue.rowKey(entry);
          if (kind.isEmpty()) {
            group = catalogue.text(entry, "ten");
            continue;
          }
          if (entry > 2) doubleClick(catalogue, entry);  // the first is there from the start
          QVERIFY2(list.title().startsWith(group), qPrintable(list.title()));
          grab(*window, window->metaObject()->className() + ('-' + kind));
          QVERIFY2(filledCells(list, list.column("tSL") ? 4 : 3) > 0, qPrintable(kind));
          double students = 0;
          for (int row = 1; row < list.rowCount(); ++row) {
            QVERIFY2(account == QString("ADMIN") || !list.rowKey(row).startsWith("102"), qPrintable(kind));
            if (!list.rowKey(row).isEmpty()) students += list.number(row, "tSL");
          }
          if (!kind.startsWith("tn_")) QCOMPARE(list.number(list.rowCount(), "tSL"), students);
        }
      }
    }
  }

  void aReportOfResultsNeedsNothingSavedAndFollowsTheMarks() {
    db().exec("delete from udeKetQua");
    const auto lines = [](QWidget& window) {
      const grid::Grid& list = listOf(window, "Grid2");
      QStringList texts{list.title()};
      for (int row = 1; row <= list.rowCount(); ++row)
        for (int column = 1; column <= list.columnCount(); ++column)
          texts += list.columnAt(column).caption + '=' + list.text(row, column);
      return texts.join('|');
    };
    const auto show = [](BC_BaoCaoChung& window) {
      open(window);
      grid::Grid& catalogue = listOf(window);
      doubleClick(catalogue, catalogue.findRow("tkxl"));
    };
    BC_BaoCaoChung standing;
    show(standing);
    const QString before = lines(standing);
    QVERIFY2(filledCells(listOf(standing, "Grid2"), 4) > 0, qPrintable(before));
    listOf(standing).setCurrentCell(2, 2);  // only looks at the next report
    standing.hide();
    db().exec("update udediem10101 set diem = 10 - diem where mahp not like 'RL%'");
    standing.show();
    BC_BaoCaoChung fresh;
    show(fresh);
    QCOMPARE(lines(standing), lines(fresh));
    QVERIFY(lines(standing) != before);
  }

  void standingIsListedNarrowedAndComputedAnew() {
    Answers answers;
    const QString code = db().value("select min(malop) from udeLop where malop like '10101%24_21'").text();
    currentChoice = [] { return TreeChoice(); };
    udeDSKhaGioi window;
    open(window);
    currentChoice = [code] { return TreeChoice{"lo", code, "Lớp"}; };
    QVERIFY(udeDSKhaGioi().findChild<grid::Grid*>()->rowCount() > 1);  // on a class it opens loaded
    grid::Grid& list = listOf(window);
    chooseIn(window, "cboHK", "Học kỳ 1");
    answers.expectError("Chọn cấp cần thống kê");
    window.DoToolBar("load");
    window.DoToolBar("lop");
    window.DoToolBar("load");
    grab(window, "standing");
    const QString mark = list.text(2, "diem"), label = list.text(2, "loaiHT");
    QVERIFY(!mark.isEmpty() && list.isRowVisible(2));
    chooseIn(window, "cboLoai", label);
    for (int row = 2; row <= list.rowCount(); ++row)
      QCOMPARE(list.isRowVisible(row), list.text(row, "loaiHT") == label);

    db().exec("delete from udediem10101 where mahp = 'KQHK'");
    answers.give(true);
    answers.give(true);
    window.DoToolBar("CN");
    QCOMPARE(answers.shown.last(), "Đã cập nhật xong");
    window.DoToolBar("load");
    QCOMPARE(list.text(2, "diem"), mark);
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, updateResults("rep_kg", {Term, 1}, code));
  }

  void theOtherWindowsHaveFigures() {
    Answers answers;
    const auto check = [](ChildWindow& window, const char* tool, int after, const QString& name) {
      open(window);
      window.DoToolBar(tool);
      grab(window, name);
      QVERIFY2(filledCells(listOf(window), after) > 0, qPrintable(name));
    };
    udeRepKhaGioi labels;
    answers.expectError("Chọn học kỳ");
    labels.DoToolBar("load");
    chooseIn(labels, "cboHK", "Học kỳ 1");
    chooseIn(labels, "cboKhoa", "Tất cả");
    check(labels, "load", 4, "labels");
    check(labels, "loadhp", 4, "labels-units");
    answers.expectError("Chọn cấp đào tạo");
    click(labels, "Thống kê theo ngành");
    chooseIn(labels, "cboCap", "Cao đẳng");
    check(labels, "load", 4, "labels-majors");

    click(labels, "Thống kê theo ngành");
    chooseIn(labels, "cboHK", "Tốt nghiệp");
    chooseIn(labels, "cboKhoa", "2022");
    labels.DoToolBar("load");
    QVERIFY(listOf(labels).number(1, "DATSL") > 0);

    udeTK_NganhLop organisation;
    for (const char* tool : {"open", "open1", "gvopen", "gvopen1"}) {
      check(organisation, tool, 2, tool);
      QCOMPARE(listOf(organisation).isRowVisible(2), QString(tool).endsWith('1'));
    }
    udeRepLenLop promoted;
    check(promoted, "load", 4, "promoted");
    udeXetLLop review;
    review.findChild<ui::ComboList*>("cboNganh")->selectKey("10101");
    check(review, "load", 2, "review");
  }
};

QTEST_MAIN(StatisticsTest)
#include "tst_statistics.moc"
