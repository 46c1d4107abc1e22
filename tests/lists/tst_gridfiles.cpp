#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

#include "office/workbook.h"
#include "tests/lists/marklist.h"
#include "windows/lists/files/gridfiles.h"

using namespace lists;

class TestGridFiles : public QObject {
  Q_OBJECT
  QTemporaryDir folder;

 private slots:
  void writtenFilesReadBack_data() {
    QTest::addColumn<QString>("suffix");
    for (const char* suffix : {"csv", "txt", "xml", "qel"}) QTest::newRow(suffix) << suffix;
  }
  void writtenFilesReadBack() {
    QFETCH(QString, suffix);
    grid::Grid list;
    fillMarkList(list);
    list.setText(2, "hoten", "Ánh \"Bé\"\t; , <b>\nhai dòng");
    list.setRowVisible(3, false);
    list.setColumnVisible("mahs", false);
    const QString path = folder.filePath("marks." + suffix);
    saveGridFile(list, path);
    const QList<QStringList> lines = readTableFile(path);
    QCOMPARE(lines.size(), 5);
    QCOMPARE(lines[0], QStringList({"TT", "Họ và tên", "Ngày sinh", "Điểm", "Học phí", "Nữ", "Xếp loại"}));
    QCOMPARE(lines[2].value(1), list.text(2, "hoten"));
    QCOMPARE(lines[4].value(3), "8");
  }

  /// Names come from the admissions site, too, and a spreadsheet computes what it opens.
  void textFilesHoldNoFormulas() {
    const QStringList formulas{"=HYPERLINK(\"http://x\")", "@SUM(A1)", "+cmd|' /C calc'!A0", "-2+3"};
    const QStringList others{"+84 983 123 456", "-1.5", "-", "An", "'An'"};
    grid::Grid list;
    list.setColumns(QList<grid::Column>{{"hoten", "Họ và tên", 100}});
    for (const QString& text : formulas + others) list.setText(list.addRow(), "hoten", text);
    for (const char* suffix : {"csv", "txt"}) {
      const QString path = folder.filePath(QString("formulas.") + suffix);
      saveGridFile(list, path);
      QFile file(path);
      QVERIFY(file.open(QIODevice::ReadOnly));
      const QStringList lines = QString::fromUtf8(file.readAll()).remove('\r').remove('"').split('\n');
      for (qsizetype i = 0; i < formulas.size(); ++i)
        QVERIFY2(lines[i + 1].startsWith('\''), qPrintable(lines[i + 1]));
      QCOMPARE(lines.mid(formulas.size() + 1, others.size()), others);
      QStringList read;
      for (const QStringList& line : readTableFile(path).mid(1)) read += line.value(0);
      QCOMPARE(read, formulas + others);
    }
  }

  void workbookHoldsRealNumbersAndDates() {
    grid::Grid list;
    fillMarkList(list);
    list.setText(3, "hoten", "05/3/2006");  // as days of birth are written
    list.merge(1, "hoten", 1, 3);
    const QString path = folder.filePath("marks.xlsx");
    ExportGridToExcel(list, path);
    const QList<QStringList> lines = readTableFile(path);
    QCOMPARE(lines.value(0).value(0), list.title());
    QCOMPARE(lines.value(2),
             QStringList({"TT", "Mã SV", "Họ và tên", "Ngày sinh", "Học kỳ 1", "", "Nữ", "Xếp loại"}));
    // Codes keep their zeros; the date went through a real one.
    QCOMPARE(lines.value(5),
             QStringList({"2", "001", "Nguyễn Thị Ánh", "05/03/2005", "7.5", "1500000", "x", "Khá"}));
    QCOMPARE(lines.value(6).value(2), "05/03/2006");
  }

  /// Office programs fit no merged cell when they open a file.
  void titlesHaveRoomForAllTheirLines() {
    grid::Grid list;
    fillMarkList(list);
    list.setTitle("Môn học: Hệ điều hành\nLớp: CĐ CNTT 25A - Cấp đào tạo: Cao đẳng");
    const QString path = folder.filePath("title.xlsx");
    ExportGridToExcel(list, path);
    QuaZip zip(path);
    QuaZipFile sheet(&zip);
    QVERIFY(zip.open(QuaZip::mdUnzip) && zip.setCurrentFile("xl/worksheets/sheet1.xml") &&
            sheet.open(QIODevice::ReadOnly));
    const auto height = QRegularExpression("<row r=\"1\"[^>]* ht=\"([0-9.]+)\"").match(sheet.readAll());
    QVERIFY(height.captured(1).toDouble() > 2 * 14);  // points of its letters
  }

