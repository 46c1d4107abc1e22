#include <QtTest>

#include "rules/grades/book/marks.h"
#include "rules/grades/formulas/markrow.h"

using namespace grades;

namespace {

/// Tests, one exam with two retakes, the two averages and the final mark.
FormulaSet usualSet(const QString& firstAverage = "[KD98]*0.4+[KD01]*0.6", const QString& final = "[KD99]") {
  return {{{"KD01", "", "0.0", 1},
           {"KD02", "", "0.0", 2},
           {"KD03", "", "0.0", 3},
           {"KD97", "[KD98]*0.4+[KD02]*0.6", "0.0", 97},
           {"KD98", "", "0.0", 98},
           {"KD99", firstAverage, "0.0", 99},
           {"KD00", final, "0.0", 100}}};
}

/// What is left of the marks when everything is computed anew.
Marks recomputed(const FormulaSet& set, Marks marks, QHash<QString, QString>* failures = nullptr) {
  RowFormulas(set).recompute(marks, kPass, failures);
  return marks;
}

QString shown(const Marks& marks, const QString& component) {
  const auto mark = markOf(marks, component);
  return mark ? QString::number(*mark) : "-";
}

}  // namespace

class TestFormula : public QObject {
  Q_OBJECT
 private slots:
  void expressions_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("value");
    // clang-format off
    QTest::newRow("weights")                << "[KD01]*0.4+[KD02]*0.6"  << "4.8";
    QTest::newRow("tabs, repeated operand") << "([DIEM1] +\t[DIEM1])*2" << "24";
    QTest::newRow("empty")                  << " \t"                    << "0";
    QTest::newRow("decimal comma")          << "[KD01]*0,4"             << "không hợp lệ ở \",\": [KD01]*0,4";
    QTest::newRow("open reference")         << "[KD01]*[KD02"           << "không hợp lệ ở \"[KD02\": [KD01]*[KD02";
    QTest::newRow("not an expression")      << "[KD01]+*2"              << "không hợp lệ ở \"*\": [KD01]+*2";
    QTest::newRow("no operator")            << "[KD01][KD02]"           << "không hợp lệ ở \"[KD02]\": [KD01][KD02]";
    QTest::newRow("no end")                 << "[KD01]+"                << "không hợp lệ: [KD01]+";
    QTest::newRow("unknown word")           << "r*2"                    << "không hợp lệ ở \"r\": r*2";
    QTest::newRow("endless")                << QString("1+").repeated(20000) + "1" << "không hợp lệ ở \"" + QString("1+").repeated(12);
    QTest::newRow("division by zero")       << "1/([KD01]-[KD03])"      << "không có giá trị: 1/([KD01]-[KD03])";
    // clang-format on
  }
  void expressions() {
    QFETCH(QString, text);
    QString value;
    try {
      const Formula formula(text);
      value = QString::number(formula.value([](const QString& name) { return name == "KD02" ? 4 : 6; }));
    } catch (const FormulaError& error) {
      value = error.message().mid(QString("Công thức ").size()).left(40);
    }
    QTEST(value, "value");
  }

  void computedMarks_data() {
    QTest::addColumn<Marks>("marks");
    QTest::addColumn<QStringList>("computed");  // 98, 97, 99, 100
    // The tests' mean is (6 + 2 x 8) / 3.
    QTest::newRow("first sitting") << Marks{{"KDZZ1", 6}, {"KD~~1", 8}, {"KD01", 6}}
                                   << QStringList{"7.3", "-", "6.5", "6.5"};
    QTest::newRow("better retake") << Marks{{"KDZZ1", 6}, {"KD~~1", 8}, {"KD01", 4}, {"KD02", 6}}
                                   << QStringList{"7.3", "6.5", "5.3", "6.5"};
    QTest::newRow("worse retake") << Marks{{"KDZZ1", 6}, {"KD~~1", 8}, {"KD01", 4}, {"KD02", 3}}
                                  << QStringList{"7.3", "4.7", "5.3", "5.3"};
    QTest::newRow("no tests") << Marks{{"KD01", 5}} << QStringList{"-", "-", "3", "3"};
    QTest::newRow("tests of 0 count")
        << Marks{{"KDZZ1", 0}, {"KDZZ2", 5}, {"KD01", 0}} << QStringList{"2.5", "-", "1", "1"};
    QTest::newRow("before the exam") << Marks{{"KDZZ1", 8}} << QStringList{"8", "-", "-", "-"};
    QTest::newRow("as it was stored before")
        << Marks{{"KDZZ1", 8}, {"KD99", 3.2}, {"KD00", 3.2}} << QStringList{"8", "-", "-", "-"};
    QTest::newRow("brought along") << Marks{{"KDZZ1", 8}, {"KD00", 7}} << QStringList{"8", "-", "-", "7"};
  }
  void computedMarks() {
    QFETCH(Marks, marks);
    QHash<QString, QString> failures;
    const Marks after = recomputed(usualSet(), marks, &failures);
    QStringList computed;
    for (const char* component : {"KD98", "KD97", "KD99", "KD00"}) computed += shown(after, component);
    QTEST(computed, "computed");
    QVERIFY(failures.isEmpty());
  }

  // "[KD99]*0.5" with a sum behind KD99 must halve the sum.
  void insertedFormulasKeepTogether() {
    const Marks marks =
        recomputed(usualSet("[KD98]+[KD01]", "[KD99]*0.5"), {{"KDZZ1", 8}, {"KD01", 2}, {"KD02", 6}});
    QCOMPARE(shown(marks, "KD00"), "7");
  }

  void smallLettersNameTheSame() {
    for (const char* final :
         {"[kd99]", "[kd98]*0.4+[kd01]*0.6", "[KD98]*0.4+[kd01]*0.3+[KD01]*0.3", "([KD99]+[kd99])/2"}) {
      const FormulaSet set = usualSet("[kd98]*0.4+[kd01]*0.6", final);
      QCOMPARE(shown(recomputed(set, {{"KDZZ1", 8}, {"KD01", 2}, {"KD02", 7}}), "KD00"), "7.4");
    }
  }

  // A third sitting that the formula doesn't know hides neither of the others.
  void unknownSitting() {
    FormulaSet set = usualSet();
    set.rows.removeIf([](const FormulaRow& row) { return row.component == "KD03"; });
    const Marks marks = recomputed(set, {{"KDZZ1", 5}, {"KD01", 4}, {"KD02", 6}, {"KD03", 9}});
    QCOMPARE(shown(marks, "KD00"), "5.6");
  }

  void failuresKeepTheMark_data() {
    QTest::addColumn<QString>("firstAverage");
    QTest::addColumn<bool>("refused");  // with all its components
    QTest::newRow("invalid") << "[KD98]*0,4" << true;
    QTest::newRow("division by zero") << "[KD98]/[KD03]" << false;
    QTest::newRow("needs itself") << "[KD00]*0.5" << true;
  }
  void failuresKeepTheMark() {
    QFETCH(QString, firstAverage);
    Marks marks{{"KDZZ1", 8}, {"KD01", 2}, {"KD99", 7.7}};
    QHash<QString, QString> failures;
    bool refused = false;
    try {
      marks = recomputed(usualSet(firstAverage), marks, &failures);
    } catch (const FormulaError&) {
      refused = true;
    }
    QTEST(refused, "refused");
    QCOMPARE(shown(marks, "KD99"), "7.7");
    QCOMPARE(failures.contains("KD99"), !refused);
  }

  // Only what is missing is added, and a final mark from before the retake gives way.
  void marksFromTheWeb_data() {
    QTest::addColumn<FormulaSet>("set");
    QTest::addColumn<QString>("stored");
    QTest::addColumn<QString>("read");  // "!" with a result that isn't stored
    const FormulaSet usual = usualSet(), tested{{{"KD98", "", "0.0", 98}, {"KD00", "[KD98]", "0.0", 100}}},
                     examined{
                         {{"KD01", "", "0.0", 1}, {"KD02", "", "0.0", 2}, {"KD00", "[KD01]", "0.0", 100}}};
    FormulaSet parted = usual;
    parted.rows[1].text = "[KD12]";
    parted.rows.append({"KD12", "", "0.0", 1.1});
    const QString first = "KD00=3.6 KD01=2 KD98=6 KD99=3.6";
    // clang-format off
    QTest::newRow("worse retake")         << usual    << first + " KD02=1"                  << "KD00=3.6 KD01=2 KD02=1 KD97=3 KD98=6 KD99=3.6!";
    QTest::newRow("retake of a part")     << parted   << first + " KD12=7"                  << "KD00=6.6 KD01=2 KD02=7 KD12=7 KD97=6.6 KD98=6 KD99=3.6!";
    QTest::newRow("final mark by hand")   << usual    << "KD00=5 KD01=2 KD02=7 KD98=6"      << "KD00=5 KD01=2 KD02=7 KD97=6.6 KD98=6 KD99=3.6";
    QTest::newRow("formula had no averages") << usual << "KD00=3.6 KD01=2 KD02=7 KD98=6"    << "KD00=6.6 KD01=2 KD02=7 KD97=6.6 KD98=6 KD99=3.6!";
    QTest::newRow("and a third sitting")  << usual    << "KD00=3.6 KD01=2 KD02=4 KD03=7 KD98=6" << "KD00=6.6 KD01=2 KD02=4 KD03=7 KD97=4.8 KD98=6 KD99=3.6!";
    QTest::newRow("formula had other weights") << usual << "KD00=4 KD01=2 KD02=7 KD98=6 KD99=4" << "KD00=6.6 KD01=2 KD02=7 KD97=6.6 KD98=6 KD99=4!";
    QTest::newRow("and passed with them")   << usual  << "KD00=5 KD01=2 KD02=1 KD98=8 KD99=5" << "KD00=5 KD01=2 KD02=1 KD97=3.8 KD98=8 KD99=5";
    QTest::newRow("and a worse retake")     << usual  << "KD00=4 KD01=3 KD02=2 KD98=8 KD99=4" << "KD00=4 KD01=3 KD02=2 KD97=4.4 KD98=8 KD99=4!";
    QTest::newRow("and less than a pass")   << usualSet("[KD98]*0.4+[KD01]*0.6", "[KD99]*0.9") << "KD00=5 KD01=2 KD02=3.5 KD98=8 KD99=5" << "KD00=5 KD01=2 KD02=3.5 KD97=5.3 KD98=8 KD99=5";
    QTest::newRow("tests after a retake") << usual    << "KD00=3.6 KD01=4 KD02=6 KD97=3.6 KD99=2.4 KDZZ1=8" << "KD00=3.6 KD01=4 KD02=6 KD97=3.6 KD98=8 KD99=2.4 KDZZ1=8";
    QTest::newRow("formula had no tests") << usual    << "KD00=7 KD01=4 KD02=7"             << "KD00=7 KD01=4 KD02=7";
    QTest::newRow("the same on a sheet")  << usual    << "KD00=7 KD01=2 KD02=7 KD98=6 KD99=3.6" << "KD00=7 KD01=2 KD02=7 KD98=6 KD99=3.6";
    QTest::newRow("no exam")              << tested   << "KD98=7"                           << "KD00=7 KD98=7!";
    QTest::newRow("from a sheet")         << usual    << "KD00=8 KD01=7 KD98=6"             << "KD00=8 KD01=7 KD98=6";
    QTest::newRow("without other marks")  << examined << "KD00=7 KD01=7 KD02=2 KDZZ1=4"     << "KD00=7 KD01=7 KD02=2 KDZZ1=4";
    // clang-format on
  }
  void marksFromTheWeb() {
    QFETCH(FormulaSet, set);
    QFETCH(QString, stored);
    UnitMarks rows;
    for (const QString& mark : stored.split(' ')) {
      const QString column = mark.section('=', 0, 0);
      const FormulaRow* row = set.find(column);
      rows.push_back({.component = column,
                      .lan = row ? lanOf(row->weight) : kTestLan,
                      .value = mark.section('=', 1).toDouble()});
    }
    const bool judgedAnew = RowFormulas(set).complete(rows, kPass);
    QStringList read;
    for (const MarkRow& row : rows) read += row.component + '=' + QString::number(*row.value);
    read.sort();
    QTEST(read.join(' ') + (judgedAnew ? "!" : ""), "read");
  }

  // What equals an average beside it the formula has made, maybe of marks that were corrected since.
  void storedFinalMarks_data() {
    QTest::addColumn<QString>("stored");
    QTest::addColumn<QString>("final");  // computed anew by the sheet, and with marks from the web
    // clang-format off
    QTest::newRow("lifted by the board")        << "KD00=5 KD01=4 KD98=6 KD99=4.8"            << "4.8 5";
    QTest::newRow("and the exam corrected")     << "KD00=5 KD01=8 KD98=6 KD99=4.8"            << "7.2 7.2";
    QTest::newRow("and a retake taken back")    << "KD00=5 KD01=3 KD97=4.8 KD98=6 KD99=4.2"   << "4.2 4.2";
    QTest::newRow("without tests")              << "KD00=8 KD01=8 KD99=4.8"                   << "8 8";
    QTest::newRow("from an old book")           << "KD00=5.6 KD01=7"                          << "5.6 5.6";
    QTest::newRow("exam before the tests")      << "KD00=4.2 KD01=6 KD99=4.2"                 << "3.6 3.6";
    QTest::newRow("which are there now")        << "KD00=4.2 KD01=7 KD99=4.2 KDZZ1=8"         << "7.4 7.4";
    QTest::newRow("third sitting")              << "KD00=4.4 KD01=4 KD02=3 KD03=7 KD97=3.8 KD98=5 KD99=4.4" << "6.2 6.2";
    QTest::newRow("lifted after the retake")    << "KD00=5 KD01=4 KD02=4.5 KD97=4.7 KD98=5 KD99=4.4"        << "4.7 5";
    QTest::newRow("brought along, beside a 0")  << "KD00=7 KD01=0 KDZZ1=5"                    << "7 7";
    QTest::newRow("after a retake elsewhere")   << "KD00=6 KD01=0 KD99=4.2 KDZZ1=5"           << "6 6";
    QTest::newRow("a 0 in place of a mark")     << "KD00=7.2 KD01=0 KD98=6 KD99=7.2 KDZZ1=6"  << "2.4 2.4";
    QTest::newRow("more than an exam gives")    << "KD00=8.2 KD01=8 KD99=8.2"                 << "8.2 8.2";
    QTest::newRow("failed, and studied again")  << "KD00=3 KD01=8 KDZZ1=6"                    << "7.2 7.2";
    // clang-format on
  }
  void storedFinalMarks() {
    QFETCH(QString, stored);
    QStringList finals;
    for (const bool fromWeb : {false, true}) {
      Marks marks;
      for (const QString& mark : stored.split(' '))
        marks[mark.section('=', 0, 0)] = mark.section('=', 1).toDouble();
      RowFormulas(usualSet()).recomputeStored(marks, kPass, nullptr, fromWeb);
      finals += shown(marks, "KD00");
    }
    QTEST(finals.join(' '), "final");
  }

  // The mean of the tests is stored with what the formula makes of them.
  void marksWithoutMeanWereBroughtAlong() {
    Marks brought{{"KDZZ1", 5}, {"KD99", 5.5}, {"KD00", 5.5}};
    QVERIFY(!RowFormulas(usualSet()).leaveOutTakenBack(brought));
    brought["KD98"] = 5;
    QVERIFY(RowFormulas(usualSet()).leaveOutTakenBack(brought));

    FormulaSet set = usualSet({}, "[KD98]*0.4+[KD01]*0.6");  // keeps no averages
    set.rows.removeIf([](const FormulaRow& row) { return row.weight == 97 || row.weight == 99; });
    Marks absent{{"KDZZ1", 5}, {"KD98", 5}, {"KD01", 0}, {"KD00", 6.8}}, exempt = absent;
    exempt.remove("KD98");
    for (Marks* marks : {&absent, &exempt}) RowFormulas(set).recomputeStored(*marks, kPass, nullptr, true);
    QCOMPARE(shown(absent, "KD00") + ' ' + shown(exempt, "KD00"), "2 6.8");
  }

  // Where parts make the sitting, two zeros are a result.
  void computedSittings() {
    const FormulaSet set{
        {{"KD04", "", "0.0", 0.1}, {"KD01", "[KD04]*1", "0.0", 1}, {"KD00", "[KD01]", "0.0", 100}}};
    QCOMPARE(shown(recomputed(set, {{"KD04", 0}}), "KD01"), "0");
    QCOMPARE(shown(recomputed(set, {{"KD04", 7}}), "KD00"), "7");
  }
};

QTEST_GUILESS_MAIN(TestFormula)
#include "tst_formula.moc"
