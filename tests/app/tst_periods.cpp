#include <QtTest>

#include "reportlib/core/clsreport.h"
#include "rules/common/settings.h"
#include "rules/grades/results/results.h"
#include "rules/statistics/classifications.h"
#include "tests/app/onestudent.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/smallschool.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "windows/graduation/recognitionwindow.h"
#include "windows/transcripts/yearresults.h"

using grades::ResultKind;

namespace {

struct Stretch {
  ResultKind kind;
  const char *inWindow, *inYearWindow, *onPaper, *inRecord;
};
const Stretch kStretches[] = {
    {ResultKind::Term, "Học kỳ 1", "", "= 1", "Điểm trung bình chung học kỳ 1"},
    {ResultKind::Year, "Năm thứ 1", "Năm 1", "Năm 1", ""},
    {ResultKind::Course, "Toàn khóa học", "Toàn khóa học", "", "Điểm trung bình chung toàn khoá"},
};

using Print = std::function<Printout(const QString& student, const QString& period)>;
template <class Paper>
Print transcript(const Paper& paper) {
  return [&paper](const QString& student, const QString& period) { return paper(student, period, false); };
}
template <class Paper>
Print book(const Paper& paper) {
  return [&paper](const QString& student, const QString& period) { return paper(student, period); };
}

template <class Paper>
Print ofCourse(const Paper& paper) {
  return [&paper](const QString& student, const QString&) { return paper(student); };
}

/// Papers with the captions that they have for a result.
struct Papers {
  ResultKind kind;
  QStringList average, rank;
  QList<std::pair<const char*, Print>> papers;
};
const QList<std::pair<const char*, Print>> kOfAnyPeriod{
    {"transcript", transcript(gReport().InKetQuaHT)},
    {"transcript 2", transcript(gReport().InKetQuaMau2)},
    {"transcript 3", transcript(gReport().InKetQuaMau3)},
    {"transcript 4", transcript(gReport().InKetQuaHTM4)},
    {"transcript 5", transcript(gReport().InKetQuaNghe)},
    {"transcript 8", transcript(gReport().InKetQuaHTM8)},
    {"transcript 9", transcript(gReport().InKetQuaMau9)},
    {"college transcript", transcript(gReport().InKetQuaHTDHCD)},
    {"college transcript 2", transcript(gReport().InKetQuaDHCDMau2)},
    {"college transcript 4", transcript(gReport().InKetQuaHTDHCDM4)},
    {"college transcript 6", transcript(gReport().InKetQuaHTDHCDM6)},
    {"term form", book(gReport().InM15_DiemHocKy)},
    {"student file", book(gReport().HSSV_diem)},
};
const QStringList kAverage{"Điểm trung bình các môn học", "Điểm trung bình chung học tập"},
    kRank{"Xếp loại học tập", "Xếp loại"};
const Papers kPapers[] = {
    {ResultKind::Term, kAverage, kRank, kOfAnyPeriod},
    {ResultKind::Year, kAverage, kRank, kOfAnyPeriod},
    {ResultKind::Year,
     {"TBC Năm thứ nhất"},
     {"Xếp loại học tập", "Xếp loại HT"},
     {{"detailed sheet", book(gReport().InKetChiTiet)},
      {"record book", [](const QString& one, const QString&) { return gReport().InSo(one, 10); }},
      {"transcript 6",
       [](const QString& one, const QString&) { return gReport().InKetQuaHTM6(one, "", false); }}}},
    {ResultKind::Course,
     {"Điểm trung bình chung toàn khóa"},
     {"Xếp loại học tập"},
     {{"transcript 2", transcript(gReport().InKetQuaMau2)},
      {"transcript 3", transcript(gReport().InKetQuaMau3)},
      {"transcript 4", transcript(gReport().InKetQuaHTM4)}}},
    {ResultKind::Course,
     {"Điểm trung bình chung toàn khóa"},
     {"Xếp loại học tập"},
     {{"certificate", ofCourse(gReport().InCNTN_TC)},
      {"certificate 2", ofCourse(gReport().InCNTN_TC2)},
      {"certificate 3", ofCourse(gReport().InCNTN_TC3)}}},
    {ResultKind::Course,
     {"Điểm trung bình chung học tập", "Điểm trung bình chung"},
     {},
     {{"college transcript 7", transcript(gReport().InKetQuaHTDHCDM7)},
      {"record book", [](const QString& one, const QString&) { return gReport().InSo(one, 10); }},
      {"graduation form", ofCourse(gReport().InM15_TotNghiep)}}},
};

/// Of several averages on a line the last counts.
QString lastNumber(const QStringList& line) {
  QString last;
  for (const QString& text : line) {
    if (!text.isEmpty() && !text[0].isDigit()) break;
    if (!text.isEmpty()) last = text;
  }
  return last;
}

/// What may set a student apart, as changes to somebody who has 8.4 in nearly everything. `units` are those
/// of his first term.
struct Kind {
  const char* name;
  void (*make)(const QString& student, const QString& marks, const QStringList& units);
};
const Kind kKinds[] = {
    {"plain", [](const QString&, const QString&, const QStringList&) {}},
    {"disciplined",
     [](const QString& student, const QString&, const QStringList&) { makeDisciplined(student); }},
    {"with retakes",
     [](const QString& student, const QString&, const QStringList& units) {
       for (const QString& unit : units) makeRetaken(student, unit);
     }},
    {"failing",
     [](const QString& student, const QString& marks, const QStringList&) {
       db().exec("update " + marks + " set diem = 3.7 where mahs = ? and mahp not like 'RL%'", {student});
     }},
    {"studying again",
     [](const QString& student, const QString& marks, const QStringList& units) {
       db().exec(
           "update " + marks + " set mahp = 'LAN1', maheso = maheso + ' ' + mahp where mahs = ? and mahp = ?",
           {student, units.first()});
       db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 3)", {student, units.first()});
     }},
};

}  // namespace

