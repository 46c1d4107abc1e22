#include <QtTest>

#include "oneclass.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/graduation.h"
#include "rules/grades/standing/regulation22.h"

using namespace grades;

namespace {

/// Two graduation components of weight 1 with their sittings; an empty list stands for "no mark".
OneClass exam(const QString& levelAndMode, const QList<double>& first, const QList<double>& second,
              bool newRegulation = false) {
  OneClass c(levelAndMode, newRegulation);
  return c.graduation("1", 1, first).graduation("2", 1, second);
}

}  // namespace

class TestGraduation : public QObject {
  Q_OBJECT
 private slots:
  void passing_data() {
    QTest::addColumn<QList<double>>("first");
    QTest::addColumn<QList<double>>("second");
    QTest::addColumn<bool>("passed");
    QTest::newRow("one mark between 4.5 and 5") << QList<double>{6} << QList<double>{4.6} << true;
    QTest::newRow("two of them") << QList<double>{4.9} << QList<double>{4.9} << false;
    QTest::newRow("below 4.5") << QList<double>{10} << QList<double>{4.4} << false;
    QTest::newRow("made good by a third sitting") << QList<double>{8} << QList<double>{3, 4, 5} << true;
    QTest::newRow("no mark") << QList<double>{8} << QList<double>{} << false;
  }
  void passing() {
    QFETCH(QList<double>, first);
    QFETCH(QList<double>, second);
    QTEST(KiemTraDatTN(exam("11", first, second).student), "passed");
  }

  void exemptComponent() {
    OneClass c = exam("11", {8}, {});
    QVERIFY(TongTinChiNo(c.student) > 0);
    c.student.process["TN2"].withoutKind = true;
    QCOMPARE(TongTinChiNo(c.student), 0);
    QVERIFY(KiemTraDatTN(c.student));
    QVERIFY(CoMienThi(c.student, "2"));
  }

  // The component without weight counts with its last sitting, however the rows lie.
  void lastSittingDecides() {
    OneClass c("11");
    c.graduation("1", 0, {3, 4, 6});
    std::ranges::reverse(c.student.units["TN"]);
    QCOMPARE(GetDiemTotNghiep(c.student).mark, 6.0);
    QCOMPARE(GetDiemThiTN(c.student, "TN1", GraduationSitting::First).number(), 3.0);
  }

  // Regulations 2 and 6: discipline and failures lower good results, a retake caps them.
  void byShareAndRetake_data() {
    QTest::addColumn<QString>("levelAndMode");
    QTest::addColumn<double>("average");
    QTest::addColumn<bool>("disciplined");
    QTest::addColumn<bool>("retaken");
    QTest::addColumn<int>("code");
    QTest::newRow("plain") << "31" << 8.6 << false << false << 6;
    QTest::newRow("disciplined") << "31" << 8.6 << true << false << 5;
    QTest::newRow("disciplined, 7") << "31" << 7.0 << true << false << 4;
    QTest::newRow("disciplined, 7, level 36") << "36" << 7.0 << true << false << 5;
    QTest::newRow("disciplined, 8, level 36") << "36" << 8.0 << true << false << 5;
    QTest::newRow("retaken") << "31" << 8.6 << false << true << 3;
    QTest::newRow("retaken, level 36") << "36" << 8.6 << false << true << 5;
    QTest::newRow("below 5") << "31" << 4.9 << false << false << 0;
  }
  void byShareAndRetake() {
    QFETCH(QString, levelAndMode);
    QFETCH(double, average);
    QFETCH(bool, disciplined);
    QFETCH(bool, retaken);
    OneClass c = exam(levelAndMode, {8}, {8});
    c.finals({8});
    c.discipline(1, disciplined ? "KL01" : "KL00");  // a reprimand lowers nothing
    if (retaken) c.student.units["TN"].push_back({.component = "9999", .lan = Lan::Final, .value = 8});
    QTEST(int(XepLoaiTotNghiep(c.student, average, 0).code), "code");
    QCOMPARE(int(XepLoaiTotNghiep(c.student, average, 1).code), 0);
    QCOMPARE(XepLoaiTotNghiepTN(c.student, 9.1), retaken ? Rank::Good : Rank::Excellent);
  }

