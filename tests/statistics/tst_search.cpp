#include <QLineEdit>
#include <QTabWidget>

#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/statistics/storedlists.h"
#include "tests/statistics/driving.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/shared/conditions/conditioneditor.h"
#include "windows/statistics/recordcounts.h"
#include "windows/statistics/recordsearch.h"

using namespace statistics;
using enum Comparison;

namespace {

const QString kClass = "1010199A21";

/// The last characters of the codes that a search finds.
QString found(const Search& search) {
  QString ends;
  for (const sql::Row row : findRecords(search.persons, conditionOf(search), {})) ends += row.text(0).back();
  return ends;
}

}  // namespace

class SearchTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    currentChoice = [] { return TreeChoice{"lo", kClass, "Lớp thử"}; };
    useSmallSchool().execMany(
        "insert into udeHoSoSV (mahs, stt, Hoten, GioiTinh, NoiSinh, Ngaytao, TienVay, DanToc, ngaySinh, "
        "NgayVaoTruong, tenba) values (?, 1, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
        {{kClass + "01", "O'Neil An", 1, "0101", QDateTime({2024, 3, 5}, {14, 30}), 500, "DT01", "31/12/2006",
          "15/9/2021", "Hoà Thủy"},
         {kClass + "02", "Lê 100% Bình", 0, "01", QDate(2024, 3, 6), 20, "", "2007", "02/01/2024",
          "Hoàng Thúy Quý"},
         {kClass + "03", "Lê An", {}, "02", {}, {}, {}, "không rõ", "", "Lê Hòa, Hòa Thủy"}});
  }

  void rowsFindTheirRecords_data() {
    QTest::addColumn<ConditionRows>("rows");
    QTest::addColumn<QString>("ends");
    const auto one = [](const char* name, const char* field, Comparison is, const char* value,
                        const char* ends, DatePart part = DatePart::Whole) {
      QTest::newRow(name) << ConditionRows{{.field = field, .part = part, .comparison = is, .value = value}}
                          << QString(ends);
    };
    one("quote", "Hoten", Contains, "O'Neil", "1");
    one("another statement", "Hoten", Equal, "' or 1=1 --", "");
    one("wildcard inside", "Hoten", Contains, "%", "2");
    one("wildcard in front", "Hoten", BeginsWith, "L_", "");
    one("end", "Hoten", EndsWith, "an", "13");
    one("no gender is female", "GioiTinh", Equal, "0", "23");
    one("places inside", "NoiSinh", BeginsWith, "01", "12");
    one("empty", "DanToc", Equal, "", "23");
    one("not empty", "DanToc", NotEqual, "", "1");
    one("another than asked, or none", "DanToc", NotEqual, "DT01", "23");
    one("any value", "DanToc", Equal, kAnyValue, "123");
    one("whole number", "TienVay", Greater, "100", "1");
    one("amount as it is shown", "TienVay", Less, "1.500.000", "12");
    one("tone on the other vowel", "tenba", Equal, "hoà thuỷ", "1");
    one("on either", "tenba", NotEqual, "HÒA THỦY", "23");
    one("no other name begins so", "tenba", BeginsWith, "Hòa", "1");
    one("nor has it inside", "tenba", Contains, "Hòa", "13");
    one("as far as it is typed", "tenba", Contains, "Hoà", "123");
    one("a closed syllable has one way", "tenba", BeginsWith, "Hoàng Thuý", "2");
    one("at the end", "tenba", EndsWith, "Hoà Thuỷ", "13");
    one("not after q", "tenba", EndsWith, "úy", "");
    one("day with a time", "Ngaytao", Equal, "5/3/2024", "1");
    one("after a day", "Ngaytao", Greater, "5/3/2024", "2");
    one("year", "Ngaytao", AtLeast, "2024", "12", DatePart::Year);
    one("no date", "Ngaytao", Equal, "", "3");
    one("born from a day on", "ngaySinh", AtLeast, "01/01/2007", "2");
    one("born before it", "ngaySinh", Less, "1/1/2007", "1");
    one("born on another day", "ngaySinh", NotEqual, "31-12-2006", "23");
    one("came from a day on", "NgayVaoTruong", AtLeast, "01/01/2024", "2");
    one("born as written", "ngaySinh", Equal, "không rõ", "3");
    ConditionRows three{{.field = "GioiTinh", .value = "1"},
                        {.joint = Joint::Or, .field = "NoiSinh", .value = "01"},
                        {.joint = Joint::AndNot, .field = "Hoten", .comparison = EndsWith, .value = "An"}};
    QTest::newRow("and binds first, the node holds for all") << three << "12";
    three[0].opens = three[1].closes = 1;
    QTest::newRow("brackets") << three << "2";
    QTest::newRow("not so much, or nothing")
        << ConditionRows{{.field = "Hoten", .comparison = Contains, .value = "n"},
                         {.joint = Joint::AndNot, .field = "TienVay", .comparison = Greater, .value = "100"}}
        << "23";
  }
  void rowsFindTheirRecords() {
    QFETCH(ConditionRows, rows);
    QTEST(found(storedSearch(storeSearch("Thử", {.node = kClass, .rows = rows}))), "ends");
  }

  void unsoundRowsAreRefused() {
    db().exec("update udeSysFields set hidden = 0 where TenField = 'matkhau'");
    db().exec("update udeSysFields set TenField = 'Email or 1=1' where TenField = 'Email'");
    for (const ConditionRows& rows :
         {ConditionRows{{.opens = 2, .field = "Hoten", .closes = 1}},
          ConditionRows{{.field = "Hoten", .closes = 1}, {.joint = Joint::Or, .opens = 1, .field = "Hoten"}},
          ConditionRows{{.field = "Ngaytao", .value = "31/2/2024"}}, ConditionRows{{.field = "matkhau"}},
          ConditionRows{{.field = "Email or 1=1"}}})
      QVERIFY_THROWS_EXCEPTION(Refusal, found({.rows = rows}));
    const qint64 old =
        db().insert("insert into udeBaoCao (Loai, NoiDung) values (2, 'select * from udeHosoGV')");
    QVERIFY_THROWS_EXCEPTION(Refusal, storedSearch(old));
  }

  void storedListsKeepToTheReadersScopeAndRights() {
    const qint64 list = storeStudents("Hai khoa", {kClass + "01", "1020199A2101"});
    logInAs("GIAOVU1");
    QCOMPARE(storedStudents(list), QStringList{kClass + "01"});
    for (const StoredList& sample : storedLists(ListKind::Search)) {
      const Search search = storedSearch(sample.id);
      const sql::Recordset records = findRecords(search.persons, conditionOf(search), {});
      QVERIFY2(!records.isEmpty(), qPrintable(sample.title));
      for (const sql::Row row : records)
        QVERIFY(row.text(0).startsWith("101") || row.text(0).startsWith('2'));
    }
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, storeSearch("Thử", {}));
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteStoredList(ListKind::Students, list));
  }

  void editorTakesOnlyJointsAndBrackets() {
    Answers answers;
    ConditionEditor editor;
    editor.setFields("udeHoSoSV", searchableFields("udeHoSoSV"));
    answers.expectError("Cần phải chọn loại dữ liệu");
    click(editor, "Thêm điều kiện");
    chooseIn(editor, "cboFind", "Ngày tạo");
    editor.findChild<QLineEdit*>("txtGiaTri")->setText("hôm qua");
    answers.expectError("Giá trị ngày tháng không hợp lệ");
    click(editor, "Thêm điều kiện");
    chooseIn(editor, "cboFind", "Nam");
    for (const char* gender : {"Nữ", "nam"}) {
      chooseIn(editor, "cboGiaTri", gender);
      click(editor, "Thêm điều kiện");
    }
    grid::Grid& list = editor.list();
    QCOMPARE(list.text(1, "a1"), "Nam  =  Nữ");
    list.editCell(1, "b1", "((");
    list.editCell(1, "b2", ")))))");
    list.editCell(2, "b0", "or");
    list.editCell(2, "b0", "; drop table udeLop");
    const ConditionRows expected{{.opens = 2, .field = "GioiTinh", .value = "0"},
                                 {.joint = Joint::Or, .field = "GioiTinh", .value = "1"}};
    QCOMPARE(editor.rows(), expected);
    QCOMPARE(list.text(1, "b2"), "");
  }

  void aCountListsItsOwnPersonsAndIsSavedSo() {
    Answers answers;
    udeThongke window;
    window.resize(1090, 520);
    window.show();
    grid::Grid &records = listOf(window), &counts = listOf(window, "Grid2");
    answers.expectError("Không có nội dung báo cáo");
    window.DoToolBar("luu");
    answers.expectError("Phải chọn điều kiện");
    click(window, "Tìm kiếm");

    auto* editor = window.findChild<ConditionEditor*>();
    editor->setRows({{.opens = 1, .field = "NoiSinh", .value = "02"},
                     {.joint = Joint::Or, .field = "Hoten", .comparison = Contains, .value = "n"}});
    answers.expectError("Kiểm tra lại điều kiện");
    chooseIn(window, "cboFindTK", "Nam");
    editor->list().editCell(1, "b1", "");
    click(window, "Tìm kiếm");
    QCOMPARE(records.rowCount(), 3);
    grab(window, "search");
    const qint64 written = db().lastWrite("udeHoSoSV");
    click(window, "Thống kê");
    QCOMPARE(db().lastWrite("udeHoSoSV"), written);
    QCOMPARE(counts.text(1, 2) + counts.text(1, 3) + counts.text(2, 2) + counts.text(3, 3), "Nữ2nam3");
    QCOMPARE(counts.title().section('\n', -1), "Gồm cả hồ sơ lưu trữ");

    editor->setRows({});
    currentChoice = [] { return TreeChoice{"ro", "1"}; };
    doubleClick(counts, 2);
    QCOMPARE(records.rowCount(), 1);
    window.findChild<QTabWidget*>()->setCurrentIndex(1);
    grab(window, "search-count");
    answers.give("Nam sinh");
    window.DoToolBar("luu");

    click(window, "Giảng viên");
    window.choose({.saved = storedLists(ListKind::Search).last().id});
    const QStringList him{kClass + "01"};
    QStringList printed;
    runCommand = [&](const QString& key, const TreeChoice& choice) {
      printed = QStringList{key} + choice.students;
    };
    window.DoToolBar("in");
    QCOMPARE(printed, QStringList{"rep_rpt"} + him);
    gClipSV = {kClass + "03", "nobody"};
    records.setRowVisible(records.addRow("hidden"), false);
    window.DoToolBar("toclipall");
    window.DoToolBar("clip");
    QCOMPARE(records.rowCount(), 2);
    QCOMPARE(records.rowKey(2), him[0]);
    window.DoToolBar("delall");
    QCOMPARE(gClipSV, QStringList{"nobody"});
  }

  /// Of a major with the cohorts 98 and 99, the last with two classes. What it finds are the classes'
  /// letters.
  void aSavedSearchFindsNobodyOfAnotherPlace_data() {
    QTest::addColumn<TreeChoice>("made");
    QTest::addColumn<TreeChoice>("opened");
    QTest::addColumn<QString>("found");
    const TreeChoice major{"ng", "10101", "Ngành"}, older{"no", "10101", "Khoá 1998", {"1010198C21"}},
        cohort{"no", "10101", "Khoá 1999", {"1010199A21", "1010199B21"}},
        grown{"no", "10101", "Khoá 1999", {"1010199A21", "1010199B21", "1010199D21"}},
        olderClass{"lo", "1010198C21", "C"}, oneClass{"lo", "1010199B21", "B"}, faculty{"ko", "101", "Khoa"};
    QTest::newRow("cohort, where it was made") << cohort << cohort << "AB";
    QTest::newRow("cohort, in its major") << cohort << major << "AB";
    QTest::newRow("cohort, in one of its classes") << cohort << oneClass << "B";
    QTest::newRow("cohort, in another one's class") << cohort << olderClass << "";
    QTest::newRow("cohort, in another one") << cohort << older << "";
    QTest::newRow("cohort, since it has got a class") << cohort << grown << "ABD";
    QTest::newRow("class, in its cohort") << oneClass << cohort << "B";
    QTest::newRow("class, in another cohort") << oneClass << older << "";
    QTest::newRow("major, in a cohort") << major << cohort << "AB";
    QTest::newRow("faculty, in a cohort") << faculty << older << "C";
  }
  void aSavedSearchFindsNobodyOfAnotherPlace() {
    QFETCH(TreeChoice, made);
    QFETCH(TreeChoice, opened);
    db().exec("delete from udeHoSoSV");
    for (const char* code : {"1010199A21", "1010199B21", "1010199D21", "1010198C21"})
      db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'An')", {QString(code) + "01"});
    const auto clickInTree = [](const TreeChoice& node) {
      gListChoice.classes = node.classes;
      currentChoice = [=] { return node; };
    };
    const QScopedValueRollback before(gListChoice);
    Answers answers;
    udeThongke window;
    clickInTree(made);
    window.findChild<ConditionEditor*>()->setRows({{.field = "Hoten", .value = "An"}});
    click(window, "Tìm kiếm");
    answers.give("Thử");
    window.DoToolBar("luu");
    clickInTree(opened);
    window.choose({.saved = storedLists(ListKind::Search).last().id});
    QString found;
    for (int row = 1; row <= listOf(window).rowCount(); ++row) found += listOf(window).rowKey(row)[7];
    QTEST(found, "found");
  }

  void aSectionHasItsOwnStaff() {
    const auto add = [](const char* code) {
      db().exec("insert into udeHosoGV (mahs, Hoten, GioiTinh) values (?, N'Trần Thử', 1)", {code});
    };
    for (const char* code : {"1017701", "1017702"}) add(code);
    db().exec("insert into udeDonvi (madv, tendv) values ('10177', N'Tổ thử')");
    const auto seen = [](const TreeChoice& node) {
      currentChoice = [=] { return node; };
      udeThongke search;
      click(search, "Giảng viên");
      chooseIn(search, "cboFindTK", "Nam");
      click(search, "Thống kê");
      udeTK_Hoso counts;
      click(counts, "Giảng viên");
      const grid::Grid &one = listOf(search, "Grid2"), &other = listOf(counts);
      return std::pair(one.number(one.rowCount(), "SL"), other.number(other.rowCount(), "SL"));
    };
    QCOMPARE(seen({"bm", "10177", "Tổ thử"}), std::pair(2.0, 2.0));
    const double faculty = db().value("select count(*) from udeHosoGV where mahs like '101%'").number();
    QVERIFY(faculty > 2);
    for (const TreeChoice& node : {TreeChoice{"ko", "101"}, TreeChoice{"ng", "10177"}})
      QCOMPARE(seen(node), std::pair(faculty, faculty));
  }

  void whoHasChosenNothingSeesTheSchoolsName() {
    currentChoice = {};
    gDonVi = "Trường A|Phân hiệu B";
    udeTK_Hoso window;
    QCOMPARE(listOf(window).title(),
             "Trường A Phân hiệu B\nKhông gồm lớp đã kết thúc\nGồm cả hồ sơ lưu trữ");
    click(window, "Thống kê theo khoa");
    window.DoToolBar("In");
    QCOMPARE(listOf(window).title(), "Trường A Phân hiệu B\nGồm cả lớp đã kết thúc\nGồm cả hồ sơ lưu trữ");
  }

  void everyCountByFieldListsAsManyAsItCounted() {
    logInAs("GIAOVU1");
    currentChoice = [] { return TreeChoice{"ro", "1", "Trường"}; };
    udeTK_Hoso window;
    window.resize(1090, 520);
    window.show();
    grid::Grid &counts = listOf(window), &details = listOf(window, "Grid2");
    for (const char* step : {"Sinh viên", "Giảng viên", "Thống kê theo khoa", "Sinh viên"}) {
      click(window, step);
      for (const ui::ComboItem& field : window.findChild<ui::ComboList*>("cboFind")->items()) {
        chooseIn(window, "cboFind", field.text);
        QVERIFY(counts.number(counts.rowCount(), "SL") > 0);
        for (const int row : {1, 2, counts.rowCount()}) {
          doubleClick(counts, row);
          QCOMPARE(details.rowCount(), counts.number(row, "SL"));
        }
        QVERIFY(!details.rowKey(details.rowCount()).startsWith("102"));
      }
    }
    chooseIn(window, "cboFind", "Dân tộc");
    doubleClick(counts, 2);
    grab(window, "counts");
  }
};

QTEST_MAIN(SearchTest)
#include "tst_search.moc"
