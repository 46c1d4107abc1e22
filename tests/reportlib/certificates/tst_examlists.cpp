#include <QTest>

#include "reportlib/certificates/lists/examnotes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/session.h"
#include "rules/exams/printoptions.h"
#include "system/clock.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"

using pages::beside;

class TestExamLists : public QObject {
  Q_OBJECT

  const QString kUnit = "9990004";  ///< of term 3
  QString class_;
  int exam_ = 0;

  QString student(int number) const { return class_ + QString("%1").arg(number, 2, 10, QChar(u'0')); }
  QString students(int count) const {
    QStringList codes;
    for (int number = 1; number <= count; ++number) codes << student(number);
    return codes.join(u',');
  }

  /// Seats the class's first students in P1, numbered B01 ..., with codes that run down from 199.
  void seat(int count, bool graduation = false) {
    exam_ = int(db().insert("insert into udeKhoaThi (TotNghiep, ngaythi, GioThi) values (?, ?, '7h30')",
                            {graduation, QDate(2025, 12, 1)}));
    QList<sql::Params> seats;
    for (int number = 1; number <= count; ++number)
      seats.append(
          {exam_, kUnit, student(number), "B" + student(number).right(2), 200 - number, 1 + number % 2});
    db().execMany(
        "insert into udeKhoaThiCT (maKT, mahp, mahs, SBD, phong, Phach, tui) values (?, ?, ?, ?, 'P1', ?, ?)",
        seats);
  }

  QList<std::pair<QString, std::function<Printout()>>> papers(int count) {
    seat(count);
    const QString codes = students(count), subject = kUnit + "         Sử";
    clsReport& library = gReport();
    return {
        {"list1",
         [=, this, &library] { return library.GetDanhSach(codes, false, kUnit, false, 1, "DANH SÁCH THI"); }},
        {"list2",
         [=, this, &library] { return library.GetDanhSach(codes, true, kUnit, false, 2, "DANH SÁCH THI"); }},
        {"practical", [=, &library] { return library.GetDanhSachTH(codes, false, {}, "THI THỰC HÀNH"); }},
        {"practicalmarks",
         [=, this, &library] { return library.GetThucHanh(codes, "BẢNG ĐIỂM", {}, false, kUnit, "2"); }},
        {"roll",
         [=, this, &library] {
           return library.InDiemDanh(codes, {}, {}, false, 2, 300, kUnit, {}, "Môn thi:");
         }},
        {"room", [=, this, &library] { return library.InDSThiTN(exam_, "P1", subject); }},
        {"roomsigning", [=, this, &library] { return library.InDSThiTN_kyten(exam_, "P1", subject); }},
        {"roommarks", [=, this, &library] { return library.InDSThiTN_diem(exam_, "P1", subject); }},
        {"door", [this, &library] { return library.InDanPhong(exam_, kUnit, "P1"); }},
        {"codes", [this, &library] { return library.InPhach(exam_, kUnit, "P1", 0, {}); }},
        {"diplomas", [this, &library] { return library.InBangTN(class_, 300); }},
        {"cards", [this, &library] { return library.InLuuThe(class_, 300); }}};
  }

  static void choose(const char* option, const QString& value = "1") {
    SetSettingDb("Options", option, value, Scope::User);
  }

 private slots:
  void init() {
    useTranscriptSchool();
    class_ = addTranscriptClass("31");
    QList<sql::Params> more;
    for (int number = 3; number <= 61; ++number)
      more.append({student(number),
                   (number == 3 ? "Công Tằng Tôn Nữ Nguyễn Thị Hoàng Phương " : "Nguyễn Văn ") +
                       QString("Tên%1x").arg(number),
                   number});
    db().execMany(
        "insert into udeHoSoSV (mahs, Hoten, stt, ngaySinh, NoiSinh) "
        "values (?, ?, ?, '28/10/2032', (select max(NoiSinh) from udeHoSoSV))",
        more);
  }

