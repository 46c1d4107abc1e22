#include <QtTest>

#include "oneclass.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/studystatus.h"

using namespace grades;

class TestClassification : public QObject {
  Q_OBJECT
 private slots:
  void bands_data() {
    QTest::addColumn<double>("average");
    QTest::addColumn<int>("code");
    for (const auto& [average, code] : QList<std::pair<double, int>>{{0, 0},
                                                                     {3.99, 1},
                                                                     {3.995, 2},
                                                                     {4, 2},
                                                                     {5, 3},
                                                                     {5.994, 3},
                                                                     {6, 4},
                                                                     {7, 5},
                                                                     {7.999, 6},
                                                                     {8, 6},
                                                                     {9, 7},
                                                                     {10, 7}})
      QTest::addRow("%g", average) << average << code;
  }
  void bands() {
    QFETCH(double, average);
    QTEST(int(XepLoaiHocLuc(OneClass("11").student, average).code), "code");
  }

  // Units failed at the first attempt, out of ten.
  void termRule_data() {
    QTest::addColumn<QString>("levelAndMode");
    QTest::addColumn<double>("average");
    QTest::addColumn<int>("failed");
    QTest::addColumn<int>("code");
    QTest::newRow("a fifth may fail") << "31" << 8.5 << 2 << 6;
    QTest::newRow("more lowers") << "31" << 8.5 << 3 << 5;
    QTest::newRow("7 falls to 4") << "31" << 7.0 << 3 << 4;
    QTest::newRow("below 7 nothing falls") << "31" << 6.9 << 3 << 4;
    QTest::newRow("level 4 ignores it") << "43" << 9.0 << 3 << 7;
    QTest::newRow("7.97 is shown as 8.0") << "31" << 7.97 << 0 << 6;
    QTest::newRow("or as it is") << "21" << 7.97 << 0 << 5;
  }
  void termRule() {
    QFETCH(QString, levelAndMode);
    QFETCH(double, average);
    QFETCH(int, failed);
    OneClass c(levelAndMode);
    for (int i = 0; i < 10; ++i) c.add({{Lan::FirstAverage, i < failed ? 4.0 : 9.0}});
    QTEST(int(XepLoaiHocLucKy(c.student, average, Period::term(1)).code), "code");
  }

  void yearRule_data() {
    QTest::addColumn<double>("average");
    QTest::addColumn<QList<double>>("finals");
    QTest::addColumn<int>("firstFailures");
    QTest::addColumn<int>("code");
    QTest::newRow("3.4") << 3.4 << QList<double>{1} << 0 << 1;
    QTest::newRow("3.45 counts as 3.5") << 3.45 << QList<double>{3} << 0 << 2;
    QTest::newRow("5 with a unit below 4") << 5.0 << QList<double>{3.9} << 0 << 2;
    QTest::newRow("6 with units from 5 on") << 6.0 << QList<double>{5} << 5 << 4;
    QTest::newRow("7 with a unit below 5") << 7.4 << QList<double>{4.8, 9} << 0 << 4;
    QTest::newRow("7 allows one first failure") << 7.4 << QList<double>{6, 9} << 1 << 5;
    QTest::newRow("but not two") << 7.4 << QList<double>{6, 9} << 2 << 4;
    QTest::newRow("8 allows none") << 8.2 << QList<double>{6, 9} << 1 << 5;
    QTest::newRow("9 asks for 7 everywhere") << 9.0 << QList<double>{6.9} << 0 << 6;
    QTest::newRow("lowered only once") << 9.0 << QList<double>{6.9} << 3 << 6;
  }
  void yearRule() {
    QFETCH(double, average);
    QFETCH(QList<double>, finals);
    QFETCH(int, firstFailures);
    OneClass c("32");
    for (const double mark : finals) c.add({{Lan::FirstAverage, 9}, {Lan::Final, mark}});
    for (int i = 0; i < firstFailures; ++i) c.add({{Lan::FirstAverage, 4}, {Lan::Final, 9}});
    QTEST(int(XepLoaiNamHoc(c.student, average, Period::year(1)).code), "code");
  }

