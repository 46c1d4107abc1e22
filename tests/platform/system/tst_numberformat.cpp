#include <QtTest>

#include "system/amounts.h"

class TestNumberFormat : public QObject {
  Q_OBJECT
 private slots:
  void exactHalves_data() {
    QTest::addColumn<double>("value");
    QTest::addColumn<int>("decimals");
    QTest::addColumn<double>("up");
    QTest::addColumn<double>("even");
    const auto row = [](double value, int decimals, double up, double even) {
      QTest::addRow("%.17g to %d", value, decimals) << value << decimals << up << even;
    };
    row(7.95, 1, 8.0, 8.0);
    row(7.85, 1, 7.9, 7.8);
    row(1.005, 2, 1.01, 1.0);
    row(2.5, 0, 3, 2);
    row(-2.5, 0, -3, -2);
    row(6.4499, 1, 6.4, 6.4);
    row(6.449999999999999, 1, 6.5, 6.4);            // a mean that is 6.45 on paper
    row((8.1 + 8.2 + 8.3 + 8.4) / 4, 1, 8.3, 8.2);  // 8.25
    row(1250, -2, 1300, 1200);
    row(1234567890.5, 0, 1234567891, 1234567890);
  }
  void exactHalves() {
    QFETCH(double, value);
    QFETCH(int, decimals);
    QTEST(sys::roundHalfUp(value, decimals), "up");
    QTEST(sys::roundHalfEven(value, decimals), "even");
  }

  void formats_data() {
    QTest::addColumn<double>("value");
    QTest::addColumn<QString>("format");
    QTest::addColumn<QString>("text");
    const auto row = [](double value, const char* format, const char* text) {
      QTest::addRow("%g as %s", value, format) << value << QString(format) << QString(text);
    };
    row(7.95, "0.0", "8.0");
    row(7, "0.00", "7.00");
    row(0, "0", "0");
    row(-0.04, "0.0", "0.0");
    row(5, "00", "05");
    row(5.25, "0.##", "5.25");
    row(5, "0.##", "5");
    row(1500000, "### ### ###", "1 500 000");
    row(-12345678901, "### ### ###", "-12 345 678 901");
    row(999, "### ### ###", "999");
    row(0, "### ### ###", "");
    row(0, "### #00", "00");
    row(0.1 + 0.2, "", "0.3");
    row(1500000, "", "1500000");
    row(7.5, "", "7.5");
  }
  void formats() {
    QFETCH(double, value);
    QFETCH(QString, format);
    QTEST(sys::formatNumber(value, format), "text");
  }

  void typedNumbers_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<double>("value");  // NaN: refused
    const double refused = qQNaN();
    const auto row = [](const char* typed, double value) { QTest::newRow(typed) << QString(typed) << value; };
    row("7.5", 7.5);
    row("7,5", 7.5);
    row(" -3 ", -3);
    row("5.", 5);
    row(",5", 0.5);
    row("1 500 000", 1500000);
    row("1 500 000,5", 1500000.5);
    for (const char* wrong :
         {"", "-", ".", "1.500.000", "15 00", "1500 000", "1 50,5", "7a", "1e3", "nan", "0x10", "--1"})
      row(wrong, refused);
  }
  void typedNumbers() {
    QFETCH(QString, typed);
    QFETCH(double, value);
    const std::optional<double> read = sys::parseNumber(typed);
    QCOMPARE(read.has_value(), !qIsNaN(value));
    if (read) QCOMPARE(*read, value);
  }

  void typedAmounts_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<double>("value");
    const auto row = [](const char* typed, double value) { QTest::newRow(typed) << QString(typed) << value; };
    row("60.000", 60000);
    row("70,000 ", 70000);
    row("1.500.000", 1500000);
    row("60,000.50", 60000.5);
    row("60000", 60000);
    row("1 500 000", 1500000);
    row("12,5", 12.5);
  }
  void typedAmounts() {
    QFETCH(QString, typed);
    QTEST(sys::parseAmount(typed).value_or(-1), "value");
  }
};

QTEST_APPLESS_MAIN(TestNumberFormat)
#include "tst_numberformat.moc"