  void listsNameTheScheduleInWords() {
    const QString shortCourse = addTranscriptClass("53");
    db().exec("update udeLop set LichHoc = '10,2,4' where Malop in (?, ?)",
              {student(3).left(10), shortCourse});
    const Printout list = gReport().GetDanhSach(shortCourse + "01", false, kUnit, false, 1, {});
    QVERIFY(pages::texts(list.document).join(u' ').contains(" - Sáng: 2,4,6"));
    const Printout roll = gReport().InDiemDanh(student(3), {}, {}, false, 0, 300, {}, {}, {});
    QVERIFY(pages::texts(roll.document).join(u' ').contains("Lịch học: Sáng: 2,4,6"));
  }

  void theRollOfAUnitNamesWhoTeachesIt() {
    const QString shortCourse = addTranscriptClass("53");
    const QStringList teachers{"1010001", "1010002"};
    db().exec("update udeLop set MaGV = ?, NgayBD = '2031-09-05', NgayKt = null where malop in (?, ?)",
              {teachers[0], class_, shortCourse});
    const auto line = [&](const QString& student, const QString& unit) {
      return pages::texts(gReport().InDiemDanh(student, {}, {}, false, 0, 300, unit, {}, {}).document)
          .filter("Giảng viên:")
          .join(u' ')
          .remove(u'.')
          .trimmed();
    };
    const QString ofClass =
        "Giảng viên: " + GetHoTenGV(teachers[0]) + " - Ngày bắt đầu: 05/09/2031 - Ngày kết thúc:";
    QCOMPARE(line(student(3), {}), ofClass);
    QCOMPARE(line(shortCourse + "01", kUnit), ofClass);
    QCOMPARE(line(student(3), kUnit), "Giảng viên:  - Ngày bắt đầu:  - Ngày kết thúc:");
    db().exec(
        "insert into udeTKB (idcode, Malop, mahp, MaGV, NgayBD, NgayKt) "
        "values ('2032111', ?, ?, ?, '2033-02-01', '2033-05-01')",
        {class_, kUnit, teachers[1]});
    QCOMPARE(line(student(3), kUnit), "Giảng viên: " + GetHoTenGV(teachers[1]) +
                                          " - Ngày bắt đầu: 01/02/2033 - Ngày kết thúc: 01/05/2033");
  }

