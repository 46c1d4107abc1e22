#include <QtTest>

#include "oneclass.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/studystatus.h"

using namespace grades;

class TestAverages : public QObject {
  Q_OBJECT
 private slots:
  // Marks and credits as on paper; the halves are where binary numbers go wrong.
  void halves_data() {
    QTest::addColumn<QString>("levelAndMode");
    QTest::addColumn<QList<double>>("marks");
    QTest::addColumn<double>("term");
    QTest::addColumn<double>("course");
    QTest::newRow("6.25 goes up to one place") << "31" << QList<double>{6, 6.5} << 6.3 << 6.3;
    QTest::newRow("6.25 stays with two") << "21" << QList<double>{6, 6.5} << 6.25 << 6.25;
    QTest::newRow("7.95") << "31" << QList<double>{7.9, 8.0} << 8.0 << 8.0;
    QTest::newRow("a third") << "21" << QList<double>{7, 7, 8} << 7.33 << 7.33;
    QTest::newRow("mode 3 shows one") << "23" << QList<double>{6, 6.5} << 6.3 << 6.3;
    QTest::newRow("7.945 is rounded once")
        << "23" << QList<double>(11, 7.9) + QList<double>(9, 8.0) << 7.9 << 7.9;
    QTest::newRow("nothing planned") << "31" << QList<double>{} << 0.0 << 0.0;
  }
  void halves() {
    QFETCH(QString, levelAndMode);
    QFETCH(QList<double>, marks);
    OneClass c(levelAndMode);
    c.finals(marks);
    QTEST(TinhDiemTBHocKy(c.student, 1).value, "term");
    QTEST(TinhDiemTBToanKhoa(c.student).value, "course");
  }

  void oneDecimalWithFirstAttempts() {
    OneClass c("21");
    c.add({{Lan::FirstAverage, 4}, {Lan::Final, 6}}).add({{Lan::FirstAverage, 7}, {Lan::Final, 6.5}});
    const Average average = TinhDiemTBKy(c.student, Period::term(1));
    QCOMPARE(average.value, 6.3);
    QCOMPARE(average.failedUnits, 0);
    QCOMPARE(average.summary.text(), "01/02(50.0%) :: 101MĐ01-M1(4); ");
  }

  void periods() {
    OneClass c("31");
    for (int term = 1; term <= 5; ++term) c.finals({double(term + 3)}, term);
    const auto units = [&](Period period) { return TinhDiemTBKeHoach(c.student, period).units; };
    QCOMPARE(units(Period::term(3)), 1);
    QCOMPARE(units(Period::year(2)), 2);
    QCOMPARE(units(Period::before(3)), 2);
    QCOMPARE(units(Period::upTo(3)), 3);
    QCOMPARE(units(Period::upToYear(2)), 4);
    QCOMPARE(units(Period::year(0)), 5);
  }

  void whatCounts() {
    OneClass c("31");
    c.add({{Lan::Final, 8}}, {.credits = 3});
    c.add({{Lan::Final, 2}}, {.credits = 5, .conditional = true});
    c.add({{Lan::Final, 1}}, {.credits = 4});
    c.student.process[c.lastUnit()].state = Process::Exempt;
    c.add({{Lan::Final, 1}}, {.credits = 4, .generalCulture = true});
    c.major->options.btvh = true;
    c.add({{Lan::Final, 7}}, {.credits = 1});
    c.student.process[c.lastUnit()].restudied = true;
    c.student.setAside[c.lastUnit()] = {{.component = "KD100", .lan = Lan::Final, .value = 3}};

    const Average now = TinhDiemTBKeHoach(c.student, Period::all());
    QCOMPARE(now.credits, 4.0);
    QCOMPARE(now.value, 7.75);
    QVERIFY(now.conditionalFailed);
    const Average first =
        TinhDiemTBKeHoach(c.student, Period::all(), MarkKind::Final, Restudied::FirstAttempt);
    QCOMPARE(first.value, 6.75);
    QCOMPARE(first.failedList(), "M5(3)");
    c.student.takesGeneralCulture = true;
    QCOMPARE(TinhDiemTBKeHoach(c.student, Period::all()).credits, 8.0);
  }

  // From 100 credits on the numbers in the header have three digits.
  void failureSummary() {
    OneClass c("31");
    c.add({{Lan::FirstAverage, 4.5}, {Lan::Final, 6}}, {.credits = 5});
    c.add({{Lan::FirstAverage, 8}, {Lan::Final, 8}}, {.credits = 95});
    c.add({{Lan::FirstAverage, 7}, {Lan::Final, 7}}, {.credits = 20});
    c.student.process[c.lastUnit()].restudied = true;
    QCOMPARE(KiemTraTyLeNo(c.student, 10).summary.text(), "05/120(04.2%) :: 101MĐ01-M1(4.5); ");
    QVERIFY(!KiemTraTyLeNo(c.student, 10).exceeded);
    c.major->options.dvhthoclai = true;
    QCOMPARE(KiemTraTyLeNo(c.student, 10).summary.text(),
             "25/120(20.8%) :: 101MĐ01-M1(4.5); 101MĐ03-Môn 3(HL); ");
    QVERIFY(KiemTraTyLeNo(c.student, 10).exceeded);
  }

