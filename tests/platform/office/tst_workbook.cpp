#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDomDocument>
#include <QtTest>

#include "office/sheetreader.h"
#include "office/workbook.h"

namespace {

using Parts = QList<std::pair<QString, QByteArray>>;

/// The parts of a workbook of another program, whose sheets and texts stand in the folder of its list.
QString workbookOf(const QTemporaryDir& folder, const Parts& parts, const QString& list = "xl/workbook.xml",
                   char separator = '/') {
  const QString path = folder.filePath("other.xlsx");
  QuaZip zip(path);
  zip.open(QuaZip::mdCreate);
  const auto add = [&](QString name, const QByteArray& content) {
    QuaZipFile part(&zip);
    part.open(QIODevice::WriteOnly, QuaZipNewInfo(name.replace('/', separator)));
    part.write(content);
  };
  const QString place = list.section('/', 0, -2, QString::SectionIncludeTrailingSep);
  QByteArray relations = "<Relationships>";
  for (const auto& [name, content] : parts) {
    add(name == "workbook.xml" ? list : place + name, content);
    relations += "<Relationship Id='" + name.section('.', 0, 0).toUtf8() + "' Type='http://x/" +
                 name.section('.', 0, 0).toUtf8() + "' Target='" + name.toUtf8() + "'/>";
  }
  add(place + "_rels/workbook.xml.rels", relations + "</Relationships>");
  add("_rels/.rels", "<r><Relationship Type='http://x/officeDocument' Target='" + list.toUtf8() + "'/></r>");
  return path;
}

/// One cell in its sheet.
QByteArray sheetOf(const QByteArray& cell) {
  return "<worksheet><sheetData><row>" + cell + "</row></sheetData></worksheet>";
}

}  // namespace

class WorkbookTest : public QObject {
  Q_OBJECT

 private slots:
  void otherProgramsWorkbooks_data() {
    QTest::addColumn<Parts>("parts");
    QTest::addColumn<QString>("shown");  // the sheet's name and its cells
    const QByteArray one = "<workbook><sheets><sheet name='A' id='a'/></sheets></workbook>",
                     text = sheetOf("<c t='s'><v>1</v></c>");
    QTest::newRow("days from 1904")
        << Parts{{"workbook.xml",
                  "<workbook><workbookPr date1904='1'/><sheets><sheet name='A' id='a'/></sheets>"
                  "<extLst><ext><x15:workbookPr xmlns:x15='x'/></ext></extLst></workbook>"},
                 {"styles.xml", "<s><cellXfs><xf numFmtId='14'/></cellXfs></s>"},
                 {"a.xml", sheetOf("<c><v>37319</v></c>")}}
        << "A 05/03/2006";
    QTest::newRow("the first day of 1900")
        << Parts{{"workbook.xml", one},
                 {"styles.xml", "<s><cellXfs><xf numFmtId='14'/></cellXfs></s>"},
                 {"a.xml", sheetOf("<c><v>1</v></c>")}}
        << "A 01/01/1900";
    const QByteArray four =
        "<workbook><bookViews><workbookView activeTab='%1'/></bookViews><sheets><sheet name='Cũ' id='a' "
        "state='hidden'/><sheet name='Hình' id='b'/><sheet name='Trống' id='c'/><sheet name='Lớp' id='d'/>"
        "<sheet name='Điểm' id='e'/></sheets></workbook>";
    const auto open = [&](const char* number) {
      return Parts{{"workbook.xml", QByteArray(four).replace("%1", number)},
                   {"a.xml", sheetOf("<c><v>1</v></c>")},
                   {"b.xml", "<chartsheet/>"},
                   {"c.xml", sheetOf("<c s='1'/>")},
                   {"d.xml", sheetOf("<c><v>4</v></c>")},
                   {"e.xml", sheetOf("<c><v>5</v></c>")}};
    };
    QTest::newRow("the open sheet") << open("4") << "Điểm 5";
    QTest::newRow("a hidden one") << open("0") << "Lớp 4";
    QTest::newRow("a chart") << open("1") << "Lớp 4";
    QTest::newRow("an empty one") << open("2") << "Lớp 4";
    QTest::newRow("control characters")
        << Parts{{"workbook.xml", one},
                 {"sharedStrings.xml",
                  "<sst><si><t>\x0b&#11;&#x1F;</t></si><si><t>\x01 An&#x2;h&#225;_x0007_</t></si></sst>"},
                 {"a.xml", text}}
        << "A  Anhá";
    QTest::newRow("line breaks")
        << Parts{{"workbook.xml", one},
                 {"sharedStrings.xml", "<sst><si/><si><t>a_x000D_\nb_x000d_c_x005F_x000D_</t></si></sst>"},
                 {"a.xml", text}}
        << "A a\nb\nc_x000D_";
    QTest::newRow("rows that are formatted to the edge")
        << Parts{{"workbook.xml", one},
                 {"a.xml", "<worksheet><sheetData>" +
                               QByteArray("<row><c><v>7</v></c><c/><c><v>8</v></c><c r='XFD1' s='1'/></row>")
                                   .repeated(200) +
                               "</sheetData></worksheet>"}}
        << "A 7||8";
  }
  void otherProgramsWorkbooks() {
    QFETCH(Parts, parts);
    QFETCH(QString, shown);
    const QTemporaryDir folder;
    for (const auto& [list, separator] :
         {std::pair("xl/workbook.xml", '/'), {"workbook.xml", '/'}, {"xl/workbook.xml", '\\'}}) {
      const office::SheetContent sheet = office::readOpenSheet(workbookOf(folder, parts, list, separator));
      QCOMPARE(sheet.name + ' ' + sheet.rows.value(0).join('|'), shown);
    }
  }

