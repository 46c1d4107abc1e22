#include <QAction>
#include <QComboBox>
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

  bool begin(QPaintDevice*) override {
    active_ = true;
    jobs << QString();
    return newPage();
  }
  bool end() override { return !(active_ = false); }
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
  }
  QVariant property(PrintEnginePropertyKey key) const override {
    if (key == PPK_QPageLayout) return QVariant::fromValue(layout_);
    if (key == PPK_FullPage) return layout_.mode() == QPageLayout::FullPageMode;
    return key == PPK_SupportsMultipleCopies ? true : QVariant();
  }

 private:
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
