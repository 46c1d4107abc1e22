#include <QTest>

#include "tests/support/pages.h"
#include "tests/support/printedrow.h"
#include "tests/support/transcriptclass.h"

namespace {

/// "bilingual" takes its lowest mark in place of a period.
report::Document print(const QString& paper, const QString& codes, const QString& period = {}) {
  const clsReport& library = gReport();
  if (paper == "detailed") return library.InKetChiTiet(codes, period).document;
  if (paper == "bilingual") return library.InKetQuaSongNgu(codes, 300, period.toDouble()).document;
  const auto& member = paper == "m1"   ? library.InKetQuaHTDHCD
                       : paper == "m2" ? library.InKetQuaDHCDMau2
                       : paper == "m4" ? library.InKetQuaHTDHCDM4
                       : paper == "m6" ? library.InKetQuaHTDHCDM6
                                       : library.InKetQuaHTDHCDM7;
  return member(codes, period, true).document;
}

}  // namespace

class TestCollege : public QObject {
  Q_OBJECT

  static void eachPaper() {
    QTest::addColumn<QString>("paper");
    for (const char* paper : {"m1", "m2", "m4", "m6", "m7", "detailed", "bilingual"})
      QTest::newRow(paper) << paper;
  }

 private slots:
  void init() {
    useTranscriptSchool();
    class_ = addTranscriptClass("21");
    student_ = class_ + "01";
  }

  void saysWhatTheMarksGive_data() {
    QTest::addColumn<QString>("paper");
    QTest::addColumn<QString>("period");
    QTest::addColumn<QString>("caption");
    QTest::addColumn<QString>("cells");
    // clang-format off
    const char* cases[][4] = {
        {"m1",        "",      "Thể dục",                           "1|7"},
        {"m1",        "",      "- Giáo dục chính trị",              "Miễn"},
        {"m1",        "",      "ĐIỂM TRUNG BÌNH THI TỐT NGHIỆP",    "8.0"},
        {"m1",        "",      "- Điểm trung bình chung toàn khóa", "7.44|- Xếp hạng tốt nghiệp|Khá"},
        {"m1",        "< 3",   "- Điểm trung bình các môn học",     "7.20|- Xếp loại học tập|Khá"},
        {"m1",        "< 3",   "- Điểm rèn luyện",                  "80"},
        {"m2",        "",      "Lý",                                "2|4|6"},
        {"m2",        "",      "Lý thuyết tổng hợp",                "1|4|6"},
        {"m4",        "",      "Giáo dục chính trị",                "?"},
        {"m6",        "",      "Giáo dục chính trị",                "Miễn"},
        {"m7",        "",      "- Điểm trung bình chung học tập",   "7.17"},
        {"m7",        "",      "- Điểm xếp hạng tốt nghiệp",        "7.44"},
        {"m7",        "= 1",   "- Điểm trung bình chung học tập",   "?"},
        {"detailed",  "",      "2. Lý",                             "6|4.0|6.0|6.0"},
        {"detailed",  "",      "3. Hóa",                            "|||Miễn"},
        {"detailed",  "",      "Xếp loại học tập:",                 "Khá|Xếp loại học tập:|Khá"},
        {"detailed",  "< 3",   "Xếp loại học tập:",                 "Khá|Xếp loại học tập:|"},
        {"bilingual", "7",     "Lý",                                "?"},
        {"bilingual", "7",     "Hóa",                               "2|45|Miễn"},
        {"bilingual", "5",     "- Average marks",                   "7.44|- Grade|Good"},
    };
    // clang-format on
    for (const auto& one : cases)
      QTest::addRow("%s %s %s", one[0], one[1], one[2]) << one[0] << one[1] << one[2] << one[3];
  }
  void saysWhatTheMarksGive() {
    QFETCH(QString, paper);
    QFETCH(QString, period);
    QFETCH(QString, caption);
    QFETCH(QString, cells);
    QCOMPARE(row(print(paper, student_, period), caption, int(cells.count(u'|')) + 1), cells);
  }

  void aPageKnowsOnlyItsOwnStudent_data() { eachPaper(); }
  void aPageKnowsOnlyItsOwnStudent() {
    QFETCH(QString, paper);
    for (const QString period : {"", "= 1", "Năm 2", "< 4"}) {
      const report::Document both = print(paper, student_ + ',' + class_ + "02", period);
      QCOMPARE(both.pageCount(), 2);
      QCOMPARE(pages::faults(both), QStringList());
      QCOMPARE(both.pageText(1), print(paper, class_ + "02", period).pageText(0));
    }
  }

