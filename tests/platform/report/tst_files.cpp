#include <quazip/quazip.h>
#include <quazip/quazipfile.h>
#include <sys/resource.h>
#include <unistd.h>
#include <QFont>
#include <QRawFont>

#include <QDomDocument>
#include <QPrinter>
#include <QtTest>
#include <csignal>

#include "classlist.h"
#include "report/textfit.h"
#include "tests/support/lostdisk.h"

using namespace report;

namespace {

const std::vector<ClassList::Student> kStudents = {
    {"Nguyễn Thị Phương Thảo", 7.95}, {"Trần Đức Ưu", 4.5}, {"Đặng Ngọc Quỳnh & con", 10}};

QString run(const QString& program, const QStringList& arguments) {
  QProcess process;
  process.start(program, arguments);
  process.waitForFinished();
  return QString::fromUtf8(process.readAllStandardOutput());
}

QByteArray part(const QString& path, const QString& name) {
  QuaZip zip(path);
  QuaZipFile file(&zip);
  if (!zip.open(QuaZip::mdUnzip) || !zip.setCurrentFile(name) || !file.open(QIODevice::ReadOnly)) return {};
  return file.readAll();
}

/// Places of a sheet with what stands there: a number as a number, a text in quotes.
QStringList cells(const QString& path) {
  QDomDocument sheet;
  sheet.setContent(part(path, "xl/worksheets/sheet1.xml"));
  QStringList result;
  const QDomNodeList all = sheet.elementsByTagName("c");
  for (int i = 0; i < all.size(); ++i) {
    const QDomElement cell = all.at(i).toElement();
    if (cell.text().isEmpty()) continue;
    const bool isText = cell.attribute("t") == "inlineStr";
    result << cell.attribute("r") + (isText ? "='" + cell.text() + "'" : "=" + cell.text());
  }
  return result;
}

}  // namespace

