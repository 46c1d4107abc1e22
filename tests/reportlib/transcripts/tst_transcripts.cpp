#include <QTemporaryDir>
#include <QTest>

#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/results/periodresult.h"
#include "system/numberformat.h"
#include "tests/support/pages.h"
#include "tests/support/printedrow.h"
#include "tests/support/transcriptclass.h"

namespace {

using Paper = Member<Printout(QString, QString, bool)>;

struct Model {
  const char* name;
  const Paper& member;
  const char* levelAndMode;
};
const Model kModels[] = {
    {"base", gReport().InKetQuaHT, "31"},      {"base22", gReport().InKetQuaHT, "38"},
    {"trade", gReport().InKetQuaHT, "33"},     {"m2", gReport().InKetQuaMau2, "32"},
    {"m2trade", gReport().InKetQuaMau2, "33"}, {"m2of22", gReport().InKetQuaMau2, "37"},
    {"m3", gReport().InKetQuaMau3, "31"},      {"m4", gReport().InKetQuaHTM4, "31"},
    {"m5", gReport().InKetQuaNghe, "33"},      {"m6", gReport().InKetQuaHTM6, "31"},
    {"m8", gReport().InKetQuaHTM8, "31"},      {"m9", gReport().InKetQuaMau9, "38"},
};

const Model& named(const QString& name) {
  return *std::ranges::find_if(kModels, [&](const Model& model) { return model.name == name; });
}

}  // namespace

class TestTranscripts : public QObject {
  Q_OBJECT

  static void eachModel() {
    QTest::addColumn<QString>("model");
    for (const Model& model : kModels) QTest::newRow(model.name) << model.name;
  }

 private slots:
  void init() { useTranscriptSchool(); }

  void saysWhatTheMarksGive_data() {
    QTest::addColumn<QString>("model");
    QTest::addColumn<QString>("period");
    QTest::addColumn<QString>("caption");
    QTest::addColumn<QString>("cells");
    // clang-format off
    const char* cases[][4] = {
        {"base",    "",      "Lý",                                  "2|6.0"},
        {"base",    "",      "Hóa",                                 "2|Miễn"},
        {"base",    "",      "Giáo dục chính trị",                  "0|Miễn"},
        {"base",    "",      "Lý thuyết tổng hợp",                  "1|6.0"},
        {"base",    "",      "ĐIỂM TRUNG BÌNH THI TỐT NGHIỆP",      "8.0"},
        {"base",    "",      "- Điểm xếp loại tốt nghiệp",          "7.6|- Xếp loại tốt nghiệp|Trung bình khá"},
        {"base",    "= 1",   "- Điểm trung bình các môn học",       "7.2|- Xếp loại|Trung bình khá"},
        {"base",    "= 1",   "Sử",                                  "?"},
        {"base",    "= 1",   "Thực hành nghề",                      "?"},
        {"base",    "Năm 2", "- Điểm rèn luyện",                    "90"},
        {"base",    "= 5",   "- Điểm rèn luyện",                    "- Xếp loại rèn luyện"},
        {"base",    "< 3",   "- Điểm rèn luyện",                    "80"},
        {"base22",  "",      "- Điểm trung bình chung toàn khóa",   "7.2|- Xếp loại học tập|Khá"},
        {"trade",   "",      "- Điểm tổng kết khóa học",            "7.6|- Xếp loại tốt nghiệp|Khá"},
        {"m2",      "",      "Lý",                                  "2|4.0|6.0"},
        {"m2",      "",      "Toán",                                "3|8.0|"},
        {"m2",      "",      "Lý thuyết tổng hợp",                  "1|4.0|6.0"},
        {"m2trade", "",      "- Điểm xếp loại tốt nghiệp",          "7.6"},
        {"m2of22",  "",      "Sử",                                  "1|3.0||7.0|"},
        {"m2of22",  "",      "* ĐIỂM TRUNG BÌNH CHUNG TOÀN KHÓA",   "5.8|6.5|7.2|"},
        {"m2of22",  "",      "Lý thuyết tổng hợp",                  "1|4.0|6.0||"},
        {"m2of22",  "= 1",   "Điểm trung bình các môn học",         "6.4|7.2|||Xếp loại: Khá"},
        {"m3",      "",      "Hình thức",                           "Chính quy tập trung|Thời gian đào tạo|3 năm"},
        {"m5",      "",      "- Giáo dục chính trị",                "Miễn"},
        {"m5",      "",      "- Điểm đánh giá xếp loại tốt nghiệp", "7.6"},
        {"m6",      "",      "Sử",                                  "1|3.0|7.0"},
        {"m6",      "",      "TBC Năm thứ nhất",                    "5|6.4|7.2"},
        {"m6",      "",      "Kết quả xét năm thứ hai",             "Đủ điều kiện dự thi tốt nghiệp"},
        {"m6",      "= 1",   "Kết quả xét năm thứ hai",             "?"},
        {"m8",      "",      "* ĐIỂM TRUNG BÌNH CHUNG TOÀN KHÓA",   "7.2"},
        {"m9",      "",      "Thể dục",                             "1/45||||||6.5"},
        {"m9",      "",      "Hóa",                                 "2/45||||||Miễn"},
        {"m9",      "",      "6. Khen thưởng:",                     "Không"},
    };
    // clang-format on
    for (const auto& one : cases)
      QTest::addRow("%s %s %s", one[0], one[1], one[2]) << one[0] << one[1] << one[2] << one[3];
  }
  void saysWhatTheMarksGive() {
    QFETCH(QString, model);
    QFETCH(QString, period);
    QFETCH(QString, caption);
    QFETCH(QString, cells);
    const QString student = addTranscriptClass(named(model).levelAndMode) + "01";
    QCOMPARE(row(named(model).member(student, period, true).document, caption, int(cells.count(u'|')) + 1),
             cells);
  }