  void lockedGraduationMarksChangeNothing_data() { eachPaper(); }
  void lockedGraduationMarksChangeNothing() {
    QFETCH(QString, paper);
    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {class_});
    logInAs("HIEUTRUONG");
    const QString locked = print(paper, student_).pageText(0);
    db().exec("delete from udediem10101 where mahp = 'TN'");
    QCOMPARE(print(paper, student_).pageText(0), locked);
  }

  void aLongCourseIsPrintedWhole_data() { eachPaper(); }
  void aLongCourseIsPrintedWhole() {
    QFETCH(QString, paper);
    const report::Document sample =
        print(paper, db().value("select min(mahs) from udeHoSoSV where mahs like '10101___21%'").text());
    pages::grab(sample, "college-" + paper);
    QCOMPARE(pages::faults(sample), QStringList());

    overfillTranscriptClass(class_);
    const report::Document document = print(paper, student_);
    pages::grab(document, "college-long-" + paper);
    QCOMPARE(pages::faults(document), QStringList());
    QCOMPARE(pages::texts(document).filter("Chuyên đề").size(), 75);
  }

  void noRankWhileAUnitIsOwedOrTheExamLiesAhead() {
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {student_});
    for (const char* paper : {"m1", "m2", "m4", "m6", "m7"})
      QCOMPARE(row(print(paper, student_), "- Xếp hạng tốt nghiệp", 1), "Không đạt");
    db().exec("delete from udediem10101 where mahp = 'TN'");
    QCOMPARE(row(print("m1", student_), "- Điểm trung bình chung toàn khóa", 3),
             "6.50|- Xếp hạng tốt nghiệp");
    QCOMPARE(row(print("bilingual", student_), "- Average marks", 3), "6.50");
  }

  void anElementaryCourseIsRankedByItsGraduationMark() {
    db().exec("update udeDonVi set Quydinhmoi = 1");
    const QString student = addTranscriptClass("43") + "01";
    QCOMPARE(row(print("m2", student), "- Xếp loại tốt nghiệp", 1), "Khá");
    db().exec("delete from udeMienThi where mahs = ? and mahp = 'TN1'", {student});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem) values (?, 'TN', 'TN1', 8.5)", {student});
    QCOMPARE(row(print("m2", student), "- Xếp loại tốt nghiệp", 1), "Khá");
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {student});
    QCOMPARE(row(print("m2", student), "- Xếp loại tốt nghiệp", 1), "Không");
  }

  void leavesOutWhatItShould() {
    db().exec("update udeHocPhan set tuChon = 1 where mahp = '9990003'");
    SetSettingDb("Options", "koinTongTN", "1");
    const report::Document document = print("m1", student_);
    QCOMPARE(row(document, "Hóa", 1), "?");
    QCOMPARE(row(document, "ĐIỂM TRUNG BÌNH THI TỐT NGHIỆP", 1), "?");
    SetSettingDb("Options", "koinKetQua", "1", Scope::User);
    QCOMPARE(row(print("detailed", student_), "Xếp loại học tập:", 1), "");
  }

  void tradeCoursesGetTheirOwnSheet() {
    db().exec("update udeDonVi set Quydinhmoi = 1");
    const report::Document document = print("m1", student_ + ',' + addTranscriptClass("23") + "01");
    QVERIFY(!document.pageText(0).contains("Môn học/Mô-đun"));
    QVERIFY(document.pageText(1).contains("Môn học/Mô-đun"));
  }

  void bilingualSpeaksEnglish() {
    db().exec("insert into udeHoSoSVe (mahs, HoTenE) values (?, 'Le Van An')", {student_});
    db().exec("update udeHocPhan set TenHPE = 'Mathematics' where mahp = '9990001'");
    const report::Document document = print("bilingual", student_);
    QCOMPARE(row(document, "Full name", 1), "LE VAN AN");
    QCOMPARE(row(document, "Toán(Mathematics)", 3), "3|45|8.0");
    QVERIFY(document.pageText(0).contains("Ha Noi, 20 Nov 2025"));
  }

 private:
  QString class_, student_;
};

QTEST_MAIN(TestCollege)
#include "tst_college.moc"
