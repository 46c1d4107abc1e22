#include <QPushButton>
#include <QtTest>

#include "reportlib/core/clsreport.h"
#include "rules/grades/entry/graduationsheet.h"
#include "tests/app/onestudent.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "windows/graduation/recognitionwindow.h"

namespace {

using Print = std::function<Printout(const QString& student)>;

template <class Paper>
Print transcript(const Paper& paper) {
  return [&paper](const QString& student) { return paper(student, "", true); };
}

/// Every paper that tells a graduation mark or class.
const std::pair<const char*, Print> kPapers[] = {
    {"transcript", transcript(gReport().InKetQuaHT)},
    {"transcript 2", transcript(gReport().InKetQuaMau2)},
    {"transcript 3", transcript(gReport().InKetQuaMau3)},
    {"transcript 4", transcript(gReport().InKetQuaHTM4)},
    {"transcript 5", transcript(gReport().InKetQuaNghe)},
    {"transcript 6", transcript(gReport().InKetQuaHTM6)},
    {"transcript 8", transcript(gReport().InKetQuaHTM8)},
    {"transcript 9", transcript(gReport().InKetQuaMau9)},
    {"college transcript", transcript(gReport().InKetQuaHTDHCD)},
    {"college transcript 2", transcript(gReport().InKetQuaDHCDMau2)},
    {"college transcript 4", transcript(gReport().InKetQuaHTDHCDM4)},
    {"college transcript 6", transcript(gReport().InKetQuaHTDHCDM6)},
    {"college transcript 7", transcript(gReport().InKetQuaHTDHCDM7)},
    {"bilingual transcript", [](const QString& one) { return gReport().InKetQuaSongNgu(one, 300, 0); }},
    {"record sheet", [](const QString& one) { return gReport().InlyLich(one); }},
    {"record book", [](const QString& one) { return gReport().InSo(one, 10); }},
    {"graduation form", [](const QString& one) { return gReport().InM15_TotNghiep(one); }},
    {"result book", [](const QString& one) { return gReport().InSYLL(one); }},
    {"result book 2", [](const QString& one) { return gReport().InSYLL2(one); }},
    {"certificate", [](const QString& one) { return gReport().InCNTN_TC(one); }},
    {"certificate 2", [](const QString& one) { return gReport().InCNTN_TC2(one); }},
    {"certificate 3", [](const QString& one) { return gReport().InCNTN_TC3(one); }},
    {"college certificate", [](const QString& one) { return gReport().InCNTN_DHCD(one); }},
    {"provisional certificate", [](const QString& one) { return gReport().InCNTN_VU(one); }},
};

const QStringList kMark{"Điểm xếp loại tốt nghiệp", "Điểm xếp hạng tốt nghiệp",
                        "Điểm đánh giá xếp loại tốt nghiệp", "Điểm tổng kết khóa học",
                        "Điểm trung bình chung toàn khóa"},
    kClass{"Xếp loại tốt nghiệp", "Xếp hạng tốt nghiệp", "Xếp loại"};

QString told(const report::Document& paper, const QStringList& captions) {
  const QString value = toldByPaper(paper, captions).value(0);
  return value.startsWith("xếp ", Qt::CaseInsensitive) ? QString() : value;
}

/// What may set a graduate apart, as changes to somebody who has 8.4 everywhere.
struct Kind {
  const char* name;
  void (*make)(const QString& student, const QString& marks, const QString& unit);
};
const Kind kKinds[] = {
    {"plain", [](const QString&, const QString&, const QString&) {}},
    {"disciplined", [](const QString& student, const QString&, const QString&) { makeDisciplined(student); }},
    {"with a retake",
     [](const QString& student, const QString&, const QString& unit) { makeRetaken(student, unit); }},
    {"with a subject sat again",
     [](const QString& student, const QString& marks, const QString&) {
       db().exec("insert into " + marks + " (mahs, mahp, maheso, diem) values (?, 'TN', 'T22', 8.4)",
                 {student});
       db().exec("update " + marks + " set diem = 4 where mahs = ? and maheso = 'TN2'", {student});
       db().exec("update " + marks + " set maheso = '9999' where mahs = ? and mahp = 'TN' and lan = 100",
                 {student});
     }},
    {"owing a unit",
     [](const QString& student, const QString& marks, const QString& unit) {
       db().exec("update " + marks + " set diem = 4 where mahs = ? and mahp = ?", {student, unit});
     }},
    {"having missed too much of a unit",
     [](const QString& student, const QString& marks, const QString& unit) {
       db().exec(
           "update " + marks + " set ketqua = N'Học lại (30%LT; )' where mahs = ? and mahp = ? and lan = 100",
           {student, unit});
     }},
    {"deferring a unit's exam",
     [](const QString& student, const QString& marks, const QString& unit) {
       db().exec("update " + marks + " set diem = null where mahs = ? and mahp = ?", {student, unit});
       db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {student, unit});
     }},
    {"with a deferred exam that was sat",
     [](const QString& student, const QString&, const QString& unit) {
       db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 1)", {student, unit});
     }},
    {"exempt from a subject",
     [](const QString& student, const QString& marks, const QString&) {
       db().exec("delete from " + marks + " where mahs = ? and mahp = 'TN' and maheso = 'TN2'", {student});
       db().exec("insert into udeMienThi (mahs, mahp) values (?, 'TN2')", {student});
     }},
    {"waiting for a subject's mark",
     [](const QString& student, const QString& marks, const QString&) {
       db().exec("delete from " + marks + " where mahs = ? and mahp = 'TN' and maheso = 'TN2'", {student});
     }},
};

