#include <QTemporaryDir>
#include <QTest>

#include "reportlib/core/kit/marktexts.h"
#include "rules/grades/results/graduationresult.h"
#include "tests/support/pages.h"
#include "tests/support/printedrow.h"
#include "tests/support/transcriptclass.h"

namespace {

report::Document print(const QString& paper, const QString& codes, const QString& period = {}) {
  const clsReport& library = gReport();
  if (paper == "book") return library.InSo(codes, period.toInt()).document;
  if (paper == "term") return library.InM15_DiemHocKy(codes, period).document;
  if (paper == "fileTerm") return library.HSSV_diem(codes, period).document;
  const auto& member = paper == "sheet"        ? library.InlyLich
                       : paper == "personal"   ? library.InSoHoso
                       : paper == "file"       ? library.HSSV_Hoso
                       : paper == "graduation" ? library.InM15_TotNghiep
                       : paper == "results3"   ? library.InSYLL
                                               : library.InSYLL2;
  return member(codes).document;
}

/// Without the time of printing, which runs on.
QStringList lasting(const report::Document& document, int page = -1) {
  return pages::texts(document, page).filter(QRegularExpression("^(?!Ngày in:)"));
}

}  // namespace

class TestStudentBooks : public QObject {
  Q_OBJECT

  static void eachPaper() {
    QTest::addColumn<QString>("paper");
    QTest::addColumn<QString>("kind");  // level and mode
    QTest::addColumn<int>("sheets");
    for (const auto& [paper, kind, sheets] : {std::tuple("sheet", "31", 1),
                                              {"sheet", "43", 1},
                                              {"book", "31", 2},
                                              {"personal", "31", 1},
                                              {"file", "31", 1},
                                              {"term", "31", 1},
                                              {"fileTerm", "31", 1},
                                              {"graduation", "38", 1},
                                              {"results3", "33", 3},
                                              {"results5", "33", 5}})
      QTest::addRow("%s%s", paper, kind) << paper << kind << sheets;
  }

  static QString addClass(const QString& kind) {
    const QString code = addTranscriptClass(kind);
    db().exec("insert into udeVanBang (mahs, SoQD, sohieu, SoVaoSo, NgayCap) values (?, ?, 'B77', 'S5', ?)",
              {code + "01", "12/QĐ", QDate(2052, 9, 5)});
    return code;
  }

 private slots:
  void init() { useTranscriptSchool(); }

