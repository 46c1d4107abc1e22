#include <QAction>
#include <QComboBox>
#include <QLibrary>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPrintEngine>
#include <QPrinter>
#include <QRadioButton>
#include <QtTest>

#include "classlist.h"
#include "report/preview.h"
#include "report/printing.h"
#include "tests/support/answers.h"

using namespace report;

namespace {

/// A printer with a border that it can't print on. It takes or refuses what it is told about its paper as
/// print servers and drivers do, and notes where the texts come out, in millimetres from the sheet's corner.
class Driver : public QPaintEngine, public QPrintEngine {
 public:
  explicit Driver(bool anySize) : QPaintEngine(AllFeatures), anySize_(anySize) {}

  QStringList jobs;
  QHash<PrintEnginePropertyKey, QVariant> settings{{PPK_SupportsMultipleCopies, true}};

  bool begin(QPaintDevice*) override {
    active_ = true;
    jobs << QString();
    return newPage();
  }
  bool end() override {
    if (settings.contains(PPK_PrinterName)) sendToServer();
    return !(active_ = false);
  }
  void updateState(const QPaintEngineState& state) override {
    if (state.state() & DirtyTransform) transform_ = state.transform();
  }
  void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
  void drawTextItem(const QPointF& place, const QTextItem& item) override {
    QPointF at = transform_.map(place) * 25.4 / kDots;
    if (layout_.mode() == QPageLayout::StandardMode) at += QPointF(kBorder, kBorder);
    jobs.last() += QString(" %1@%2,%3").arg(item.text()).arg(qRound(at.x())).arg(qRound(at.y()));
  }
  Type type() const override { return User; }

  bool newPage() override {
    const QSizeF sheet = layout_.fullRect(QPageLayout::Millimeter).size();
    jobs.last() += QString(" [%1x%2]").arg(qRound(sheet.width())).arg(qRound(sheet.height()));
    return true;
  }
  bool abort() override { return false; }
  int metric(QPaintDevice::PaintDeviceMetric what) const override {
    const QSize size = layout_.fullRectPixels(kDots).size();
    return what == QPaintDevice::PdmWidth    ? size.width()
           : what == QPaintDevice::PdmHeight ? size.height()
                                             : kDots;
  }
  QPrinter::PrinterState printerState() const override { return active_ ? QPrinter::Active : QPrinter::Idle; }
  void setProperty(PrintEnginePropertyKey key, const QVariant& value) override {
    if (key == PPK_FullPage)
      layout_.setMode(value.toBool() ? QPageLayout::FullPageMode : QPageLayout::StandardMode);
    else if (key == PPK_Orientation)
      layout_.setOrientation(QPageLayout::Orientation(value.toInt()));
    else if (key == PPK_QPageSize)
      layout_.setPageSize(value.value<QPageSize>());
    else if (key == PPK_QPageLayout && anySize_)  // others refuse a layout that ignores their border
      layout_ = value.value<QPageLayout>();
    else if (key != PPK_QPageLayout)
      settings[key] = value;
  }
  QVariant property(PrintEnginePropertyKey key) const override {
    if (key == PPK_QPageLayout) return QVariant::fromValue(layout_);
    if (key == PPK_FullPage) return layout_.mode() == QPageLayout::FullPageMode;
    return settings.value(key);
  }

 private:
  /// Which is gone. The toolkit doesn't look at the answer either.
  void sendToServer() const {
    using Print = int (*)(const char*, const char*, const char*, int, void*);
    const auto print = reinterpret_cast<Print>(QLibrary::resolve("cups", 2, "cupsPrintFile"));
    QVERIFY(print);
    print("office", "/dev/null", "", 0, nullptr);
  }