class FilesTest : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { document_ = ClassList(kStudents).run(); }

  void fontsHaveAllLetters() {
    QString letters = "ăâđêôơưĂÂĐÊÔƠƯ";
    for (char16_t c = 0x1ea0; c <= 0x1ef9; ++c) letters += QChar(c);
    for (const char* face : {"Times New Roman", "Arial", "Courier New"}) {
      for (const int style : {0, 1, 2, 3}) {
        const Font font{.face = face, .size = 100, .bold = bool(style & 1), .italic = bool(style & 2)};
        const QRawFont raw = QRawFont::fromFont(Typeface::of(font).font());
        for (const QChar c : letters)
          QVERIFY2(raw.supportsCharacter(c), qPrintable(raw.familyName() + u' ' + c));
      }
    }
    // The widths of the fonts that these stand for, in thousandths of their size.
    const auto differs = [](const char* face, int width) {
      return qAbs(Typeface::of({.face = face, .size = 100}).width(u"Nga1") / 2 - width) > 2;
    };
    QVERIFY(!differs("Times New Roman", 722 + 500 + 444 + 500));
    QVERIFY(!differs("Arial", 722 + 556 + 556 + 556));
  }

  void pdf() {
    const QString path = folder_.filePath("danh sách.pdf");
    document_.savePdf(path);
    const QString text = run("pdftotext", {"-layout", path, "-"}).simplified();
    QVERIFY2(text.contains("DANH SÁCH LỚP TT Họ và tên Điểm 1 Nguyễn Thị Phương Thảo 8.0 2 Trần Đức Ưu 4.5"),
             qPrintable(text));
    const QStringList fonts = run("pdffonts", {path}).split('\n', Qt::SkipEmptyParts).mid(2);
    QCOMPARE(fonts.size(), 2);  // regular and bold
    for (const QString& font : fonts)
      QVERIFY2(font.contains(QRegularExpression("yes +(yes|no) +yes")), qPrintable(font));
    QVERIFY(run("pdfinfo", {path}).contains("A4"));
  }

  void printsTheChosenPages() {
    const Document document = ClassList(std::vector<ClassList::Student>(150, {"Ánh", 5})).run();
    QPrinter printer;
    printer.setOutputFileName(folder_.filePath("printed.pdf"));
    printer.setFromTo(2, 3);
    document.print(printer);
    const QString text = run("pdftotext", {"-layout", printer.outputFileName(), "-"});
    QCOMPARE(text.count("Họ và tên"), 2);
    QVERIFY(text.trimmed().startsWith("TT"));
  }

  void wordsStayWholeInPdf() {
    Report report;  // letters that fonts like to join, and one that is written as two
    report.detail().add({.width = 5000, .text = "Certificate of office", .font = {.face = "DejaVu Sans"}});
    report.detail().add({.top = 300, .width = 5000, .text = QString::fromUtf8("Ky\u0301 t\u00ean")});
    report.detail().add(
        {.top = 600, .width = 1500, .text = "Công Tằng Tôn Nữ Thảo"});  // set smaller, not cut
    report.detail().add({.top = 900, .width = 500, .text = QString(50, u'_')});
    report.detail().height = 1200;
    const QString path = folder_.filePath("words.pdf");
    report.run().savePdf(path);
    QCOMPARE(run("pdftotext", {path, "-"}).simplified(),
             "Certificate of office Ký tên Công Tằng Tôn Nữ Thảo ____");
  }

  void workbook() {
    const QString path = folder_.filePath("list.xlsx");
    document_.saveXlsx(path);
    QCOMPARE(cells(path), (QStringList{"A1='DANH SÁCH LỚP'", "A2='TT'", "B2='Họ và tên'", "C2='Điểm'", "A3=1",
                                       "B3='Nguyễn Thị Phương Thảo'", "C3=8", "A4=2", "B4='Trần Đức Ưu'",
                                       "C4=4.5", "A5=3", "B5='Đặng Ngọc Quỳnh & con'", "C5=10"}));
    const QString sheet = part(path, "xl/worksheets/sheet1.xml");
    QVERIFY(sheet.contains("<mergeCell ref=\"A1:C1\"/>"));  // the title over the table
  }

  void workbookOfManyPagesIsOneTable() {
    ClassList list(std::vector<ClassList::Student>(150, {"Ánh", 5}));
    const Document document = list.run();
    QVERIFY(document.pageCount() > 2);
    const QString path = folder_.filePath("long.xlsx");
    document.saveXlsx(path);
    QCOMPARE(cells(path).size(), 4 + 150 * 3);  // the headings once
    QCOMPARE(cells(path).last(), "C152=5");
  }

  void moreBreaksThanASheetTakesGoToAnother() {
    ClassList list(std::vector<ClassList::Student>(1002, {"Ánh", 5}));
    list.detail().newPage = NewPage::Before;
    const QString path = folder_.filePath("breaks.xlsx");
    list.run().saveXlsx(path);
    QCOMPARE(part(path, "xl/worksheets/sheet1.xml").count("<brk "), 1000);
    QVERIFY(part(path, "xl/worksheets/sheet2.xml").contains("Ánh"));
  }

  void namesOverNarrowColumnsAreWhole() {
    Report report;
    Section& head = report.section(SectionKind::ReportHeader);
    head.add({.width = 3300, .text = "TRƯỜNG CAO ĐẲNG SÔNG XANH", .align = Align::Centre});
    head.height = 300;
    report.detail().addRow({.height = 300, .borders = Borders::all()}, {{"a", 3000, "x"}, {"b", 1500, "y"}});
    report.detail().height = 300;
    const QString path = folder_.filePath("names.xlsx");
    report.run().saveXlsx(path);
    QVERIFY(part(path, "xl/worksheets/sheet1.xml").contains("<mergeCell ref=\"A1:B1\"/>"));
  }

  void codesStayTexts() {
    Report report;
    report.detail().addRow({.height = 300, .borders = Borders::all()}, {{"a", 2000, "0912345678"},
                                                                        {"b", 2000, "079201001234"},
                                                                        {"c", 2000, "1 250 000"},
                                                                        {"d", 2000, "7.5  "},
                                                                        {"e", 2000, "05/09/2025"},
                                                                        {"f", 2000, "1010001"}});
    report.detail().height = 300;
    const QString path = folder_.filePath("codes.xlsx");
    report.run().saveXlsx(path);
    QCOMPARE(cells(path), (QStringList{"A1='0912345678'", "B1='079201001234'", "C1=1250000", "D1=7.5",
                                       "E1=45905", "F1='1010001'"}));
  }

  void freeTextsReadAsOnThePage() {
    Report report;
    report.detail().addRow({.top = 600, .height = 300, .borders = Borders::all()},
                           {{"a", 500, "1"}, {"b", 5000, "x"}});
    report.detail().add({.top = 20, .width = 900, .text = "Họ tên"});
    report.detail().add({.left = 900, .top = 20, .width = 100, .text = ":"});
    report.detail().add({.left = 1000, .width = 2000, .text = "Ánh"});
    report.detail().add({.top = 300, .width = 1500, .text = "05/09/2025"});  // a narrow cell would show "###"
    report.detail().height = 900;
    const QString path = folder_.filePath("free.xlsx");
    report.run().saveXlsx(path);
    QCOMPARE(cells(path), (QStringList{"A1='Họ tên : Ánh'", "A2='05/09/2025'", "A3='1'", "B3='x'"}));
  }

  void wordShowsWhatStandsInAFrameOnAPicture() {
    QImage background(10, 10, QImage::Format_RGB32);
    background.fill(Qt::yellow);
    Report card;
    card.detail().add({.kind = Kind::Picture, .width = 5000, .height = 3000, .picture = background});
    card.detail().add({.left = 100, .top = 100, .width = 4800, .height = 2800, .borders = Borders::all()});
    card.detail().add({.left = 500, .top = 500, .width = 3000, .text = "THẺ SINH VIÊN"});
    card.detail().add({.left = 500, .top = 900, .width = 3000, .text = "Ánh"});
    card.detail().add({.kind = Kind::Picture, .left = 4000, .top = 900, .width = 300, .picture = background});
    card.detail().height = 3000;
    const QString path = folder_.filePath("card.docx");
    card.run().saveDocx(path);
    const QString document = part(path, "word/document.xml");
    QVERIFY(document.contains(">THẺ SINH VIÊN<") && document.contains(">Ánh<"));
    QStringList behind;
    for (const auto& anchor :
         QRegularExpression("behindDoc=\"(.)\".*?(pic:pic|wps:wsp)").globalMatch(document))
      behind << anchor.captured(2) + anchor.captured(1);
    QCOMPARE(behind, (QStringList{"pic:pic1", "wps:wsp1", "pic:pic0"}));
  }

  /// Else the last names of a full page would stand alone on a new one.
  void wordRowsEndWhereThePageDoes() {
    Report report;
    for (int top = 0; top < 14000; top += 700) {  // a row that is lower than its letters, and free room
      report.detail().add({.top = top, .text = "Ánh"});
      report.detail().add({.left = 3000, .top = top + 180, .text = "7.5"});
    }
    report.detail().add({.top = 14500, .text = "HIỆU TRƯỞNG"});
    report.detail().height = 15000;
    const QString path = folder_.filePath("rows.docx");
    report.run().saveDocx(path);
    QDomDocument document;
    document.setContent(part(path, "word/document.xml"));
    const QDomElement body = document.documentElement().firstChildElement("w:body");
    const auto highest = [](const QDomElement& element, const char* tag, const char* attribute) {
      int value = 0;
      const QDomNodeList all = element.elementsByTagName(tag);
      for (int i = 0; i < all.size(); ++i)
        value = std::max(value, all.at(i).toElement().attribute(attribute).toInt());
      return value;
    };
    int height = 0;
    for (QDomElement part = body.firstChildElement(); !part.isNull(); part = part.nextSiblingElement()) {
      if (part.tagName() == "w:p") height += highest(part, "w:spacing", "w:line");
      const QDomNodeList rows = part.elementsByTagName("w:tr");
      for (int i = 0; i < rows.size(); ++i)
        height += std::max(highest(rows.at(i).toElement(), "w:trHeight", "w:val"),
                           highest(rows.at(i).toElement(), "w:spacing", "w:line"));
    }
    QVERIFY2(height > 14500 && height < 15000, qPrintable(QString::number(height)));
  }

  void wordDocument() {
    const QString path = folder_.filePath("list.docx");
    document_.saveDocx(path);
    QDomDocument document;
    QVERIFY(document.setContent(part(path, "word/document.xml")));
    QStringList texts;
    const QDomNodeList all = document.elementsByTagName("w:t");
    for (int i = 0; i < all.size(); ++i) texts << all.at(i).toElement().text();
    QCOMPARE(texts.join('|'),
             "DANH SÁCH LỚP|TT|Họ và tên|Điểm|1|Nguyễn Thị Phương Thảo|8.0|2|Trần Đức Ưu|4.5|3|"
             "Đặng Ngọc Quỳnh & con|10.0");
    QCOMPARE(document.elementsByTagName("w:pgSz").at(0).toElement().attribute("w:w"), "11907");
  }

  /// A cohort's record books have 20,000 pages.
  void wordTakesNoMemoryForItsPages() {
    const Document document = ClassList(std::vector<ClassList::Student>(10000, {"Ánh", 5})).run();
    rusage before, after;
    getrusage(RUSAGE_SELF, &before);
    document.saveDocx(folder_.filePath("long.docx"));
    getrusage(RUSAGE_SELF, &after);
    QVERIFY(after.ru_maxrss - before.ru_maxrss < 16 << 10);
  }

  void failedSaving_data() {
    QTest::addColumn<QString>("name");
    for (const char* name : {"x.pdf", "x.xlsx", "x.docx"}) QTest::newRow(name) << name;
  }
  void failedSaving() {
    QFETCH(QString, name);
    const auto save = [&](const QString& path) {
      if (name.endsWith("pdf"))
        document_.savePdf(path);
      else if (name.endsWith("xlsx"))
        document_.saveXlsx(path);
      else
        document_.saveDocx(path);
    };
    const auto failure = [&](const QString& path) {
      try {
        save(path);
      } catch (const std::runtime_error& error) {
        return QString::fromUtf8(error.what());
      }
      return QString();
    };
    QVERIFY(failure(folder_.filePath("nowhere/" + name)).endsWith("thư mục không tồn tại."));

    const QTemporaryDir folder;
    QFile old(folder.filePath(name));
    QVERIFY(old.open(QIODevice::WriteOnly) && old.write("cũ") > 0);
    old.close();
    // A disk that is full after the first kilobyte.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit small{1024, limit.rlim_max};
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const QString message = failure(old.fileName());
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, before);
    QVERIFY2(message.contains("ổ đĩa đầy"), qPrintable(message));
    diskFailure = EIO;
    const QString lost = failure(old.fileName());
    diskFailure = 0;
    QVERIFY2(lost.contains("Input/output error"), qPrintable(lost));
    QVERIFY(old.open(QIODevice::ReadOnly));
    QCOMPARE(QString::fromUtf8(old.readAll()), "cũ");
    QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList{name});

    // First the folder is closed to him, then only the file.
    const bool isRoot = geteuid() == 0;  // who may write everywhere
    for (const auto& [ofFolder, ofFile] : {std::pair(0x5555, 0x6666), {0x7777, 0x4444}}) {
      QVERIFY(old.setPermissions(QFile::Permissions(ofFile)));
      QVERIFY(QFile::setPermissions(folder.path(), QFile::Permissions(ofFolder)));
      QVERIFY(!isRoot || setresuid(65534, 65534, 0) == 0);
      const QString refused = failure(old.fileName());
      QVERIFY(!isRoot || setresuid(0, 0, 0) == 0);
      QVERIFY2(refused.endsWith("không có quyền ghi vào đây."), qPrintable(refused));
    }
  }

 private:
  const QTemporaryDir folder_;
  Document document_;
};

QTEST_MAIN(FilesTest)
#include "tst_files.moc"