  /// Earlier versions have stored it as one. Where marks tell of no later round, somebody has entered that.
  void aFirstExamInTheSecondRoundIsNoRetake() {
    OneClass c = exam("31", {8}, {});
    UnitMarks& marks = c.student.units["TN"];
    marks.push_back({.component = "9999", .lan = Lan::Final, .value = 8});
    QVERIFY(CoThiLaiTN(c.student));
    marks.push_back({.component = "T22", .value = 8});
    QVERIFY(!CoThiLaiTN(c.student));
    marks.push_back({.component = "TN2", .value = 4});
    QVERIFY(CoThiLaiTN(c.student));
  }

  void newRegulation_data() {
    QTest::addColumn<double>("average");
    QTest::addColumn<QList<double>>("first");
    QTest::addColumn<QList<double>>("second");
    QTest::addColumn<double>("retakenCredits");
    QTest::addColumn<int>("code");
    QTest::addColumn<QString>("note");
    const QList<double> once{8}, twice{4, 8};
    QTest::newRow("9.2") << 9.2 << once << once << 0.0 << 7 << "";
    QTest::newRow("9.2 with retakes")
        << 9.2 << once << once << 4.0 << 6 << "Hạ bậc xếp loại do Số tín chỉ nợ: 4";
    QTest::newRow("8.4 with retakes")
        << 8.4 << once << once << 4.0 << 5 << "Hạ bậc xếp loại do Số tín chỉ thi lại: 4";
    QTest::newRow("7.4 with retakes") << 7.4 << once << once << 4.0 << 5 << "";
    QTest::newRow("one component sat twice")
        << 9.2 << twice << once << 0.0 << 5 << "Hạ bậc xếp loại do thi lại tốt nghiệp";
    QTest::newRow("7.4, one component sat twice") << 7.4 << twice << once << 0.0 << 5 << "";
    QTest::newRow("both sat twice") << 9.2 << twice << twice << 0.0 << 4
                                    << "Hạ bậc xếp loại do thi lại tốt nghiệp";
    QTest::newRow("five sittings in all")
        << 9.2 << QList<double>{3, 4, 8} << twice << 0.0 << 3 << "Hạ bậc xếp loại do thi lại tốt nghiệp";
    QTest::newRow("a component failed") << 9.2 << once << QList<double>{4} << 0.0 << 0 << "";
  }
  void newRegulation() {
    QFETCH(double, average);
    QFETCH(QList<double>, first);
    QFETCH(QList<double>, second);
    QFETCH(double, retakenCredits);
    const OneClass c = exam("33", first, second, true);
    const Classification result = XepLoaiTN(c.student, average, 0, true, retakenCredits);
    QTEST(int(result.code), "code");
    QTEST(result.note, "note");
    QCOMPARE(int(XepLoaiTN(c.student, average, 2, true, 2).code), 9);
    QCOMPARE(int(XepLoaiTN(c.student, average).code), int(average) - 2);
  }

  void aReprimandIsNoReason() {
    OneClass c = exam("33", {8}, {8}, true);
    c.discipline(1, "KL01").discipline(2, "KL00");
    QCOMPARE(XepLoaiTN(c.student, 8.4, 0, true).note, "Hạ bậc xếp loại do bị kỷ luật: Cảnh cáo");
  }

  /// Until then there is neither mark nor class.
  void everySubjectIsMarkedExemptOrReplaced_data() {
    QTest::addColumn<QString>("levelAndMode");
    for (const char* pair : {"21", "31", "32", "33", "36", "37"}) QTest::newRow(pair) << pair;
  }
  void everySubjectIsMarkedExemptOrReplaced() {
    QFETCH(QString, levelAndMode);
    const auto result = [&](bool exempt, const QList<double>& topic, bool open = false,
                            double conditional = 5) {
      OneClass c = exam(levelAndMode, {8}, {});
      c.finals({8}).graduation("3", 1, topic, true);
      c.add({{Lan::Final, conditional}}, {.conditional = true});
      c.student.process["TN2"].withoutKind = exempt;
      c.student.units["TN"].push_back({.lan = Lan::Final, .value = 8});
      if (open) c.plan->open += c.plan->plan[0].course.code;
      const GraduationResult graduation = graduationOf(c.student);
      return graduation.mark   ? QString::number(*graduation.mark) + graduation.rank.name
             : graduation.exam ? "exam " + QString::number(*graduation.exam)
                               : "waits";
    };
    QCOMPARE(result(false, {}), "waits");
    QCOMPARE(result(true, {}), "8Giỏi");
    QCOMPARE(result(false, {8}), "8Giỏi");
    QCOMPARE(result(false, {8}, true), "exam 8");  // before the last unit of the course
    // A conditional unit counts in no mark, but without it only regulation 7 lets anybody graduate.
    const QString without = result(true, {}, false, 4.9);
    QVERIFY2(without.startsWith("8Không") == (levelAndMode != "37"), qPrintable(without));
  }

