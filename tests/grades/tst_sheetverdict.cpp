#include <QtTest>

#include "rules/grades/entry/sheetverdict.h"

using namespace grades;

namespace {

const QStringList kConditions{"Tất cả", "Đủ điều kiện dự thi", "Không đủ điều kiện dự thi", "Cấm thi lần 1",
                              "Buộc Học lại"};
const QStringList kOutcomes{"Thi lại", "Học lại", "Đạt (Tích luỹ)"};

/// Columns: tests, assessment, first sitting, second sitting, first average, final mark.
const SheetLayout kSheet({{4, ""}, {98, "[C5]"}, {1, ""}, {2, ""}, {99, "[C6]*0.4+[C7]*0.6"}, {100, "[C9]"}});

SheetRow rowOf(const QStringList& cells, double theoryMissed = 0, double practiceMissed = 0) {
  SheetRow row{.cells = cells, .theoryMissed = theoryMissed, .practiceMissed = practiceMissed};
  for (const int lan : {1, 2, 98, 99, 100})
    if (const QString cell = cells.value(kSheet.place(lan)); !cell.isEmpty())
      row.stored.set(lan, cell.toDouble());
  return row;
}

}  // namespace

class TestSheetVerdict : public QObject {
  Q_OBJECT
 private slots:
  void byPeriods_data() {
    QTest::addColumn<QStringList>("cells");
    QTest::addColumn<QPointF>("missed");  // theory, practice
    QTest::addColumn<QString>("condition");
    QTest::addColumn<QString>("outcome");
    const QString eligible = kConditions[1], refused = kConditions[2];
    QTest::newRow("passes") << QStringList{"6", "6", "4", "", "5", "5"} << QPointF(6, 0) << eligible << "";
    QTest::newRow("exam below its mark")
        << QStringList{"6", "6", "3.5", "", "5", "5"} << QPointF() << eligible << "Thi lại";
    QTest::newRow("average below 5") << QStringList{"4", "4", "5", "", "4.6", "4.6"} << QPointF() << eligible
                                     << "Thi lại";
    QTest::newRow("average of two places")
        << QStringList{"5", "5", "4.9", "", "4.95", "4.95"} << QPointF() << eligible << "";
    QTest::newRow("retake passes") << QStringList{"6", "6", "3", "7", "4", "6.6"} << QPointF() << eligible
                                   << "";
    QTest::newRow("retake fails") << QStringList{"6", "6", "3", "3", "4", "4"} << QPointF() << eligible
                                  << "Học lại";
    QTest::newRow("weak assessment") << QStringList{"3", "3", "", "", "", "1"} << QPointF() << refused
                                     << "Học lại";
    QTest::newRow("no marks yet") << QStringList{"", "", "", "", "", "0"} << QPointF() << refused
                                  << "Bổ sung kiến thức";
    QTest::newRow("not sat yet") << QStringList{"6", "6", "", "", "2", "2"} << QPointF() << eligible
                                 << "Chưa thi lần 1";
    QTest::newRow("sat only the second time")
        << QStringList{"6", "6", "", "7", "2.4", "6.6"} << QPointF() << eligible << "";
    QTest::newRow("9 of 30 missed") << QStringList{"6", "6", "9", "", "8", "8"} << QPointF(9, 0) << refused
                                    << "Học lại (30%LT; )";
    QTest::newRow("practice allows none")
        << QStringList{"6", "6", "9", "", "8", "8"} << QPointF(0, 1) << refused << "Học lại (05%TH;)";
  }
  void byPeriods() {
    QFETCH(QStringList, cells);
    QFETCH(QPointF, missed);
    const SheetRules rules{.theoryPeriods = 30, .practicePeriods = 20, .pass = {4, 4}};
    const SheetVerdict verdict = GetKetQuaRow(kSheet, rowOf(cells, missed.x(), missed.y()), rules);
    QTEST(conditionText(verdict, kConditions), "condition");
    QTEST(outcomeText(verdict, kOutcomes), "outcome");
    if (verdict.outcomeText == "Chưa thi lần 1") QCOMPARE(verdict.clear, (QList<int>{4, 5}));
  }

  void bySum_data() {
    QTest::addColumn<QStringList>("cells");
    QTest::addColumn<double>("missed");
    QTest::addColumn<QString>("condition");
    QTest::addColumn<QString>("outcome");
    QTest::addColumn<QString>("tag");
    const QStringList good{"6", "6", "7", "", "6.6", "6.6"};
    QTest::newRow("passes") << good << 10.0 << kConditions[1] << ""
                            << "";
    QTest::newRow("banned") << good << 11.0 << kConditions[3] << "Thi lại (Vắng 22%)"
                            << "TL";
    QTest::newRow("banned, but passed the retake")
        << QStringList{"6", "6", "", "7", "", "6.6"} << 11.0 << kConditions[3] << ""
        << "TL";
    QTest::newRow("must study again") << good << 16.0 << kConditions[4] << "Học lại (Vắng 32%)"
                                      << "HL";
    QTest::newRow("weak assessment") << QStringList{"3", "3", "7", "", "5", "5"} << 0.0 << kConditions[3]
                                     << "Học lại"
                                     << "";
    QTest::newRow("retake must reach the exam's mark")
        << QStringList{"6", "6", "5", "3", "5", "6"} << 0.0 << kConditions[1] << "Học lại"
        << "";
  }
  void bySum() {
    QFETCH(QStringList, cells);
    QFETCH(double, missed);
    const SheetRules rules{.absences = {.examBan = 20, .restudy = 30, .bySum = true},
                           .theoryPeriods = 30,
                           .practicePeriods = 20,
                           .pass = {4, 4}};
    const SheetVerdict verdict = GetKetQuaRow(kSheet, rowOf(cells, missed), rules);
    QTEST(conditionText(verdict, kConditions), "condition");
    QTEST(outcomeText(verdict, kOutcomes), "outcome");
    QTEST(verdict.tag, "tag");
  }

