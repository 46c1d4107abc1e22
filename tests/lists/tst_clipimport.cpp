#include <QClipboard>
#include <QLabel>
#include <QSignalSpy>
#include <QTest>

#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "system/oldfonts.h"
#include "tests/lists/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/importing.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "widgets/commandbar.h"
#include "windows/lists/files/importpreview.h"

using namespace lists;

namespace {

/// Three students, whose columns of points have the same caption.
void fillSheet(grid::Grid& sheet) {
  using grid::Cell, grid::Group, grid::Locked, grid::Names, grid::RowName;
  sheet.setColumns(
      std::vector<grid::Column>{{"~stt", "TT", 30, Cell::RowNumber},
                                {"mahs", "Mã HS", 90, Cell::Text, Locked, Names(RowName::Code)},
                                {"hoten", "Họ và Tên", 90, Cell::Text, Locked, Names(RowName::Title)},
                                {"D1", "Lớp\n[25]", 50, Cell::Number, Group("TC1")},
                                {"D2", "Lớp\n[25]", 50, Cell::Number, Group("TC2")},
                                {"gc", "Ghi chú", 90}});
  const char* const rows[][3] = {{"01", "An", "a"}, {"02", "Bình", "b"}, {"03", "Chi", "c"}};
  for (const auto& [code, name, note] : rows) {
    const int row = sheet.addRow(code);
    sheet.setText(row, "mahs", code);
    sheet.setText(row, "hoten", name);
    sheet.setText(row, "gc", note);
  }
  sheet.numberRows();
}

class CarefulAnswers : public Answers {
 public:
  bool returnSaysNo = false;  ///< to the last question
  bool loss(const QString& title, const QString& text) override {
    returnSaysNo = true;
    return question(title, text);
  }
};

QList<QStringList> linesOf(const QString& file) {
  QList<QStringList> lines;
  for (const QString& line : file.split('\n')) lines += line.split('|');
  return lines;
}

}  // namespace

class TestClipImport : public QObject {
  Q_OBJECT

  std::unique_ptr<grid::Grid> list;

 private slots:
  void initTestCase() { useSmallSchool(); }
  void init() {
    list = std::make_unique<grid::Grid>();
    fillMarkList(*list);
  }

  void valuesGoToTheirCodes() {
    // Decimal commas, codes in another order, one that isn't there, a mark that is none, and a last line end.
    QGuiApplication::clipboard()->setText("003\t9,5\tG\r\n999\t1\t\r\n001\tvắng\tTB\r\n");
    tmClipImport window(*list);
    window.readClipboard();
    QCOMPARE(window.cells().rowCount(), 4);
    window.choose(1, "mahs");
    window.choose(2, "diem");
    window.choose(3, "xeploai");
    window.findChildren<QCheckBox*>().last()->setChecked(true);

    QSignalSpy saved(list.get(), &grid::Grid::changesFinished);
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(shownTexts(*list, "diem"), QStringList({"", "7.5", "5", "", "9.5"}));
    QCOMPARE(list->code(5, "xeploai"), "G");
    QCOMPARE(list->text(2, "xeploai"), "Trung bình");
    QCOMPARE(saved.size(), 1);
    QVERIFY(window.cells().cellBack(3, 1) != window.cells().cellBack(2, 1));

    tmClipImport next(*list);
    next.readClipboard();
    next.recallChoices();
    QCOMPARE(next.cells().code(1, 3), "diem");
  }