  /// Typed as 05/12, 13/05 and so on.
  void daysTakenForMonthsAreTurned_data() {
    QTest::addColumn<QString>("cells");  // real dates behind "="
    QTest::addColumn<QString>("read");
    QTest::newRow("month first") << "=12/05/2004 13/05/2004 =01/02/2005 31/1/05"
                                 << "05/12/2004 13/05/2004 02/01/2005 31/1/05";
    QTest::newRow("day first") << "=05/12/2004 =13/05/2004 14/05/2004"
                               << "05/12/2004 13/05/2004 14/05/2004";
    QTest::newRow("an early text") << "=05/12/2004 13/05/2004 01/02/2005"
                                   << "05/12/2004 13/05/2004 01/02/2005";
    QTest::newRow("one day, which may be right") << "=07/02/2005 =07/02/2005 13/02/2005 14/02/2005"
                                                 << "07/02/2005 07/02/2005 13/02/2005 14/02/2005";
    QTest::newRow("no texts") << "=05/12/2004 2004 12.5"
                              << "05/12/2004 2004 12.5";
  }
  void daysTakenForMonthsAreTurned() {
    QFETCH(QString, cells);
    const QTemporaryDir folder;
    office::Workbook book;
    office::Sheet& sheet = book.addSheet("A");
    int row = 0;
    for (const QString& cell : cells.split(' '))
      sheet.write(row++, 0, cell[0] == '=' ? QVariant(office::shownDay(cell.mid(1))) : QVariant(cell));
    book.save(folder.filePath("days.xlsx"));
    QStringList read;
    for (const QStringList& cell : office::readOpenSheet(folder.filePath("days.xlsx")).rows) read += cell;
    QTEST(read.join(' '), "read");
  }

  void rowsThatAFilterHidesAreLeftOut_data() {
    QTest::addColumn<QByteArray>("filter");
    QTest::addColumn<QByteArray>("table");
    QTest::addColumn<QString>("read");  // of A to E; B, D and E are hidden
    const QByteArray chooses = "<autoFilter ref='A1:A4'><filterColumn><filters/></filterColumn></autoFilter>";
    QTest::newRow("by hand") << QByteArray() << QByteArray() << "ABCDE 0";
    QTest::newRow("a filter that shows all")
        << QByteArray("<autoFilter ref='A1:A4'><filterColumn hiddenButton='1'/><sortState/></autoFilter>")
        << QByteArray() << "ABCDE 0";
    QTest::newRow("of the sheet") << chooses << QByteArray() << "ACE 2";
    QTest::newRow("of a table") << QByteArray("<tableParts><tablePart id='table'/></tableParts>") << chooses
                                << "ACE 2";
  }
  void rowsThatAFilterHidesAreLeftOut() {
    QFETCH(QByteArray, filter);
    QFETCH(QByteArray, table);
    const QTemporaryDir folder;
    QByteArray rows;
    for (const char name : QByteArray("ABCDE"))
      rows += QByteArray("<row hidden='") + (strchr("BDE", name) ? '1' : '0') + "'><c t='str'><v>" + name +
              "</v></c></row>";
    const office::SheetContent sheet = office::readOpenSheet(workbookOf(
        folder, {{"workbook.xml", "<workbook><sheet name='A' id='a'/></workbook>"},
                 {"a.xml", "<worksheet><sheetData>" + rows + "</sheetData>" + filter + "</worksheet>"},
                 {"_rels/a.xml.rels", "<r><Relationship Id='table' Target='table.xml'/></r>"},
                 {"table.xml", "<table>" + table + "</table>"}}));
    QString read;
    for (const QStringList& row : sheet.rows) read += row.join("");
    QTEST(QString("%1 %2").arg(read).arg(sheet.filtered), "read");
  }

