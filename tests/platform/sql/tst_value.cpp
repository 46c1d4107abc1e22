#include <QtTest>

#include "sql/value.h"

using sql::Value;

/// How windows and rules read what old data holds.
class TestValue : public QObject {
  Q_OBJECT

 private slots:
  void numbers() {
    const struct {
      Value value;
      const char* text;
      double number;
      qint64 integer;
    } cases[] = {
        {"12 tiết", "12 tiết", 12, 12},
        {" +7.95", " +7.95", 7.95, 7},
        {"-3,5", "-3,5", -3, -3},
        {"Vắng", "Vắng", 0, 0},
        {"12e", "12e", 12, 12},
        {"9007199254740993", "9007199254740993", 9007199254740992.0, 9007199254740993},
        {5'000'000.0, "5000000", 5'000'000, 5'000'000},
        {-0.0, "0", 0, 0},
        {0.1, "0.1", 0.1, 0},
        {1e300, nullptr, 1e300, 9'200'000'000'000'000'000},
        {nullptr, "", 0, 0},
        {true, "1", 1, 1},
    };
    for (const auto& [value, text, number, integer] : cases) {
      if (text) QCOMPARE(value.text(), text);
      QCOMPARE(value.number(), number);
      QCOMPARE(value.integer(), integer);
    }
  }

  void dates() {
    const QDate day(2024, 3, 5);
    const struct {
      const char* text;
      QDateTime expected;
    } cases[] = {
        {"2024-03-05", day.startOfDay()},
        {"2024-3-5", day.startOfDay()},
        {"20240305", day.startOfDay()},
        {"3/5/24", day.startOfDay()},
        {"03/05/2024 08:00", {day, QTime(8, 0)}},
        {"2024-03-05 08:00:30.25", {day, QTime(8, 0, 30, 250)}},
        {"2024-03-05T20:15:00", {day, QTime(20, 15)}},
        {"3/5/2024 12:05 AM", {day, QTime(0, 5)}},
        {"3/5/51", QDate(1951, 3, 5).startOfDay()},
        {"15/03/2024", {}},
        {"2024-02-30", {}},
        {"2024-03-05 25:00", {}},
        {"thứ hai", {}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) QVERIFY2(Value(text).dateTime() == expected, text);
    QCOMPARE(Value(day).text(), "2024-03-05");
    QCOMPARE(Value(QDateTime(day, QTime(8, 5))).text(), "2024-03-05 08:05:00");
    QVERIFY(Value(QDate()).isNull());
  }
};

QTEST_GUILESS_MAIN(TestValue)
#include "tst_value.moc"
