#include <QTemporaryDir>
#include <QTest>

#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"

using pages::beside;

namespace {

using Print = std::function<Printout(const QString& codes)>;

const std::pair<const char*, Print> kPapers[] = {
    {"TC", [](const QString& codes) { return gReport().InCNTN_TC(codes); }},
    {"DHCD", [](const QString& codes) { return gReport().InCNTN_DHCD(codes); }},
    {"VU", [](const QString& codes) { return gReport().InCNTN_VU(codes); }},
    {"TC2", [](const QString& codes) { return gReport().InCNTN_TC2(codes); }},
    {"TC3", [](const QString& codes) { return gReport().InCNTN_TC3(codes); }},
    {"TC4", [](const QString& codes) { return gReport().InCNTN_TC4(codes); }},
    {"TC5", [](const QString& codes) { return gReport().InCNTN_TC5(codes); }},
    {"DangHoc", [](const QString& codes) { return gReport().InCNDangHoc(codes, 300); }},
    {"SongNgu", [](const QString& codes) { return gReport().InCNSongNgu(codes, 300); }},
    {"A5", [](const QString& codes) { return gReport().InDangHocA5(codes); }},
    {"GioiThieu", [](const QString& codes) { return gReport().InGioiThieu(codes); }},
    {"QS", [](const QString& codes) { return gReport().InCNQS(codes, 300); }},
    {"VayVon", [](const QString& codes) { return gReport().InVayVon(codes, 1); }},
    {"DeNghi", [](const QString& codes) { return gReport().InDeNghi(codes, 3); }},
    {"TrungTuyen", [](const QString& codes) { return gReport().InTrungTuyen(codes, 300); }},
    {"RenLuyen", [](const QString& codes) { return gReport().InKetQuarenLuyen(codes, false); }},
    {"RenLuyenHK", [](const QString& codes) { return gReport().InKetQuarenLuyenHK(codes, 1, false); }},
    {"RenLuyenHK17", [](const QString& codes) { return gReport().InKetQuarenLuyenHK17(codes, 1, false); }},
};

/// Papers by which the school says that somebody studies there.
const QStringList kOfStudents{"DangHoc", "A5", "GioiThieu", "QS", "VayVon", "DeNghi"};

/// Its marks make graduates; who is recognised or archived would get no papers that say he studies.
QStringList sampleClass() {
  db().exec("update udeHoSoSV set luu = 0 where mahs like '1%'");
  db().exec("delete from udeVanBang");
  QStringList codes;
  for (const sql::Row row : db().query(
           "select mahs from udeHoSoSV where left(mahs, 10) = (select min(left(mahs, 10)) from udediem10101 "
           "where mahp = 'TN' and substring(mahs, 8, 1) = 'A') order by mahs"))
    codes << row.text(0);
  return codes;
}

/// Somebody without marks: a graduate, or for the papers of students none.
void makeFit(const QString& student, const QString& paper) {
  db().exec("delete from udeVanBang where mahs = ?", {student});
  if (!kOfStudents.contains(paper))
    db().exec("insert into udeVanBang (mahs, xeploai, DiemTN) values (?, N'Khá', 7)", {student});
}

QString named(const QString& student) { return GetHoSoSV(student).name + " (" + GetMaSV(student) + ')'; }

}  // namespace

class TestCertificates : public QObject {
  Q_OBJECT

 private slots:
  void init() { useTranscriptSchool(); }

  void everyPaperIsOnePageForEachPerson() {
    const QString sample = sampleClass().first(), code = addTranscriptClass("31");
    SetConfig("NguoiKy1", "TS. Nguyễn Minh Khang");
    for (const auto& [name, print] : kPapers) {
      makeFit(code + "02", name);
      const Printout printout = print(sample + ",1010150A3199," + code + "02,");
      pages::grab(printout.document, name, 1);
      QCOMPARE(name + pages::faults(printout.document).join("; "), name);
      QVERIFY2(printout.document.pageCount() == 2, name);
      QCOMPARE(printout.remarks, QStringList{"Không in vì chưa có hồ sơ: 1010150A3199"});
      const QString second = printout.document.pageText(1);
      QVERIFY2(second.contains("Trần Thị Bình", Qt::CaseInsensitive), name);
      const sql::Recordset before =
          db().query("select Hoten, ngaySinh, diaChi from udeHoSoSV where mahs = ?", {sample});
      for (int field = 0; field < 3; ++field)
        QVERIFY2(!second.contains(before.first().text(field), Qt::CaseInsensitive), name);
    }
  }

