#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include "reportlib/core/clsreport.h"
#include "reportlib/core/reporttemplate.h"
#include "rules/common/database.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"

using grid::Cell;

namespace {

const grid::Column kColumns[] = {
    // clang-format off
    {"~tt",      "TT",            35, Cell::RowNumber},
    {"hoten",    "Họ và tên",    170, Cell::Text},
    {"gioitinh", "Giới tính",     50, Cell::Check},
    {"ky1",      "Kỳ 1",          50, Cell::Number, grid::Format("0.0"), grid::Group("Điểm trung bình")},
    {"ky2",      "Kỳ 2",          50, Cell::Number, grid::Format("0.0"), grid::Group("Điểm trung bình")},
    {"secret",   "Không in",      50, Cell::Text, grid::Hidden},
    {"noio",     "Nội trú",       50, Cell::Check},
    {"tien",     "Số tiền",       90, Cell::Number, grid::Format("### ### ###")},
    // clang-format on
};

void fill(grid::Grid& grid, int rows) {
  grid.setColumns(kColumns);
  const grid::Grid::Loading loading(grid);
  for (int i = 1; i <= rows; ++i) {
    const int row = grid.addRow(QString("SV%1").arg(i));
    grid.setText(row, "hoten", QString("Nguyễn Thị Người%1").arg(i));
    grid.setChecked(row, "gioitinh", i % 2);
    grid.setText(row, "ky1", "7.25");
    grid.setText(row, "secret", "bí mật");
    grid.setChecked(row, "noio", i == 2);
    grid.setText(row, "tien", i == 1 ? "1500000" : "0");
  }
  grid.numberRows();
}

/// The pages of a grid with the given layout, written and read as the program does.
report::Document print(const grid::Grid& grid, const ReportTemplate& layout = {},
                       const GridTexts& texts = {}) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("list.brt");
  SaveReportLayout(layout, path, "list");
  return gReport().GetTemplateReport(path, grid, texts).document;
}

QStringList lines(const report::Document& document, int page = 0) {
  return document.pageText(page).split(u'\n', Qt::SkipEmptyParts);
}

}  // namespace