  void groupAllowance() {  // a group may say how much of it can be missed; 0 stands for 70
    SheetRules rules{
        .absences = {.examBan = 20, .restudy = 30, .bySum = true}, .theoryPeriods = 100, .groupAllowance = 0};
    const SheetRow row = rowOf({"6", "6", "7", "", "6.6", "6.6"}, 15);
    QCOMPARE(GetKetQuaRow(kSheet, row, rules).outcomeText, "Thi lại (Vắng 21%)");
    rules.groupAllowance = 100;
    QCOMPARE(GetKetQuaRow(kSheet, row, rules).outcome, Outcome::Passed);
  }

  void withoutExam() {
    SheetRow row;
    SheetVerdict verdict;
    for (const auto& [mark, outcome] : {std::pair("4.9", "Học lại"), {"4.95", ""}, {"7", ""}}) {
      row = rowOf({"", "", "", "", "", mark});
      row.stored.finalOnly = true;
      verdict = GetKetQuaRow(kSheet, row, {});
      QVERIFY(verdict.carriedOver);
      QCOMPARE(conditionText(verdict, kConditions), "Điểm chuyển");
      QCOMPARE(outcomeText(verdict, kOutcomes), outcome);
    }
    row.exempt = true;
    verdict = GetKetQuaRow(kSheet, row, {});
    QCOMPARE(conditionText(verdict, kConditions), "Miễn");
    QCOMPARE(verdict.outcome, Outcome::Passed);
  }

  // There the final mark tells, however absences are judged.
  void withoutFirstAverage() {
    const SheetLayout layout({{98, ""}, {1, ""}, {100, ""}});
    SheetRow row{.cells = {"8", "9", "8.5"}};
    for (const auto& [lan, mark] : {std::pair(Lan::Assessment, 8.0), {Lan::First, 9}, {Lan::Final, 8.5}})
      row.stored.set(lan, mark);
    for (const bool bySum : {false, true})
      QCOMPARE(
          GetKetQuaRow(layout, row, {.absences = {.examBan = 20, .restudy = 30, .bySum = bySum}}).outcome,
          Outcome::Passed);
  }

  // A first sitting computed from parts that nobody entered is no sitting.
  void computedSitting() {
    const SheetLayout layout({{0.1, ""}, {0.2, ""}, {1, "[C5]*0.5+[C6]*0.5"}, {99, ""}, {100, ""}});
    const SheetRules rules{.absences = {.examBan = 20, .restudy = 30, .bySum = true}, .pass = {4, 4}};
    const auto judge = [&](const QStringList& cells) {
      return GetKetQuaRow(layout, {.cells = cells}, rules);
    };
    QCOMPARE(judge({"", "", "0.0", "0.0", "0.0"}).outcomeText, "Chưa thi lần 1");
    const SheetVerdict verdict = judge({"4", "8", "6.0", "6.0", "6.0"});
    QCOMPARE(verdict.failedComponents, 1);
    QCOMPARE(verdict.outcome, Outcome::Retake);

    // Nor do parts that nobody entered fail who has passed the whole exam.
    const SheetLayout ofParts({{0.1, ""},
                               {0.2, ""},
                               {1, "[C5]*0.5+[C6]*0.5"},
                               {1.1, ""},
                               {1.2, ""},
                               {2, "[C8]*0.5+[C9]*0.5"},
                               {99, ""},
                               {100, ""}});
    for (const auto& [cells, whole] : {std::pair(QStringList{"", "", "3", "", "", "7", "3", "7"}, true),
                                       {{"3", "2", "2.5", "", "", "7", "3", "7"}, true},
                                       {{"", "", "3", "9", "1", "5", "3", "5"}, false}})
      QCOMPARE(GetKetQuaRow(ofParts, {.cells = cells, .whole = whole}, rules).outcome,
               whole ? Outcome::Passed : Outcome::Restudy);
    const SheetLayout withRetake(
        {{0.1, ""}, {0.2, ""}, {1, "[C5]*0.5+[C6]*0.5"}, {2, ""}, {99, ""}, {100, ""}});
    QCOMPARE(GetKetQuaRow(withRetake, {.cells = {"", "", "3", "7", "3", "7"}, .whole = true}, rules).outcome,
             Outcome::Passed);
  }
};

QTEST_MAIN(TestSheetVerdict)
#include "tst_sheetverdict.moc"
