#include <QtTest>

#include "oneclass.h"
#include "rules/grades/results/transcriptrow.h"
#include "rules/grades/standing/rankstatistics.h"
#include "rules/grades/standing/regulation22.h"
#include "windows/shared/marks/transcriptgrid.h"

using namespace grades;

namespace {

QList<TranscriptColumn> columnsOf(const OneClass& c, bool withRestudy = false) {
  QList<TranscriptColumn> columns;
  int order = 0;
  for (const PlannedUnit& planned : c.plan->plan) {
    columns.append({planned.course.code, ++order, planned.course.credits, planned.course.generalCulture});
    if (withRestudy) columns.append({planned.course.code + "HL", 0, 0, false});
  }
  return columns;
}

/// The cells as "text colour", the colour by a short name.
QStringList shown(const TranscriptRow& row) {
  static const QHash<QRgb, QString> names{{0xff00ff00, "green"},     {0xfff09e9f, "pink"},
                                          {0xffff0000, "red"},       {0xffff00ff, "magenta"},
                                          {0xffff8080, "light red"}, {0xffff1180, "deep pink"}};
  QStringList cells;
  for (const TranscriptCell& cell : row.cells)
    cells += (cell.text + (cell.back.isValid() ? ' ' + names.value(cell.back.rgba(), "?") : QString()));
  return cells;
}

}  // namespace

class TestTranscriptRow : public QObject {
  Q_OBJECT
 private slots:
  void cellsAndTotals() {
    OneClass c("31");
    c.add({{Lan::First, 6}, {Lan::FirstAverage, 6.5}, {Lan::Final, 6.5}}, {.credits = 2});
    c.add({{Lan::First, 3}, {Lan::FirstAverage, 4}, {Lan::Final, 4}}, {.credits = 3});
    c.add({{Lan::First, 6}, {Lan::FirstAverage, 6}, {Lan::Final, 6}}, {.credits = 4});
    c.student.units[c.lastUnit()].back().result = "Học lại";
    c.add({});
    c.student.process[c.lastUnit()].state = Process::Exempt;
    c.add({});
    c.student.process[c.lastUnit()].state = Process::Deferred;
    c.add({{Lan::Final, 9}}, {.generalCulture = true});
    c.add({{Lan::Final, 8}}, {.credits = 1});
    c.student.process[c.lastUnit()].restudied = true;
    c.student.setAside[c.lastUnit()] = {{.component = "KD01", .lan = Lan::First, .value = 2}};

    const TranscriptRow row = GetDiemCaoNhat(c.student, columnsOf(c), {});
    QCOMPARE(shown(row),
             (QStringList{"6.5", "4.0 pink", "6.0 magenta", "M green", "C green", " ", "8.0 green"}));
    QVERIFY(row.deferred);
    QCOMPARE(row.credits, 10.0);
    QCOMPARE(row.sum, 57.0);
    QCOMPARE(row.failed, "7 / 02");
    QCOMPARE(row.failedFirstAverage, "3 / 01");
    QCOMPARE(row.failedFirstSitting, "4 / 02");
    QCOMPARE(row.restudied, "1(7)");
  }

  void retakesAndRestudy() {
    OneClass c("33");
    c.add({{Lan::First, 3},
           {Lan::Second, 7},
           {Lan::AfterRetake, 6.5},
           {Lan::FirstAverage, 4},
           {Lan::Final, 6.5}});
    c.add({{Lan::First, 8}, {Lan::FirstAverage, 8}, {Lan::Final, 8}});
    c.student.process[c.lastUnit()].restudied = true;
    c.student.setAside[c.lastUnit()] = {{.component = "KD99", .lan = Lan::FirstAverage, .value = 3}};
    c.add({{Lan::First, 5}, {Lan::FirstAverage, 4.6}, {Lan::Final, 5}});  // typed
    c.add({{Lan::First, 8}, {Lan::FirstAverage, 8}, {Lan::Final, 8}});
    c.student.process[c.lastUnit()].restudied = true;
    c.student.setAside[c.lastUnit()] = {{.component = "KD99", .lan = Lan::FirstAverage, .value = 5.2},
                                        {.component = "KD10", .lan = Lan::Final, .value = 4}};  // typed, too
    const TranscriptRow row = GetDiemCaoNhat(c.student, columnsOf(c, true), {.retakeDetail = true});
    QCOMPARE(shown(row), (QStringList{"4.0/6.5", "", "3.0 pink", "8.0", "5.0", "", "4.0 pink", "8.0"}));
    QVERIFY(row.twoMarks);
  }