class TestGridReport : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() {
    useSmallSchool();
    gReport().DonViCapTren("");
    gReport().DonVi("Trường Cao đẳng Sông Xanh");
    gReport().diaChi("215 Đường Bờ Sông");
    gReport().CuoiBC("Thủ Đức, ngày 05 tháng 3 năm 2026");
  }

  void showsWhatTheGridShows() {
    grid::Grid grid;
    fill(grid, 3);
    grid.setRowVisible(3, false);
    // Neither is counted.
    grid.changeColumn("~tt", [](grid::Column& column) { column.kind = Cell::Text; });
    const int section = grid.addRow(), printed = grid.addRow();
    grid.setText(section, 1, "Tổ 1");
    grid.merge(section, 1, 1, 2);
    grid.setText(printed, 1, "Người in");
    grid.setRowAside(printed, grid::Aside::Last);
    const QStringList page =
        lines(print(grid, {.layRep_ThongKe = "[H] trên [H]+[A], ẩn [A]"}, {.TenBaoCao = "DANH SÁCH|Lớp A"}));
    for (const char* text :
         {"TRƯỜNG CAO ĐẲNG SÔNG XANH", "215 ĐƯỜNG BỜ SÔNG", "DANH SÁCH", "Lớp A", "Điểm trung bình", "Kỳ 2",
          "Nguyễn Thị", "Người1", "Nam", "Nữ", "7.3", "1 500 000", "0", "x", "2 trên 3, ẩn 1", "Người lập",
          "Thủ Đức, ngày 05 tháng 3 năm 2026", "1"})
      QVERIFY2(page.contains(text), text);
    QCOMPARE(page.count("Điểm trung bình"), 1);
    QCOMPARE(page.count("x"), 1);
    QVERIFY(!page.contains("Người3"));
    QVERIFY(!page.contains("bí mật"));
  }

  void lettersHaveTheColourThatTheirGroundNeeds() {
    grid::Grid grid;
    fill(grid, 3);
    const QColor brown(192, 64, 0);
    grid.setCellColours(1, "ky1", brown, Qt::white);
    grid.setCellColours(2, "ky1", brown);
    grid.setCellColours(3, "ky1", {}, Qt::white);
    for (int row = 1; row <= 3; ++row) grid.setText(row, "ky1", QString("%1.5").arg(row));
    const auto colours = [&](const ReportTemplate& layout) {
      const report::Document document = print(grid, layout);
      const report::Document::Page& page = document.page(0);
      QStringList found;
      for (const report::Box* box : page.texts())
        if (page.textOf(*box).endsWith(".5")) found << page.style(*box).colour.name();
      return found;
    };
    QCOMPARE(colours({}), (QStringList{"#ffffff", "#000000", "#000000"}));
    QCOMPARE(colours({.layRep_maunoidung = true}), (QStringList{"#000000", "#000000", "#000000"}));
  }

  void sumsOfHeadingsStandOverTheirColumn() {
    grid::Grid grid;
    fill(grid, 2);
    grid.setRowLevel(1, grid::Heading);
    grid.setRowLevel(2, grid::Group1);
    grid.setText(1, "ky1", "8.5");
    grid.setText(2, "ky1", "6.5");
    const report::Document document = print(grid);
    const auto sum = document.find("8.5"), part = document.find("6.5");
    QVERIFY(sum.size() == 1 && part.size() == 1);
    QCOMPARE(sum[0].rect.right(), part[0].rect.right());
  }

  void repeatsHeadingsAndKeepsEveryRow() {
    grid::Grid grid;
    fill(grid, 200);
    const report::Document pages = print(grid);
    QVERIFY(pages.pageCount() > 2);
    int rows = 0;
    for (int page = 0; page < pages.pageCount(); ++page) {
      const QStringList texts = lines(pages, page);
      QCOMPARE(texts.count("Họ và tên"), 1);
      rows += int(texts.filter("Nguyễn Thị").size());
    }
    QCOMPARE(rows, 200);
    QCOMPARE(lines(print(grid, {.layRep_InlapTieuDe = true}), 1).count("Họ và tên"), 0);
  }

  void joinsMergedCells() {
    grid::Grid grid;
    fill(grid, 4);
    grid.merge(1, "hoten", 3, 1);
    grid.merge(4, "ky1", 1, 2);
    const QStringList page = lines(print(grid));
    QVERIFY(page.contains("Nguyễn Thị") && page.contains("Người1"));
    QVERIFY(!page.contains("Người2") && !page.contains("Người3"));
    grid.setRowVisible(1, false);  // the cell begins in a row that isn't printed
    QVERIFY(lines(print(grid)).contains("Người1"));
  }

  void tellsATallCellAgainOnEachPage() {
    grid::Grid grid;
    fill(grid, 150);
    grid.setText(1, "ky1", "Khoa");
    grid.merge(1, "ky1", 150, 2);
    const report::Document pages = print(grid);
    int rows = 0;
    for (int page = 0; page < pages.pageCount(); ++page) {
      const QStringList texts = lines(pages, page);
      QCOMPARE(texts.count("Khoa"), 1);
      rows += int(texts.filter("Nguyễn Thị").size());
    }
    QCOMPARE(rows, 150);
  }

  void fitsThePaper_data() {
    QTest::addColumn<QString>("paper");
    QTest::addColumn<QSize>("size");
    QTest::newRow("A4") << "90" << QSize(11907, 16840);
    QTest::newRow("A4 landscape") << "91" << QSize(16840, 11907);
    QTest::newRow("A3") << "80" << QSize(16840, 23814);
    QTest::newRow("A3 landscape") << "81" << QSize(23814, 16840);
  }
  void fitsThePaper() {
    QFETCH(QString, paper);
    QFETCH(QSize, size);
    grid::Grid grid;
    fill(grid, 2);
    QCOMPARE(print(grid, {.Giay_loai = paper}).pageSize(0), size);
  }

  void cutsThePaperToTheTable() {
    grid::Grid grid;
    const grid::Column columns[] = {{"a", "A", 250}, {"b", "B", 250}};
    grid.setColumns(columns);
    grid.addRow();
    QCOMPARE(print(grid, {.layRep_VuaTrang = false}).pageSize(0).width(), 500 * 15 + 2 * 567);
  }

  void tellsWhatAClassListIsAbout() {
    const sql::Recordset plans =
        db().query("select top 1 mahp, Malop from udeHocBong where len(mahp) = 7 order by Malop, lanhb");
    const sql::Row plan = plans.first();
    grid::Grid grid;
    fill(grid, 1);
    grid.setPrintInfo(plan.text("malop") + "||" + plan.text("mahp") + "|| || ||Phòng A101");
    QStringList page = lines(print(grid));
    QVERIFY(page.filter("HỌC KỲ: ").size() == 1);
    QVERIFY(page.contains("Lớp:") && page.contains("Phòng A101"));
    grid.setPrintInfo(plan.text("malop") + "||9999999|| || ||");  // not in the class's plan
    QVERIFY(lines(print(grid)).filter("HỌC KỲ: ").isEmpty());

    // A list of no class has no block of empty lines about one.
    grid.setPrintInfo("|| || ||Năm học 2025");
    page = lines(print(grid));
    QVERIFY(page.contains("NĂM HỌC 2025") && page.filter("...").isEmpty());
    grid.setPrintInfo("Từ ngày 01/02/2026");
    page = lines(print(grid, {}, {.rptHeaderCenter = "Môn học: Toán"}));
    QVERIFY(page.contains("Từ ngày 01/02/2026") && page.contains("Môn học: Toán"));
    QVERIFY(!page.contains("Lớp:"));
  }

  void codesAreSetSmallerBeforeTheyBreak() {
    const grid::Column columns[] = {{"viettat", "Viết tắt", 50, Cell::Text}};
    grid::Grid grid;
    grid.setColumns(columns);
    grid.setText(grid.addRow(), "viettat", "HQTCSDL");
    const QTemporaryDir folder;
    const QString path = folder.filePath("codes.pdf");
    print(grid, {.layRep_NhieuTrang = true}).savePdf(path);
    QProcess reader;
    reader.start("pdftotext", {path, "-"});
    QVERIFY(reader.waitForFinished());
    QVERIFY(reader.readAllStandardOutput().contains("HQTCSDL"));
  }

  void tableInItsOwnSizeGoesOnOnFurtherPages() {
    grid::Grid grid;
    fill(grid, 60);
    QStringList units;
    for (int i = 1; i <= 20; ++i) {
      units << QString("Môn %1.").arg(i);
      grid.addColumn({QString("m%1").arg(i), units.back(), 90});
    }
    grid.setText(1, "hoten", "Ánh");
    grid.setText(60, "hoten", "Yến");
    grid.setText(60, "m20", "cuối");
    const report::Document pages =
        print(grid, {.layRep_InGio = true, .layRep_NhieuTrang = true, .layRep_SoCot = 2, .layRep_SoDong = 1});
    QStringList seen;
    for (int page = 0; page < pages.pageCount(); ++page) {
      const QStringList texts = lines(pages, page);
      QCOMPARE(texts.count("Họ và tên"), 1);
      QCOMPARE(texts.count("Ánh"), 1);  // the first row, under the headings
      QCOMPARE(texts.filter("In lúc").size(), 1);
      QCOMPARE(texts.value(texts.size() - 2), QString::number(page + 1));
      seen += texts;
    }
    // Each column takes as many pages as the rows do.
    const auto whole = seen.count("Yến");
    QVERIFY(whole > 2);
    for (const QString& unit : units) QCOMPARE(seen.count(unit), pages.pageCount() / whole);
    QCOMPARE(seen.count("cuối"), 1);
    QCOMPARE(seen.count("Người lập"), 1);
  }

  void furtherPagesSayWhoseTheyAreAndTearNoGroup() {
    grid::Grid grid;
    grid.setColumns({});
    for (const char* key : {"so", "ma", "goi", "hoten"}) grid.addColumn({key, key, 60});
    grid.setText(grid.addRow(), "hoten", "Ánh");
    for (int i = 0; i < 35; ++i)
      grid.setText(1,
                   grid.addColumn({QString("m%1").arg(i), "Ngày", 90, Cell::Text,
                                   grid::Group(i / 7 % 2 ? "Kỳ 2" : "Kỳ 1")}),
                   "20/11/2025");
    const report::Document pages =
        gReport().GetTemplateReport("none.brt", grid, {.TenBaoCao = "SỔ"}).document;
    QVERIFY(pages.pageCount() > 2);
    for (int page = 1; page < pages.pageCount(); ++page) {
      const QStringList texts = lines(pages, page);
      QVERIFY(texts.contains("SỔ (tiếp theo)") && texts.contains("Ánh"));
      QCOMPARE(texts.count("20/11/2025") % 7, 0);
    }
  }

  void noPageEndsWithAHeading() {
    grid::Grid grid;
    fill(grid, 500);
    for (int row = 1; row <= grid.rowCount(); ++row) {
      const bool heads = row % 7 % 2 == 1;
      grid.setRowLevel(row, heads ? grid::Heading : grid::Group1);
      grid.setText(row, "tien", heads ? "1" : "2");
    }
    const report::Document pages = print(grid);
    for (int page = 0; page + 1 < pages.pageCount(); ++page)
      QCOMPARE(lines(pages, page).last(2).first().trimmed(), "2");  // before the page's number
  }

  /// Signatures below sums alone could belong to any list.
  void signaturesStandUnderAPerson() {
    for (int people = 30; people < 80; ++people) {
      grid::Grid grid;
      fill(grid, people + 1);
      grid.setRowVisible(people + 1, false);
      for (const char* text : {"Tổng cộng", "Người in"}) {
        const int sum = grid.addRow();
        grid.setText(sum, "hoten", text);
        grid.setRowAside(sum, grid::Aside::Last);
      }
      const report::Document pages = print(grid);
      const QStringList last = lines(pages, pages.pageCount() - 1);
      QVERIFY2(last.contains("Người lập") && !last.filter(QString("Người%1").arg(people)).isEmpty(),
               qPrintable(last.join(u'\n')));
    }
  }

  void listThatNobodySetUpGetsThePaperItNeeds() {
    const auto pages = [](int moreColumns, const QString& text = "8.5") {
      grid::Grid grid;
      fill(grid, 1);
      for (int i = 0; i < moreColumns; ++i)
        grid.setText(1, grid.addColumn({QString("m%1").arg(i), "Môn", 90}), text);
      return gReport().GetTemplateReport("no such file.brt", grid, {}).document;
    };
    const auto liesDown = [](const report::Document& document) {
      return document.pageSize(0).width() > document.pageSize(0).height();
    };
    QVERIFY(!liesDown(pages(3)));
    QVERIFY(liesDown(pages(10)));
    QCOMPARE(pages(10).pageCount(), 1);
    QCOMPARE(pages(30).pageCount(), 1);
    QCOMPARE(pages(30, "20/11/2025").pageCount(), 3);
  }

  void bareGridHasNoHeadAndNothingToSign() {
    grid::Grid grid;
    fill(grid, 1);
    grid.setPrintInfo("NOHEADER");
    const QStringList page = lines(print(grid, {}, {.TenBaoCao = "MẪU"}));
    QVERIFY(page.contains("MẪU"));
    QVERIFY(page.filter("CỘNG HÒA").isEmpty() && !page.contains("Người lập"));
  }

  /// The figures of statistics stand under their names, so no line of them is broken.
  void aWideNoteKeepsItsLines() {
    grid::Grid grid;
    fill(grid, 1);
    const QString line = QString("Xuất sắc       :  1| 10.0").leftJustified(89, u'x');
    const report::Document document = print(grid, {}, {.Ntext = QStringList{"", line, line}.join(u'\n')});
    pages::grab(document, "statistics");
    const report::Document::Page& page = document.page(0);
    int notes = 0;
    for (const report::Box* box : page.texts())
      if (page.textOf(*box).contains(line)) {
        ++notes;
        QCOMPARE(box->lines, 3);
      }
    QCOMPARE(notes, 1);
    QCOMPARE(pages::faults(document), QStringList());
  }

  void smallTablesKeepTheirLastCells() {
    grid::Grid grid;
    fill(grid, 1);
    const QStringList page = lines(
        print(grid, {},
              {.s_arrH = "a|b|c|d", .s_arrWidthH = "|1000|2000", .s_arrF = "e|f|g", .s_arrWidthF = "30"}));
    for (const char* cell : {"a", "d", "e", "g"}) QVERIFY2(page.contains(cell), cell);
    QVERIFY(!lines(print(grid, {}, {.s_arrH = "a|b", .s_arrWidthH = "wide"})).contains("a"));
  }

  void damagedTemplateIsToldAndReplaced() {
    const QTemporaryDir folder;
    QFile file(folder.filePath("list.brt"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("\0\1 rubbish", 10) == 10);
    file.close();
    grid::Grid grid;
    fill(grid, 1);
    const Printout printed = gReport().GetTemplateReport(file.fileName(), grid, {});
    QCOMPARE(printed.remarks.size(), 1);
    QVERIFY(lines(printed.document).contains("Người lập"));
  }
};

QTEST_MAIN(TestGridReport)
#include "tst_gridreport.moc"