/// A student has one average and one rank in a term, a year and the course, wherever they are told.
class Periods : public QObject {
  Q_OBJECT

  static QString inStatistics(const QString& student, ResultKind kind) {
    grades::TinhKetQuaHocKy({student}, kind, 1);
    const Regulation rules = regulationOf(student);
    const statistics::Table list =
        statistics::standingList({statistics::Stretch::Kind(kind), 1},
                                 {student.mid(5, 2), int(rules.level), int(rules.mode)}, student.left(10));
    for (const statistics::TableRow& row : list.rows)
      if (row.key == student) return row.texts["diem"] + u'|' + row.texts["loaiHT"];
    return {};
  }

  /// Of the course; some study modes have no rank there.
  static QString inRecognition(const QString& student) {
    TN_udeCongNhanTN window({"lo", student.left(10)});
    QStringList texts;
    for (const char* key : {"TKTB", "diemTBHT", "diemTB", "loai", "XloaiHT"})
      if (window.grid().column(key) > 0) texts << window.grid().shownText(1, key);
    return texts.join(u'|');
  }

  /// `result` has the average of the first attempts, the average and the rank.
  static void sameInWindows(const QString& student, const Stretch& stretch, const QString& result) {
    const QString code = student.left(10), both = result.section(u'|', 1);
    const bool course = stretch.kind == ResultKind::Course;
    const auto told = [&](const char* command, const char* period, const char* keys,
                          const char* tool = "load") {
      return cells(readWindow(command, code, period, tool), student, keys);
    };
    QCOMPARE(told("ql_chitiet", stretch.inWindow, "DTB1 DTB xeploai", "openTK"), result);
    QCOMPARE(told("ql_bdiemHL", stretch.inWindow, "DTB xeploai"), both);
    if (*stretch.inYearWindow && udeBangDiemToanKhoa_Nam::serves(code))
      QCOMPARE(told("ql_nam", stretch.inYearWindow, course ? "TBCK1 TBCK XL" : "CN CN2 CNXL"), result);
    const Window sheet = readWindow("ql_chitietmax", code, stretch.inWindow, "open");
    const int row = sheet->grid().findRow(student);
    QCOMPARE(sheet->grid().text(row, 8) + u'|' + sheet->grid().text(row, 9), both);
    if (*stretch.inRecord) QCOMPARE(toldByRecord(student)[stretch.inRecord], both.section(u'|', 0, 0));
    if (course) {
      const QString recognised = inRecognition(student);
      QCOMPARE(recognised, recognised.contains(u'|') ? both : both.section(u'|', 0, 0));
    }
    QCOMPARE(inStatistics(student, stretch.kind), both);
  }