  void onlyWhoHasGraduatedHasCompletedTheCourse() {
    const QString code = addTranscriptClass("31");
    const auto sentence = [&](const char* number) {
      return pages::texts(gReport().InKetQuaHTM6(code + number, "", true).document)
          .filter("chương trình đào tạo", Qt::CaseInsensitive)
          .join('|');
    };
    QVERIFY(sentence("01").startsWith("Đã hoàn thành chương trình đào tạo ngành"));
    QVERIFY(sentence("02").startsWith("Chương trình đào tạo ngành"));
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {code + "01"});
    QVERIFY(sentence("01").startsWith("Chương trình đào tạo ngành"));
  }

  void aNameInTwoLinesFitsIntoALine() {
    SetConfig("tengoitruong", "Trường Cao đẳng|Sông Xanh");
    const report::Document document =
        gReport().InKetQuaHTM6(addTranscriptClass("31") + "01", "", true).document;
    pages::grab(document, "m6-two-lines");
    QVERIFY(pages::texts(document).contains("HIỆU TRƯỞNG TRƯỜNG CAO ĐẲNG SÔNG XANH CHỨNG NHẬN"));
  }

  void aPageKnowsOnlyItsOwnStudent_data() { eachModel(); }
  void aPageKnowsOnlyItsOwnStudent() {
    QFETCH(QString, model);
    const Paper& print = named(model).member;
    const QString code = addTranscriptClass(named(model).levelAndMode);
    for (const QString period : {"", "= 1", "Năm 2", "< 4", "= 9"}) {
      const report::Document both = print(code + "01," + code + "02", period, true).document;
      QCOMPARE(both.pageCount(), 2);
      QCOMPARE(pages::faults(both), QStringList());
      QCOMPARE(both.pageText(1), print(code + "02", period, true).document.pageText(0));
      if (period.isEmpty()) pages::grab(both, model);
    }
  }

  /// Before the exam, and for a user who may not see it.
  void nothingRestsOnAnExamThatIsNotShown_data() { eachModel(); }
  void nothingRestsOnAnExamThatIsNotShown() {
    QFETCH(QString, model);
    const QString code = addTranscriptClass(named(model).levelAndMode);
    const auto print = [&] { return named(model).member(code + "01", "", true).document.pageText(0); };
    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {code});
    QVERIFY(print().contains("7.6"));

    logInAs("HIEUTRUONG");
    const QString locked = print();
    QVERIFY(!locked.contains("7.6") && !locked.contains("9.0"));
    db().exec("delete from udediem10101 where mahp = 'TN'");
    QCOMPARE(print(), locked);

    logInAs("ADMIN");
    const QString ahead = print();
    for (const char* wrong : {"\n0.0", "3.6", "Không đạt", "KHÔNG ĐẠT"})
      QVERIFY2(!ahead.contains(wrong), wrong);

    db().exec("insert into udeVanBang (mahs, xeploai, DiemTN) values (?, N'Giỏi', 8.4)", {code + "01"});
    QVERIFY(print().contains("8.4"));
    logInAs("HIEUTRUONG");
    QVERIFY(!print().contains("8.4"));
  }

  /// Most of the class have yet to sit an exam: then the average would be 5.2, and the unit's mark what the
  /// formula makes of the tests.
  void aPeriodThatIsNotOverHasNoAverage_data() { eachModel(); }
  void aPeriodThatIsNotOverHasNoAverage() {
    QFETCH(QString, model);
    const QString code = addTranscriptClass(named(model).levelAndMode);
    db().exec("delete from udediem10101 where mahp = '9990002'");
    db().exec("update udeHocPhan set macongthuc = 'KC01' where mahp in ('9990002', '9990005')");
    db().exec("delete from udediem10101 where mahp = '9990005'");
    for (const char* unit : {"9990002", "9990005"})
      db().execMany(
          "insert into udediem10101 (mahs, mahp, maheso, lan, diem, ketqua) values (?, ?, ?, ?, ?, ?)",
          {{code + "01", unit, "KD98", 98, 7.8, sql::Value()},
           {code + "01", unit, "KD99", 99, 3.1, sql::Value()},
           {code + "01", unit, "KD10", 100, 3.1, "Chưa thi lần 1"}});
    for (const QString period : {"", "= 1"}) {
      const QString page = named(model).member(code + "01", period, true).document.pageText(0);
      for (const char* wrong : {"3.1", "5.2", "5.17", "4.8", "Yếu", "Không đạt", "KHÔNG ĐẠT", "Thôi học"})
        QVERIFY2(!page.contains(wrong), wrong);
    }
  }

  /// The average is made of it, too.
  void aTypedFinalMarkIsPrinted_data() { eachModel(); }
  void aTypedFinalMarkIsPrinted() {
    QFETCH(QString, model);
    const QString code = addTranscriptClass(named(model).levelAndMode);
    db().exec("update udediem10101 set diem = 5.6 where mahs = ? and mahp = '9990001' and lan = 100",
              {code + "01"});
    const report::Document paper = named(model).member(code + "01", "", true).document;
    QVERIFY2(pages::beside(paper, "Toán", 3).contains("5.6"),
             qPrintable(pages::beside(paper, "Toán", 3).join(u'|')));
  }
  void aTypedMarkOfTheFirstStudyIsPrinted() {
    const QString code = addTranscriptClass(named("m6").levelAndMode);
    db().exec("update udediem10101 set diem = 2 where mahp = 'LAN1' and lan = 100");
    QCOMPARE(row(named("m6").member(code + "01", "", true).document, "Sử", 3), "1|2.0|7.0");
  }

  void aLongCourseIsPrintedWhole_data() { eachModel(); }
  void aLongCourseIsPrintedWhole() {
    QFETCH(QString, model);
    const QString code = addTranscriptClass(named(model).levelAndMode);
    overfillTranscriptClass(code);
    if (model == "m6") db().exec("update udeHocBong set lanhb = 1 + lanhb % 4 where malop = ?", {code});
    QImage picture(200, 200, QImage::Format_RGB32);
    picture.fill(QColor(255, 245, 215));
    const QTemporaryDir folder;
    QVERIFY(picture.save(folder.filePath("a.png")));
    for (const char* key : {"OptionLogoTruong", "OptionNenTruong", "chukydiem"})
      SetConfig(key, folder.filePath("a.png"));
    SetConfig("inlogo", "1");
    SetConfig("SoQD", "Theo quyết định số 12|ngày 01/07/2052");
    SetConfig("NguoiKy1", "TS. Phạm Văn Ký");

    const report::Document document = named(model).member(code + "01", "", true).document;
    pages::grab(document, model + "-long");
    QCOMPARE(pages::faults(document), QStringList());
    QCOMPARE(pages::texts(document).filter("Chuyên đề").size(), 75);
    QCOMPARE(pages::texts(document).filter("Văn hóa 7").size(), 1);
    const QStringList last = pages::texts(document, document.pageCount() - 1);
    QVERIFY(last.contains("TS. Phạm Văn Ký") && !last.filter("Chuyên đề").isEmpty());
    QVERIFY(last.last().endsWith(QString("; Trang:%1/%1").arg(document.pageCount())));
  }

  void anExemptionOfKindZeroCountsToo() {
    const QString student = addTranscriptClass("31") + "01";
    const QString withoutKind = gReport().InKetQuaHT(student, "", true).document.pageText(0);
    db().exec("update udeMienThi set Loai = 0 where mahs = ? and mahp = 'TN1'", {student});
    QCOMPARE(gReport().InKetQuaHT(student, "", true).document.pageText(0), withoutKind);
  }

  /// There the exam counts as two credits: (43 + 2 x 8) / 8.
  void elementaryCoursesTellBothMarks() {
    const QString student = addTranscriptClass("43") + "01";
    for (const Paper* paper : {&gReport().InKetQuaHT, &gReport().InKetQuaNghe})
      QCOMPARE(row((*paper)(student, "", true).document, "- Điểm đánh giá xếp loại tốt nghiệp", 1), "7.4");
    QCOMPARE(row(gReport().InKetQuaHT(student, "", true).document, "- Điểm trung bình chung toàn khóa", 1),
             "7.2");
    db().exec("update udeDonVi set Quydinhmoi = 1");
    QCOMPARE(row(gReport().InKetQuaHT(student, "", true).document, "- Điểm tổng kết khóa học", 1), "7.4");
  }

  void nobodyWhoOwesAUnitGraduatesFromATradeCourse() {
    db().exec("update udeDonVi set Quydinhmoi = 1");
    for (const char* kind : {"33", "43"}) {
      const QString student = addTranscriptClass(kind) + "01";
      db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002'", {student});
      for (const char* model : {"trade", "m2trade", "m5"})
        QCOMPARE(row(named(model).member(student, "", true).document, "- Xếp loại tốt nghiệp", 1), "Không");
    }
  }

  void eachStudentGetsHisOwnModel() {
    const QString base = addTranscriptClass("31") + "01", trade = addTranscriptClass("33") + "01";
    const report::Document mixed = gReport().InKetQuaHT(trade + ',' + base + ',' + trade, "", false).document;
    QCOMPARE(mixed.pageCount(), 3);
    for (int page = 0; page < 3; ++page) QCOMPARE(mixed.pageText(page).contains("Môn học/Mô-đun"), page != 1);
    QVERIFY(!mixed.pageText(1).contains("rèn luyện"));
  }

  void whoHasOnlyAppliedHasNoneInAList() {
    const QString student = addTranscriptClass("31") + "01", applicant = "2010126A3101";
    db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, ?)", {applicant, "Lê Dung"});
    const Printout mixed = gReport().InKetQuaHT(applicant + ',' + student, "", false);
    QCOMPARE(mixed.document.pageCount(), 1);
    QCOMPARE(mixed.remarks, QStringList{"Không in vì chưa vào lớp: Lê Dung (" + applicant + ')'});
  }

  void aSubstituteStandsForItsPlannedUnit() {
    const QString student = addTranscriptClass("38") + "01";
    db().exec("insert into udeHocPhan (mahp, TenHP, heso) values ('9990009', N'Địa', 4)");
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, tuChon) values ('10101', '9990002', '9990009')");
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990009', 'KD10', 9, 100)",
        {student});
    const report::Document document = gReport().InKetQuaHT(student, "= 1", false).document;
    QCOMPARE(row(document, "Địa", 2), "4|9.0");
    QCOMPARE(row(document, "Lý", 1), "?");
    QCOMPARE(row(document, "- Điểm trung bình các môn học", 1), "8.6");
  }

  void obeysTheSettings() {
    const QString base = addTranscriptClass("31") + "01", trade = addTranscriptClass("33") + "01",
                  by22 = addTranscriptClass("37") + "01";
    SetConfig("noidungkhenky", "");
    SetConfig("inDKmondieukien", "1");
    db().exec("insert into udeKetQua (mahs, HocKy, Loai, khenthuongxet) values (?, 0, 'TK', ?)",
              {by22, "[B] Giấy khen|tỉnh"});
    db().exec("update udeMienThi set GhiChuIn = N'Học hè' where mahp = '9990004'");
    const report::Document noted = gReport().InKetQuaMau2(by22, "", true).document;
    QVERIFY(pages::texts(noted).contains("II. Khen thưởng: [B] Giấy khen|tỉnh;  Kỷ luật: Không"));
    QCOMPARE(row(noted, "Thể dục", 1), "ĐK");
    QCOMPARE(pages::beside(noted, "Sử", 6).last(), "Học hè");
    db().exec("update udeKetQua set khenthuongxet = '', khenthuong = N'Bằng khen', nhaptay = 'khenthuong'");
    QVERIFY(pages::texts(gReport().InKetQuaMau2(by22, "", true).document)
                .contains("II. Khen thưởng: Bằng khen;  Kỷ luật: Không"));

    for (const char* option : {"InKT", "KoHeSo", "koinTongTN", "Incaclanthitn"})
      SetSettingDb("Options", option, "1");
    SetSettingDb("IN", "dsToanKhoa", "900");
    const report::Document plain = gReport().InKetQuaHT(base, "", true).document;
    QVERIFY(pages::texts(plain).contains("ĐIỂM CÁC HỌC PHẦN TOÀN KHÓA"));
    QCOMPARE(row(plain, "Thực hành nghề", 2), "|9.0");
    QCOMPARE(row(plain, "- Xếp loại học tập", 1), "?");
    QCOMPARE(plain.find("cong hoa xa hoi")[0].rect.top(), 900);
    const report::Document sittings = gReport().InKetQuaHT(trade, "", true).document;
    QCOMPARE(row(sittings, "Lý thuyết tổng hợp", 2), "4.0|6.0");
    QCOMPARE(row(sittings, "ĐIỂM TRUNG BÌNH THI TỐT NGHIỆP", 1), "?");
  }

  /// On every model that has one.
  void theDecisionIsTheGraduatesOwn() {
    SetConfig("SoQD", "QĐ của khóa này");
    const QString student = addTranscriptClass("31") + "01";
    const auto printing = [&](const QString& decision) {
      QStringList models;
      for (const Model& model : kModels)
        if (model.member(student, "", true).document.pageText(0).contains(decision)) models << model.name;
      return models;
    };
    QCOMPARE(printing("QĐ của khóa này"), QStringList());  // nobody has recognised him yet
    db().exec("insert into udeVanBang (mahs, xeploai, DiemTN) values (?, N'Khá', 7.6)", {student});
    const QStringList models = printing("QĐ của khóa này");
    QVERIFY(models.size() > 5);
    db().exec("update udeVanBang set SoQD = N'QĐ năm ấy' where mahs = ?", {student});
    QCOMPARE(printing("QĐ năm ấy"), models);
    QCOMPARE(printing("QĐ của khóa này"), QStringList());
  }

  void theUsualLineIsPrintedOnlyWhereItIsTrue() {
    const QString code = addTranscriptClass("31"), usual = "II. KHEN THƯỞNG, KỶ LUẬT: KHÔNG";
    const auto prints = [&](const QString& line) {
      return pages::texts(gReport().InKetQuaHT(code + "01", "", true).document).contains(line);
    };
    QVERIFY(prints(usual));
    db().exec("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, xet) values (?, 2, 'KL93', 1)", {code + "01"});
    QVERIFY(prints("II. Khen thưởng: Không;  Kỷ luật: Cảnh cáo (Kỳ:2)"));
    db().exec("insert into udeKhenthuong (mahs, HocKy, NoiDungKT) values (?, 3, N'Giải nhất')",
              {code + "01"});
    QVERIFY(prints("II. Khen thưởng: Giải nhất (Kỳ:3);  Kỷ luật: Cảnh cáo (Kỳ:2)"));
    SetConfig("noidungkhenky", "II. KHEN THƯỞNG: xem quyết định", {}, Scope::User);
    QVERIFY(prints("II. KHEN THƯỞNG: xem quyết định"));
  }

  void agreesWithTheResultsOfEveryClassOfTheSchool() {
    useSmallSchool();
    QStringList students;
    for (const sql::Row first : db().query(
             "select min(mahs) from udeHoSoSV where substring(mahs, 9, 2) in "
             "('31', '32', '33', '36', '37', '38') and left(mahs, 10) in (select malop from udeHocBong) "
             "group by left(mahs, 10)"))
      students << first.text(0).trimmed();
    QVERIFY(students.size() > 5);
    for (const grades::StudentMarks& student : grades::loadMarks(students)) {
      const grades::PeriodResult result = grades::resultOf(student, grades::Period::year(1));
      QCOMPARE(result.average.has_value(), !isOpen(student, grades::Period::year(1)));
      if (!result.average) continue;
      const QStringList line = pages::beside(gReport().InKetQuaHT(student.code, "Năm 1", true).document,
                                             "- Điểm trung bình các môn học", 3);
      QCOMPARE(line.first(), sys::formatNumber(result.average.value(), "0.0"));
      QCOMPARE(line.last(), result.rank.name.trimmed());

      // The paper of trade courses has other captions.
      const grades::GraduationResult graduation = grades::graduationOf(student);
      if (student.regulation().mode == StudyMode::Trade || !graduation.mark) continue;
      QCOMPARE(row(gReport().InKetQuaHT(student.code, "", true).document, "- Điểm xếp loại tốt nghiệp", 3),
               sys::formatNumber(*graduation.mark, "0.0") + "|- Xếp loại tốt nghiệp|" + graduation.rank.name);
    }
    for (const Model& model : kModels) {
      const report::Document document = model.member(students.join(u','), "", true).document;
      QCOMPARE(pages::faults(document), QStringList());
      pages::grab(document, QString(model.name) + "-sample", 1);
    }
  }

  void statementsDoNotGrowWithTheList() {
    const QString one = addTranscriptClass("31"), other = addTranscriptClass("32");
    const auto statements = [](const QString& codes) {
      const qint64 before = db().statementCount();
      gReport().InKetQuaHT(codes, "", true);
      return db().statementCount() - before;
    };
    statements(one + "01");  // reads the catalogues
    QCOMPARE(statements(one + "01," + one + "02," + other + "01," + other + "02"), statements(one + "01"));
  }

  void aFailedReadStopsTheReport() {
    const QString student = addTranscriptClass("31") + "01";
    db().exec("drop table udeKyLuat");
    QVERIFY_THROWS_EXCEPTION(std::exception, gReport().InKetQuaHT(student, "", true));
  }
};

QTEST_MAIN(TestTranscripts)
#include "tst_transcripts.moc"