  void saysWhatTheMarksGive_data() {
    for (const char* column : {"paper", "kind", "period", "caption", "cells"})
      QTest::addColumn<QString>(column);
    // clang-format off
    const char* cases[][5] = {
        {"sheet",      "31", "",      "2. Lý",                           "|6.0|6.0|6.0"},
        {"sheet",      "31", "",      "1. Sử",                           "x|7.0|7.0|7.0"},
        {"sheet",      "31", "",      "1. Giáo dục chính trị",           "Miễn"},
        {"sheet",      "31", "",      "2. Lý thuyết tổng hợp",           "4.0|6.0"},
        {"sheet",      "31", "",      "Điểm trung bình chung toàn khóa", "7.2"},
        {"sheet",      "31", "",      "Điểm xếp loại tốt nghiệp",        "7.6"},
        {"sheet",      "37", "",      "Điểm xếp loại tốt nghiệp",        "7.6"},
        {"sheet",      "43", "",      "Hóa",                             "Miễn"},
        {"sheet",      "43", "",      "Toán",                            "8"},
        {"book",       "31", "10",    "2. Lý",                           "6|4.0|6.0|6.0"},
        {"book",       "31", "10",    "Điểm xếp loại rèn luyện",         "85"},
        {"book",       "31", "0",     "Điểm xếp loại tốt nghiệp",        "7.6"},
        {"book",       "31", "1",     "Điểm xếp loại tốt nghiệp",        ""},
        {"book",       "31", "1",     "1. Sử",                           "7|7.0||7.0"},
        {"term",       "31", "= 1",   "Điểm trung bình chung học tập",   "7.2|Xếp loại học tập|Trung bình khá"},
        {"term",       "31", "= 1",   "Kết quả",                         "?"},
        {"term",       "31", "= 3",   "Điểm rèn luyện",                  "90"},
        {"term",       "31", "< 3",   "Điểm rèn luyện",                  "80"},
        {"term",       "31", "< 3",   "1. Sử",                           "?"},
        {"term",       "31", "Năm 1", "Kết quả",                         "Học tiếp"},
        {"fileTerm",   "31", "= 2",   "1. Hóa",                          "---|---|---|---|---|Miễn"},
        {"graduation", "33", "",      "Điểm trung bình chung",           "7.2"},
        {"results3",   "33", "",      "Lý",                              "0|||||||||4.0|6.0|6.0|2"},
        {"results5",   "33", "",      "Lý thuyết tổng hợp",              "6.0  (Sáu)"},
        {"results5",   "33", "",      "Giáo dục chính trị",              "Miễn"},
    };
    // clang-format on
    for (const auto& one : cases)
      QTest::addRow("%s %s %s %s", one[0], one[1], one[2], one[3])
          << one[0] << one[1] << one[2] << one[3] << one[4];
  }
  void saysWhatTheMarksGive() {
    QFETCH(QString, paper);
    QFETCH(QString, kind);
    QFETCH(QString, period);
    QFETCH(QString, caption);
    QFETCH(QString, cells);
    const QString code = addClass(kind);
    QCOMPARE(row(print(paper, code + "01", period), caption, int(cells.count(u'|')) + 1), cells);
  }

  void aPageKnowsOnlyItsOwnStudent_data() { eachPaper(); }
  void aPageKnowsOnlyItsOwnStudent() {
    QFETCH(QString, paper);
    QFETCH(QString, kind);
    QFETCH(int, sheets);
    const QString code = addClass(kind);
    const report::Document both = print(paper, code + "01," + code + "02"), alone = print(paper, code + "02");
    QCOMPARE(both.pageCount(), 2 * sheets);
    QCOMPARE(pages::faults(both), QStringList());
    for (int i = 0; i < sheets; ++i) QCOMPARE(lasting(both, sheets + i), lasting(alone, i));
    // Without marks nobody is ranked, or sent away.
    for (const char* verdict : {"Kém", "Không đạt", "Thôi học", "0.0"})
      QVERIFY2(!pages::texts(alone).contains(verdict), verdict);
  }

  void lockedGraduationMarksChangeNothing_data() { eachPaper(); }
  void lockedGraduationMarksChangeNothing() {
    QFETCH(QString, paper);
    QFETCH(QString, kind);
    const QString code = addClass(kind);
    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {code});
    logInAs("HIEUTRUONG");
    const QStringList locked = lasting(print(paper, code + "01"));
    db().exec("delete from udediem10101 where mahp = 'TN'");
    QCOMPARE(lasting(print(paper, code + "01")), locked);