  void theRollLeavesOutWhoHadLeftBefore() {
    db().exec("insert into udeTKB (Malop, mahp, NgayBD) values (?, ?, '2033-02-01')", {class_, kUnit});
    const auto archive = [this](int number, const char* reason, const char* day) {
      db().exec("update udeHoSoSV set luu = 1, lydoluu = ?, ngayluu = ? where mahs = ?",
                {reason, day, student(number)});
    };
    archive(4, "LDCN", "2033-03-01");
    archive(5, "LD02", "2033-01-01");
    archive(6, "LD02", "2033-03-01");
    archive(7, "LD01", "2033-01-01");
    const QString elsewhere = addTranscriptClass("32") + "01";
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02', ngayluu = '2020-01-01' where mahs = ?",
              {elsewhere});
    const QString codes = students(8) + ',' + elsewhere;
    const QString text =
        pages::texts(gReport().InDiemDanh(codes, {}, {}, false, 0, 300, kUnit, {}, {}).document).join(u' ');
    QVERIFY(text.contains("Lớp: " + GetThongTinLop(class_).name));
    QString listed;
    for (int number = 4; number <= 8; ++number)
      if (text.contains(QString("Tên%1x").arg(number))) listed += QString::number(number);
    QCOMPARE(listed, "678");
  }

  void theDiplomaRegisterHasTheNumbersOfTheDiplomas() {
    const auto numbers = [this] {
      const report::Document list = gReport().InBangTN(class_, 300).document;
      QStringList found;
      for (const report::Box* box : list.page(0).cells(true))
        if (box->left < 1300 && box->top > 2500) found << list.page(0).textOf(*box).trimmed();
      return found.mid(0, 3).join('|');
    };
    QCOMPARE(numbers(), "1|2|3");
    db().exec("insert into udeVanBang (mahs, SoVaoSo) values (?, '17/B')", {student(2)});
    QCOMPARE(numbers(), "|17/B|");
    db().exec("insert into udeVanBang (mahs, SoVaoSo, xeploai) values (?, '18/B', N'Không đạt')",
              {student(3)});
    QCOMPARE(numbers(), "|17/B|");
  }

  void theCardRegisterHasTheNumbersOfTheCards() {
    db().exec("update udeHoSoSV set masv = 'SV777' where mahs = ?", {student(3)});
    SetConfig("ma58", "1");
    LoadOptions();
    const QString text = pages::texts(gReport().InLuuThe(class_, 300).document).join(u' ');
    SetConfig("ma58", "0");
    LoadOptions();
    QVERIFY(text.contains("SV777") && !text.contains(student(3)) && !text.contains(" - \n"));
  }

  void everyListHoldsEachStudentOnce() {
    for (const auto& [name, print] : papers(61)) {
      const report::Document list = print().document;
      pages::grab(list, name, 2);
      QCOMPARE(name + pages::faults(list).join("; "), name);
      const QString text = pages::texts(list).join(u' ');
      for (const char* given : {"Bình", "Tên3x", "Tên31x", "Tên32x", "Tên61x"})
        QVERIFY2(text.count(given) == 1, qPrintable(name + given));
    }
  }

  void statementsDoNotGrowWithTheList() {
    SetConfig("KTHP", "1");
    for (const char* option : {"GhiChuHP", "ghichucam", "ghichuten", "ghichuCamthiTN"}) choose(option);
    const auto costs = [&](int count) {
      QList<qint64> all;
      for (const auto& [name, print] : papers(count)) {
        print();  // fills the look-ups
        const qint64 before = db().statementCount();
        print();
        all << db().statementCount() - before;
      }
      return all;
    };
    constexpr int kLookUps = 5;  // which may have grown old meanwhile
    const QList<qint64> few = costs(2), many = costs(40);
    for (qsizetype i = 0; i < few.size(); ++i) QVERIFY(many[i] <= few[i] + kLookUps);
  }

  void aCodeWithoutARecordIsLeftOutAndNamed() {
    db().exec("delete from udeHoSoSV where mahs = ?", {student(4)});
    for (const auto& [name, print] : papers(5).first(10)) {
      const Printout list = print();
      QCOMPARE(list.remarks, QStringList{"Không in vì chưa có hồ sơ: " + student(4)});
      QVERIFY2(pages::texts(list.document).join(u' ').count("Tên3x") == 1, qPrintable(name));
    }
  }

  void feesAreThoseOfTheTermCountedFromTheCohort() {
    db().execMany(
        "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values ('10101', 1, 2050, ?, "
        "'0', ?)",
        {{1, 1000}, {3, 3000}, {5, 5000}});
    db().exec("insert into udeChiTietHP (mahs, HocKy, Khoan, sotien, Thu) values (?, 3, '0', 3000, 1)",
              {student(2)});
    SetConfig("KTHP", "1");
    choose("SoDong", "2");
    chooseThisTerm("OptionsInnam", "51");
    chooseThisTerm("OptionsInhocky", "1");
    const QString notInHisPlan = "9990009";
    for (const auto& [unit, model] : {std::pair(kUnit, 1), {kUnit, 2}, {"", 1}, {notInHisPlan, 1}}) {
      const Printout list = gReport().GetDanhSach(students(2), false, unit, false, model, {});
      QCOMPARE(list.remarks, QStringList{"Không in vì còn nợ học phí: " +
                                         QString("%1 (%2)").arg(GetHoSoSV(student(1)).name, student(1))});
      const QStringList texts = pages::texts(list.document);
      QVERIFY(texts.contains("Lớp: Lớp 31;   Học kỳ 3 -  Năm học 2051-2052"));
      QVERIFY(beside(list.document, "1", 3).contains("Bình"));
      QVERIFY(texts.contains("3") && !texts.contains("4"));
    }
    choose("GhiChuHP");
    choose("ghichucam");
    QCOMPARE(beside(gReport().GetDanhSach(students(2), false, kUnit, false, 2, {}).document, "An", 7).last(),
             "3000; -Học lại");
  }

  void aGraduationExamHasOptionsOfItsOwn() {
    exams::PrintOptions options = exams::loadPrintOptions(true, exams::Paper::List);
    options.title = "THI TỐT NGHIỆP";
    options.withoutSheets = options.withClass = options.withoutBirth = true;
    db().exec("update udeHoSoSV set ghichuTN = N'Thi ghép' where mahs = ?", {student(1)});
    seat(2, true);
    const auto notes = [&] { return gReport().InDSThiTN(exam_, "P1", kUnit).document.pageText(0); };
    QVERIFY(notes().contains("Thi ghép"));  // until the user does without
    options.withGraduationNote = false;
    exams::savePrintOptions(true, exams::Paper::List, {{}, options});
    QVERIFY(!notes().contains("Thi ghép"));
    const report::Document room = gReport().InDSThiTN(exam_, "P1", kUnit + "   Sử").document;
    QVERIFY(pages::texts(room).contains("THI TỐT NGHIỆP"));
    QCOMPARE(beside(room, "Nơi sinh", 3), (QStringList{"Số đề", "Chữ ký", "Lớp"}));
    QVERIFY(!gReport().InDSThiTN_diem(exam_, "P1", kUnit).document.pageText(0).contains("Số tờ"));
    QCOMPARE(beside(gReport().InDanPhong(exam_, kUnit, "P1").document, "B01", 3),
             (QStringList{"Lê Văn", "An", "Lớp 31"}));
    seat(2);
    QCOMPARE(beside(gReport().InDSThiTN(exam_, "P1", kUnit).document, "Nơi sinh", 4),
             (QStringList{"Số tờ", "Đề", "Chữ ký", "Ghi chú"}));
  }

  void aTermsLineStandsOnItsOwnPapers() {
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    const QString line = "Học kỳ 1 năm học 2025 - 2026";
    exams::PrintOptions options = exams::loadPrintOptions(false, exams::Paper::Codes);
    options.tnhocky = line;
    exams::savePrintOptions(false, exams::Paper::Codes, {{}, options}, "20251");
    const auto hasLine = [&] {
      return gReport().InPhach(exam_, kUnit, "P1", 0, {}).document.pageText(0).contains(line);
    };
    seat(2);
    sys::setToday({2026, 6, 5});
    QVERIFY(hasLine());  // printed once more
    db().exec("update udeKhoaThi set ngaythi = ? where ID = ?", {sys::today(), exam_});
    QVERIFY(!hasLine());
  }

  void aRoomListSaysWhoDoesNotSitAnyMore() {
    seat(4);
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)", {student(3), kUnit});
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {student(4)});
    const auto absent = [&](const QString& day) {
      QStringList counts;
      for (const auto& [name, paper] : {std::pair("room", gReport().InDSThiTN(exam_, "P1", kUnit)),
                                        {"signing", gReport().InDSThiTN_kyten(exam_, "P1", kUnit)},
                                        {"marks", gReport().InDSThiTN_diem(exam_, "P1", kUnit)},
                                        {"door", gReport().InDanPhong(exam_, kUnit, "P1")}}) {
        pages::grab(paper.document, day + "-exam-" + name);
        const QStringList texts = pages::texts(paper.document);
        counts << QString("%1 %2 %3")
                      .arg(texts.filter("B0").size())
                      .arg(texts.count("Không dự thi"))
                      .arg(paper.remarks.size());
      }
      return counts;
    };
    QCOMPARE(absent("coming"), QStringList(4, "4 2 2"));
    db().exec("update udeKhoaThi set ngaythi = null where ID = ?", {exam_});
    QCOMPARE(absent("dayless"), QStringList(4, "4 2 2"));
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 6, 1)",
              {student(4), kUnit});
    QCOMPARE(absent("dayless, sat by one"), QStringList(4, "4 1 1"));
    db().exec("update udeKhoaThi set ngaythi = '2025-11-19' where ID = ?", {exam_});
    QCOMPARE(absent("past"), QStringList(4, "4 0 0"));
  }

  void whoSitsAgainAfterABanIsNotNotedAsBanned() {
    seat(3);
    choose("ghichuCamthiTN");
    db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                  {{student(3), kUnit, 2}, {student(3), kUnit, 4}});
    const auto note = [&] { return gReport().InDSThiTN(exam_, "P1", kUnit).document.pageText(0); };
    QVERIFY(note().contains("Cấm thi"));
    QList<sql::Params> marks;
    for (int number = 4; number <= 61; ++number) marks.append({student(number), kUnit});
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 6, 1)",
                  marks);
    QVERIFY(!note().contains("Cấm thi"));
    // Who studies the unit again is said to, once he sits the new exam.
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 3)", {student(3), kUnit});
    QVERIFY(note().contains("Cấm thi"));
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 0, 1)",
              {student(3), kUnit});
    QVERIFY(note().contains("Học lại"));
  }

  /// Of the study that he is in; a mark that he has brought along needs none.
  void notesTellWhomHisTestsBar_data() {
    QTest::addColumn<QString>("course");
    QTest::addColumn<bool>("again");
    QTest::addColumn<int>("lan");
    QTest::addColumn<int>("mark");
    QTest::addColumn<QString>("note");
    QTest::newRow("tests") << "33" << false << 98 << 4 << "C.Thi-Điểm TBKT<5";
    QTest::newRow("brought along") << "33" << false << 100 << 8 << "";
    QTest::newRow("barred again") << "33" << true << 98 << 4 << "-H.Lại do Nghỉ học";
    QTest::newRow("sits the new exam") << "33" << true << 98 << 7 << "-Học lại";
    QTest::newRow("22, barred again") << "37" << true << 98 << 3 << "Ko đủ ĐK dự thi";
    QTest::newRow("22, sits the new exam") << "37" << true << 98 << 4 << "-Học lại";
  }
  void notesTellWhomHisTestsBar() {
    QFETCH(QString, course);
    QFETCH(bool, again);
    QFETCH(int, lan);
    QFETCH(int, mark);
    const QString second = addTranscriptClass(course) + "02";
    if (again) db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 3)", {second, kUnit});
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
              {second, kUnit, lan == 98 ? "KD98" : "KD10", mark, lan});
    using certificates::ExamNotes;
    QTEST(ExamNotes({second}, kUnit, ExamNotes::Wording::Signing).addedTo({}, second), "note");
  }

  void theSecondHalfRunsDownTheRight() {
    seat(5);
    const report::Document list = gReport().InPhach(exam_, kUnit, "P1", 0, {}).document;
    QCOMPARE(beside(list, "B01", 6), (QStringList{"Lê Văn", "An", "199", "", "4", "B04"}));
    QCOMPARE(beside(list, "B03", 9).mid(2).join(u'-'), "197------");
    const report::Document typed =
        gReport().InPhach(0, kUnit, {}, 0, student(2) + u',' + student(1)).document;
    QCOMPARE(beside(typed, "An"), QStringList{"2"});
  }

  void whoHasLeftGetsNoCode() {
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {student(2)});
    const Printout list = gReport().InPhach(0, kUnit, {}, 0, students(3));
    QCOMPARE(list.remarks.size(), 1);
    QVERIFY(list.remarks[0].contains(student(2)));
    QCOMPARE(pages::texts(gReport().InPhachDiem(0, kUnit, {}, 0, students(3)).document).count("3"), 0);
  }

  void theMarkersSheetTellsNoCandidate() {
    seat(7);
    const report::Document sheet = gReport().InPhachDiem(exam_, kUnit, "P1", 2, {}).document;
    pages::grab(sheet, "markers");
    QCOMPARE(pages::faults(sheet), QStringList());
    // The envelope's four, by code and not by number, and nothing in a row but codes.
    QCOMPARE(beside(sheet, "193", 11).join(u'-'), "-----197-----");
    QCOMPARE(beside(sheet, "195", 11).join(u'-'), "-----199-----");
    const QString text = sheet.pageText(0);
    QVERIFY(text.contains("Số túi: 2"));
    for (const QString& telling : QStringList{"Lê Văn", "Tên", "B0", class_, "2032", "198"})
      QVERIFY2(!text.contains(telling), qPrintable(telling));
  }

  void aTeacherPrintsOnlyTheOwnCandidates() {
    seat(2);
    logInAs("GV10103");
    db().exec("update udeKhoaThiCT set MaGV = ? where maKT = ? and mahs = ?", {gMaHs, exam_, student(2)});
    const Printout list = gReport().InDSThiTN(exam_, "P1", kUnit);
    QCOMPARE(beside(list.document, "1"), QStringList{"B02"});
    QCOMPARE(list.remarks, QStringList{"Không in vì ngoài phạm vi quản lý của bạn: " + student(1)});
  }
};

QTEST_MAIN(TestExamLists)
#include "tst_examlists.moc"