  static void sameOnPapers(const QString& student, const Stretch& stretch, const QString& average,
                           const QString& rank, const QString& status) {
    for (const Papers& group : kPapers)
      for (const auto& [name, print] : group.papers) {
        if (group.kind != stretch.kind) break;
        const report::Document paper = print(student, stretch.onPaper).document;
        const QString toldAverage = lastNumber(toldByPaper(paper, group.average)),
                      toldRank = toldByPaper(paper, group.rank).value(0),
                      toldStatus = toldByPaper(paper, {"Kết quả"}).value(0);
        const bool agrees = (toldAverage.isEmpty() || toldAverage == average) &&
                            (toldRank.isEmpty() || toldRank.compare(rank, Qt::CaseInsensitive) == 0);
        const bool tells = !(toldAverage + toldRank).isEmpty() || QString(name).startsWith("certificate");
        QVERIFY2(agrees && tells,
                 qPrintable(QString("%1: %2 %3 for %4 %5").arg(name, toldAverage, toldRank, average, rank)));
        // Some regulations decide nothing after a year, but the papers do.
        if (stretch.kind == ResultKind::Year && !toldStatus.isEmpty() && status != "none")
          QCOMPARE(name + toldStatus, name + status);
      }
    if (stretch.kind != ResultKind::Course) return;
    const QString name = db().value("select Hoten from udeHoSoSV where mahs = ?", {student}).text();
    const report::Document classBook = gReport().InSLL_DiemNam(student.left(10), false, {}).document;
    QCOMPARE(pages::beside(classBook, name, 4).last(), average);
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useSmallSchool(); }