  void failedShareOfPeriod() {
    OneClass c("31");
    for (int i = 0; i < 10; ++i)
      c.add({{Lan::FirstAverage, i < 2 ? 4.0 : 8.0}}, {.credits = i < 2 ? 10.0 : 1.0});
    QVERIFY(!KiemTraTyLeNoKy(c.student, Period::all(), 20));  // 2 of 10 units
    QVERIFY(KiemTraTyLeNoKy(c.student, Period::all(), 10));   // 20 of 28 credits
    QVERIFY(KiemTraTyLeNoKy(c.student, Period::term(2), 20));
  }

  // Each student by what he has in the only unit.
  void openUnits_data() {
    QTest::addColumn<QString>("students");
    QTest::addColumn<bool>("open");
    QTest::newRow("half have sat") << "exam exam none none" << false;
    QTest::newRow("fewer have") << "exam none none none" << true;
    QTest::newRow("tests are no exam") << "tests tests tests" << true;
    QTest::newRow("who misses it has a mark") << "missed none" << false;
    QTest::newRow("a mark from elsewhere") << "brought none" << false;
    QTest::newRow("a substitute's") << "substitute none" << false;
    QTest::newRow("that of the first study") << "again none" << false;
    QTest::newRow("the exempt don't count") << "exam exempt exempt none" << false;
    QTest::newRow("nor who left before") << "exam left left none" << false;
    QTest::newRow("who is banned doesn't wait") << "exam banned banned none" << false;
    QTest::newRow("but others may") << "banned banned none" << true;
    QTest::newRow("all left") << "left left" << true;
  }
  void openUnits() {
    QFETCH(QString, students);
    QFETCH(bool, open);
    OneClass c("31");
    c.add({}, {.term = 2});
    const QString unit = c.lastUnit(), substitute = "1019999";
    c.major->courses[unit].formulaSet = c.major->courses[substitute].formulaSet = "KC01";
    c.major->formulas["KC01"].rows = {{"KD01", "", "0.0", Lan::First}};
    c.major->substitutes[unit] = {unit, substitute};
    const UnitMarks exam{{.component = "KD01", .lan = Lan::First, .value = 4}};
    const QHash<QString, UnitMarks> marks{{"exam", exam},
                                          {"missed", {{.component = "KD01", .lan = Lan::First, .value = 0}}},
                                          {"brought", {{.component = "KD10", .lan = Lan::Final, .value = 7}}},
                                          {"tests",
                                           {{.component = "KD98", .lan = Lan::Assessment, .value = 8},
                                            {.component = "KD10", .lan = Lan::Final, .value = 3.2}}}};
    std::vector<StudentMarks> wholeClass;
    for (const QString& has : students.split(' ')) {
      StudentMarks& student = wholeClass.emplace_back(c.student);
      student.units[has == "substitute" ? substitute : unit] = has == "substitute" ? exam : marks.value(has);
      if (has == "again") student.setAside[unit] = exam;
      if (has == "exempt") student.process[unit].state = Process::Exempt;
      if (has == "banned") student.process[unit].state = Process::Banned;
      student.archived = has == "left";
    }
    std::vector<const StudentMarks*> pointers;
    for (const StudentMarks& student : wholeClass) pointers.push_back(&student);
    c.plan->open = findOpenUnits(*c.plan, pointers);
    QCOMPARE(isOpen(c.student, Period::year(1)), open);
    QVERIFY(!isOpen(c.student, Period::term(1)));
    QCOMPARE(!resultOf(c.student, Period::term(2)).average, open);
  }

  /// A college that begins in the middle has its first year on paper only.
  void yearsThatWereNeverEnteredEndNobodysStudies() {
    OneClass c("31");
    c.add({}, {.credits = 20}).add({{Lan::Assessment, 8}, {Lan::Final, 7}});
    for (const PlannedUnit& planned : c.plan->plan) {
      c.plan->open += planned.course.code;
      c.major->courses[planned.course.code].formulaSet = "KC01";
    }
    c.major->formulas["KC01"].rows = {{"KD01", "", "0.0", Lan::First}};
    c.finals({6, 8, 2}, 3);
    QCOMPARE(TinhDiemTBTichLuy(c.student, Period::upToYear(2)).value, 5.75);  // of 7, 6, 8 and 2
    QCOMPARE(TinhDiemTBKeHoach(c.student, Period::year(1)).credits, 21);
    QCOMPARE(statusAfterYear(c.student, 2), "Học tiếp");
    c.plan->open.clear();
    QCOMPARE(statusAfterYear(c.student, 2), "Thôi học");
  }