  void wholeNumbersOfLowerLevels() {
    for (const auto& [course, passed] : {std::pair("21", "7"), {"23", "6.5"}}) {
      OneClass c(course);
      c.finals({6.5, 4.5}).add({});  // a missing mark counts as 0
      QCOMPARE(shown(GetDiemCaoNhat(c.student, columnsOf(c), {}, false)),
               (QStringList{passed, "4.5 pink", " pink"}));
    }
  }

  void regulation22() {
    OneClass c("37");
    c.add({{Lan::First, 7}, {Lan::Assessment, 8}, {Lan::FirstAverage, 7}, {Lan::Final, 7}});
    c.add({{Lan::First, 3}, {Lan::Assessment, 8}, {Lan::FirstAverage, 5}, {Lan::Final, 5}});
    c.add({{Lan::First, 3}, {Lan::Second, 8}, {Lan::Assessment, 8}, {Lan::FirstAverage, 4}, {Lan::Final, 8}});
    const QList<TranscriptColumn> columns = columnsOf(c);
    QCOMPARE(shown(TinhDiemTB(c.student, columns, Lan::Final, {})), (QStringList{"7.0", "5.0 red", "8.0"}));
    QCOMPARE(shown(TinhDiemTB(c.student, columns, Lan::Final, {.retakeDetail = true})),
             (QStringList{"7.0", "5.0 red", "4.0/8.0"}));
  }

  /// Of a unit studied again: the averages count the same.
  void regulation22ShowsTheStudyThatCounts() {
    OneClass c("37");
    c.major->options.dvhthoclai = c.major->options.cTBHS3 = true;
    const auto addStudies = [&](double again, const UnitMarks& first) {
      c.finals({again});
      c.student.process[c.lastUnit()].restudied = true;
      c.student.setAside[c.lastUnit()] = first;
    };
    addStudies(6, {{.component = "KD01", .lan = Lan::First, .value = 3},
                   {.component = "KD98", .lan = Lan::Assessment, .value = 9},
                   {.component = "KD10", .lan = Lan::Final, .value = 7, .result = "Thi lại"}});
    addStudies(4, {{.component = "KD98", .lan = Lan::Assessment, .value = 9}});  // missed the first exam
    QCOMPARE(shown(TinhDiemTB(c.student, columnsOf(c), Lan::Final, {})),
             (QStringList{"7.0 red", "4.0 pink"}));
    QCOMPARE(TinhDiemTBToanKhoa22(c.student).DiemCuoi, 11.0);
  }

  void statistics() {
    const QList<RankedStudent> students{
        {"Giỏi", "Tốt", "Giỏi"}, {"Khá", "", "Không đạt"}, {"Khá", "Tốt", "", true}};
    const QString text = ThongKeXepLoai(students, {.academic = QStringList{"Giỏi", "Khá"},
                                                   .conduct = QStringList{"Tốt"},
                                                   .graduation = QStringList{"Giỏi"}});
    QCOMPARE(text,
             "\nTổng số danh sách: 3; Tổng số xét: 2"
             "\nKết quả học tập: SL|Tỷ lệ    Kết quả rèn luyện : SL|Tỷ lệ    Kết quả tốt nghiệp:SL |Tỷ lệ"
             "\nGiỏi           :  1| 50.0       Tốt            :  1|100.0       Giỏi           :  1| 50.0"
             "\nKhá            :  1| 50.0" +
                 QString(32 + 25, ' '));
    QVERIFY(ThongKeXepLoai({}, {.academic = QStringList{"Giỏi"}}).endsWith("\nGiỏi           :  0|     "));
  }
};

QTEST_GUILESS_MAIN(TestTranscriptRow)
#include "tst_transcriptrow.moc"