  void oneAverageAndOneRank_data() {
    QTest::addColumn<QString>("ranks");  // of the first year
    // clang-format off
    const char* cases[][2] = {
        //        plain, disciplined, retakes, failing, studying again
        {"21",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"22",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"25",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"31",    "Giỏi, Giỏi, Khá, Kém, Giỏi"},
        {"32",    "Giỏi, Giỏi, Khá, Yếu, Giỏi"},
        {"32new", "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"33",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"33new", "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"36",    "Giỏi, Giỏi, Khá, Kém, Giỏi"},
        {"37",    "Giỏi, Khá, Khá, Kém, Giỏi"},
        {"38",    "Giỏi, Khá, Khá, Kém, Giỏi"},
        {"13",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"13new", "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"43",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"43new", "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"53",    "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
        {"53new", "Giỏi, Giỏi, Giỏi, Kém, Giỏi"},
    };
    // clang-format on
    for (const auto& [kind, ranks] : cases) QTest::newRow(kind) << ranks;
  }
  void oneAverageAndOneRank() {
    const QString row = QTest::currentDataTag();
    db().exec("update udeDonvi set Quydinhmoi = ?", {row.endsWith("new")});
    SetConfig("dvhthoclai", "1");
    const QString code = reopenedClass(row.left(2)), student = code + "01", marks = "udediem" + code.left(5);
    QStringList units;
    for (const sql::Row unit : db().query(
             "select p.mahp from udeHocBong p join udeHocPhan u on u.mahp = p.mahp where p.malop = ? and "
             "p.lanhb = 1 and isnull(u.hpdieukien, 0) = 0 order by u.heso desc",
             {code}))
      units << unit.text(0).trimmed();
    QStringList ranks;
    for (const Kind& kind : kKinds) {
      makeUsual(student);
      db().exec("update " + marks + " set diem = 7.1 where mahs = ? and mahp = ?", {student, units.last()});
      kind.make(student, marks, units);
      for (const Stretch& stretch : kStretches) {
        const QString result =
            cells(readWindow("ql_bdiem", code, stretch.inWindow), student, "DTB1 DTB xeploai ketqua");
        const QString average = result.section(u'|', 1, 1), rank = result.section(u'|', 2, 2);
        if (stretch.kind == ResultKind::Year) ranks << rank;
        sameInWindows(student, stretch, result.section(u'|', 0, 2));
        sameOnPapers(student, stretch, average, rank, result.section(u'|', 3));
        if (QTest::currentTestFailed()) return qInfo("%s, %s", kind.name, stretch.inWindow);
      }
    }
    QTEST(ranks.join(", "), "ranks");
  }

  void whoHasNoMarkInATermHasFailedItOnTheFormToo() {
    for (const char* kind : {"21", "31", "37"}) {
      useSmallSchool();
      const QString code = reopenedClass(kind), student = code + "01";
      makeUsual(student);
      db().exec("delete from udediem" + code.left(5) + " where mahs = ? and mahp not like 'RL%'", {student});
      const QString told = cells(readWindow("ql_bdiem", code, "Học kỳ 1"), student, "DTB xeploai");
      QVERIFY2(told.endsWith("Kém"), qPrintable(told));
      const report::Document form = gReport().InM15_DiemHocKy(student, "= 1").document;
      QCOMPARE(lastNumber(toldByPaper(form, kAverage)) + u'|' + toldByPaper(form, kRank).value(0), told);
    }
  }

  /// Signed papers say the same of who gets an award and who may sit the graduation exam.
  void oneDecision_data() {
    QTest::addColumn<QString>("admitted");
    const char* cases[][2] = {
        // plain, disciplined, deferring an exam, with an average of 5.2 in spite of a failed exam
        {"31", "yes, yes, no, no"},    {"32", "yes, yes, no, no"}, {"33", "yes, yes, no, no"},
        {"33new", "yes, yes, no, no"}, {"36", "yes, yes, no, no"}, {"37", "yes, yes, no, no"},
    };
    for (const auto& [kind, admitted] : cases) QTest::newRow(kind) << admitted;
  }
  void oneDecision() {
    const QString row = QTest::currentDataTag();
    db().exec("update udeDonvi set Quydinhmoi = ?", {row.endsWith("new")});
    const QString code = reopenedClass(row.left(2)), student = code + "01", marks = "udediem" + code.left(5);
    const QString unit =
        one("select top 1 p.mahp from udeHocBong p join udeHocPhan u on u.mahp = p.mahp "
            "where p.malop = ? and p.lanhb = 1 and isnull(u.hpdieukien, 0) = 0",
            {code});
    const std::function<void()> kinds[] = {
        [] {}, [&] { makeDisciplined(student); },
        [&] {
          db().exec("update " + marks + " set diem = null where mahs = ? and mahp = ?", {student, unit});
          db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {student, unit});
        },
        [&] {
          db().exec("update " + marks +
                        " set diem = 5.2, ketqua = N'Thi lại' where mahs = ? and mahp = ? and lan = 100",
                    {student, unit});
        }};
    Answers answers;
    readWindow("ql_bdiem", code, "Năm thứ 2")->DoToolBar("luu");  // the record sheet asks for it
    QStringList admitted;
    for (const auto& make : kinds) {
      makeUsual(student);
      make();
      const bool may =
          cells(readWindow("ql_bdiem", code, "Toàn khóa học", "loaddk"), student, "ketqua").startsWith("Đủ");
      const QString exam = may ? "Đủ điều kiện dự thi" : "Không đủ điều kiện dự thi";
      const QString award = cells(readWindow("ql_bdiem", code, "Năm thứ 1"), student, "danhhieu");
      const report::Document transcript = gReport().InKetQuaHTM6(student, "", false).document;
      admitted << (may ? "yes" : "no");
      QCOMPARE(toldByPaper(transcript, {"Kết quả xét năm thứ hai"}).value(0), exam + " tốt nghiệp");
      QCOMPARE(toldByPaper(transcript, {"Khen thưởng"}).value(0), award.isEmpty() ? "Không" : award.mid(3));
      const report::Document record = gReport().InlyLich(student).document;
      QCOMPARE(toldByPaper(record, {"Xét điều kiện dự thi tốt nghiệp"}).value(0, exam), exam);
    }
    QTEST(admitted.join(", "), "admitted");
  }