  void averageWithComponents() {
    // Level 4: (7.0 x 60 + mean 7 x 2) / 62; other levels: (7.0 x 3 + 14) / 5.
    for (const QString levelAndMode : {"43", "33"}) {
      OneClass c = exam(levelAndMode, {8}, {6});
      c.add({{Lan::Final, 7}}, {.credits = 60});
      QCOMPARE(TinhDiemTBToanKhoaTN(c.student).value, 7.0);
    }
    OneClass c("33");
    c.add({{Lan::FirstAverage, 4}, {Lan::Final, 3}}, {.credits = 3})
        .add({{Lan::FirstAverage, 4}, {Lan::Final, 8}});
    c.graduation("1", 1, {4}).graduation("2", 1, {4}).graduation("3", 2, {9}, true);
    const GraduationAverage result = TinhDiemTBToanKhoaTN(c.student);
    QCOMPARE(result.failed, 1);  // the topic makes up for the exams, not for the course unit
    QCOMPARE(result.list, "M1(4);M2(4);");
    QCOMPARE(result.value, 6.2);  // (4.3 x 3 + 18) / 5
    // Of a unit from before the program there are the final mark and, after a retake, the first average.
    for (const double first : {4.2, 6.0}) {
      c.add({{Lan::FirstAverage, first}, {Lan::Final, 6}});
      c.student.units[c.lastUnit()].back().alone = true;
    }
    QCOMPARE(TinhDiemTBToanKhoaTN(c.student).list, "M1(4);M2(4);M3(4.2);");
  }

  void admission() {
    const auto text = [](const QList<double>& marks, int tests) {
      OneClass c("32");
      c.finals(marks);
      for (int i = 0; i < tests; ++i) c.add({{Lan::Final, 4.5}}, {.testOnly = true});
      return TextDuDieuKienThiTN(c.student);
    };
    QCOMPARE(text({5, 6}, 2), "Đủ điều kiện dự thi");
    QCOMPARE(text({5, 6}, 3), "Không đủ điều kiện");
    QCOMPARE(text({4.5, 6}, 0), "Đủ điều kiện dự thi");
    QCOMPARE(text({4.5, 6}, 1), "Không đủ điều kiện");
    QCOMPARE(text({3.9, 6}, 0), "Không đủ điều kiện");
    QCOMPARE(text({}, 0), "Không đủ điều kiện");
  }

  void regulation22Codes_data() {
    QTest::addColumn<double>("average");
    QTest::addColumn<double>("ratio");
    QTest::addColumn<int>("level");
    QTest::addColumn<int>("code");
    QTest::newRow("8.95 counts as 9") << 8.95 << 0.1 << 0 << 7;
    QTest::newRow("9, over a tenth to retake") << 9.0 << 0.11 << 0 << 6;
    QTest::newRow("8, disciplined") << 8.0 << 0.0 << 1 << 5;
    QTest::newRow("7 doesn't fall") << 7.0 << 0.5 << 1 << 5;
  }
  void regulation22Codes() {
    QFETCH(double, average);
    QFETCH(double, ratio);
    QFETCH(int, level);
    const OneClass c = exam("37", {8}, {8});
    QTEST(int(KiemTraThiLaiTN(c.student, average, ratio, level).code), "code");
    QCOMPARE(int(KiemTraThiLaiTN(c.student, average, ratio, level, true, 1).code), 0);
    const Rank capped = KiemTraThiLaiTN(exam("37", {4, 8}, {8}).student, average, ratio, level, true).code;
    QCOMPARE(capped, Rank::Good);
  }