/// Fails when a window or paper tells another mark or class.
void requireToldEverywhere(const QString& where, const QString& student, const QString& mark,
                           const QString& rank) {
  const QString code = student.left(10);
  QCOMPARE(where + cells(readWindow("ql_bdiem", code, "Toàn khóa học"), student, "diemTK XloaiTK"),
           where + mark + u'|' + rank);
  const QHash<QString, QString> record = toldByRecord(student);
  QCOMPARE(where + record["Điểm xếp loại tốt nghiệp"] + u'|' + record["Xếp loại tốt nghiệp"],
           where + mark + u'|' + rank);
  for (const auto& [name, print] : kPapers) {
    const report::Document paper = print(student).document;
    // Some leave out the one or the other, and before the exam some tell the course's average.
    const QString toldMark = told(paper, kMark), toldRank = told(paper, kClass);
    const bool agrees = (toldMark.isEmpty() || mark.isEmpty() || toldMark == mark) &&
                        (toldRank.isEmpty() || toldRank.compare(rank, Qt::CaseInsensitive) == 0);
    QVERIFY2(agrees, qPrintable(where + name + u' ' + toldMark + u' ' + toldRank));
    if (!rank.isEmpty())
      QVERIFY2(!toldRank.isEmpty() || pages::texts(paper).contains(mark), qPrintable(where + name));
  }
}

/// For the school's next cohort.
void addSubject(const QString& major) {
  db().exec("insert into udeNganhdiem (manganh, MaDiem, tendiem, heso) values (?, '7', N'Ngoại ngữ', 2)",
            {major});
}
void changeTheCatalogues(const QString& major, const QString& unit) {
  addSubject(major);
  db().exec("update udeNganhdiem set heso = heso + 3 where manganh = ? and MaDiem = '2'", {major});
  db().exec("update udeHocPhan set heso = heso + 4 where mahp = ?", {unit});
}

QString heaviestUnit(const QString& classCode) {
  return db()
      .value(
          "select top 1 p.mahp from udeHocBong p join udeHocPhan u on u.mahp = p.mahp "
          "where p.malop = ? and isnull(u.hpdieukien, 0) = 0 order by u.heso desc",
          {classCode})
      .text();
}

}  // namespace