  static constexpr int kDots = 720, kBorder = 4;
  const bool anySize_;
  bool active_ = false;
  QTransform transform_;
  QPageLayout layout_{QPageSize(QPageSize::A4), QPageLayout::Portrait, {}};
};

class Printer : public QPrinter {
 public:
  explicit Printer(Driver& driver) { setEngines(&driver, &driver); }
};

/// A paper of some pages: a2, b2 ... for "2".
Document paper(const QString& name, int pages, bool wide) {
  Report report;
  report.page.landscape = wide;
  report.detail().newPage = NewPage::Before;  // as a book turns to its next year
  report.detail().add({.kind = Kind::Field, .width = 3000, .field = "name"});
  report.detail().height = 300;
  QList<Report::Record> records;
  for (int page = 0; page < pages; ++page) records << Report::Record{{"name", QChar('a' + page) + name}};
  report.setRecords(records);
  return report.run();
}

Document page(const QString& text, double width, double height) {
  Report report;
  report.page = {.paper = Paper::Custom, .width = width, .height = height, .left = 567, .top = 567};
  report.detail().add({.width = 3000, .text = text});
  report.detail().height = 300;
  return report.run();
}

}  // namespace

class PrintingTest : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { qputenv("CUPS_SERVER", "127.0.0.1:1"); }  // nobody answers there

  void aPageStandsWhereItIsDesigned_data() {
    QTest::addColumn<bool>("anySize");
    QTest::newRow("any size") << true;
    QTest::newRow("known sizes") << false;
  }
  void aPageStandsWhereItIsDesigned() {
    QFETCH(bool, anySize);
    Document document = page("a", 210, 297);
    document.append(page("b", 297, 210));
    document.append(page("c", 210, 148));
    Driver driver(anySize);
    Printer printer(driver);
    document.print(printer);
    QCOMPARE(driver.jobs, (QStringList{" [210x297] a@10,13 [297x210] b@10,13", " [210x148] c@10,13"}));
  }

  /// Drivers would turn the sheet so that the page begins at one end of it or the other.
  void aWidePageStandsUprightInTheCornerOfALargerSheet() {
    const Supply supply{.sheets = {QPageSize(QPageSize::A4)}};
    Document document = page("a", 250, 190);
    document.append(page("b", 297, 210));
    Driver driver(false);
    Printer printer(driver);
    report::print(document, printer, supply);
    QCOMPARE(driver.jobs, QStringList{" [210x297] a@13,240 [297x210] b@10,13"});
  }

  void nobodysPaperIsOnTheBackOfAnothers_data() {
    using enum QPrinter::DuplexMode;
    QTest::addColumn<QList<int>>("papers");  // their pages
    QTest::addColumn<bool>("wide");
    QTest::addColumn<bool>("reversed");
    QTest::addColumn<QPrinter::DuplexMode>("sides");
    QTest::addColumn<QString>("printed");
    QTest::newRow("certificates") << QList{1, 1, 1} << false << false << DuplexNone << "/a1/a2/a3";
    QTest::newRow("reversed") << QList{1, 1, 1} << false << true << DuplexNone << "/a3/a2/a1";
    QTest::newRow("books") << QList{3, 1, 2} << false << false << DuplexLongSide << "/a1/b1/c1//a2//a3/b3";
    QTest::newRow("wide books") << QList{2, 1} << true << false << DuplexShortSide << "/a1/b1/a2";
    // Sheets come in the other order, not their sides.
    QTest::newRow("books, reversed") << QList{3, 1} << false << true << DuplexLongSide << "/a2//c1//a1/b1";
  }
  void nobodysPaperIsOnTheBackOfAnothers() {
    QFETCH(QList<int>, papers);
    QFETCH(bool, wide);
    QFETCH(bool, reversed);
    Document document;
    for (int number = 0; number < papers.size(); ++number)
      document.append(paper(QString::number(number + 1), papers[number], wide));
    Driver driver(false);
    Printer printer(driver);
    printer.setDuplex(QPrinter::DuplexLongSide);
    if (reversed) printer.setPageOrder(QPrinter::LastPageFirst);
    document.print(printer);
    QTEST(printer.duplex(), "sides");
    static const QRegularExpression sheet(R"( \[\w+\])"), place(R"(@\d+,\d+| )");
    QTEST(driver.jobs.join('|').replace(sheet, "/").remove(place), "printed");
  }

  void aRefusedJobIsTold() {
    Driver driver(true);
    Printer printer(driver);
    driver.settings[QPrintEngine::PPK_PrinterName] = "Phòng đào tạo";
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, page("a", 210, 297).print(printer));
    driver.settings.remove(QPrintEngine::PPK_PrinterName);  // the answer is still that to the last job
    page("a", 210, 297).print(printer);
  }

  void sheets_data() {
    QTest::addColumn<QSizeF>("page");  // millimetres
    QTest::addColumn<bool>("anySize");
    QTest::addColumn<QString>("sheet");
    QTest::newRow("known") << QSizeF(210, 297) << false << "A4";
    QTest::newRow("known, though any would do") << QSizeF(148, 210) << true << "A5";
    QTest::newRow("next larger") << QSizeF(141, 194) << false << "A5";
    QTest::newRow("higher than the next") << QSizeF(141, 250) << false << "A4";
    QTest::newRow("its own") << QSizeF(141, 194) << true << "Custom.400x550";
    QTest::newRow("too large") << QSizeF(297, 420) << false << "";
    QTest::newRow("too large for any") << QSizeF(297, 420) << true << "";
  }
  void sheets() {
    QFETCH(QSizeF, page);
    QFETCH(bool, anySize);
    Supply supply{.sheets = {QPageSize(QSize(595, 842), "A4, borderless"), QPageSize(QPageSize::A4),
                             QPageSize(QPageSize::Letter), QPageSize(QPageSize::A5)}};
    if (anySize) supply.smallest = {200, 200}, supply.largest = {612, 1008};
    QTEST(sheetFor(page * 72 / 25.4, supply).key(), "sheet");
  }

  void theChosenPagesInTheChosenOrder_data() {
    QTest::addColumn<QString>("pages");
    QTest::addColumn<int>("side");
    QTest::addColumn<bool>("reversed");
    QTest::addColumn<QString>("printed");
    QTest::newRow("all") << "" << 0 << false << "1 2 3 4 5";
    QTest::newRow("reversed") << "" << 0 << true << "5 4 3 2 1";
    QTest::newRow("single") << "1,3,5" << 0 << false << "1 3 5";
    QTest::newRow("single, reversed") << "1, 4-5" << 0 << true << "5 4 1";
    QTest::newRow("even") << "" << 2 << false << "2 4";
    QTest::newRow("odd of some") << "2-4" << 1 << false << "3";
    QTest::newRow("beyond the last") << "7" << 0 << false << "";
    QTest::newRow("no numbers") << "a" << 0 << false << "";
  }
  void theChosenPagesInTheChosenOrder() {
    QFETCH(QString, pages);
    QFETCH(int, side);
    QFETCH(bool, reversed);
    QFETCH(QString, printed);
    Document document = page("1", 210, 297);
    for (const char* number : {"2", "3", "4", "5"}) document.append(page(number, 210, 297));
    Preview window;
    window.setDocument(document);

    const QTemporaryDir folder;
    const QString path = folder.filePath("printed.pdf");
    Answers answers;
    if (printed.isEmpty()) answers.expectError("Báo cáo có 5 trang");
    answers.giveDialog([&](QDialog& dialog) {
      dialog.show();
      auto* printers = dialog.findChild<QComboBox*>("printers");
      printers->setCurrentIndex(printers->count() - 1);  // the file
      dialog.findChild<QLineEdit*>("filename")->setText(path);
      dialog.findChild<QRadioButton*>(pages.isEmpty() ? "printAll" : "pagesRadioButton")->setChecked(true);
      dialog.findChild<QLineEdit*>("pagesLineEdit")->setText(pages);
      dialog.findChild<QComboBox*>("pageSetCombo")->setCurrentIndex(side);
      dialog.findChild<QAbstractButton*>("reverse")->setChecked(reversed);
      dialog.accept();
      return dialog.result() == QDialog::Accepted;
    });
    for (QAction* action : window.findChildren<QAction*>())
      if (action->text() == "In...") action->trigger();
    QProcess reader;
    reader.start("pdftotext", {path, "-"});
    reader.waitForFinished();
    QCOMPARE(QString(reader.readAllStandardOutput()).simplified(), printed);
  }
};

QTEST_MAIN(PrintingTest)
#include "tst_printing.moc"