  void longTextsAreNeverCut() {
    const QString code = addTranscriptClass("31");
    overfillTranscriptClass(code);
    gReport().DonViCapTren("Bộ Lao động - Thương binh và Xã hội - Tổng cục Giáo dục nghề nghiệp");
    gReport().DonVi("Trường Cao đẳng Kỹ thuật Công nghệ và Du lịch Thành phố Hồ Chí Minh");
    SetConfig("tengoitruong", "Trường Cao đẳng Kỹ thuật Công nghệ và Du lịch Thành phố Hồ Chí Minh");
    SetConfig("NguoiKyThay", "KT.HIỆU TRƯỞNG|PHÓ HIỆU TRƯỞNG");
    SetConfig("NguoiKy1", "Phó giáo sư, Tiến sĩ|Nguyễn Minh Khang");
    SetConfig("TieuDeTN", "Giấy này có giá trị trong sáu tháng|kể từ ngày ký.");
    SetSettingDb("Options", "InghichuTN", "1");
    db().exec("update udeHoSoSV set diaChi = ?, NoiCap = ? where mahs = ?",
              {"Số 215/14B đường Nguyễn Thị Minh Khai, khu phố 7, phường Linh Trung, thành phố Thủ Đức",
               "Cục Cảnh sát quản lý hành chính về trật tự xã hội", code + "01"});
    db().exec("update udeNganh set TenNganh = ? where manganh = '10101'",
              {"Công nghệ kỹ thuật điều khiển và tự động hóa trong công nghiệp"});
    for (const auto& [name, print] : kPapers) {
      const report::Document document = print(code + "01").document;
      pages::grab(document, QString("long-") + name, 2);
      QCOMPARE(name + pages::faults(document).join("; "), name);
      QVERIFY2(document.pageCount() == 1, name);
    }
    for (const auto* paper : {&gReport().InCNTN_TC2, &gReport().InCNTN_TC3}) {
      const QString text = (*paper)(code + "01").document.pageText(0);
      for (const char* line : {"Giáo dục chính trị", "Văn hóa 7", "Xếp loại tốt nghiệp:", "kể từ ngày ký."})
        QVERIFY2(text.contains(line), line);
    }
  }

  /// Headings break where the name does; in a line it stands whole.
  void aNameInTwoLinesFitsIntoALine() {
    const QString student = addTranscriptClass("31") + "01";
    SetConfig("tengoitruong", "Trường Cao đẳng|Sông Xanh");
    for (const auto& [name, print] : kPapers) {
      const report::Document document = print(student).document;
      pages::grab(document, QString("two-lines-") + name, 1);
      const QStringList texts = pages::texts(document);
      QCOMPARE(name + texts.filter("|").join("; "), name);
      if (QStringList{"VayVon", "DeNghi", "TC4"}.contains(name))
        QVERIFY2(!texts.filter("TRƯỜNG CAO ĐẲNG SÔNG XANH").isEmpty(), name);
    }
  }

  void picturesComeFromTheSettingsAndTheRecord() {
    const QString code = addTranscriptClass("31");
    const QTemporaryDir folder;
    QImage picture(90, 120, QImage::Format_RGB32);
    picture.fill(QColor(200, 225, 200));
    QFile file(folder.filePath("picture.png"));
    QVERIFY(picture.save(file.fileName()) && file.open(QIODevice::ReadOnly));
    db().exec("update udeHoSoSV set anh = ? where mahs = ?", {file.readAll(), code + "01"});
    SetConfig("inlogo", "1");
    for (const char* key : {"OptionLogoTruong", "chukyCNTN", "OptionsNenCNTNM1"})
      SetConfig(key, file.fileName());
    const QHash<QString, std::pair<int, int>> expected{
        {"TC", {2, 2}}, {"TC2", {2, 1}}, {"QS", {1, 0}}, {"VayVon", {1, 1}}, {"DangHoc", {0, 0}}};
    for (const auto& [name, print] : kPapers) {
      if (!expected.contains(name)) continue;
      makeFit(code + "02", name);
      const report::Document document = print(code + "01," + code + "02").document;
      pages::grab(document, QString("pictures-") + name, 1);
      const auto pictures = [&](int page) {
        return int(std::ranges::count(document.page(page).boxes, report::Box::Picture, &report::Box::kind));
      };
      QVERIFY2(std::pair(pictures(0), pictures(1)) == expected[name], name);
    }
  }

