#include <QCheckBox>
#include <QLineEdit>
#include <QSpinBox>

#include "office/sheetreader.h"
#include "rules/transcripts/classsheet.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"

namespace {

const QString kCourse = "Toàn khóa học";

/// Cells of a row from a column on, with "|" between them.
QString stretch(const Window& window, int row, int first, int count) {
  QStringList texts;
  for (int column = first; column < first + count; ++column) texts << window->grid().text(row, column);
  return texts.join(u'|');
}

/// The class of transcriptclass.h, with a formula for each unit and set-aside marks as the program stores
/// them.
QString addClass(const QString& levelAndMode) {
  const QString code = addTranscriptClass(levelAndMode);
  db().exec("update udeHocPhan set macongthuc = 'KC01' where mahp like '999%'");
  db().exec("update udediem10101 set maheso = replace(maheso, '_', ' ') where mahp = 'LAN1'");
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
                {{code + "01", "LAN1", "KD01 9990004", 2, 1},
                 {code + "01", "LAN1", "KD98 9990004", 4.5, 98},
                 {code + "02", "9990001", "KD10", 6, 100},
                 {code + "02", "9990002", "KD99", 0, 99},
                 {code + "02", "9990002", "KD10", 6, 100}});
  return code;
}

}  // namespace

class Overviews : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useTranscriptSchool(); }

  void bothStudiesOfAUnit() {
    const QString code = addClass("31");
    SetConfig("listCotLan1", "KD10,");
    const Window window = readWindow("ql_chitiet", code, "Học kỳ 3", "open");
    QCOMPARE(stretch(window, 5, 6, 13), "4.5|2.0|3.0|||3.0|7.0|7.0|7.0|||7.0|7.0");
    QCOMPARE(stretch(window, 6, 18, 1), "0");
    QVERIFY(window->grid().columnAt(11).hidden && !window->grid().columnAt(17).hidden);

    auto* first = window->findChild<ui::ComboList*>("cbo1");
    first->setTickedKeys({"KDZZ", "KD~~", "KD01", "KD99", "KD02", "KD97", "KD10", "DTK"});
    emit first->ticksChanged();
    QCOMPARE(GetConfig("listCotLan1"), "KD98,");
    QVERIFY(!window->grid().columnAt(11).hidden);
    grab(*window, "allmarks-hidden");

    window->grid().setColumnVisible(5, false);
    window->DoToolBar("openTK");
    window->DoToolBar("open");
    QVERIFY(window->grid().columnAt(5).hidden);
  }

  /// One who came from an older class has marks of four terms. Half of a bridging class may.
  void windowsOpenAtTheTermThatTheClassHasReached() {
    const QString code = addTranscriptClass("31");
    sys::setToday(QDate(2052, 3, 1));
    db().exec("insert into udeHoSoSV (mahs) values (?)", {code + "03"});
    db().execMany(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990001', 'KD10', 6, 100)",
        {{code + "02"}, {code + "03"}});
    const auto archive = [&](const QString& student) {
      db().exec("update udeHoSoSV set luu = 1 where mahs = ?", {student});
      return transcripts::latestMarkedTerm(code);
    };
    QCOMPARE(transcripts::latestMarkedTerm(code), 1);
    QCOMPARE(archive(code + "02"), 4);  // half of those who study there
    sys::setToday(QDate(2051, 3, 1));
    QCOMPARE(transcripts::latestMarkedTerm(code), 2);
    sys::setToday(QDate(2052, 3, 1));
    QCOMPARE(archive(code + "03"), 4);
    QCOMPARE(archive(code + "01"), 1);  // a class that has ended
  }

  void faultyFormula() {
    Answers answers;
    const QString code = addClass("31");
    const Window window = openWindow("ql_chitiet", code);
    db().exec("update udeCongThuc set CongThuc = '[KD98]*' where mact = 'KC01' and MaDiem = 'KD99'");
    answers.expectError("Công thức tính điểm của học phần lỗi: [KD98]*");
    chooseIn(*window, "cboHK", "Học kỳ 3");
    QCOMPARE(window->grid().columnCount(), 5 + 2 * 2 + 1);
  }

  void statistics() {
    const Window older = readWindow("ql_chitiet", addClass("31"), kCourse, "openTK");
    const int columns = older->grid().columnCount();
    older->DoToolBar("openTK");
    QCOMPARE(older->grid().columnCount(), columns);
    QCOMPARE(cells(older, "1010150A3101", "DTB1 DTBHL DTB sono1 hoclai TN101011 DTBTN diemTK XloaiTK"),
             "5.8|7.2|7.2|3/2|1|M|8.0|7.6|Trung bình khá");
    grab(*older, "allmarks-statistics");
    const Window by22 = readWindow("ql_chitiet", addClass("37"), "Năm thứ 2", "openTK");
    QCOMPARE(cells(by22, "1010150A3701", "DTB DTBTL hoclai kyluat danhhieu"), "7.0|7.2|1||Khá");
  }

  void bestAndFirstAttempt() {
    const QString code = addClass("31");
    const Window window = readWindow("ql_chitietmax", code, kCourse, "open");
    const int row = window->grid().findRow(code + "01");
    QCOMPARE(stretch(window, row, 8, 14), "7.2|Trung bình khá|8.0|8.0|8.0|6.0|6.0|6.0||||7.0|7.0|7.0");
    QCOMPARE(stretch(window, row + 1, 10, 6), "Chuyển||6.0|Chuyển||6.0");

    auto* title = window->findChild<QLineEdit*>("txtTieuDe");
    title->setText("TỔNG HỢP");
    window->DoToolBar("open");
    window->findChild<ui::TabStrip*>()->select("1");
    QCOMPARE(title->text(), "");
    QCOMPARE(GetConfig("KHOA2txtTieuDe"), "TỔNG HỢP");
    window->findChild<QCheckBox*>("bmCheck4")->click();
    window->findChild<QCheckBox*>("bmCheck2")->click();
    window->DoToolBar("open");
    QCOMPARE(stretch(window, row, 6, 16), "5.8||Trung bình||8.0|8.0|8.0|6.0|4.0|4.0||||4.5|2.0|3.0");
    const report::Document document = printed(window);
    pages::grab(document, "bestmarks-first");
    QVERIFY(pages::texts(document).contains("TOÀN KHÓA HỌC"));
    QCOMPARE(pages::beside(document, "Giỏi", 6), (QStringList{"0", "0.00", "Trung bình", "2", "100.00"}));

    const char* const typed = "update udediem10101 set diem = 5.6 where mahs = ? and mahp = ? and lan = 100";
    db().exec(typed, {code + "01", "9990001"});
    QCOMPARE(stretch(readWindow("ql_chitietmax", code, kCourse, "open"), row, 10, 3), "8.0|8.0|5.6");
  }

  void aSchoolsNameBreaksWhereItIsTold() {
    gReport().DonViCapTren("Ủy ban nhân dân|Thành phố Hồ Chí Minh");
    gReport().DonVi("Trường Cao đẳng Kỹ thuật Công nghệ|và Du lịch Thành phố Hồ Chí Minh");
    const Window window = readWindow("ql_chitietmax", addClass("31"), kCourse, "open");
    grab(*window, "bestmarks-names");
    const report::Document document = printed(window);
    pages::grab(document, "bestmarks-names");
    QCOMPARE(pages::faults(document), QStringList());
    QVERIFY(pages::texts(document).contains("ỦY BAN NHÂN DÂN\nTHÀNH PHỐ HỒ CHÍ MINH"));
  }

  /// Nor does who works with a part of the school.
  void whoOnlyPrintsChangesNothingForOthers() {
    const QString code = addClass("31");
    SetConfig("KHOA2txtTieuDe", "CỦA TRƯỜNG");
    for (const char* account : {"HIEUTRUONG", "GIAOVU1"}) {
      logInAs(account);
      const Window window = readWindow("ql_chitietmax", code, kCourse, "open");
      QCOMPARE(window->findChild<QLineEdit*>("txtTieuDe")->text(), "CỦA TRƯỜNG");
      window->findChild<QLineEdit*>("txtTieuDe")->setText("CỦA TÔI");
      window->DoToolBar("open");
      QCOMPARE(readWindow("ql_chitietmax", code, kCourse, "open")->findChild<QLineEdit*>("txtTieuDe")->text(),
               "CỦA TÔI");
      logInAs("DAOTAO");
      QCOMPARE(GetConfig("KHOA2txtTieuDe"), "CỦA TRƯỜNG");
    }
  }

  void aSheetWithoutATitleStillNamesItsClass() {
    const report::Document document = printed(readWindow("ql_chitiet", "1010124A21", "Học kỳ 1", "open"));
    QVERIFY(document.pageText(document.pageCount() - 1).contains("CNTT 24A - Học kỳ 1"));
  }

  void longNamesArePrintedWhole() {
    const QString names[] = {"Nguyễn Hoàng Phương Linh", "Phạm Nguyễn Trường Giang",
                             "Nguyễn Trần Phương Quỳnh Anh", "Hoàng Thị Thu Hương"};
    for (int i = 0; i < 4; ++i)
      db().exec("update udeHoSoSV set Hoten = ? where mahs = ?",
                {names[i], QString("1010124A210%1").arg(i + 1)});
    const Window window = readWindow("ql_chitiet", "1010124A21", "Học kỳ 1", "open");
    const report::Document document = printed(window);
    pages::grab(document, "allmarks-names");
    QCOMPARE(pages::faults(document), QStringList());
    const grid::Grid& sheet = window->grid();
    QVERIFY(sheet.rowHeight(sheet.findRow("1010124A2104")) < sheet.rowHeight(sheet.findRow("1010124A2103")));
  }

  void pagesAndWorkbook_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("period");
    QTest::addColumn<int>("height");
    QTest::newRow("allmarks") << "ql_chitiet"
                              << "Học kỳ 1" << 30;
    QTest::newRow("bestmarks") << "ql_chitietmax"
                               << "Năm thứ 1" << 25;
    QTest::newRow("bestmarks-high") << "ql_chitietmax"
                                    << "Học kỳ 2" << 400;
  }
  void pagesAndWorkbook() {
    QFETCH(QString, command);
    QFETCH(QString, period);
    QFETCH(int, height);
    Answers answers;
    const Window window = readWindow(command, "1010124A21", period, "open");
    window->findChildren<QSpinBox*>().last()->setValue(height);
    window->findChild<QLineEdit*>("txtTieuDe")->setText("BẢNG ĐIỂM LỚP");
    window->DoToolBar("open");
    window->DoToolBar("openTK");
    grid::Grid& sheet = window->grid();
    const int row = sheet.findRow("1010124A2102"), columns = sheet.columnCount();
    sheet.setCurrentCell(row + 1, 1);
    window->DoToolBar("an");
    grab(*window, QTest::currentDataTag());

    const report::Document document = printed(window);
    pages::grab(document, QTest::currentDataTag(), 4);
    QCOMPARE(sheet.columnCount(), columns);
    QVERIFY(document.pageCount() > 1);
    QCOMPARE(pages::faults(document), QStringList());
    for (int page = 0; page < document.pageCount(); ++page)
      QVERIFY(pages::texts(document, page).contains("Họ và Tên"));
    QVERIFY(pages::texts(document).contains(sheet.text(row, 2)));
    QVERIFY(!pages::texts(document).contains(sheet.text(row + 1, 2)));

    const QTemporaryDir folder;
    answers.give(folder.filePath("book.xlsx"));
    window->DoToolBar("excel");
    const QList<QStringList> book = office::readOpenSheet(folder.filePath("book.xlsx")).rows;
    const auto line =
        std::ranges::find(book, sheet.text(row, 2), [](const QStringList& cells) { return cells.value(1); });
    QVERIFY(line != book.end());
    QCOMPARE(line->value(3).toDouble(), sheet.number(row, 6));
    QCOMPARE((line + 1)->value(1), sheet.text(row + 2, 2));
  }
};

QTEST_MAIN(Overviews)
#include "tst_overviews.moc"