  void whatCantBeReadIsCalledByItsName() {
    const QTemporaryDir folder;
    const auto problemOf = [](const QString& path) -> QString {
      try {
        office::readOpenSheet(path);
        return {};
      } catch (const std::runtime_error& failure) {
        return failure.what();
      }
    };
    const QByteArray list = "<workbook><sheet name='A' id='a'/></workbook>",
                     sheet = sheetOf("<c t='s'><v>0</v></c>");
    QVERIFY(problemOf(workbookOf(folder, {{"workbook.xml", list},
                                          {"sharedStrings.xml", "<sst><si><t>An</t></si><si><t>B"},
                                          {"a.xml", sheet}}))
                .contains("hỏng"));
    QVERIFY(problemOf(workbookOf(folder, {{"workbook.xml", list}, {"a.xml", sheet}})).contains("hỏng"));

    // A mark of the last block in the first byte, and the rest of the part is gone.
    QFile damaged(workbookOf(folder, {{"workbook.xml", list}, {"a.xml", sheetOf("<c><v>1</v></c>")}}));
    QVERIFY(damaged.open(QFile::ReadWrite));
    QVERIFY(damaged.seek(damaged.peek(2000).indexOf("xl/a.xml") + 8) && damaged.write("\3\0", 2) == 2);
    damaged.close();
    const QString problem = problemOf(damaged.fileName());
    QVERIFY2(problem.contains("hỏng"), qPrintable(problem));

    QFile locked(folder.filePath("locked.xlsx"));
    QVERIFY(locked.open(QFile::WriteOnly));
    locked.write("\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1" + QByteArray(1000, 'x'));
    const QString content = "EncryptedPackage";
    locked.write(reinterpret_cast<const char*>(content.utf16()), content.size() * 2);
    locked.close();
    QVERIFY(problemOf(locked.fileName()).contains("mật khẩu"));
  }

  void hundredsOfRowsMayBeFormattedToTheEdge() {
    QByteArray row = "<row><c r='A1'><v>7</v></c>";
    for (char first = 'A'; first <= 'W'; ++first)
      for (char second = 'A'; second <= 'Z'; ++second)
        for (char third = 'A'; third <= 'Z'; ++third)
          row.append("<c r='").append(first).append(second).append(third).append("1' s='1'/>");
    const QTemporaryDir folder;
    const QString path = workbookOf(
        folder,
        {{"workbook.xml", "<workbook><sheet name='A' id='a'/></workbook>"},
         {"a.xml", "<worksheet><sheetData>" + (row + "</row>").repeated(300) + "</sheetData></worksheet>"}});
    QCOMPARE(office::readOpenSheet(path).rows, QList<QStringList>(300, {"7"}));
  }

  void smallFilesThatUnpackHugeAreRefused() {
    const QTemporaryDir folder;
    for (const QByteArray& rows :
         {QByteArray("<row><c r='XFD1'><v>1</v></c></row>").repeated(200), QByteArray(65 << 20, ' ')}) {
      const QString path = workbookOf(
          folder, {{"workbook.xml", "<sheet id='a'/>"}, {"a.xml", "<sheetData>" + rows + "</sheetData>"}});
      try {
        office::readOpenSheet(path);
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
    sheet.write(0, 27, 7.95, {.colour = Qt::red, .number = "0.0"});
    sheet.write(1, 0, true);
    sheet.write(1, 1, QDate(2026, 2, 28));
    sheet.write(1, 2, QVariant());
    sheet.write(1, 3, QDate(1900, 2, 28));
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
    QCOMPARE(cells, (QStringList{"A1 inlineStr =1+1 & \"Ánh\"", "AB1  7.95", "A2 b 1", "B2  46081", "C2  ",
                                 "D2 inlineStr 28/02/1900"}));
    const QDomNodeList colours = parts["xl/styles.xml"].elementsByTagName("color");
    QCOMPARE(colours.size(), 1);  // black letters have none: on a dark desktop they are light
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
    QCOMPARE(office::readOpenSheet(path).rows, QList<QStringList>{expected});
  }
};

QTEST_GUILESS_MAIN(WorkbookTest)
#include "tst_workbook.moc"