/// A student graduates with one mark and one class, wherever they are told.
class Graduates : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useSmallSchool(); }

  void oneMarkAndOneClass_data() {
    QTest::addColumn<QString>("classes");
    // clang-format off
    const char* cases[][2] = {
        //        plain, disciplined, retake, again, owing, missed, deferring, deferred and sat, exempt, waiting
        {"21",     "Giỏi, Khá, Khá, Giỏi, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"22",     "Giỏi, Giỏi, Giỏi, Giỏi, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"25",     "Giỏi, Khá, Khá, Giỏi, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"31",     "Giỏi, Khá, Giỏi, Trung bình, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"32",     "Giỏi, Giỏi, Giỏi, Khá, Giỏi, Không đạt, Giỏi, Giỏi, Giỏi, -"},
        {"32new",  "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
        {"33",     "Giỏi, Giỏi, Giỏi, Giỏi, Không, Không, Không, Giỏi, Giỏi, -"},
        {"33new",  "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
        {"36",     "Giỏi, Khá, Giỏi, Khá, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"37",     "Giỏi, Khá, Giỏi, Khá, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"38",     "Giỏi, Khá, Giỏi, Khá, Không đạt, Không đạt, Không đạt, Giỏi, Giỏi, -"},
        {"13",     "Giỏi, Giỏi, Giỏi, Giỏi, Không, Không, Không, Giỏi, Giỏi, -"},
        {"13new",  "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
        {"43",     "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
        {"43new",  "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
        {"53",     "Giỏi, Giỏi, Giỏi, Giỏi, Không, Không, Không, Giỏi, Giỏi, -"},
        {"53new",  "Giỏi, Khá, Khá, Khá, Không, Không, Không, Giỏi, Giỏi, -"},
    };
    // clang-format on
    for (const auto& [kind, classes] : cases) QTest::newRow(kind) << classes;
  }
  void oneMarkAndOneClass() {
    const QString row = QTest::currentDataTag();
    db().exec("update udeDonvi set Quydinhmoi = ?", {row.endsWith("new")});
    const QString code = reopenedClass(row.left(2)), student = code + "01", marks = "udediem" + code.left(5);
    const QString unit = heaviestUnit(code);
    QStringList classes;
    for (const Kind& kind : kKinds) {
      makeUsual(student);
      kind.make(student, marks, unit);
      TN_udeCongNhanTN recognition({"lo", code});
      const QString mark = recognition.grid().shownText(1, "diemTBCTK"),
                    rank = recognition.grid().text(1, "XloaiTK");
      classes << (rank.isEmpty() ? "-" : rank);
      requireToldEverywhere(row + u' ' + kind.name + ": ", student, mark, rank);
      if (QTest::currentTestFailed()) return;
    }
    QTEST(classes.join(", "), "classes");
  }

  /// Also what the council has decided otherwise. Only the window of recognition shows what the marks give.
  void whatIsCertifiedStays_data() {
    QTest::addColumn<bool>("isNew");
    for (const char* pair : {"21", "31", "32", "33", "37", "43"}) QTest::newRow(pair) << (pair[1] == '3');
  }
  void whatIsCertifiedStays() {
    QFETCH(bool, isNew);
    db().exec("update udeDonvi set Quydinhmoi = ?", {isNew});
    const QString code = reopenedClass(QTest::currentDataTag()), graduate = code + "01", raised = code + "02",
                  failed = code + "03", refused = code + "04", marks = "udediem" + code.left(5),
                  unit = heaviestUnit(code);
    for (const QString& student : {graduate, raised, failed, refused}) makeUsual(student);
    db().exec("update " + marks + " set diem = 3 where mahs = ? and mahp = 'TN'", {failed});
    Answers answers;
    Window before = readWindow("ql_bdiem", code, "Toàn khóa học");
    QVERIFY(before->grid().editCell(before->grid().findRow(graduate), "ketqua", "Hoãn xét"));
    before->DoToolBar("luu");
    before.reset();
    TN_udeCongNhanTN recognition({"lo", code});
    grid::Grid& list = recognition.grid();
    QVERIFY(list.editCell(2, "XloaiTK", "Xuất sắc") && list.editCell(4, "XloaiTK", "Không đạt"));
    const QString mark = list.shownText(1, "diemTBCTK"), refusal = list.text(3, "XloaiTK");
    recognition.DoToolBar("luu");
    recognition.findChild<QPushButton*>("bmButton4")->click();
    QCOMPARE(db().value("select count(*) from udeVanBang where mahs in (?, ?, ?)", {graduate, raised, failed})
                 .integer(),
             3);

    changeTheCatalogues(code.left(5), unit);
    db().exec("update " + marks + " set diem = 5.5 where mahs in (?, ?, ?) and mahp = ?",
              {graduate, raised, refused, unit});
    const QString where = QTest::currentDataTag() + QString(": ");
    requireToldEverywhere(where, graduate, mark, "Giỏi");
    if (QTest::currentTestFailed()) return;
    requireToldEverywhere(where + "raised ", raised, mark, "Xuất sắc");
    if (QTest::currentTestFailed()) return;
    requireToldEverywhere(where + "refused ", refused, mark, "Không đạt");
    if (QTest::currentTestFailed()) return;
    const Window window = readWindow("ql_bdiem", code, "Toàn khóa học");
    QCOMPARE(cells(window, failed, "XloaiTK ketqua"), refusal + "|Không đạt");
    QCOMPARE(cells(window, graduate, "XloaiTK ketqua"), "Giỏi|Đạt");
    QVERIFY(TN_udeCongNhanTN({"lo", code}).grid().shownText(1, "diemTBCTK") != mark);
  }

  void whoLeftAfterTheExamHasNoClass() {
    for (const char* kind : {"21", "31", "33", "37"}) {
      const QString code = reopenedClass(kind), student = code + "01";
      makeUsual(student);
      db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD05' where mahs = ?", {student});
      requireToldEverywhere(QString(kind) + ": ", student, {}, {});
      if (QTest::currentTestFailed()) return;
    }
  }

  /// Who was recognised without a subject doesn't take it from those who have still to sit it.
  void aSubjectToComeStaysWithTheClass_data() {
    QTest::addColumn<int>("graduates");
    QTest::addColumn<bool>("waits");
    QTest::newRow("with a topic") << 1 << true;
    QTest::newRow("exempt") << 1 << true;
    QTest::newRow("from another major") << 1 << true;
    QTest::newRow("nearly all") << -1 << false;
  }
  void aSubjectToComeStaysWithTheClass() {
    QFETCH(int, graduates);
    const QString kind = QTest::currentDataTag(), code = reopenedClass("33"), major = code.left(5),
                  marks = "udediem" + major;
    const QStringList students = grades::studentsOf(code);
    for (const QString& student : students) makeUsual(student);
    addSubject(major);
    for (const QString& student :
         graduates > 0 ? students.first(graduates) : students.first(students.size() - 1)) {
      db().exec("insert into udeVanBang (mahs, DiemTN, xeploai) values (?, 8.4, N'Giỏi')", {student});
      if (kind == "exempt") db().exec("insert into udeMienThi (mahs, mahp) values (?, 'TN7')", {student});
      if (kind == "from another major")
        db().exec("delete from " + marks + " where mahs = ? and mahp = 'TN'", {student});
      if (kind == "with a topic") {
        db().exec("insert into udeNganhdiem (manganh, MaDiem, heso, chuyende) values (?, '8', 5, 1)",
                  {major});
        db().exec("insert into " + marks + " (mahs, mahp, maheso, diem) values (?, 'TN', 'TN8', 8.4)",
                  {student});
      }
    }
    const QString last = students.last();
    QTEST(cells(readWindow("ql_bdiem", code, "Toàn khóa học"), last, "diemTK XloaiTK") == "|", "waits");
    QTEST(grades::GraduationSheet({last}).line(last).mean < 8.4, "waits");
  }

  /// Without the register, too: nobody of an ended class has sat what came into the exam after it.
  void aLaterSubjectIsNoneOfAnEndedClass_data() {
    QTest::addColumn<QString>("levelAndMode");
    for (const char* pair : {"21", "31", "32", "33", "37", "43"}) QTest::newRow(pair) << pair;
  }
  void aLaterSubjectIsNoneOfAnEndedClass() {
    QFETCH(QString, levelAndMode);
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass(levelAndMode), student = code + "01";
    makeUsual(student);
    const auto told = [&] {
      return cells(readWindow("ql_bdiem", code, "Toàn khóa học"), student, "diemTK XloaiTK");
    };
    const QString before = told();
    QCOMPARE(before.section(u'|', 1), "Giỏi");
    addSubject(code.left(5));
    QCOMPARE(told(), "|");  // a running class has still to sit it
    db().exec("update udeLop set ketthuc = 1 where Malop = ?", {code});
    QCOMPARE(told(), before);
    const grades::GraduationSheet sheet({student});
    QCOMPARE(sheet.line(student).mean, 8.4);
  }
};

QTEST_MAIN(Graduates)
#include "tst_graduates.moc"