  void graduationMode() {
    OneClass c("11");
    c.finals({9});
    c.graduation("1", 0, {4});
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8, true).code), 0);  // the component without weight must be passed
    c.student.process["TN1"].withoutKind = true;
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8, true).code), 6);
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8, true, 2).code), 0);
    c.discipline(1, "KL00");
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8, true).code), 6);
    c.discipline(1, "KL01");
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8, true).code), 5);
    QCOMPARE(int(XepLoaiHocLuc(c.student, 8).code), 6);
  }

  void aTwentiethOfTheCreditsMayFailAtFirst() {
    OneClass c("11");
    c.add({{Lan::FirstAverage, 9}, {Lan::Final, 9}}, {.credits = 19});
    c.add({{Lan::FirstAverage, 4}, {Lan::Final, 9}});
    QCOMPARE(int(XepLoaiHocLuc(c.student, 9, true).code), 7);
    c.add({{Lan::FirstAverage, 4}, {Lan::Final, 9}});
    QCOMPARE(int(XepLoaiHocLuc(c.student, 9, true).code), 6);
  }

  void theCourseIsRankedByItsAverage() {
    for (const auto& [course, average, code] : {std::tuple("33", 6.5, 4), {"33", 7.5, 5}, {"21", 7.69, 5}})
      QCOMPARE(int(resultOf(OneClass(course).finals({average}).student, Period::all()).code), code);
  }

  void names() {
    const Scale academic = OneClass("11").major->academic;
    const auto name = [&](int code, bool graduation = false) {
      return TenXepLoaiHocLuc(academic, Rank(code), graduation).name;
    };
    QCOMPARE(name(0), "Kém");
    QCOMPARE(name(2), "Yếu");
    QCOMPARE(name(5), "Khá");
    QCOMPARE(name(8), "");
    QCOMPARE(name(9), "Không");
    QCOMPARE(name(2, true), "Không đạt");
    QCOMPARE(name(10, true), "Không đủ điều kiện");
    QCOMPARE(TenXepLoaiHocLuc(academic, Rank::Excellent).nameE, "Excellent");
  }

  void continuing_data() {
    QTest::addColumn<int>("year");
    QTest::addColumn<QList<double>>("years");  // average of each school year, 10 credits each
    QTest::addColumn<double>("owed");          // credits of a further unit with 4
    QTest::addColumn<QString>("status");
    QTest::newRow("passes") << 1 << QList<double>{5} << 0.0 << "Học tiếp";
    QTest::newRow("25 credits may be owed") << 1 << QList<double>{10} << 25.0 << "Học tiếp";
    QTest::newRow("but not 26") << 1 << QList<double>{10} << 26.0 << "Ngừng học";
    QTest::newRow("below 3.5") << 1 << QList<double>{3.4} << 0.0 << "Thôi học";
    QTest::newRow("between") << 1 << QList<double>{3.5} << 0.0 << "Ngừng học";
    QTest::newRow("year 2 asks for 4 in all") << 2 << QList<double>{3.5, 4.4} << 0.0 << "Thôi học";
    QTest::newRow("year 4 asks for nothing in all") << 4 << QList<double>{3.5, 4, 4, 4} << 0.0 << "Ngừng học";
    QTest::newRow("year 5 asks for 4.8") << 5 << QList<double>{4.5, 4.5, 4.5, 4.5, 4.9} << 0.0 << "Thôi học";
  }
  void continuing() {
    QFETCH(int, year);
    QFETCH(QList<double>, years);
    QFETCH(double, owed);
    OneClass c("21");
    if (owed > 0) c.add({{Lan::Final, 4}}, {.credits = owed});
    for (int i = 0; i < years.size(); ++i)
      c.add({{Lan::Final, years[i]}}, {.credits = 10, .term = 2 * i + 1});
    QTEST(XetHocTiep(c.student, year), "status");
  }

  void statusWithConductAndDiscipline() {
    const auto status = [](OneClass&& c) { return XetTinhTrangHocTap(c.student, 1); };
    QCOMPARE(status(std::move(OneClass("33").finals({6}))), "Học tiếp");
    QCOMPARE(status(std::move(OneClass("33").finals({6}).discipline(1, "KL02"))), "Điều chỉnh tiến độ");
    QCOMPARE(status(std::move(OneClass("33").finals({6}).discipline(1, "KL01", true))), "Thôi học");
    QCOMPARE(status(std::move(OneClass("33", true).finals({6}).discipline(1, "KL01", true))), "Học tiếp");
    QCOMPARE(status(std::move(OneClass("33").finals({6}).conduct(1, 20).conduct(2, 29))), "Ngừng học 'RL'");
    QCOMPARE(status(std::move(OneClass("33").finals({6}).conduct(1, 0).conduct(2, 20))), "Học tiếp");
    QCOMPARE(status(std::move(OneClass("33").finals({3.9}))), "Thôi học");
    for (const auto& [owed, expected] : {std::pair(20, "Học tiếp"), {21, "Điều chỉnh tiến độ"}})
      QCOMPARE(status(std::move(OneClass("33")
                                    .add({{Lan::Final, 10}}, {.credits = 20})
                                    .add({{Lan::Final, 4}}, {.credits = double(owed)}))),
               expected);
    QCOMPARE(GetTinhTrangHocTap(6, 0, {}, 0), "Tiếp tục học năm thứ hai");  // without a conduct mark
  }

  void titles_data() {
    QTest::addColumn<int>("classification");
    QTest::addColumn<int>("conduct");
    QTest::addColumn<int>("title");
    QTest::newRow("7, 90") << 7 << 90 << 7;
    QTest::newRow("7, 89") << 7 << 89 << 6;
    QTest::newRow("7, 79") << 7 << 79 << 5;
    QTest::newRow("6, 95") << 6 << 95 << 6;
    QTest::newRow("5, 70") << 5 << 70 << 5;
    QTest::newRow("7, 69") << 7 << 69 << 8;
    QTest::newRow("4, 95") << 4 << 95 << 8;
  }
  void titles() {
    QFETCH(int, classification);
    QFETCH(int, conduct);
    const auto rank = Rank(classification);
    QTEST(int(XetDanhHieu(7, conduct, {"", ""}, rank)), "title");
    QCOMPARE(XetDanhHieu(6.9, conduct, {}, rank), Rank::NoTitle);
    QCOMPARE(XetDanhHieu(7, conduct, {"", "03 / 9"}, rank), Rank::NoTitle);
  }

  void titleOfYear() {
    OneClass c("31");
    c.add({{Lan::First, 8}, {Lan::FirstAverage, 8}, {Lan::Final, 8}}).conduct(1, 80).conduct(2, 81);
    QCOMPARE(XetDanhHieuNam(c.student, 1, Rank::VeryGood), Rank::VeryGood);
    OneClass again = c, disciplined = c;
    again.student.process[c.lastUnit()].restudied = true;
    again.student.setAside[c.lastUnit()] = {{.component = "KD99", .lan = Lan::FirstAverage, .value = 3}};
    disciplined.discipline(2, "KL00");
    for (const OneClass& one : {again, disciplined})
      QCOMPARE(XetDanhHieuNam(one.student, 1, Rank::VeryGood), Rank::Denied);
    c.add({{Lan::First, 4}, {Lan::FirstAverage, 7}, {Lan::Final, 8}});
    QCOMPARE(XetDanhHieuNam(c.student, 1, Rank::VeryGood), Rank::Denied);
  }

  void titleOfTerm() {
    const auto title = [](OneClass&& c, double average, double conduct, double further = 5,
                          bool failed = false) {
      c.add({{Lan::FirstAverage, 8}});
      return int(XetDanhHieuKy(c.student, Period::term(1), average, further, conduct, failed));
    };
    QCOMPARE(title(OneClass("31"), 9, 90), 7);
    QCOMPARE(title(OneClass("31"), 9, 80), 6);
    QCOMPARE(title(OneClass("31"), 6.95, 90), 8);
    QCOMPARE(title(OneClass("31"), 9, 90, 4.9), 8);
    QCOMPARE(title(OneClass("31"), 9, 90, 5, true), 8);
    QCOMPARE(title(std::move(OneClass("31").discipline(1, "KL01")), 9, 90), 8);
    QCOMPARE(title(std::move(OneClass("31").discipline(2, "KL01")), 9, 90), 7);
    // Half the units failed at first: only the term rule of the higher levels steps down.
    for (const auto& [levelAndMode, expected] : {std::pair("31", 5), std::pair("21", 6)})
      QCOMPARE(title(std::move(OneClass(levelAndMode).add({{Lan::FirstAverage, 4}})), 8, 90), expected);
  }

  void conductOfYearAndCourse() {
    OneClass c("31");
    c.major->secondTermWeight = 2;
    c.major->yearWeights = {{1, 1}, {2, 2}, {3, 1}};
    c.conduct(3, 80).conduct(4, 60);
    QCOMPARE(GetDiemRenLuyenNam(c.student, 2), 67);
    QCOMPARE(GetDiemRenLuyenKhoa(c.student), 67);
    QVERIFY(!GetDiemRenLuyenNam(c.student, 1));
    c.conduct(6, 90);  // a term without a mark takes nothing from the other
    QCOMPARE(GetDiemRenLuyenNam(c.student, 3), 90);
    QCOMPARE(GetDiemRenLuyenKhoa(c.student), 75);
    c.conduct(7, 100);
    QCOMPARE(GetDiemRenLuyenHK(c.student, 7), 100);
  }

  void conductRanks_data() {
    QTest::addColumn<bool>("newRegulation");
    QTest::addColumn<double>("mark");
    QTest::addColumn<int>("level");
    QTest::addColumn<int>("lowered");
    QTest::addColumn<QString>("name");
    QTest::addColumn<bool>("noted");
    QTest::newRow("new, expelled") << true << 75.0 << 4 << 49 << "Yếu" << false;
    QTest::newRow("new, disciplined") << true << 75.0 << 2 << 69 << "Yếu" << true;
    QTest::newRow("new, low already") << true << 65.0 << 2 << 65 << "Yếu" << false;
    QTest::newRow("old, disciplined") << false << 75.0 << 1 << 59 << "TB" << true;
    QTest::newRow("half goes up") << false << 79.5 << 0 << 80 << "Tốt" << false;
    QTest::newRow("below every rank") << false << 20.0 << 0 << 20 << " " << false;
  }
  void conductRanks() {
    QFETCH(bool, newRegulation);
    QFETCH(double, mark);
    QFETCH(int, level);
    OneClass c("31", newRegulation);
    const ConductRank rank = XepLoaiRenLuyen(c.student, mark, level);
    QTEST(rank.mark, "lowered");
    QTEST(rank.name, "name");
    QTEST(!rank.note.isEmpty(), "noted");
    c.major->options.habacrenluyen = false;
    QCOMPARE(XepLoaiRenLuyen(c.student, 75, 4).mark, 75);
    QCOMPARE(XepLoaiRenLuyen(c.student, {}, level).name, "");
  }

  void disciplineOfPeriod() {
    OneClass c("31");
    c.discipline(3, "KL02").discipline(4, "KL01", true);
    const DisciplineSummary year = GetKyLuat(c.student, Period::year(2), true);
    QCOMPARE(year.text, "Đình chỉ (Kỳ:3); Cảnh cáo (Kỳ:4)");
    QCOMPARE(year.level, 3);
    QCOMPARE(GetKyLuat(c.student, Period::all(), true).level, 2);
    QCOMPARE(GetKyLuat(c.student, Period::all(), true, DisciplineText::HeaviestOnly).text, "Đình chỉ");
    QCOMPARE(GetKyLuat(c.student, Period::year(1), true).text, "");
  }
};

QTEST_GUILESS_MAIN(TestClassification)
#include "tst_classification.moc"