  /// What isn't one stays a text.
  void textsInColumnsWithAFormatAreNumbers() {
    grid::Grid list;
    using grid::Cell;
    list.setColumns(
        QList<grid::Column>{{"phong", "Phòng", 50}, {"tb", "TB", 50, Cell::Text, grid::Format("0.0")}});
    for (const char* mark : {"8.00", "M", "6.0/7.0", "12"}) {
      const int row = list.addRow();
      list.setText(row, "phong", "101.0");
      list.setText(row, "tb", mark);
    }
    const QString path = folder.filePath("texts.xlsx");
    ExportGridToExcel(list, path);
    QCOMPARE(readTableFile(path).mid(1),
             (QList<QStringList>{{"101.0", "8"}, {"101.0", "M"}, {"101.0", "6.0/7.0"}, {"101.0", "12"}}));
    QuaZip zip(path);
    QuaZipFile styles(&zip);
    QVERIFY(zip.open(QuaZip::mdUnzip) && zip.setCurrentFile("xl/styles.xml") &&
            styles.open(QIODevice::ReadOnly));
    QVERIFY(styles.readAll().contains("formatCode=\"0.00\""));
  }

  void oneSheetOfSeveralIsNamed() {
    const QString path = folder.filePath("sheets.xlsx");
    office::Workbook book;
    for (const char* name : {"Học kỳ 1", "Học kỳ 2"}) book.addSheet(name).write(0, 0, "An");
    book.save(path);
    QString part;
    QCOMPARE(readTableFile(path, &part), QList<QStringList>{{"An"}});
    QVERIFY2(part.contains("\"Học kỳ 1\""), qPrintable(part));
  }

  void whatPartsTheCells_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QStringList>("last");
    QTest::newRow("titles above") << "Trường A, tỉnh B\nBảng điểm, lớp A\nMã SV;Điểm\n001;7,5\n002;8,5"
                                  << QStringList{"002", "8,5"};
    QTest::newRow("numbers everywhere") << "001;7,5\n002;8,5" << QStringList{"002", "8,5"};
    QTest::newRow("remarks") << "Mã SV,Điểm,Ghi chú\n001,7,ốm; có phép\n002,8,muộn; nhắc"
                             << QStringList{"002", "8", "muộn; nhắc"};
  }
  void whatPartsTheCells() {
    QFETCH(QString, text);
    QFETCH(QStringList, last);
    QFile file(folder.filePath("parted.csv"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text.toUtf8()) > 0);
    file.close();
    QCOMPARE(readTableFile(file.fileName()).last(), last);
  }

  void damagedFilesAreToldOf_data() {
    QTest::addColumn<QString>("name");
    QTest::addColumn<QByteArray>("content");
    QTest::newRow("workbook") << "a.xlsx" << QByteArray("PK\3\4 cut off");
    QTest::newRow("empty workbook") << "b.xlsx" << QByteArray();
    QTest::newRow("open quote") << "c.csv" << QByteArray("a,\"b\nc");
    QTest::newRow("cut XML") << "d.xml" << QByteArray("<grid><row><cell>1</cell>");
    QTest::newRow("foreign data") << "e.qel" << QByteArray("{\"kind\":\"grid layout\"}");
    QTest::newRow("picture") << "f.txt" << QByteArray("\x89PNG\r\n\0\0", 8);
    QTest::newRow("unknown form") << "g.doc" << QByteArray("a");
  }
  void damagedFilesAreToldOf() {
    QFETCH(QString, name);
    QFETCH(QByteArray, content);
    QFile file(folder.filePath(name));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(content);
    file.close();
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, readTableFile(file.fileName()));
  }
};

QTEST_MAIN(TestGridFiles)
#include "tst_gridfiles.moc"