  void statementsDoNotGrowWithTheList() {
    const QStringList codes = sampleClass();
    QVERIFY(codes.size() > 4);
    for (const auto& [name, print] : kPapers) {
      const auto cost = [&, print = print](const QString& list) {
        const qint64 before = db().statementCount();
        print(list);
        return db().statementCount() - before;
      };
      cost(codes.first());  // fills the look-ups
      QVERIFY2(cost(codes.join(u',')) <= cost(codes.first()) + 3, name);
    }
  }

  void resultsFollowTheRegulation() {
    // The course's average is 7.17 and the exam's result 8.
    const struct {
      const char* levelAndMode;
      const Member<Printout(QString)>& paper;
      const char* caption;
      QStringList expected;
    } cases[] = {
        {"31", gReport().InCNTN_TC, "- Điểm trung bình thi tốt nghiệp:", {"8.0"}},
        {"31", gReport().InCNTN_TC, "- Điểm xếp loại tốt nghiệp:", {"7.6", "- Xếp loại tốt nghiệp:"}},
        {"33", gReport().InCNTN_TC, "- Điểm trung bình chung toàn khóa:", {"7.2"}},
        {"31", gReport().InCNTN_TC2, "Giáo dục chính trị", {"Miễn"}},
        {"31", gReport().InCNTN_TC2, "Trung bình thi tốt nghiệp", {"8.0"}},
        {"21", gReport().InCNTN_TC2, "Trung bình thi tốt nghiệp", {"?"}},
        {"33", gReport().InCNTN_TC2, "Điểm xếp loại tốt nghiệp:", {"?"}},
        {"32", gReport().InCNTN_TC2, "Hệ:", {"Vừa làm vừa học"}},
        {"21", gReport().InCNTN_TC3, "Điểm trung bình chung toàn khóa:", {"7.17"}},
        {"31", gReport().InCNTN_TC3, "- Lý thuyết tổng hợp:", {"6.0"}},
        {"31", gReport().InCNTN_TC3, "Điểm xếp loại tốt nghiệp:", {"7.6"}},
    };
    for (const auto& [levelAndMode, paper, caption, expected] : cases) {
      useTranscriptSchool();
      QCOMPARE(beside(paper(addTranscriptClass(levelAndMode) + "01").document, caption, int(expected.size())),
               expected);
    }
  }

  void levelAndModeAreTheStudentsOwn() {
    for (const auto& [levelAndMode, sentence] :
         {std::pair("31", "Đã tốt nghiệp TRUNG CẤP CHUYÊN NGHIỆP - HỆ CHÍNH QUY"),
          {"33", "Đã tốt nghiệp TRUNG CẤP - HỆ CHÍNH QUY"},
          {"32", "Đã tốt nghiệp TRUNG CẤP - HỆ VỪA LÀM VỪA HỌC"}}) {
      const QStringList texts =
          pages::texts(gReport().InCNTN_TC3(addTranscriptClass(levelAndMode) + "01").document);
      QVERIFY2(texts.contains(sentence), qPrintable(texts.filter("Đã tốt nghiệp").join('|')));
    }
  }

  void whoOwesAUnitGetsNoRank() {
    for (const auto& [levelAndMode, none] : {std::pair("21", "Không đạt"), {"23", "Không"}}) {
      const QString student = addTranscriptClass(levelAndMode) + "01";
      const auto ranks = [&] {
        return beside(gReport().InCNTN_DHCD(student).document, "- Xếp hạng tốt nghiệp:") +
               beside(gReport().InCNTN_VU(student).document, "Xếp loại tốt nghiệp:");
      };
      QVERIFY(ranks().size() == 2 && !ranks().contains(none));
      db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990004'", {student});
      QCOMPARE(ranks(), QStringList(2, none));
    }
  }

