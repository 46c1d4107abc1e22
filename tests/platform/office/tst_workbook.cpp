#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDomDocument>
#include <QtTest>

#include "office/sheetreader.h"
#include "office/workbook.h"

class WorkbookTest : public QObject {
  Q_OBJECT

 private slots:
  void smallFilesThatUnpackHugeAreRefused() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("huge.xlsx");
    for (const QByteArray& rows :
         {QByteArray("<row><c r='XFD1'/></row>").repeated(200), QByteArray(65 << 20, ' ')}) {
      QuaZip zip(path);
      QVERIFY(zip.open(QuaZip::mdCreate));
      for (const auto& [name, content] :
           {std::pair<QString, QByteArray>("xl/workbook.xml", "<sheet id='a'/>"),
            {"xl/_rels/workbook.xml.rels", "<Relationship Id='a' Target='s.xml'/>"},
            {"xl/s.xml", "<sheetData>" + rows + "</sheetData>"}}) {
        QuaZipFile part(&zip);
        QVERIFY(part.open(QIODevice::WriteOnly, QuaZipNewInfo(name)));
        part.write(content);
      }
      zip.close();
      try {
        office::readFirstSheet(path);
        QFAIL("must be refused");
      } catch (const std::runtime_error& failure) {
        QVERIFY2(QString(failure.what()).contains("quá lớn"), failure.what());
      }
    }
  }

  void valuesKeepTheirKind() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("book.xlsx");
    office::Workbook book("Điểm <thi>");
    office::Sheet& sheet = book.addSheet("Lớp 10/2: Tin học");
    sheet.write(0, 0, "=1+1 & \"Ánh\"\u0001\uFFFE");
    sheet.write(0, 27, 7.95, {.number = "0.0"});
    sheet.write(1, 0, true);
    sheet.write(1, 1, QDate(2026, 2, 28));
    sheet.write(1, 2, QVariant());
    book.addSheet("lớp 10/2\n tin học").write(0, 0, 1);
    book.save(path);

    QuaZip zip(path);
    QVERIFY(zip.open(QuaZip::mdUnzip));
    QHash<QString, QDomDocument> parts;
    for (const QString& name : zip.getFileNameList()) {
      QVERIFY(zip.setCurrentFile(name));
      QuaZipFile file(&zip);
      QVERIFY(file.open(QIODevice::ReadOnly));
      QVERIFY2(parts[name].setContent(file.readAll()), qPrintable(name));
    }
    QStringList cells;
    const QDomNodeList all = parts["xl/worksheets/sheet1.xml"].elementsByTagName("c");
    for (int i = 0; i < all.size(); ++i) {
      const QDomElement cell = all.at(i).toElement();
      cells << cell.attribute("r") + ' ' + cell.attribute("t") + ' ' + cell.text();
    }
    QCOMPARE(cells, (QStringList{"A1 inlineStr =1+1 & \"Ánh\"", "AB1  7.95", "A2 b 1", "B2  46081", "C2  "}));
    const QDomNodeList sheets = parts["xl/workbook.xml"].elementsByTagName("sheet");
    QCOMPARE(sheets.at(0).toElement().attribute("name"), "Lớp 10 2  Tin học");
    QCOMPARE(sheets.at(1).toElement().attribute("name"), "lớp 10 2  tin học 2");
    QVERIFY(!parts["xl/workbook.xml"].elementsByTagName("workbookView").isEmpty());  // each sheet names it
  }

  void numbersKeepTheZerosThatTheyShow() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("book.xlsx");
    office::Workbook book;
    office::Sheet& sheet = book.addSheet("a");
    const std::tuple<double, const char*, const char*> cells[] = {
        {79206001234, "000000000000", "079206001234"},
        {912345678, "0000000000", "0912345678"},
        {12345, "000", "12345"},
        {7.25, "00", "7.25"},  // nothing is rounded
        {5, "0.00", "5"},
        {0.07, "0.0%", "7%"},
        {5, "", "5"},
    };
    QStringList expected;
    for (const auto& [value, format, text] : cells) {
      sheet.write(0, int(expected.size()), value, {.number = format});
      expected << text;
    }
    book.save(path);
    QCOMPARE(office::readFirstSheet(path), QList<QStringList>{expected});
  }
};

QTEST_GUILESS_MAIN(WorkbookTest)
#include "tst_workbook.moc"