  void regulation22Summary() {
    OneClass c("37");
    using Marks = QList<std::pair<int, double>>;
    const auto marks = [](double exam, double assessment, double first, double final) {
      return Marks{
          {Lan::First, exam}, {Lan::Assessment, assessment}, {Lan::FirstAverage, first}, {Lan::Final, final}};
    };
    c.add(marks(8, 8, 8, 8), {.credits = 3});
    c.add(marks(3.9, 9, 6, 6), {.credits = 2});                     // exam below its pass mark
    c.add(marks(4, 4, 4, 4), {.credits = 4});                       // failed
    c.add(marks(9, 9, 9, 4), {.credits = 9, .conditional = true});  // must be passed, counts nowhere
    c.finals({7});                                                  // brought along
    TongHop22 summary = TinhDiemTBToanKhoa22(c.student);
    QCOMPARE(summary.SoTC, 10.0);
    QCOMPARE(summary.finalAverage(), 5.9);
    QCOMPARE(summary.ThiLai, 6.0);
    QCOMPARE(summary.DSThiLai, "101MĐ02-Môn 2(2); 101MĐ03-Môn 3(4); ");
    QCOMPARE(summary.NoTL, 6.0);
    QCOMPARE(summary.accumulatedAverage(), 7.8);
    QVERIFY(summary.TruotDieuKien);
    c.add({{Lan::First, 8}, {Lan::FirstAverage, 8}, {Lan::Final, 8}});
    QCOMPARE(TinhDiemTBToanKhoa22(c.student).NoTL, 6.0);  // passed by its exam alone
    c.student.units[c.lastUnit()].back().result = "Học lại";
    QCOMPARE(TinhDiemTBToanKhoa22(c.student).NoTL, 7.0);  // for lack of tests
    c.student.units[c.lastUnit()].back().result.clear();
    c.major->options.cTBHS3 = true;
    TinhDiemTBHocKy22(c.student, summary, Period::upTo(1));
    QCOMPARE(summary.NoTL, 4.0);
  }

  void regulation22Substitutes() {
    OneClass c("37");
    c.add({{Lan::First, 3}, {Lan::Final, 3}}, {.credits = 2});
    const QString unit = c.lastUnit();
    c.major->substitutes[unit] = {unit, "2020002"};
    c.major->courses["2020002"].credits = 5;
    c.student.units["2020002"] = {{.component = "KD01", .lan = Lan::First, .value = 8},
                                  {.component = "KD100", .lan = Lan::Final, .value = 8}};
    const CountingUnit best = GetDiemMon22(c.student, c.plan->plan[0].course);
    QCOMPARE(best.code, "2020002");
    QCOMPARE(best.credits, 5.0);
    // A better first attempt counts only where the school lets first attempts take part.
    c.student.setAside["2020002"] = {{.component = "KD100", .lan = Lan::Final, .value = 9}};
    QVERIFY(!GetDiemMon22(c.student, c.plan->plan[0].course).aside);
    c.major->options.dvhthoclai = true;
    QVERIFY(GetDiemMon22(c.student, c.plan->plan[0].course).aside);
    QCOMPARE(TinhDiemTBToanKhoa22(c.student).HocLai, 1);
  }

  void regulation22Results_data() {
    QTest::addColumn<QString>("result");
    QTest::addColumn<bool>("withoutPassMarks");
    QTest::addColumn<double>("owed");
    QTest::newRow("passed") << "" << false << 0.0;
    QTest::newRow("exempt") << "Miễn" << false << 0.0;
    QTest::newRow("missed too much") << "Học lại (Vắng 30%)" << false << 2.0;
    QTest::newRow("which needs no pass marks") << "Học lại (Vắng 30%)" << true << 2.0;
    QTest::newRow("below a pass mark") << "Thi lại" << false << 2.0;
    QTest::newRow("which the school leaves aside") << "Thi lại" << true << 0.0;
  }
  void regulation22Results() {
    QFETCH(QString, result);
    QFETCH(bool, withoutPassMarks);
    OneClass c("37");
    c.major->options.cTBHS3 = withoutPassMarks;
    c.finals({9});
    const QString unit = c.lastUnit(), substitute = "2020002";
    c.plan->plan[0].course.credits = 2;
    c.student.units[unit].back().result = result;
    const TongHop22 summary = TinhDiemTBToanKhoa22(c.student);
    QTEST(summary.NoTL, "owed");
    QTEST(summary.SoNo, "owed");
    c.major->substitutes[unit] = {unit, substitute};
    c.student.units[substitute] = {{.component = "KD100", .lan = Lan::Final, .value = 6}};
    QCOMPARE(GetDiemMon22(c.student, c.plan->plan[0].course).code, summary.NoTL > 0 ? substitute : unit);
  }

