#include <QLineEdit>
#include <QPushButton>
#include <QTest>

#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/grid/conditions/conditioneditor.h"
#include "program/statistics/storedlists.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"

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

void click(QWidget& window, const QString& caption) {
  for (QPushButton* button : window.findChildren<QPushButton*>())
    if (button->text() == caption) return button->click();
  QFAIL(qPrintable("no button " + caption));
}

void pick(QWidget& window, const char* box, const QString& text) {
  auto* list = window.findChild<ui::ComboList*>(box);
  QVERIFY2(list->selectText(text), qPrintable(text));
  emit list->chosen(list->current());
}

}  // namespace

class SearchTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    useSmallSchool().execMany(
        "insert into udeHoSoSV (mahs, stt, Hoten, GioiTinh, NoiSinh, Ngaytao, TienVay, DanToc) "
        "values (?, 1, ?, ?, ?, ?, ?, ?)",
        {{kClass + "01", "O'Neil An", 1, "0101", QDateTime({2024, 3, 5}, {14, 30}), 500, "DT01"},
         {kClass + "02", "Lê 100% Bình", 0, "01", QDate(2024, 3, 6), 20, ""},
         {kClass + "03", "Lê An", {}, "02", {}, {}, {}}});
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
    one("any value", "DanToc", Equal, kAnyValue, "123");
    one("whole number", "TienVay", Greater, "100", "1");
    one("day with a time", "Ngaytao", Equal, "5/3/2024", "1");
    one("after a day", "Ngaytao", Greater, "5/3/2024", "2");
    one("year", "Ngaytao", AtLeast, "2024", "12", DatePart::Year);
    one("no date", "Ngaytao", Equal, "", "3");
    ConditionRows three{{.field = "GioiTinh", .value = "1"},
                        {.joint = Joint::Or, .field = "NoiSinh", .value = "01"},
                        {.joint = Joint::AndNot, .field = "Hoten", .comparison = EndsWith, .value = "An"}};
    QTest::newRow("and binds first, the node holds for all") << three << "12";
    three[0].opens = three[1].closes = 1;
    QTest::newRow("brackets") << three << "2";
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
    pick(editor, "cboFind", "Ngày tạo");
    editor.findChild<QLineEdit*>("txtGiaTri")->setText("hôm qua");
    answers.expectError("Giá trị ngày tháng không hợp lệ");
    click(editor, "Thêm điều kiện");
    pick(editor, "cboFind", "Nam");
    for (const char* gender : {"Nữ", "nam"}) {
      pick(editor, "cboGiaTri", gender);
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
};

QTEST_MAIN(SearchTest)
#include "tst_search.moc"