    // What the school has recognised they tell to him, too.
    db().exec("update udeVanBang set xeploai = N'Giỏi', DiemTN = 8.4 where mahs = ?", {code + "01"});
    const auto result = [&] {
      return lasting(print(paper, code + "01")).filter(QRegularExpression("8\\.4|Giỏi"));
    };
    const QStringList told = result();
    logInAs("ADMIN");
    QCOMPARE(told, result());
  }

  void theSampleAndALongCourseArePrintedWhole_data() { eachPaper(); }
  void theSampleAndALongCourseArePrintedWhole() {
    QFETCH(QString, paper);
    QFETCH(QString, kind);
    QFETCH(int, sheets);
    const QString name = QTest::currentDataTag();
    const QString graduate = db().value("select min(mahs) from udeHoSoSV where mahs like ?",
                                        {kind == "43" ? "1________3%" : "10101___21%"})
                                 .text();
    const report::Document sample = print(paper, graduate, paper == "book" ? "" : "Năm 1");
    pages::grab(sample, name, 5);
    QCOMPARE(pages::faults(sample), QStringList());
    if (kind != "43") QCOMPARE(sample.pageCount(), sheets);

    const QString code = addClass(kind);
    overfillTranscriptClass(code);
    const report::Document document = print(paper, code + "01");
    pages::grab(document, name + "-long", 5);
    QCOMPARE(pages::faults(document), QStringList());
    const QStringList texts = pages::texts(document);
    if (!QStringList{"personal", "file", "graduation"}.contains(paper))
      QCOMPARE(texts.filter("Chuyên đề").size(), 75);
    if (!texts.filter("Thực hành nghề").isEmpty()) QCOMPARE(texts.filter("Văn hóa ").size(), 4);
  }

  void aClassCostsNoMoreStatementsThanOneStudent() {
    QStringList codes;
    for (const sql::Row row : db().query("select mahs from udeHoSoSV where mahs like '10101___21%'"))
      codes << row.text(0);
    for (const char* paper : {"sheet", "book", "file", "fileTerm", "results3"}) {
      const auto cost = [&](const QString& list) {
        const auto before = db().statementCount();
        print(paper, list);
        return db().statementCount() - before;
      };
      cost(codes.join(u','));
      QCOMPARE(cost(codes.join(u',')), cost(codes.first()));
    }
  }

  void theSheetIsChosenForEachStudentAndTellsSavedResults() {
    const QString student = addClass("31") + "01";
    db().exec(
        "insert into udeKetQua (mahs, Loai, hocky, DiemTB, xeploai, ketqua) values (?, 'NH', 4, 7.25, ?, ?)",
        {student, "Khá", "Học tiếp"});
    const report::Document document = print("sheet", addClass("43") + "01," + student);
    QVERIFY(document.pageText(0).contains("Chứng chỉ sơ cấp số:   B77"));
    const QStringList texts = pages::texts(document, 1);
    for (const char* text : {"7.25", "Học tiếp", "Không", "Số đăng ký:\nS5", "Cấp ngày:   05/09/2052"})
      QVERIFY2(texts.contains(text), text);
  }

  void aSavedYearTellsTodaysMarks() {
    const QString student = addClass("31") + "01";
    db().exec(
        "insert into udeKetQua (mahs, Loai, hocky, DiemTB, xeploai, ketqua) values (?, 'NH', 1, 1.76, ?, ?)",
        {student, "Kém", "Thôi học"});
    for (const auto& [decided, average, rank, result] :
         {std::tuple("", "7.2", "Trung bình khá", "Học tiếp"),
          {"ketqua", "7.2", "Trung bình khá", "Thôi học"},
          {nullptr, "1.76", "Kém", "Thôi học"}}) {  // an older version didn't tell what was decided
      db().exec("update udeKetQua set nhaptay = ?", {decided ? sql::Value(decided) : sql::Value()});
      const QString texts = pages::texts(print("sheet", student)).join(u'|');
      for (const auto& [caption, value] : {std::pair("Điểm trung bình năm học:", average),
                                           {"Xếp loại:", rank},
                                           {"Kết quả xét lên lớp:", result}})
        QVERIFY2(texts.contains(QString(caption) + '|' + value), qPrintable(texts));
    }
  }

  void noRankBeforeTheExamAndNoneWhileAUnitIsOwed() {
    const QString student = addClass("31") + "01";
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {student});
    QCOMPARE(row(print("sheet", student), "Xếp loại tốt nghiệp"), "Không đạt");
    QVERIFY(print("book", student).pageText(1).contains("Xếp loại tốt nghiệp:   Không đạt"));
    db().exec("delete from udediem10101 where mahp = 'TN'");
    for (const char* paper : {"sheet", "book", "graduation"})
      QCOMPARE(row(print(paper, student), "Điểm xếp loại tốt nghiệp"), "");
  }

  void onlyWhoHasGraduatedHasCompletedTheCourse() {
    const QString student = addClass("33") + "01";
    const auto certified = [&] {
      QStringList levels;
      for (const char* paper : {"results3", "results5"})
        levels +=
            pages::texts(print(paper, student)).filter("Đã hoàn thành").join('|').section(':', 1).trimmed();
      return levels.join('|').remove('.');
    };
    QCOMPARE(certified(), "Trung cấp|Trung cấp");
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {student});
    QCOMPARE(certified(), "|");
  }

  void aFailedConditionalUnitIsOwedToo() {
    const QString student = addClass("21") + "01";
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990005'", {student});
    QVERIFY(print("book", student).pageText(1).contains("Xếp loại tốt nghiệp:   Không đạt"));
  }

  void graduationMarksAreThoseOfTheWindow() {
    useSmallSchool();
    QStringList students;
    for (const sql::Row first : db().query("select min(mahs) from udeHoSoSV group by left(mahs, 10)"))
      if (first.text(0).startsWith(u'1')) students << first.text(0).trimmed();
    QSet<RegulationNumber> compared;
    for (const grades::StudentMarks& student : grades::loadMarks(students)) {
      const grades::GraduationResult result = grades::graduationOf(student);
      if (!result.exam) continue;
      for (const char* paper : {"book", "graduation"})
        QCOMPARE(student.code + row(print(paper, student.code), "Điểm xếp loại tốt nghiệp"),
                 student.code + kit::markText(result.mark, result.format));
      compared << student.regulation().number;
    }
    QVERIFY(compared.size() >= 3);
  }

  void partsOfAnExamAreNoTests() {
    const QString code = addClass("33"), student = code + "01";
    db().execMany("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)",
                  {{"KD41", "Lý thuyết", 0.1}, {"KD42", "Thực hành", 0.2}});
    db().execMany("insert into udeCongThuc (mact, MaDiem, stt) values ('KC77', ?, ?)",
                  {{"KD41", 1}, {"KD42", 2}, {"KD01", 3}, {"KD10", 4}});
    db().exec("update udeHocPhan set macongthuc = 'KC77' where mahp = '9990001'");
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990001', ?, ?, 4)",
                  {{student, "KD41", 3}, {student, "KD42", 4}});
    QCOMPARE(row(print("book", student, "10"), "1. Toán", 2), "8|8.0");
    QCOMPARE(row(print("results3", student), "Toán", 2), "0|");
  }

  void aTransferredMarkHasNoSitting() {
    const QString code = addClass("33"), student = code + "01";
    db().exec("delete from udediem10101 where mahs = ? and mahp = '9990002' and lan <> 100", {student});
    QCOMPARE(row(print("results3", student), "Lý", 13), "0|||||||||||6.0|2");
  }

  void marksInWords() {
    const QList<std::pair<double, QString>> cases{{0, "Không"},      {0.5, "Không phẩy năm"},
                                                  {7.5, "Bảy rưỡi"}, {7.25, "Bảy phẩy ba"},
                                                  {9.96, "Mười"},    {10.5, ""},
                                                  {-1, ""}};
    for (const auto& [mark, words] : cases) QCOMPARE(kit::DiemBangChu(mark), words);
  }

  void aStudentNumberDoesNotLeadOutOfThePhotoFolder() {
    const QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("photos"));
    const QImage picture(3, 4, QImage::Format_RGB32);
    QVERIFY(picture.save(folder.filePath("secret.png")) && picture.save(folder.filePath("photos/own.png")));
    SetConfig("ma58", "1");
    SetConfig("pathanh", folder.filePath("photos"));
    LoadOptions();
    const QString code = addClass("31");
    db().execMany("update udeHoSoSV set masv = ? where mahs = ?",
                  {{"own", code + "01"}, {"../secret", code + "02"}});
    QVERIFY(!print("personal", code + "01").pageText(0).contains("Ảnh 3x4"));
    QVERIFY(print("personal", code + "02").pageText(0).contains("Ảnh 3x4"));
  }
};

QTEST_MAIN(TestStudentBooks)
#include "tst_studentbooks.moc"