  void regulation22Status_data() {
    QTest::addColumn<double>("average");
    QTest::addColumn<double>("accumulated");
    QTest::addColumn<double>("owed");
    QTest::addColumn<int>("level");
    QTest::addColumn<QString>("status");
    QTest::newRow("goes on") << 5.0 << 5.0 << 25.0 << 1 << "Học tiếp";
    QTest::newRow("26 credits") << 5.0 << 5.0 << 26.0 << 0 << "Điều chỉnh tiến độ";
    QTest::newRow("4.95 counts as 5") << 4.95 << 5.0 << 0.0 << 0 << "Học tiếp";
    QTest::newRow("4.94") << 8.0 << 4.94 << 0.0 << 0 << "Điều chỉnh tiến độ";
    QTest::newRow("below 4") << 3.9 << 8.0 << 0.0 << 0 << "Buộc thôi học";
    QTest::newRow("level 2") << 8.0 << 8.0 << 0.0 << 2 << "Điều chỉnh tiến độ (KL)";
    QTest::newRow("level 3") << 8.0 << 8.0 << 0.0 << 3 << "Buộc thôi học";
  }
  void regulation22Status() {
    QFETCH(double, average);
    QFETCH(double, accumulated);
    QFETCH(double, owed);
    QFETCH(int, level);
    QTEST(XetHocTiep22({}, average, accumulated, owed, level), "status");
  }

  // Which rule stores which result: level and mode decide.
  void storedResults_data() {
    QTest::addColumn<QString>("levelAndMode");
    QTest::addColumn<QStringList>("results");  // term, year, course
    QTest::newRow("11") << "11" << QStringList{"8.25 Giỏi", "8.25 Giỏi", "8.25 Giỏi"};
    QTest::newRow("23") << "23" << QStringList{"8.3 Giỏi", "8.3 Giỏi", "8.3 Giỏi"};
    QTest::newRow("31") << "31" << QStringList{"8.3 Khá", "8.3 Khá", "8.3 Khá"};  // half failed at first
    QTest::newRow("32") << "32" << QStringList{"8.3 Khá", "8.3 Khá", "8.3 Khá"};
    QTest::newRow("33") << "33" << QStringList{"8.3 Giỏi", "8.3 Giỏi", "8.3 Giỏi"};
    QTest::newRow("37") << "37" << QStringList{"8.3 Khá", "8.3 Khá", "8.3 Khá"};
    QTest::newRow("41") << "41" << QStringList{"8.3 Giỏi", "8.3 Giỏi", "8.3 Giỏi"};
    QTest::newRow("43") << "43" << QStringList{"8.3 Giỏi", "8.3 Giỏi", "8.3 Giỏi"};
  }
  void storedResults() {
    QFETCH(QString, levelAndMode);
    OneClass c(levelAndMode);
    for (const double final : {8.0, 8.5})
      c.add({{Lan::First, 6},
             {Lan::Assessment, 8},
             {Lan::FirstAverage, final == 8 ? 4.0 : 8.0},
             {Lan::Final, final}});
    QStringList results;
    for (const Period period : {Period::term(1), Period::year(1), Period::all()}) {
      const PeriodResult result = resultOf(c.student, period);
      results += result.average ? QString("%1 %2").arg(*result.average).arg(result.rank.name) : QString();
    }
    QTEST(results, "results");
  }
};

QTEST_GUILESS_MAIN(TestGraduation)
#include "tst_graduation.moc"