  /// Whatever the marks say, and also of a year that somebody has no marks in.
  void theOfficeHasTheLastWord_data() {
    QTest::addColumn<QString>("inYearWindow");
    const char* cases[][2] = {
        {"21", "Bảo lưu|Giấy khen|none"}, {"31", ""}, {"37", "Bảo lưu|Giấy khen|theo đơn"}};
    for (const auto& [kind, inYearWindow] : cases) QTest::newRow(kind) << inYearWindow;
  }
  void theOfficeHasTheLastWord() {
    QFETCH(QString, inYearWindow);
    const QString code = reopenedClass(QTest::currentDataTag()), student = code + "01";
    makeUsual(student);
    Answers answers;
    for (const char* year : {"Năm thứ 1", "Năm thứ 2"}) {
      const Window window = readWindow("ql_bdiem", code, year);
      grid::Grid& list = window->grid();
      const int row = list.findRow(student);
      for (const auto& [key, word] :
           {std::pair("ketqua", "Bảo lưu"), {"danhhieu", "Giấy khen"}, {"GhiChu", "theo đơn"}})
        QVERIFY(list.editCell(row, key, word));
      window->DoToolBar("luu");
    }

    QCOMPARE(cells(readWindow("ql_bdiemHL", code, "Năm thứ 1"), student, "ketqua danhhieu GhiChu"),
             "Bảo lưu|Giấy khen|theo đơn");
    if (!inYearWindow.isEmpty())
      QCOMPARE(cells(readWindow("ql_nam", code, "Năm 1"), student, "ketqua KhenThuong GhiChu"), inYearWindow);
    QCOMPARE(toldByPaper(gReport().InKetQuaHTM6(student, "", false).document, {"Khen thưởng"}).value(0),
             "Giấy khen");
    for (const bool marked : {true, false}) {
      if (!marked) db().exec("delete from udediem" + code.left(5) + " where mahs = ?", {student});
      const std::pair<Printout, const char*> papers[] = {
          {gReport().InM15_DiemHocKy(student, "= 2"), "Kết quả"},
          {gReport().InM15_DiemHocKy(student, "Năm 1"), "Kết quả"},
          {gReport().HSSV_diem(student, "Năm 1"), "Kết quả"},
          {gReport().InKetChiTiet(student, "Năm 1"), "Kết quả"},
          {gReport().InSo(student, 10), "Kết quả"},
          {gReport().InKetQuaHTM6(student, "", false), "Kết quả xét năm thứ nhất"},
          {gReport().InKetQuaHTM6(student, "", false), "Kết quả xét năm thứ hai"},
      };
      QStringList told;
      for (const auto& [paper, caption] : papers) told << toldByPaper(paper.document, {caption}).value(0);
      QCOMPARE(told, QStringList(std::size(papers), "Bảo lưu"));
      QCOMPARE(pages::texts(gReport().InlyLich(student).document).count("Bảo lưu"), 2);
    }
  }
};

QTEST_MAIN(Periods)
#include "tst_periods.moc"