  void captionsChooseTheirColumns() {
    tmClipImport window(*list);
    window.load({{"Bảng điểm"}, {"TT", "Mã SV", "HỌC PHÍ", "Email"}, {"1", "001", "900000", "a@b.vn"}});
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(1).join('|'), "không phải dữ liệu|tên cột|→ Dòng 1");
    QCOMPARE(window.cells().code(1, 3), "mahs");
    QCOMPARE(window.cells().code(1, 4), "tien");
    QCOMPARE(window.cells().code(1, 5), "");
    QCOMPARE(window.cells().columnAt(5).caption, "Cột 4\nEmail");
    window.load({{"Mã SV", "Họ và tên", "HỌC PHÍ"}, {"", "Lê Mới", "nộp sau"}, {"001", "Lê An", "900000"}});
    QCOMPARE(window.cells().text(3, "~owner"), "→ Dòng 1");
    window.load({{"Mã SV", "Điểm (hệ 4)"}, {"001", "3.2"}});
    QCOMPARE(window.cells().code(1, 3), "");
    window.load({{"Điểm", "9"}});  // a single one may be data
    QCOMPARE(window.cells().code(1, 2), "");
  }

  /// A sheet has 16,384 columns, and whole rows are ruled or coloured with one click.
  void blankEndsOfRowsDontCount() {
    const QString edge(16'381, '\t');
    QGuiApplication::clipboard()->setText("Mã SV\tHọ và tên\tHỌC PHÍ" + edge + "\r\n001\tLê An" + edge +
                                          " \t\r\n002\tLê Bình\t900000" + edge + "\r\n");
    tmClipImport window(*list);
    window.readClipboard();
    QCOMPARE(window.cells().columnCount(), 4);
    QCOMPARE(window.cells().code(1, 4), "tien");
    QCOMPARE(shownTexts(window.cells(), "~owner").last(), "→ Dòng 2");
  }

  void equalCaptionsAreToldApart_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("columns");
    QTest::newRow("in their order") << "Mã HS|Lớp [25]|Lớp [25]|Ghi chú\n01|7|8|\n|||\n| |"
                                    << "mahs D1 D2 gc";
    QTest::newRow("one alone") << "Mã HS|Lớp [25]|Ghi chú\n01|7|"
                               << "mahs  gc";
    QTest::newRow("under its group") << "Bảng điểm\nMã HS||TC2|\n||Lớp  [25]|Ghi chú\n01||8|"
                                     << "mahs  D2 gc";
    QTest::newRow("groups that changed places") << "|TC2|TC1\nMã HS|Lớp [25]|Lớp [25]\n01|8|7"
                                                << "mahs D2 D1";
    QTest::newRow("an older name") << "TT|Mã sinh viên|Ghi chu\u0301\n1|01|"
                                   << "~stt mahs gc";
    QTest::newRow("under whom they are about") << "TT|Người học||\n|Mã HS|Họ và tên|Ghi chú\n1|01|An|"
                                               << "~stt mahs hoten gc";
  }
  void equalCaptionsAreToldApart() {
    QFETCH(QString, file);
    grid::Grid sheet;
    fillSheet(sheet);
    tmClipImport window(sheet);
    window.load(linesOf(file));
    QStringList columns;
    for (int column = 2; column <= window.cells().columnCount(); ++column)
      columns += window.cells().code(1, column);
    QTEST(columns.join(' '), "columns");
    QCOMPARE(shownTexts(window.cells(), "~owner").filter("→"), QStringList("→ An"));
  }

  void rowsFindTheirOwner_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<bool>("firstIsCode");
    QTest::addColumn<QString>("notes");  // of An, Bình and Chi, who have "a", "b" and "c"
    QTest::addColumn<int>("unknown");
    const auto add = [](const char* name, const char* file, bool firstIsCode, const char* notes,
                        int unknown) { QTest::newRow(name) << file << firstIsCode << notes << unknown; };
    add("by the code in any column", "TT|Ghi chú|Mã HS\n1|x|03\n2|y|01", true, "y b x", 0);
    add("unknown, without a code", "Mã HS|Ghi chú\n04|x\n|y\n02|z", false, "a z c", 2);
    add("somebody is missing", "TT|Họ và Tên|Ghi chú\n1|An|x\n2|Chi|y", false, "x b y", 0);
    add("codes without their zeros", "Số|Ghi chú|Mã HS\n5|x|3\n5|y|1", false, "y b x", 0);
    add("beside other names", "Mã HS|Họ và Tên|Ghi chú\n02|B.|x\n01|An|y", false, "y x c", 0);
    add("in its place", "Họ và Tên|Ghi chú\nAN|x\nBình|\nChi|y", false, "x  y", 0);
    add("only ruled", "Họ và Tên|Ghi chú\nAn|x\n| \n|\n|", false, "x b c", 0);
    add("more than the list has", "Họ và Tên|Ghi chú\nAn|x\nBình|b\nChi|c\nDung|y", false, "x b c", 1);
    add("beside partners", "Cùng cặp với|Họ và Tên|Ghi chú\nBình|An|x\nAn|Bình|y", false, "x y c", 0);
  }
  void rowsFindTheirOwner() {
    QFETCH(QString, file);
    QFETCH(bool, firstIsCode);
    QFETCH(int, unknown);
    grid::Grid sheet;
    fillSheet(sheet);
    const QList<QStringList> rows = linesOf(file);
    const ColumnChoice columns = findHeadings(rows, sheet).columns;
    const Targets targets = findTargets(rows, columns, sheet, firstIsCode, 0);
    const ImportResult result = importRows(rows, columns, sheet, targets);
    QCOMPARE(result.unknownRows.size(), unknown);
    QCOMPARE(result.refused.size(), 0);
    QTEST(shownTexts(sheet, "gc").join(' '), "notes");
  }

  void placesCountOnlyWhereNobodyElseCanBeMeant_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("outcome");  // for An, Bình and Chi
    const auto add = [](const char* name, const char* file, const char* outcome) {
      QTest::newRow(name) << file << outcome;
    };
    add("one for each", "7\n8\n9", "stored");
    add("the first has none", "\n8\n9", "asked");
    add("one is missing", "7\n8", "asked");
    add("one too many", "7\n8\n9\n10", "refused");
    add("an unknown heading", "Nghỉ\n7", "refused");
    add("a heading or a word", "vắng\n7\n8", "asked");
    add("names of others", "7|Lê Lạ\n8|Võ Khác\n9|Bùi Mới", "refused");
  }
  void placesCountOnlyWhereNobodyElseCanBeMeant() {
    QFETCH(QString, file);
    grid::Grid sheet;
    fillSheet(sheet);
    const QList<QStringList> rows = linesOf(file);
    QString outcome = "refused";
    try {
      outcome = findTargets(rows, {"D1"}, sheet, false, 0).doubts.isEmpty() ? "stored" : "asked";
    } catch (const Refusal&) {
    }
    QTEST(outcome, "outcome");
  }

  /// Below other lists "Nam" counts the men.
  void whoeverIsCalledNamKeepsHisLine() {
    grid::Grid sheet;
    fillSheet(sheet);
    const Targets targets = findTargets(linesOf("Tú|7\nNam|8\nMai|9"), {"", "D1"}, sheet, false, 0);
    QList<int> rows;
    for (const Target& target : targets.lines) rows += target.row;
    QCOMPARE(rows, (QList{1, 2, 3}));
  }

  void whatIsntTakenIsNamed() {
    grid::Grid sheet;
    fillSheet(sheet);
    tmClipImport window(sheet);
    window.load(
        linesOf("STT|Mã HS|Ghi chú|Máy điện||Hàn|\n|||TX|Thi|TX|Thi\n1|01|x|7|8|9|5\n2|02|y|6|4|3|5"));
    QCOMPARE(window.cells().columnAt(5).caption, "Cột 4\nMáy điện / TX");
    window.choose(5, "D1");
    Answers answers;
    answers.give(false);
    window.update();
    QVERIFY2(answers.shown.last().contains("cột: \"Máy điện / TX\", \"Hàn / TX\", \"Hàn / Thi\""),
             qPrintable(answers.shown.last()));
    sheet.changeColumn("D1", [](grid::Column& column) { column.locked = true; });
    answers.give(false);
    window.update();
    QVERIFY2(answers.shown.last().contains("cột: \"Máy điện / TX\", \"Máy điện / Thi\", \"Hàn / TX\""),
             qPrintable(answers.shown.last()));
  }

  void emptiedCellsAreCounted() {
    grid::Grid sheet;
    fillSheet(sheet);
    tmClipImport window(sheet);
    window.load(linesOf("Mã HS|Ghi chú\n03|\n02|x\n01|"));
    Answers answers;
    answers.give(false);
    window.update();
    QVERIFY2(answers.shown.last().contains("2 ô đang có dữ liệu sẽ thành ô trống:\n"),
             qPrintable(answers.shown.last()));
    QCOMPARE(shownTexts(sheet, "gc").join(' '), "a b c");
    answers.give(true);
    window.update();
    QCOMPARE(window.findChildren<QLabel*>().last()->text(), "Đã cập nhật 3 ô, trong đó 2 ô thành ô trống.");
  }

  void everyLineStaysAndIsTold_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("owners");
    const auto add = [](const char* name, const char* file, const char* owners) {
      QTest::newRow(name) << file << owners;
    };
    add("a man called Nam, without headings", "Võ|Hân|Nữ|0901\nLê|Nam|Nam|0902\nBùi|Tú|Nam|0903",
        "mới|mới|mới");
    add("two tables", "Họ tên|Di động\nLê An|0901\nTổng số: 1\n\nHọ tên|Di động|Nam\nVõ Hân|0902|Nữ",
        "tên cột|→ Lê An|không phải dữ liệu||tên cột|mới");
    add("two that differ", "Họ tên|Nam|Di động\nLê An|Nam|0901\nHọ tên|Di động|Nam\nVõ Hân|0902|Nữ",
        "tên cột|→ Lê An|tên cột|bảng dưới có cột khác, hãy chép riêng");
    add("signers right below", "Họ tên|Di động\nVõ Hân|0901\nBùi Tú|0902\nNgười lập bảng|\nLê An|",
        "tên cột|mới|mới|không phải dữ liệu|không phải dữ liệu");
    add("somebody without a number", "DANH SÁCH\nHọ tên|Di động\nVõ Hân|0901\nBùi Tú|\nHồ Mai|0903",
        "không phải dữ liệu|tên cột|mới|mới|mới");
    add("numbered columns", "Họ tên|Nam|Di động\n1|2|3\nLê An|Nam|0901\nVõ Hân|Nữ|0902",
        "tên cột|tên cột|→ Lê An|mới");
    add("letters under words", "Mã HS|Họ tên|Nam|Di động\nA|B|1|2\n|Lê An|Nam|0901",
        "tên cột|tên cột|→ Lê An");
    add("letters alone", "Mã HS|Họ tên|Nam|Di động\nA|B|C|D\n|Lê An|Nam|0901", "tên cột|tên cột|→ Lê An");
    add("more counts than people", "Họ tên|Di động\nVõ Hân|0901\nNam|10\nTỷ lệ nữ|9 %",
        "tên cột|mới|không phải dữ liệu|không phải dữ liệu");
    add("a sum in words, where nobody has a number", "Họ tên|Di động\nVõ Hân|\nBùi Tú|\nTổng số học sinh|22",
        "tên cột|mới|mới|không phải dữ liệu");
    add("a class under another one, where nobody has a number",
        "Họ tên\nVõ Hân\nTổng số học sinh: 1\n\nLớp Hàn 2\nBùi Tú\nTổng số học sinh: 1",
        "tên cột|mới|không phải dữ liệu||không có trong danh sách|mới|không phải dữ liệu");
    add("the last has no number", "Họ tên|Di động\nVõ Hân|0901\nBùi Tú|\nTổng số học sinh: 2",
        "tên cột|mới|mới|không phải dữ liệu");
    add("a class's size over its men", "Họ tên|Di động\nVõ Hân|0901\nSĩ số|3\nNam|2",
        "tên cột|mới|không phải dữ liệu|không phải dữ liệu");
    add("a class's size in its title, where nobody has a number",
        "Lớp Hàn|\nSĩ số: 1|\nHọ tên|Di động\nVõ Hân|", "không phải dữ liệu|không phải dữ liệu|tên cột|mới");
    add("other counts", "Họ tên|Di động\nVõ Hân|0901\nBùi Tú|\nĐoàn viên|2\nNam|1",
        "tên cột|mới|mới|không phải dữ liệu|không phải dữ liệu");
    add("an invisible sign", "Họ tên|Di động\nLê\u200b An|0901", "tên cột|→ Lê An");
    add("headings of two lines", "Họ|Di\nvà tên|động\nLê An|0901\nVõ Hân|0902\nHọc lại|\nHồ Mai|0903",
        "tên cột|tên cột|→ Lê An|mới|không phải dữ liệu|mới");
    add("both halves' heading in two cells", "Họ và|tên|Di động\nLê|An|0901", "tên cột|→ Lê An");
  }
  void everyLineStaysAndIsTold() {
    QFETCH(QString, file);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"GioiTinh", "Nam", 50, grid::Cell::Check, grid::Words("Nam/Nữ")},
        {"Mobile", "Di động", 90}});
    people.setText(people.addRow("1010123A2101"), "mahs", "1010123A2101");
    people.setText(1, "Hoten", "Lê An");
    tmClipImport window(people);
    window.load(linesOf(file));
    if (file.startsWith("Võ")) {
      window.choose(1, "Hoten");
      window.choose(2, "Hoten");
    }
    QTEST(shownTexts(window.cells(), "~owner").mid(1).join('|'), "owners");
  }

  void nobodyComesFromAnotherClass_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("owners");
    const auto add = [](const char* name, const char* file, const char* owners) {
      QTest::newRow(name) << file << owners;
    };
    add("merged cells", "Lớp Điện|\nHọ tên|Lớp\nLê An|Điện 1\nVõ Hân|\nBùi Tú|Hàn 1\nLý Mai|",
        "mới|mới|lớp khác: Hàn 1|lớp khác: Hàn 1");
    add("a namesake", "Họ tên|Lớp\nHồ Mai|Hàn 1\nHồ Mai|Điện 1\nLê An|Hàn 1",
        "lớp khác: Hàn 1|→ Hồ Mai|lớp khác: Hàn 1");
    add("all of one other", "Họ tên|Lớp\nLê An|Đ1\nVõ Hân|Đ1", "mới|mới");
    add("this one", "Họ tên|Lớp\nLê An|ĐIỆN1", "mới");
    add("none", "Họ tên|Lớp\nVõ Hân|\nLê An|Điện 1\nBùi Tú|Hàn 1", "không ghi lớp|mới|lớp khác: Hàn 1");
  }
  void nobodyComesFromAnotherClass() {
    QFETCH(QString, file);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"lop", "Lớp", 90, grid::Cell::Text, grid::Locked}});
    people.setText(people.addRow("01"), "Hoten", "Hồ Mai");
    people.setText(1, "mahs", "01");
    tmClipImport window(people, "Điện 1");
    window.load(linesOf(file));
    QTEST(shownTexts(window.cells(), "~owner").mid(file.startsWith("Họ") ? 2 : 3).join('|'), "owners");
    CarefulAnswers answers;
    answers.give(false);
    window.update();
    QCOMPARE(answers.returnSaysNo, file.contains("Đ1"));
  }

  void titlesTellWhoseClassFollows_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("owners");
    const auto add = [](const char* name, const char* file, const char* owners) {
      QTest::newRow(name) << file << owners;
    };
    add("this one and another",
        "Lớp: Điện 1 - Sĩ số: 2\nLớp trưởng: Lê An\nHọ tên|Di động\nLê An|0901\nHồ Mai|0902\nLớp: Hàn 1\n"
        "Họ tên|Di động\nBùi Tú|0903\nHồ Mai|0904",
        "mới|→ Hồ Mai|lớp khác: Hàn 1|lớp khác: Hàn 1");
    add("this one goes on",
        "LỚP: ĐIỆN 1 - HỌC KỲ 1\nHọ tên\nLê An\nLớp:|Điện 1-B|Sĩ số: 1\nBùi Tú\nLớp: Điện 1 (tiếp)\nLý Tư",
        "mới|lớp khác: Điện 1-B|mới");
    add("behind other words",
        "Danh sách lớp: Điện 1\nSĩ số lớp: 1\nHọ tên|Di động\nLê An|0901\nNghề: Hàn Lớp: Hàn 1\nGVCN lớp: Võ "
        "Hân\nBùi Tú|0903",
        "mới|lớp khác: Hàn 1");
    add("one by another name", "Lớp: Đ1 Sĩ số: 2\nHọ tên|Di động\nLê An|0901\nLớp: Đ1 (tiếp)\nBùi Tú|0903",
        "mới|mới");
    add("two others", "Lớp: Hàn 2\nHọ tên|Di động\nLê An|0901\nLớp: Hàn 1\nBùi Tú|0903",
        "lớp khác: Hàn 2|lớp khác: Hàn 1");
  }
  void titlesTellWhoseClassFollows() {
    QFETCH(QString, file);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"Mobile", "Di động", 90}});
    people.setText(people.addRow("01"), "Hoten", "Hồ Mai");
    people.setText(1, "mahs", "01");
    tmClipImport window(people, "Điện 1");
    window.load(linesOf(file));
    static const QRegularExpression ofPeople("^(mới|→|lớp)");
    QTEST(shownTexts(window.cells(), "~owner").filter(ofPeople).join('|'), "owners");
    CarefulAnswers answers;
    answers.give(false);
    window.update();
    QCOMPARE(answers.shown.last().contains("Bảng chỉ ghi tên những lớp khác"), file.contains("Hàn 2"));
  }

  void marksOfACohortStayInTheirClasses() {
    grid::Grid marks;
    marks.setColumns(std::vector<grid::Column>{
        {"hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
        {"D1", "Thi", 50, grid::Cell::Number}});
    marks.setText(marks.addRow("01"), "hoten", "Hồ Mai");
    tmClipImport window(marks, "Điện 1");
    window.load(linesOf("Lớp|Họ tên|Thi\nHàn 1|Hồ Mai|5\n|Lê An|6\nĐiện 1|Hồ Mai|8\n|Võ Hân|7"));
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(marks.text(1, "D1"), "8");
    QVERIFY(!answers.shown.last().contains("Lớp"));
  }

  void linesWithoutNamesKeepTheirPlaces_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("marks");
    QTest::newRow("the first has one mark of two") << "7|\n8|9\n6|5"
                                                   << "7 8 6 6.5,  9 5 ";
    QTest::newRow("notes are rare") << "Điểm|Ghi chú\n7|\n8|\n6|muộn"
                                    << "7 8 6 6.5,    ";
  }
  /// The list's own average looks like a line without a note.
  void linesWithoutNamesKeepTheirPlaces() {
    QFETCH(QString, file);
    grid::Grid sheet;
    fillSheet(sheet);
    const int average = sheet.addRow();
    sheet.setRowAside(average, grid::Aside::Last);
    sheet.setText(average, "D1", "6.5");
    tmClipImport window(sheet);
    window.load(linesOf(file));
    window.choose(1, "D1");
    window.choose(2, file.contains("muộn") ? "gc" : "D2");
    Answers answers;
    answers.give(true);
    window.update();
    QTEST(shownTexts(sheet, "D1").join(' ') + ", " + shownTexts(sheet, "D2").join(' '), "marks");
  }

  void theWindowTellsWhomEachLineIsFor() {
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"ngaySinh", "Ngày sinh", 90},
        {"gc", "Ghi chú", 90}});
    const char* const rows[][3] = {{"01", "Trần Thị Kim Ánh", "01/02/2006"}, {"02", "Lê An", "03/04/2005"}};
    for (const auto& texts : rows) {
      const int row = people.addRow();
      for (int column = 1; column <= 3; ++column) people.setText(row, column, texts[column - 1]);
    }
    tmClipImport window(people);
    window.show();
    window.load(
        linesOf("Họ và tên|Ngày sinh|Ghi chú\nTRAN THI KIM ANH|2006|x\nLê An|01/01/2005|y\n"
                "Lê Mới|5/5/2006|a\nLê Mới|5/5/2006|b\n||\nNgười lập||"));
    grid::Grid& cells = window.cells();
    const auto owners = [&] { return shownTexts(cells, "~owner").mid(1).join('|'); };
    QCOMPARE(owners(),
             "tên cột|→ Trần Thị Kim Ánh|mới, khác ngày sinh của 02|hai dòng khác nhau của một người|"
             "hai dòng khác nhau của một người||không phải dữ liệu");
    QVERIFY(cells.cellBack(5, 1) != cells.cellBack(4, 1));
    QVERIFY(cells.cellFore(8, 2) != cells.cellFore(4, 2));
    const QStringList shares{"1 dòng ghi vào dòng có sẵn", "1 dòng mới", "2 dòng không phải dữ liệu",
                             "2 dòng bỏ lại (màu đỏ): Lê Mới, Lê Mới"};
    const auto tellsShares = [&](const QLabel* label) { return label->text() == shares.join(", "); };
    QVERIFY(std::ranges::any_of(window.findChildren<QLabel*>(), tellsShares));
    grab(window, "import-owners");

    cells.editCell(6, "c1", "Lê Khác");
    QCOMPARE(owners(), "tên cột|→ Trần Thị Kim Ánh|mới, khác ngày sinh của 02|mới|mới||không phải dữ liệu");
    cells.setCurrentCell(5, 1);
    emit window.findChild<ui::CommandBar*>()->triggered({.key = "remove"});
    QCOMPARE(owners(), "tên cột|→ Trần Thị Kim Ánh|mới, khác ngày sinh của 02|mới||không phải dữ liệu");
    window.choose(2, "");
    QCOMPARE(owners(), "tên cột|→ Trần Thị Kim Ánh|→ Lê An|mới||không phải dữ liệu");
    window.choose(2, "ngaySinh");
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(shownTexts(people, "Hoten").join('|'), "Trần Thị Kim Ánh|Lê An|Lê An|Lê Khác");
    QCOMPARE(shownTexts(people, "ngaySinh").join('|'), "01/02/2006|03/04/2005|01/01/2005|5/5/2006");
  }

  /// Elsewhere a soft hyphen is a sign that nobody sees.
  void softHyphensAreLettersOfTheOldFonts() {
    tmClipImport window(*list);
    window.load({{sys::UnicodeToTcvn3("Lê Lưu")}, {sys::UnicodeToTcvn3("Phan Chung")}});
    window.cells().setCurrentCell(2, "c1");
    Answers answers;
    answers.give(true);
    emit window.findChild<ui::CommandBar*>()->triggered({.key = "unicode"});
    QCOMPARE(window.cells().text(2, "c1"), "Lê Lưu");
    window.load({{"Ren\u00e9\u00ad", "12\u00ad3", "Thước đo µm"}});
    QCOMPARE(window.cells().text(2, "c1") + window.cells().text(2, "c2"), "René123");
  }

  void aKeyOpensTheChoicesOfItsOwnColumn() {
    grid::Grid sheet;
    fillSheet(sheet);
    tmClipImport window(sheet);
    window.load(linesOf("01|x|y"));
    window.show();
    window.cells().setCurrentCell(1, 3);
    QTest::keyClick(&window.cells(), Qt::Key_F2);
    auto* chooser = window.cells().findChild<ui::ComboList*>();
    QVERIFY(chooser);
    emit chooser->chosen({.text = "Ghi chú", .key = "gc"});
    QCOMPARE(window.cells().code(1, 3), "gc");
    QCOMPARE(window.cells().code(1, 4), "");
  }

  void studentsHaveNumbersAndTelephones_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("students");
    QTest::addColumn<QString>("renumbered");
    const auto add = [](const char* name, const char* file, const char* students,
                        const char* renumbered = "") {
      QTest::newRow(name) << file << students << renumbered;
    };
    add("found by number", "MSSV|SĐT\n2502|0902\n2501|0901", "2501 0901 Lê An, 2502 0902 Lê Bình");
    add("found by name, with a new number", "Mã SV|Họ tên|Số điện thoại\n2503|Lê Bình|0902",
        "2501 0911 Lê An, 2503 0902 Lê Bình", "Lê Bình: 2502 → 2503");
    add("corrected names", "Mã SV|Họ tên|SĐT\n2501|Lê Văn Ân|0901\n2502|Hồ Mai|0902",
        "2501 0901 Lê Văn Ân, 2502 0902 Hồ Mai");
    add("pupils' and students'", "Mã HSSV|Họ tên|SĐT\n2503|Bùi Tú|0903",
        "2501 0911 Lê An, 2502 0912 Lê Bình, 2503 0903 Bùi Tú");
    add("the same in full", "Mã số HSSV|Họ tên|SĐT\n2503|Bùi Tú|0903",
        "2501 0911 Lê An, 2502 0912 Lê Bình, 2503 0903 Bùi Tú");
    add("one of several", "Mã SV|Họ tên|SĐT\n2501|Lê An|0901\n25.02|Hồ Mai|0902\n2503|Bùi Tú|0903",
        "2501 0901 Lê An, 2502 0902 Hồ Mai, 2503 0903 Bùi Tú");
    add("a number beside somebody else's name", "Mã SV|Họ tên|SĐT\n2501|Lê Bình|0902",
        "2501 0911 Lê An, 2501 0902 Lê Bình", "Lê Bình: 2502 → 2501");
    add("a teacher's own numbers", "Mã SV|Họ tên|SĐT\n1|Lê Bình|0902\n2|Lê An|0901",
        "2501 0901 Lê An, 2502 0902 Lê Bình");
    add("codes under the number's heading", "Mã SV|SĐT\nA02|0902\nA01|0901",
        "2501 0901 Lê An, 2502 0902 Lê Bình");
    add("given names for sorting, above counts",
        "Mã SV|Họ và tên sinh viên|Tên|SĐT\n2501|Lê Ân|Ân|0911\n2503|Lê Hà|Hà|0903\n|Nam|1\n|Nữ|1",
        "2501 0911 Lê Ân, 2502 0912 Lê Bình, 2503 0903 Lê Hà");
    add("friends who are here already", "Họ tên|Người giới thiệu|SĐT\nBùi Tú|Lê An|0901\nVõ Hân|Lê Bình|0902",
        "2501 0911 Lê An, 2502 0912 Lê Bình,  0901 Bùi Tú,  0902 Võ Hân");
    add("halves under whole names' headings",
        "Họ đệm|Tên học sinh|SĐT\nLê|An|0901\nLê|Bình|0902\nBùi|Tú|0903",
        "2501 0901 Lê An, 2502 0902 Lê Bình,  0903 Bùi Tú");
    add("what they are called, beside both halves",
        "Tên thường gọi|Họ đệm|Tên|SĐT\nAn|Lê|An|0901\nBình|Lê|Bình|0902\nBi|Bùi|Tú|0903",
        "2501 0901 Lê An, 2502 0902 Lê Bình,  0903 Bùi Tú");
    add("a spreadsheet took the zeros", "Họ tên|Di động\nLê An|911\nLê Bình|913",
        "2501 0911 Lê An, 2502 913 Lê Bình");
  }
  /// Whoever would get another number is named in the question, to which Return says no.
  void studentsHaveNumbersAndTelephones() {
    QFETCH(QString, file);
    QFETCH(QString, renumbered);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Names(grid::RowName::Given)},
        {"masv", "Mã sinh viên", 90},
        {"Mobile", "Di động", 90},
        {"Hoten", "Họ và tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)}});
    const char* const rows[][4] = {{"A01", "2501", "0911", "Lê An"}, {"A02", "2502", "0912", "Lê Bình"}};
    for (const auto& texts : rows) {
      const int row = people.addRow(texts[0]);
      for (int column = 1; column <= 4; ++column) people.setText(row, column, texts[column - 1]);
    }
    tmClipImport window(people);
    window.load(linesOf(file));
    CarefulAnswers answers;
    answers.give(true);
    window.update();
    QCOMPARE(answers.returnSaysNo, !renumbered.isEmpty());
    QVERIFY2(answers.shown.last().contains(renumbered), qPrintable(answers.shown.last()));
    QStringList students;
    for (int row = 1; row <= people.rowCount(); ++row)
      students += people.text(row, 2) + ' ' + people.text(row, 3) + ' ' + people.text(row, 4);
    QTEST(students.join(", "), "students");
  }

  /// Applicants have no other number yet, and brothers may come with one card.
  void identityCardsFindCorrectedNames() {
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Names(grid::RowName::Given)},
        {"hoten", "Họ và tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"ngaySinh", "Ngày sinh", 90},
        {"CMND", "Số CMND/CCCD", 90}});
    const char* const rows[][4] = {{"01", "Lê An", "03/04/2005", "048205000001"},
                                   {"02", "Lê Bình", "05/06/2007", "048205000001"},
                                   {"03", "Võ Hân", "07/08/2006", "0"},
                                   {"04", "Bùi Tú", "09/10/2006", "chưa có"}};
    for (const auto& texts : rows) {
      const int row = people.addRow(texts[0]);
      for (int column = 1; column <= 4; ++column) people.setText(row, column, texts[column - 1]);
    }
    tmClipImport window(people);
    window.load(
        linesOf("Họ tên|Ngày sinh|CCCD\nLê Văn An|03/04/2005|48205000001\nLê Chi|01/02/2009|048 205 000001\n"
                "Hồ Mai|07/08/2006|0\nLý Hà|09/10/2006|chưa có"));
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(2).join('|'), "→ Lê An|mới|mới|mới");
    window.load(linesOf("Họ tên|CCCD\nLê Bình|048205000001\nLê An|048205000001"));
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(2).join('|'), "→ Lê Bình|→ Lê An");
    window.load(
        linesOf("Họ tên|Ngày sinh|CCCD\nLê An|03/04/2005|048205000001\nLê Ân|03/04/2005|048205000001"));
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(2).join('|'), "→ Lê An|mới");  // twins
    window.load(linesOf("Họ tên|Ngày sinh|CCCD\nLê Bình|05/06/2007|048205000001\nLê Ân||048205000001"));
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(2).join('|'), "→ Lê Bình|mới");  // perhaps a third one
    window.load(linesOf("Họ tên|CCCD\nLê Ân|048205000001"));
    QCOMPARE(shownTexts(window.cells(), "~owner").mid(2).join('|'), "mới");
  }

  void whoIsUnknownIsNamedInFull() {
    grid::Grid sheet;
    fillSheet(sheet);
    tmClipImport window(sheet);
    window.load(linesOf("Họ đệm|Tên|Ghi chú\n|Bình|y\n|Chi|x\nLê Văn|Dung|z"));
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(window.findChildren<QLabel*>().last()->text(),
             "Đã cập nhật 2 ô, 1 dòng không ghi: Lê Văn Dung (tô màu).");
  }

  void namesakesAreToldApart_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("notes");  // of Hương 2005, An and Hương 2006, who have "a", "b" and "c"
    const auto add = [](const char* name, const char* file, const char* notes) {
      QTest::newRow(name) << file << notes;
    };
    add("all in their places", "Họ và Tên|Ghi chú\nHương|x\nAn|y\nHương|z", "x y z");
    add("one is missing", "Họ và Tên|Ghi chú\nHương|x\nAn|y", "a y c");
    add("somebody stands elsewhere", "Họ và Tên|Ghi chú\nHương|x\nHương|z\nAn|y", "a y c");
    add("by the birth date", "Họ và Tên|Ngày sinh|Ghi chú\nHương|1/2/2006|z\nAn||y", "a y z");
    add("in another order", "Họ và Tên|Ngày sinh|Ghi chú\nHương|1/2/2006|z\nAn||y\nHương|3/4/2005|x",
        "x y z");
    add("born on another day", "Họ và Tên|Ngày sinh|Ghi chú\nHương|3/4/2005|x\nAn|2/2/2006|y", "x b c");
    add("born in that year", "Họ và Tên|Ngày sinh|Ghi chú\nHương|2005|x\nAn|2005|y", "x y c");
    add("the month first", "Họ và Tên|Ngày sinh|Ghi chú\nHương|2/1/2006|z\nAn||y", "a y z");
    add("nobody here", "Họ và Tên|Ngày sinh|Ghi chú\nHương|1/2/2007|x\nAn||y\nHương|1/2/2006|z", "a y z");
  }
  void namesakesAreToldApart() {
    QFETCH(QString, file);
    grid::Grid sheet;
    sheet.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Code)},
        {"hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
        {"ngaysinh", "Ngày sinh", 90, grid::Cell::Text, grid::Locked},
        {"gc", "Ghi chú", 90}});
    const char* const rows[][4] = {{"01", "Hương", "03/04/2005", "a"},
                                   {"02", "An", "01/01/2005", "b"},
                                   {"03", "Hương", "01/02/2006", "c"}};
    for (const auto& texts : rows) {
      const int row = sheet.addRow();
      for (int column = 1; column <= 4; ++column) sheet.setText(row, column, texts[column - 1]);
    }
    tmClipImport window(sheet);
    window.load(linesOf(file));
    Answers answers;
    answers.give(true);
    window.update();
    QTEST(shownTexts(sheet, "gc").join(' '), "notes");
  }

  void correctedBirthDatesAreTaken_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("births");  // of Lê An and Võ Hân
    const auto add = [](const char* name, const char* file, const char* births) {
      QTest::newRow(name) << file << births;
    };
    add("found by name", "Họ tên|Ngày sinh\nLê An|04/03/2005\nVõ Hân|20/10/2006", "04/03/2005 20/10/2006");
    add("found by code", "Mã HS|Ngày sinh\n01|4.3.2005", "4.3.2005 20/10/2006");
    add("the month first, and midnight", "Mã HS|Ngày sinh\n01|4/5/2005 0:00\n02|10/21/2006 0:00",
        "5/4/2005 21/10/2006");
    add("in three columns", "Mã HS|Ngày sinh||\n|Ngày|Tháng|Năm\n01|4|3|2005\n02|21|10|2006",
        "4/3/2005 21/10/2006");
    add("men and women apart", "Mã HS|Ngày sinh|\n|Nam|Nữ\n01||4/3/2005\n02|21/10/2006|",
        "4/3/2005 21/10/2006");
    add("women first", "Mã HS|Năm sinh|\n|Nữ|Nam\n01|4/3/2005|\n02||21/10/2006", "4/3/2005 21/10/2006");
    add("what says less", "Họ tên|Ngày sinh\nLê An|2005\nVõ Hân|39010", "03/04/2005 20/10/2006");
  }
  /// Whose day and month change places are named in the question.
  void correctedBirthDatesAreTaken() {
    QFETCH(QString, file);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"ngaySinh", "Ngày sinh", 90}});
    const char* const rows[][3] = {{"01", "Lê An", "03/04/2005"}, {"02", "Võ Hân", "20/10/2006"}};
    for (const auto& texts : rows) {
      const int row = people.addRow(texts[0]);
      for (int column = 1; column <= 3; ++column) people.setText(row, column, texts[column - 1]);
    }
    tmClipImport window(people);
    window.load(linesOf(file));
    CarefulAnswers answers;
    answers.give(true);
    window.update();
    QTEST(shownTexts(people, "ngaySinh").join(' '), "births");
    const bool isTurned = people.text(1, "ngaySinh").startsWith('4') || file.contains("04/03");
    QCOMPARE(answers.shown.last().contains("Lê An: 03/04/2005 → "), isTurned);
    QCOMPARE(answers.returnSaysNo, isTurned);
  }

  void ticksForMenAndWomenAreNoDates() {
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"GioiTinh", "Giới tính", 90}});
    tmClipImport window(people);
    window.load(linesOf("Mã HS|Học sinh|\n|Nam|Nữ\n01|x|\n02||x"));
    QCOMPARE(window.cells().code(1, 3) + window.cells().code(1, 4), "");
  }

  void ticksTellEverybodysSex_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("men");
    const auto add = [](const char* name, const char* file, const char* men) {
      QTest::newRow(name) << file << men;
    };
    add("a blank beside men", "Họ tên|Nam\nLê An|\nVõ Hân|Nữ\nHồ Mai|Nam", "1 0 1");
    add("women", "TT|Họ tên|Nữ\n1|Lê An|\n2|Võ Hân|x\n3|Hồ Mai|\n4|Bùi Tú|\n5|Lý Tư|V\n|Tổng: 5 (2 nữ)|2",
        "1 0 1 1 0");
    add("under their sex",
        "TT|Họ tên|Giới tính|Ngày sinh\n||Nữ|\n(1)|(2)|(3)|(4)\n1|Lê An|1|2006\n2|Võ Hân||2006", "0 1 0");
    add("in a remark", "TT|Họ tên|Giới tính (Nữ: x)\n1|Lê An|x\n2|Võ Hân|", "0 1 0");
    add("at the remark's end", "TT|Họ tên|Giới tính (x: nữ)\n1|Lê An|x\n2|Võ Hân|", "0 1 0");
    add("a dash for men", "TT|Họ tên|Nữ\n1|Lê An|-\n2|Võ Hân|x", "1 0 0");
    add("the word for women alone", "TT|Họ tên|Giới tính\n1|Võ Hân|Nữ\n2|Hồ Mai|\n3|Bùi Tú|", "1 0 0 1");
    add("some of them apart", "TT|Họ tên|Nữ|Nữ (DTTS)\n1|Lê An||\n2|Võ Hân|x|\n3|Hồ Mai|x|x", "1 0 0");
    add("counts by class", "TT|Lớp|Nữ|Họ tên\n1|25A|12|Lê An\n2|25B|8|Võ Hân", "1 1 0");
    add("numbered women", "TT|Họ tên|Nữ\n1|Lê An|\n2|Võ Hân|1\n3|Hồ Mai|2\n4|Bùi Tú|\n5|Lý Tư|3\n6|Lý Nga|4",
        "1 0 0 1 0 0");
    add("noughts for all", "TT|Họ tên|Nữ\n1|Lê An|0\n2|Võ Hân|0", "1 1 0");
    add("a column's number alone", "TT|Họ tên|Nữ\n1|2|3\n1|Lê An|\n2|Võ Hân|\n3|Bùi Tú|", "1 1 0 1");
    add("nobody", "TT|Họ tên|Nữ\n1|Lê An|\n2|Hồ Mai|\n3|Bùi Tú|", "1 1 0 1");
    add("counts below nobody",
        "TT|Họ tên|Nữ\n1|Lê An|\n2|Hồ Mai|\n3|Bùi Tú|\n4|Lý Tư|\n|Tổng số học sinh|22\n|Nữ|10", "1 1 0 1 1");
    add("in years of birth", "TT|Họ tên|Năm sinh|\n||Nữ|Nam\n1|Lê An|2006|\n2|Hồ Mai||2006\n3|Lý Tư||2007",
        "0 1 1 1");
    add("no column of it", "TT|Họ tên|Di động\n1|Lý Tư|0901\n2|Lý Nga|0902", "1 1 0 0 0");
    add("both", "TT|Họ tên|Nam|Nữ\n1|Lê An||x\n2|Hồ Mai|x|\n3|Lý Tư||x", "1 1 1 0");
  }
  /// A class of men has nothing under "Nữ", but nor has one where the column wasn't filled in. Beside "Nam"
  /// it isn't needed, and there a blank makes no woman of a man.
  void ticksTellEverybodysSex() {
    QFETCH(QString, file);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"GioiTinh", "Nam", 50, grid::Cell::Check, grid::Words("Nam/Nữ")}});
    for (const char* name : {"Lê An", "Võ Hân", "Hồ Mai"}) {
      const int row = people.addRow();
      people.setText(row, "mahs", QString("0%1").arg(row));
      people.setText(row, "Hoten", name);
      people.setChecked(row, "GioiTinh", row < 3);
    }
    tmClipImport window(people);
    window.load(linesOf(file));
    window.cells().removeRow(2);  // as somebody does who takes headings away
    Answers answers;
    answers.give(true);
    window.update();
    QStringList men, named;
    for (int row = 1; row <= people.rowCount(); ++row) {
      men += people.isChecked(row, "GioiTinh") ? "1" : "0";
      if (file.contains(people.text(row, "Hoten"))) named += men.last();
    }
    QTEST(men.join(' '), "men");
    const QString told = answers.shown.last().section("Giới tính: ", 1).section('\n', 0, 0);
    if (!told.isEmpty() || people.rowCount() > 3)
      QCOMPARE(told, QString("%1 nữ, %2 nam").arg(named.count("0")).arg(named.count("1")));
  }

  void bothHalvesOfANameAreOne_data() {
    QTest::addColumn<QString>("captions");
    QTest::newRow("one caption over both") << "Họ và tên||Ghi chú";
    QTest::newRow("one over each") << "Họ và tên|Họ và tên|Ghi chú";
    QTest::newRow("their own") << "Họ đệm|Tên|Ghi chú";
    QTest::newRow("in two rows") << "Họ và tên||Ghi chú\nHọ đệm|Tên|";
  }
  void bothHalvesOfANameAreOne() {
    QFETCH(QString, captions);
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"gc", "Ghi chú", 90}});
    tmClipImport window(people);
    window.load(linesOf(captions + "\nTrương Gia|Hân|x\nLê|An|y"));
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(shownTexts(people, "Hoten"), QStringList({"Trương Gia Hân", "Lê An"}));
    QCOMPARE(shownTexts(people, "gc"), QStringList({"x", "y"}));
    window.choose(1, "gc");
    QVERIFY_THROWS_EXCEPTION(Refusal, window.update());
  }

  /// Whoever was admitted comes with his number from there, and with others that nothing heads.
  void numbersOfAnExamAreNoCodes() {
    grid::Grid people;
    people.setColumns(std::vector<grid::Column>{
        {"mahs", "Mã HS", 90, grid::Cell::Text, grid::Names(grid::RowName::Given)},
        {"Hoten", "Họ và Tên", 90, grid::Cell::Text, grid::Names(grid::RowName::Title)}});
    tmClipImport window(people);
    window.load(linesOf("SBD|Họ và tên||Ghi chú\nTS17|Lê An|250117|\nTS18|Võ Hân|250118|"));
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(shownTexts(people, "Hoten"), QStringList({"Lê An", "Võ Hân"}));
    QCOMPARE(shownTexts(people, "mahs"), QStringList({"", ""}));
  }

  void codesThatAreTypedMakeNewRows() {
    grid::Grid rooms;
    rooms.setColumns(std::vector<grid::Column>{
        {"phong", "Số Phòng", 80, grid::Cell::Text, grid::Names(grid::RowName::Typed)},
        {"ten", "Tên phòng", 80, grid::Cell::Text, grid::Names(grid::RowName::Title)},
        {"cho", "Số ghế", 80, grid::Cell::Number}});
    rooms.editCells(
        {{rooms.addRow(), "phong", "A101"}, {rooms.addRow(), "phong", "A102"}, {2, "ten", "Xưởng"}});
    const auto import = [&](const QList<QStringList>& file) {
      tmClipImport window(rooms);
      window.load(file);
      Answers answers;
      answers.give(true);
      window.update();
    };
    import({{"Số Phòng", "Số ghế"}, {"Z901", "30"}, { "a102", "40" }});
    QCOMPARE(shownTexts(rooms, "phong"), QStringList({"A101", "A102", "Z901"}));
    QCOMPARE(shownTexts(rooms, "cho"), QStringList({"", "40", "30"}));
    // Their codes may follow later; until then the names tell.
    import({{"Tên phòng", "Số ghế"}, {"Xưởng", "45"}, { "Kho", "5" }});
    QCOMPARE(shownTexts(rooms, "ten"), QStringList({"", "Xưởng", "", "Kho"}));
    QCOMPARE(shownTexts(rooms, "cho"), QStringList({"", "45", "30", "5"}));
    rooms.setRowKey(2, "A102");  // stored, so that it may be another one with the same name
    tmClipImport window(rooms);
    window.load({{"Tên phòng", "Số ghế"}, {"Xưởng", "50"}});
    QCOMPARE(window.cells().text(3, "~owner"), "mới, khác số liệu của A102");
    {
      CarefulAnswers answers;
      answers.give(false);
      window.update();
      QVERIFY(answers.shown.last().contains("Xưởng: mới, khác số liệu của A102"));
      QVERIFY(answers.returnSaysNo);
    }
    for (const char* seats : {"50", "60"}) import({{"Tên phòng", "Số ghế"}, { "Xưởng", seats }});
    QCOMPARE(shownTexts(rooms, "cho"), QStringList({"", "45", "30", "5", "60"}));
  }

  void rowsInOrderPassHiddenOnesAndAreAdded() {
    list->setRowVisible(1, false);
    list->setRowVisible(3, false);
    const ImportResult result =
        importInto(*list, {{"A", "5/3/95"}, {"B", "không rõ"}, {"C"}, {"D", "1/2/2003"}}, {"hoten", "ngay"});
    QCOMPARE(shownTexts(*list, "hoten"), QStringList({"A", "B", "C", "D"}));
    QCOMPARE(shownTexts(*list, "ngay"), QStringList({"05/03/1995", "", "", "01/02/2003"}));
    QCOMPARE(result.refused.size(), 1);
    QCOMPARE(result.refused[0].row, 1);
  }

  void lockedCellsStay() {
    list->changeColumn("diem", [](grid::Column& column) { column.locked = true; });
    QCOMPARE(importInto(*list, {{"001", "10"}}, {"mahs", "diem"}).refused.size(), 1);
    QCOMPARE(list->text(2, "diem"), "7.5");
  }
};

QTEST_MAIN(TestClipImport)
#include "tst_clipimport.moc"