  void aListLeavesOutWhoHasNotGraduated() {
    SetConfig("SoQD", "QĐ 5");
    for (const char* kind : {"21", "31", "33", "37"}) {
      const QString code = addTranscriptClass(kind), graduate = code + "01", other = code + "02";
      for (const auto& [name, print] : std::span(kPapers).first(7)) {
        const QString where = QString(kind) + name;
        const Printout both = print(graduate + ',' + other);
        QCOMPARE(where + QString::number(both.document.pageCount()) + both.remarks.join('|'),
                 where + "1Không in vì chưa tốt nghiệp: " + named(other));
        const QString alone = print(other).document.pageText(0);
        QVERIFY2(!alone.contains("Đủ điều kiện công nhận") && !alone.contains("QĐ 5"), qPrintable(where));
      }
      QVERIFY(gReport().InCNTN_TC2(graduate).document.pageText(0).contains(
          "Đủ điều kiện công nhận tốt nghiệp theo QĐ 5"));
    }
  }

  /// As these papers also serve courses without marks.
  void whoWasThereToTheEndOfACourseWithoutMarksHasCompletedIt() {
    const QString code = addTranscriptClass("53"), both = code + "01," + code + "02";
    db().exec("delete from udediem10101 where mahs like ?", {code + '%'});
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InCNTN_TC4(both));
    db().exec("update udeLop set ketthuc = 1 where malop = ?", {code});
    QCOMPARE(gReport().InCNTN_TC4(both).document.pageCount(), 2);
    const auto leftOut = [&] { return gReport().InCNTN_TC4(both).remarks.join('|'); };
    const auto archive = [&](const char* reason) {
      db().exec("update udeHoSoSV set luu = 1, lydoluu = ? where mahs = ?", {reason, code + "02"});
    };
    for (const char* expelledOrNeverThere : {"LD05", "LD06"}) {
      archive(expelledOrNeverThere);
      QCOMPARE(leftOut(), "Không in vì chưa tốt nghiệp: " + named(code + "02"));
    }
    archive("LD01");
    QCOMPARE(leftOut(), "");
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, ?)", {code + "01", "Không đạt"});
    QCOMPARE(leftOut(), "Không in vì chưa tốt nghiệp: " + named(code + "01"));
  }

  void theSchoolCertifiesNoStudiesOfWhoHasLeft() {
    const QString code = addTranscriptClass("31"), gone = code + "02";
    // Who gets no diploma goes on studying.
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Không đạt'), (?, N'Khá')",
              {code + "01", gone});
    for (const bool archived : {false, true}) {
      db().exec("update udeHoSoSV set luu = ?, lydoluu = 'LD02' where mahs = ?", {archived, gone});
      const QString why = (archived ? "hồ sơ đã lưu trữ (" + GetTieuThuc("LD02") + ')' : "đã tốt nghiệp") +
                          ": " + named(gone);
      QCOMPARE(gReport().InTheSV(code + "01," + gone, 1, false).remarks.join('|'), "Không in vì " + why);
      for (const auto& [name, print] : kPapers) {
        if (!kOfStudents.contains(name)) continue;
        const Printout both = print(code + "01," + gone), alone = print(gone);
        QCOMPARE(name + both.remarks.join('|'), name + ("Không in vì " + why));
        QCOMPARE(name + alone.remarks.join('|'), name + ("Vẫn in, dù " + why));
        QVERIFY(both.document.pageCount() == 1 && alone.document.pageCount() == 1);
      }
    }
  }

  void withoutAParentBodyTheSchoolStandsOverItsAddress() {
    const QString student = addTranscriptClass("31") + "01";
    for (const auto& [parent, head] :
         {std::pair("Ủy ban", QStringList{"ỦY BAN", "CAO ĐẲNG A"}), {"", {"CAO ĐẲNG A", "215 BỜ SÔNG"}}}) {
      nameSchool(parent, "Cao đẳng A", "215 Bờ Sông");
      for (const auto& [name, print] : kPapers) {
        const report::Document document = print(student).document;
        pages::grab(document, QString("head-%1-%2").arg(name, *parent ? "parent" : "none"), 1);
        QStringList lines = pages::texts(document);
        lines.removeIf([](const QString& line) {
          return !QStringList{"ỦY BAN", "CAO ĐẲNG A", "215 BỜ SÔNG"}.contains(line);
        });
        // Some are printed on paper that has a head.
        if (!lines.isEmpty()) QCOMPARE(name + lines.join('|'), name + head.join('|'));
      }
    }
  }

  void lockedGraduationMarksStayOff() {
    const QString code = addTranscriptClass("31");
    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {code});
    db().exec("delete from udeRights where menukey = 'nhapdiemTN'");
    logInAs("DAOTAO");
    const report::Document certificate = gReport().InCNTN_TC3(code + "01").document;
    QVERIFY(!certificate.pageText(0).contains("Thực hành nghề"));
    QCOMPARE(beside(certificate, "Điểm xếp loại tốt nghiệp:"), QStringList());
    QCOMPARE(beside(certificate, "Điểm trung bình chung toàn khóa:"), QStringList{"7.2"});

    db().exec("insert into udeVanBang (mahs, xeploai, DiemTN) values (?, N'Giỏi', 8.4)", {code + "01"});
    logInAs("GIAOVU1");
    const report::Document recognised = gReport().InCNTN_TC3(code + "01").document;
    QVERIFY(!recognised.pageText(0).contains("Thực hành nghề"));
    QCOMPARE(beside(recognised, "Điểm xếp loại tốt nghiệp:") + beside(recognised, "Xếp loại tốt nghiệp:"),
             (QStringList{"8.4", "Giỏi"}));
  }

  void trainingCertificatesTellDatesAndTheRegister() {
    const QString code = addTranscriptClass("53"), both = code + "01," + code + "02";
    db().exec("update udeLop set NgayBD = ?, NgayKt = ? where malop = ?",
              {QDate(2025, 9, 1), QDate(2025, 9, 30), code});
    db().exec(
        "insert into udeVanBang (mahs, SoQD, SoVaoSo, NgayCap, ngayVaoSo) values (?, '12/QD', 'S77', ?, ?)",
        {code + "01", QDate(2026, 2, 5), QDate(2026, 3, 5)});
    QVERIFY(pages::texts(gReport().InCNTN_TC4(both).document)
                .contains("Thời gian học 30 ngày, Từ ngày: 01/9/2025 đến ngày: 30/9/2025"));
    const report::Document folded = gReport().InCNTN_TC5(both).document;
    for (const char* text : {"Ngày 05 tháng 02 năm 2026", "Ngày 05 tháng 3 năm 2026", "Vào sổ số: S77"}) {
      QVERIFY2(pages::texts(folded, 0).contains(text), text);
      QVERIFY2(!pages::texts(folded, 1).contains(text), text);
    }
    const report::Document bilingual = gReport().InCNSongNgu(code + "01", 0).document;
    pages::grab(bilingual, "shortcourse");
    QCOMPARE(pages::faults(bilingual), QStringList());
    QCOMPARE(beside(bilingual, "From:", 3), (QStringList{"01 Sep 2025", "To:", "30 Sep 2025"}));
    QCOMPARE(beside(bilingual, "Average marks:"), QStringList{"7.6"});
  }

  void feeFormsConfirmTheTermsFee() {
    const QString student = addTranscriptClass("31") + "01";
    db().execMany(
        "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values ('10101', 1, 2050, ?, "
        "'0', ?)",
        {{1, 1'000'000}, {3, 3'000'000}});
    db().exec("update udeHoSoSV set tenme = 'Mai' where mahs = ?", {student});
    QCOMPARE(beside(gReport().InVayVon(student, 0).document, "Tổng số tiền học phí:"),
             QStringList{"4 000 000 VNĐ"});
    const report::Document request = gReport().InDeNghi(student, 3).document;
    QCOMPARE(beside(request, "Số tiền học phí học kỳ:"), QStringList{"3 000 000 VNĐ"});
    QCOMPARE(beside(request, "Họ tên Cha/Mẹ học sinh, sinh viên:"), QStringList{"Mai"});
    QCOMPARE(beside(request, "Hiện là học sinh/sinh viên năm thứ:").first().simplified(),
             "2 Học kỳ: 1 Năm học: 2051-2052");
    SetConfig("xacnhanhocphiThang", "1", {}, Scope::User);
    SetConfig("hocphiThang", "450000", {}, Scope::User);
    QCOMPARE(beside(gReport().InVayVon(student, 1).document, "Số tiền học phí theo tháng:"),
             QStringList{"450 000 VNĐ"});
  }

  void anApplicantGetsTheLetter() {
    const sql::Recordset applicant =
        db().query("select top 1 mahs, Hoten from udeHoSoSV where mahs like '2%' and TrungTuyen = 1");
    const report::Document letter = gReport().InTrungTuyen(applicant.first().text(0), 0).document;
    QCOMPARE(beside(letter, "Họ và tên"), QStringList{applicant.first().text(1).toUpper()});
    QCOMPARE(beside(letter, "Ngày khai giảng"), QStringList{GetConfig("giaybaongaykg")});
  }

  void conductSheetsAddUpAndTheBlankOneTellsNobody() {
    const QString student = addTranscriptClass("31") + "01";
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'RLHK', ?, ?, 3)",
                  {{student, "D1", 20}, {student, "D11", 30}, {student, "D5", 7}, {student, "TDKT", 4}});
    db().exec("insert into udeRenluyen (mahs, matieuchi, hocky, lydo) values (?, 'KT', 3, ?)",
              {student, "Giải nhất"});
    db().exec("insert into udeKyLuat (mahs, HocKy, noidungkl, xet) values (?, 3, N'Đi muộn', 1)", {student});
    const report::Document term = gReport().InKetQuarenLuyenHK(student, 3, false).document;
    QCOMPARE(beside(term, "Tổng số điểm (1)+(2)+(3)+(4)+(5):", 4), (QStringList{"100", "30", "", "27"}));
    QCOMPARE(beside(term, "Điểm cộng khen thưởng:", 2), (QStringList{"4", "Lý do: Giải nhất"}));
    QCOMPARE(beside(term, "Điểm trừ kỷ luật:"), QStringList{"Lý do: Đi muộn"});  // as on the screen
    QCOMPARE(beside(term, "Điểm rèn luyện học kỳ:"), QStringList{"90"});
    QVERIFY(pages::texts(term).contains("Học kỳ 1 Năm học 2051 - 2052"));
    QCOMPARE(beside(gReport().InKetQuarenLuyenHK17(student, 3, false).document, "Tổng điểm lớp đánh giá:"),
             QStringList{"20"});
    db().exec("delete from udediem10101 where mahs = ? and maheso in ('D1', 'D5') and lan = 3", {student});
    QCOMPARE(beside(gReport().InKetQuarenLuyenHK(student, 3, false).document, "Tổng điểm lớp đánh giá:"),
             QStringList());

    const QString blank = gReport().InKetQuarenLuyenHK(student, 3, true).document.pageText(0);
    for (const char* own : {"Lê Văn An", "01/02/2032", "Giải nhất", "27"})
      QVERIFY2(!blank.contains(own), own);

    const report::Document course = gReport().InKetQuarenLuyen(student, false).document;
    QCOMPARE(beside(course, "1", 2), (QStringList{"1", "80"}));
    QCOMPARE(beside(course, "4", 2), (QStringList{"4", "90"}));

    db().exec("delete from udeHoSoSVe where mahs = ?", {student});
    db().exec("insert into udeHoSoSVe (mahs, HoTenE) values (?, 'An Le')", {student});
    const report::Document english = gReport().InKetQuarenLuyen(student, true).document;
    pages::grab(english, "RenLuyen-English");
    QCOMPARE(pages::faults(english), QStringList());
    QCOMPARE(beside(english, "Name"), QStringList{"AN LE"});
    QCOMPARE(beside(english, "4", 2), (QStringList{"4", "90"}));
  }
};

QTEST_MAIN(TestCertificates)
#include "tst_certificates.moc"
