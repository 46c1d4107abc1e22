#include <QTemporaryDir>
#include <QTest>

#include "office/sheetreader.h"
#include "reportlib/core/kit/blocks.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/kit/tables.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/grades/book/periods.h"
#include "rules/grades/standing/conduct.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"

namespace {

/// Numbered rows in two halves, a block at their end, and signatures.
struct Paper : kit::StudentPaper {
  explicit Paper(int count) : rows(count) {}

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    kit::Block head, closing;
    kit::addHeading(head, stationery, "BẢNG ĐIỂM", 10440, 1170);
    kit::addParticulars(head, {{{"Họ và tên", student.name}, {"Lớp", student.className}}},
                        {{0, 1440}, {5800, 6800}}, kit::Colon::BeforeValue, 10440);
    sheet.add(std::move(head));
    kit::addSignatures(closing, signers, 10440);
    kit::Rows units;
    for (int i = 1; i <= rows; ++i)
      units.append({{QString::number(i),
                     QString("Học phần %1").arg(i) + QString(" rất dài").repeated(i % 9 ? 0 : 12)}});
    kit::addHalves(sheet, {.columns = {{"TT", 500}, {"Tên", 4500}}}, units,
                   {{{{"Thi", 2}}, kit::Row::Heading}, {{{"Tổng", 2}}, kit::Row::Total}}, closing.height);
    sheet.add(std::move(closing));
    sheet.numberPages(student.code, 10440);
  }

  const int rows;
  const kit::Stationery stationery;
  const kit::Signers signers;
};

}  // namespace

class TestPageKit : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
    student_ = db().value("select min(mahs) from udeHoSoSV").text().trimmed();
  }

  void readsPeriods() {
    const std::pair<const char*, const char*> cases[] = {{"= 3", "3"},
                                                         {"=03", "3"},
                                                         {"= 10", "10"},
                                                         {"Năm 2", "3 4"},
                                                         {"N02", "3 4"},
                                                         {"< 5", "1 2 3 4"},
                                                         {"", "whole course"},
                                                         {"Năm", "whole course"},
                                                         {"= -1", "whole course"}};
    for (const auto& [text, expected] : cases) {
      const grades::Period period = grades::periodFromText(text);
      QStringList terms;
      for (int term = 1; term <= grades::lastTerm(period); ++term)
        if (period.holds(term)) terms << QString::number(term);
      QCOMPARE(period.isWholeCourse() ? "whole course" : terms.join(' '), QString(expected));
    }
  }

  void conductIsThatOfThePeriodsTerms() {
    grades::StudentMarks student = *grades::loadMarks({student_}).find(student_);
    student.units["RLHK"] = {{.component = "TC", .lan = 1, .value = 70},
                             {.component = "TC", .lan = 2, .value = 70},
                             {.component = "TC", .lan = 3, .value = 20}};
    QCOMPARE(grades::GetDiemRenLuyen(student, grades::Period::before(3)), 70);
    QCOMPARE(grades::GetDiemRenLuyen(student, grades::Period::term(3)), 20);
    QVERIFY(grades::GetDiemRenLuyen(student, grades::Period::all()) < 70);
  }

  void tellsSittingsInTheirOrder() {
    grades::StudentMarks student;
    student.units["TN"] = {{.component = "T31", .value = 10},
                           {.component = "TN1", .value = 3},
                           {.component = "T21", .value = 4},
                           {.component = "TN2", .value = 9}};
    student.units["1"] = {{.lan = 1, .value = 10}, {.lan = 2, .value = 0}};
    QCOMPARE(kit::GetCacLanThiTN(student, "1"), QStringList({"3.0", "4.0", "10.0"}));
    QCOMPARE(kit::GetCacLanThiTN(student, "3"), QStringList());
    QCOMPARE(kit::GetCacLanThi(student, "1"), QStringList({"10.0", ""}));
  }

  /// Wherever the page ends, every row is printed once, and the signatures never stand alone.
  void tablesGoOnOverPages() {
    for (int rows = 0; rows < 260; rows += rows < 70 || rows > 110 ? 13 : 1) {
      const report::Document document = kit::printStudents(student_, Paper(rows)).document;
      QCOMPARE(pages::faults(document), QStringList());
      QCOMPARE(pages::texts(document).filter("Học phần").size(), rows);
      const QStringList last = pages::texts(document, document.pageCount() - 1);
      QVERIFY2(last.contains("Thi") && last.contains("Tổng") && last.contains("HIỆU TRƯỞNG"),
               qPrintable(last.join('|')));
      QCOMPARE(last.filter("; Trang:").size(), document.pageCount() > 1 ? 1 : 0);
    }
  }

  void aRowGrowsWithItsTestMarks() {
    const Printout printout = kit::printSheet({}, "Điểm", [&](kit::Sheet& sheet) {
      kit::Rows rows;
      for (int count = 1; count <= 12; ++count)
        rows.append({{QString("Môn %1").arg(count), QStringList(count, "10.0").join(u'|'), "8.0"}});
      kit::addTable(
          sheet, {.columns = {{"Môn", 2700}, {"Kiểm tra", 1100}, {"Thi", 530}}, .rowHeight = 240, .size = 9},
          rows);
    });
    pages::grab(printout.document, "testmarks");
    QCOMPARE(pages::faults(printout.document), QStringList());
    const report::Document::Page& page = printout.document.page(0);
    for (const report::Box* box : page.texts())
      if (page.textOf(*box).contains(u'|')) QVERIFY(page.style(*box).font.size >= 7);
  }

  /// So that it can be sorted and summed up.
  void aLongListIsOneTableInASpreadsheet() {
    const kit::Table table{.columns = {{"TT", 900}, {"Tên", 4500}}};
    kit::Rows rows;
    for (int i = 1; i <= 150; ++i) rows.append({{QString::number(i), QString("Học phần %1").arg(i)}});
    const Printout printout = kit::printSheet({}, "Danh sách", [&](kit::Sheet& sheet) {
      kit::Block head;
      kit::addText(head, "DANH SÁCH", {.width = 5400});
      sheet.add(std::move(head));
      sheet.runningHead = [] {
        kit::Block again;
        kit::addText(again, "DANH SÁCH (tiếp theo)", {.width = 5400});
        return again;
      };
      kit::addTable(sheet, table, rows);
      sheet.numberPages("Danh sách", 5400);
    });
    QVERIFY(printout.document.pageCount() > 2);
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.xlsx");
    printout.document.saveXlsx(path);
    QList<QStringList> expected{{"DANH SÁCH"}, {"TT", "Tên"}};
    for (const kit::Row& row : rows) expected.append({row.cells[0].text, row.cells[1].text});
    QCOMPARE(office::readOpenSheet(path).rows, expected);
  }

  void passesOverEmptyAndUnknownCodes() {
    const Printout printout = kit::printStudents(student_ + ",,9999999A3101," + student_ + ',', Paper(3));
    QCOMPARE(printout.document.pageCount(), 2);
    QCOMPARE(printout.document.pageText(1), printout.document.pageText(0));
    QCOMPARE(printout.remarks, QStringList{"Không in vì chưa có hồ sơ: 9999999A3101"});
  }

 private:
  QString student_;
};

QTEST_MAIN(TestPageKit)
#include "tst_pagekit.moc"