  // A final mark alone serves as first sitting and first average; a computed zero is no sitting.
  void singleMarks() {
    OneClass c("31");
    c.finals({7.04});
    const QString unit = c.lastUnit();
    QCOMPARE(GetDiemMon(c.student, unit, MarkKind::FirstAverage).text(), "7.0");
    QVERIFY(GetDiemMon(c.student, unit, MarkKind::FirstSitting).fromFinal);
    QVERIFY(!GetDiemMon(c.student, unit, MarkKind::SecondSitting).value);
    const SittingMarks all = LayDiemMon22(c.student, unit);
    QVERIFY(all.finalOnly);
    QCOMPARE(all[Lan::Assessment], 7.04);

    c.add({{Lan::First, 0}, {Lan::Assessment, 6}, {Lan::Final, 3}});
    QCOMPARE(GetDiemMon(c.student, c.lastUnit(), MarkKind::FirstSitting).text(), "0.0");
    c.student.units[c.lastUnit()][0].computed = true;
    QCOMPARE(GetDiemMon(c.student, c.lastUnit(), MarkKind::FirstSitting).text(), "");
    // A formula without a first average.
    c.major->courses[c.lastUnit()].formulaSet = "KC01";
    c.major->formulas["KC01"].rows = {{"KD01", "", "0.0", Lan::First}};
    QCOMPARE(GetDiemMon(c.student, c.lastUnit(), MarkKind::FirstAverage).text(), "3.0");
    QCOMPARE(LayDiemMon22(c.student, c.lastUnit())[Lan::FirstAverage], 3.0);
    // Without tests the formula makes too little of one exam, but a retake tells.
    c.add({{Lan::First, 8}, {Lan::FirstAverage, 4.8}, {Lan::Final, 8}});
    const auto firstAverages = [&] {
      return QList{GetDiemMon(c.student, c.lastUnit(), MarkKind::FirstAverage).number(),
                   LayDiemMon22(c.student, c.lastUnit())[Lan::FirstAverage]};
    };
    QCOMPARE(firstAverages(), (QList{8.0, 8.0}));
    for (const int lan : {Lan::Second, Lan::Assessment}) {
      c.add({{Lan::First, 8}, {lan, 8}, {Lan::FirstAverage, 4.8}, {Lan::Final, 8}});
      QCOMPARE(firstAverages(), (QList{4.8, 4.8}));
    }
    QCOMPARE(GetDiemLonNhat("4/7"), 7.0);
    QCOMPARE(GetDiemLonNhat(""), 10.0);
  }

  void examBans() {
    OneClass c("33");
    const QString failed = "C.Thi-Điểm TBKT<5", missing = "C.Thi-Thiếu cột điểm";
    const auto ban = [&](const QList<std::pair<int, double>>& marks) {
      c.add(marks);
      return GetCamThiText(c.student, c.lastUnit());
    };
    QCOMPARE(ban({{Lan::Assessment, 7}}), "");
    QCOMPARE(ban({{Lan::Assessment, 4.9}, {Lan::First, 9}}), failed);
    QCOMPARE(ban({}), missing);
    QCOMPARE(ban({{Lan::Final, 3}}), "");                                         // brought along
    QCOMPARE(ban({{Lan::Assessment, 3}, {Lan::First, 4}, {Lan::Final, 5}}), "");  // the teacher passed him
    QCOMPARE(ban({{Lan::Assessment, 8}}), "");
    c.student.units[c.lastUnit()].push_back({.component = "CAMTHI", .lan = 0, .value = 1});
    QCOMPARE(GetCamThiText(c.student, c.lastUnit()), missing);

    QCOMPARE(ban({{Lan::First, 8}, {Lan::Final, 8}}), "");  // passed without
    c.student.units[c.lastUnit()].back().result = "Học lại";
    QCOMPARE(GetCamThiText(c.student, c.lastUnit()), missing);

    // A unit without tests lacks none, also when its exam is failed.
    QCOMPARE(ban({{Lan::First, 3}, {Lan::Final, 3}}), missing);
    c.major->courses[c.lastUnit()].formulaSet = "KC09";
    c.major->formulas["KC09"].rows = {{"KD01", "", "0.0", Lan::First}};
    QCOMPARE(GetCamThiText(c.student, c.lastUnit()), "");

    // Whoever studies it again is judged by his new tests.
    ban({{Lan::Assessment, 3}, {Lan::Final, 4}});
    c.student.process[c.lastUnit()].studiesAgain = true;
    c.student.setAside[c.lastUnit()] = {{.component = "KD98", .lan = Lan::Assessment, .value = 7}};
    QCOMPARE(GetCamThiText(c.student, c.lastUnit()), "");
  }
};

QTEST_GUILESS_MAIN(TestAverages)
#include "tst_averages.moc"
