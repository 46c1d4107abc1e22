#include <QBuffer>
#include <QImageWriter>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include "data/school/school.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/candidates.h"
#include "rules/exams/printoptions.h"
#include "system/machine.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"

using report::Box;
using report::Document;

namespace {

const QString kLongName = "Công Tằng Tôn Nữ Thị Phương Nguyệt Ánh";

QStringList column(const QString& select) {
  QStringList values;
  for (const sql::Row row : db().query(select)) values << row.text(0);
  return values;
}

std::vector<Box> boxesOf(const Document& document, const std::function<bool(const Box&)>& fits) {
  std::vector<Box> found;
  std::ranges::copy_if(document.page(0).boxes, std::back_inserter(found), fits);
  return found;
}

/// The first of the first page; an empty box when there is none.
Box boxOf(const Document& document, const QString& text) {
  const auto found = boxesOf(document, [&](const Box& box) { return document.page(0).textOf(box) == text; });
  return found.empty() ? Box{} : found.front();
}

/// Upright pictures; logos and backgrounds aren't.
QList<QImage> photosOf(const Document& document) {
  QList<QImage> photos;
  for (const Box& box :
       boxesOf(document, [](const Box& box) { return box.kind == Box::Picture && box.height > box.width; }))
    photos << document.page(0).palette->pictures[box.content].image();
  return photos;
}

/// Left and top edges of the upright lines, as seen from the front when the sheet is turned over.
QList<std::pair<int, int>> frameSides(const Document& document, bool turned) {
  QList<std::pair<int, int>> sides;
  for (const Box& box : boxesOf(document, [](const Box& box) { return box.kind == Box::Line && !box.width; }))
    sides.append({turned ? document.pageSize(0).width() - box.left : box.left, box.top});
  std::ranges::sort(sides);
  return sides;
}

/// The boxes of a card overlap by design; their letters are judged by eye.
QStringList spoilt(const Document& document) {
  QStringList faults = pages::faults(document);
  faults.removeIf([](const QString& fault) { return fault.contains(" lies on "); });
  return faults;
}

}  // namespace

class TestCards : public QObject {
  Q_OBJECT

  QTemporaryDir folder_;
  QStringList students_, staff_;

  Document cardsOf(int count, int model, bool back = false) const {
    return gReport().InTheSV(students_.mid(0, count).join(','), model, back).document;
  }
  void setField(int student, const QString& field, const sql::Value& value) {
    db().exec("update udeHoSoSV set " + field + " = ? where mahs = ?", {value, students_[student]});
  }
  QStringList scanned(const Document& document) const {
    const QString file = folder_.filePath("scan.pgm");
    document.image(0, 400).copy(0, 0, 4700, 1900).convertToFormat(QImage::Format_Grayscale8).save(file);
    QProcess scanner;
    scanner.start("zbarimg", {"--raw", "--quiet", "--nodbus", file});
    scanner.waitForFinished(60'000);
    QStringList codes = QString(scanner.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    codes.sort();
    return codes;
  }

 private slots:
  void initTestCase() { school::addSurroundings(useSmallSchool(), folder_.path()); }

  void init() {
    sys::setAppFolder(folder_.path());
    useSmallSchool();
    SetConfig("pathanh", folder_.filePath("photos"));
    LoadOptions();
    gDonViCapTren = "Ủy ban nhân dân thành phố";
    gDonVi = "Trường Cao đẳng Sông Xanh";
    gDiaChi = "215 Đường Bờ Sông";
    gWebSite = "www.songxanh.example";
    gCuoiBC = "TP. Hồ Chí Minh, ngày ... tháng ... năm";
    iniFile().write("IN", "thesv", "300");
    students_ = column(
        "select mahs from udeHoSoSV where mahs like '101%' and isnull(luu, 0) = 0 and stt <> 4 order by "
        "mahs");
    staff_ = column("select mahs from udeHosoGV where mahs like '101%' order by mahs");
  }

  void everyModelFillsItsSheetAndIsScanned_data() {
    QTest::addColumn<int>("model");
    for (int model = 1; model <= 13; ++model) QTest::addRow("%d", model) << model;
  }
  void everyModelFillsItsSheetAndIsScanned() {
    QFETCH(int, model);
    setField(1, "Hoten", kLongName);
    setField(0, "ngaySinh", "1999");
    const Document three = cardsOf(3, model);
    pages::grab(three, QString("card%1").arg(model));
    QCOMPARE(spoilt(three), QStringList());
    const QStringList texts = pages::texts(three);
    QCOMPARE(texts.count("THẺ SINH VIÊN"), 4);
    QCOMPARE(texts.count(kLongName.toUpper()), 1);
    QCOMPARE(texts.count("1999"), 1);
    QCOMPARE(photosOf(three).size(), 3);

    const int onSheet = model == 3 ? 4 : model == 2 ? 8 : 10;
    QCOMPARE(cardsOf(onSheet, model).pageCount(), 1);
    QCOMPARE(cardsOf(onSheet + 1, model).pageCount(), 2);
    if (model != 10 && model != 11) QCOMPARE(scanned(cardsOf(2, model)), students_.mid(0, 2));
  }

  /// Readers need white on both sides.
  void shortBarCodesDontFillTheirPlace() {
    SetConfig("ma58", "1");
    LoadOptions();
    const auto bars = [&](int model, const char* number) {
      setField(0, "masv", number);
      const Document card = cardsOf(1, model);
      const auto modules = [&](const Box& box) { return card.page(0).palette->codes[box.content].size; };
      const std::vector<Box> found =
          boxesOf(card, [&](const Box& box) { return box.kind == Box::Code && modules(box).height() == 1; });
      return found.empty() ? std::pair(QRect(), 0) : std::pair(found[0].rect(), modules(found[0]).width());
    };
    for (int model = 1; model <= 13; ++model) {
      const auto [place, many] = bars(model, "2023CNTT-A0012345");
      const auto [code, modules] = bars(model, "SV1");
      QCOMPARE(code.width(), 10 * modules);
      QVERIFY(place.width() >= code.width() && std::abs(place.center().x() - code.center().x()) <= 1);
    }
  }

  void longSchoolNameIsWhole_data() {
    QTest::addColumn<QString>("parent");
    QTest::addColumn<QString>("school");
    const QString school = "Trường Cao đẳng Kỹ thuật Công nghệ và Du lịch Thành phố Hồ Chí Minh";
    QTest::newRow("under-parent") << "Bộ Lao động - Thương binh và Xã hội" << school;
    QTest::newRow("alone") << "" << school;
    QTest::newRow("on-two-lines") << "Bộ Lao động -|Thương binh và Xã hội"
                                  << QString(school).replace(" và", "|và");
  }
  void longSchoolNameIsWhole() {
    QFETCH(QString, parent);
    QFETCH(QString, school);
    gDonViCapTren = parent;
    gDonVi = school;
    SetConfig("tengoitruong", parent.isEmpty() ? "" : school);
    LoadOptions();
    const int exam = column("select ID from udeKhoaThi where TotNghiep = 1").first().toInt();
    const QString candidate = exams::candidatesOf(exam, "1").first().student;
    std::vector<std::pair<QString, Document>> papers;
    for (int model = 1; model <= 13; ++model) papers.emplace_back(QString::number(model), cardsOf(2, model));
    for (const char* key : {"M1", "M2"})
      papers.emplace_back(key, gReport().InTheGV(staff_[0], key, false).document);
    papers.emplace_back("admission", gReport().TheDuthi(candidate, exam, {}, "1  Toán").document);
    papers.emplace_back("photos", gReport().DoiChieuHinh(candidate, exam, {}, "1  Toán").document);
    QStringList faults;
    for (const auto& [name, paper] : papers) {
      pages::grab(paper, "long-" + name + parent.left(2));
      for (const QString& fault : spoilt(paper)) faults << name + ": " + fault;
      const QStringList texts = pages::texts(paper);
      if (name != "12" && name != "13" && !texts.contains(school.replace('|', ' ').toUpper())) faults << name;
      faults << texts.filter("|");
    }
    QCOMPARE(faults, QStringList());
  }

  void cardTellsOfClassMajorAndSettings() {
    const QString code = students_[0];
    db().exec("update udeLop set tenLop = 'K1', Khoa = 'A', Namhoc = '2024-2027', NgayKT = ? where malop = ?",
              {QDate(2027, 6, 30), code.left(10)});
    db().exec("update udeNganh set TenNganh = 'Tin', KhoaQuanly = 'KO01' where manganh = ?", {code.left(5)});
    db().exec("update udeTieuThuc set ten = N'Khoa Khoa học máy tính' where ma = 'KO01'");
    setField(0, "DiaChi", "{name}");
    setField(0, "DVCT", "Kho");
    SetConfig("GhiChuThe", "Ghi");
    SetConfig("ThesvHieuTruongCV", "KT.|PHÓ");
    SetConfig("tengoitruong", "");
    gDonViCapTren.clear();
    const std::pair<int, QStringList> cases[] = {
        {1, {"K1", "Tin", "2024-2027", code, "215 ĐƯỜNG BỜ SÔNG"}},
        {2,
         {"Lớp: K1", "A - Niên khóa: 2024-2027", "Địa chỉ: {name}", "Ghi",
          "TP. Hồ Chí Minh, Ngày 20 tháng 11 năm 2025"}},
        {3, {"Tin", "A", "Đơn vị công tác: Kho", "215 ĐƯỜNG BỜ SÔNG"}},
        {8, {"____www.songxanh.example____", "Mã số SV:", code}},
        {9, {"Ngành:", "Tin", "Ghi"}},
        {10, {"Lớp: K1 - Khoa: Khoa học máy tính", "Hạn sử dụng: hết tháng: 06/2027", gDonVi.toUpper()}},
        {13, {"K1", "2024-2027", code}},
        {-11, {"Địa chỉ thường trú: {name}", "KT.\nPHÓ", gCuoiBC}},
    };
    for (const auto& [model, wanted] : cases) {
      const QStringList texts = pages::texts(cardsOf(1, std::abs(model), model < 0));
      for (const QString& text : wanted)
        QVERIFY2(texts.contains(text), qPrintable(text + " / " + texts.join('|')));
    }
    QVERIFY(!pages::texts(cardsOf(1, 5)).contains("215 ĐƯỜNG BỜ SÔNG"));
    const QString ofTrade =
        column("select mahs from udeHoSoSV where luu = 0 and mahs like '1________3%'").value(0);
    const QStringList mixed = pages::texts(gReport().InTheSV(ofTrade + ',' + code, 9, false).document);
    QCOMPARE(mixed.filter(QRegularExpression("^(Nghề|Ngành):$")), (QStringList{"Nghề:", "Ngành:"}));
    SetConfig("tenThe", "");
    QVERIFY(!pages::texts(cardsOf(1, 1)).contains("THẺ SINH VIÊN"));
    QVERIFY_THROWS_EXCEPTION(Refusal, cardsOf(1, 0));
  }

  void longerNamesAreSetSmaller() {
    const std::tuple<int, int, double> cases[] = {{7, 20, 12},  {7, 21, 11},  {6, 22, 11},  {6, 23, 10},
                                                  {10, 16, 14}, {10, 17, 13}, {12, 19, 12}, {12, 21, 11}};
    for (const auto& [model, letters, size] : cases) {
      const QString name(letters, u'Ĩ');
      setField(0, "Hoten", name);
      const Document card = cardsOf(1, model);
      QCOMPARE(card.page(0).style(boxOf(card, name)).font.size, size);
    }
  }

  void logoBadgeAndBackgroundChangeTheCard() {
    QCOMPARE(boxOf(cardsOf(1, 7), gDonVi.toUpper()).left, 450 + 990);
    sys::setAppFolder(folder_.filePath("photos"));
    const Document bare = cardsOf(1, 7);
    pages::grab(bare, "card7-bare");
    QCOMPARE(boxOf(bare, gDonVi.toUpper()).left, 450 + 50);

    QImage green(50, 20, QImage::Format_RGB32);
    green.fill(Qt::green);
    QVERIFY(green.save(folder_.filePath("green.png")));
    SetConfig("NenTheSVthesv" + gMaHs, folder_.filePath("green.png"));
    SetConfig("inmaunenmau10", "1");
    const Document ten = cardsOf(1, 10), eleven = cardsOf(1, 11);
    pages::grab(ten, "card10-badge");
    QCOMPARE(ten.page(0).style(boxOf(ten, students_[0])).back, QColor(192, 64, 0));
    QVERIFY(!eleven.page(0).style(boxOf(eleven, students_[0])).back.isValid());
    QVERIFY(ten.image(0).pixelColor(366, 206).red() < 30);
  }

  void backsLieBehindTheirFronts() {
    iniFile().write("IN", "thesv", "500");
    for (int i = 0; i < 3; ++i) setField(i, "DiaChi", QString::number(i));
    setField(3, "DiaChi", "Số 215/14B Đường Bờ Sông, Khu phố 6, Phường Linh Trung, Thành phố Thủ Đức");
    const Document fronts = cardsOf(5, 10), backs = cardsOf(5, 10, true);
    pages::grab(backs, "card10-back");
    QCOMPARE(spoilt(backs), QStringList());
    QCOMPARE(frameSides(backs, true), frameSides(fronts, false));
    QCOMPARE(frameSides(fronts, false).first(), std::pair(650 + 45, 500 + 45));
    const int middle = backs.pageSize(0).width() / 2;
    for (int i = 0; i < 3; ++i)
      QCOMPARE(boxOf(backs, QString("Địa chỉ thường trú: %1").arg(i)).left > middle, i % 2 == 0);
    QCOMPARE(pages::texts(backs).count(gCuoiBC), 5);
  }

  void badPhotoOrNumberSpoilsNoOtherCard() {
    QTemporaryDir photos;
    SetConfig("pathanh", photos.path());
    QImage camera(3000, 2000, QImage::Format_RGB32);  // held upright: its left is the top
    camera.fill(Qt::blue);
    QPainter(&camera).fillRect(0, 0, 1500, 2000, Qt::red);
    QImageWriter writer(photos.filePath("SV1.jpg"));
    writer.setTransformation(QImageIOHandler::TransformationRotate90);
    QVERIFY(writer.write(camera));
    writer.device()->close();
    QFile damaged(photos.filePath("SV2.jpg"));
    QVERIFY(damaged.open(QIODevice::WriteOnly) && damaged.write("no picture") > 0);
    damaged.close();
    QBuffer inRecord;
    QVERIFY(camera.scaled(30, 40).save(&inRecord, "PNG"));
    setField(2, "anh", inRecord.data());
    int student = 0;
    for (const char* number : {"SV1", "SV2", "SV3", "CĐ4"}) setField(student++, "masv", number);
    SetConfig("ma58", "1");
    LoadOptions();

    const Printout cards = gReport().InTheSV(students_.mid(0, 4).join(',') + ",nobody", 1, false);
    const QList<QImage> shown = photosOf(cards.document);
    QCOMPARE(shown.size(), 2);
    QCOMPARE(shown[0].size(), QSize(1410 * 300 / 1440, 1755 * 300 / 1440));
    QVERIFY(shown[0].pixelColor(280, 10).red() > 200);
    QCOMPARE(shown[1].size(), QSize(30, 40));
    QCOMPARE(scanned(cards.document), (QStringList{"SV1", "SV2", "SV3"}));
    QVERIFY(pages::texts(cards.document).contains("CĐ4"));
    QCOMPARE(cards.remarks.size(), 2);
    QVERIFY(cards.remarks[0].contains("nobody") && cards.remarks[1].contains("CĐ4"));
    QVERIFY(gReport().InTheGV(staff_[0] + ",1019999", "M1", false).remarks.value(0).contains("1019999"));
  }

  void statementsDoNotGrowWithTheCards() {
    const auto statements = [&](int count) {
      const qint64 before = db().statementCount();
      cardsOf(count, 10);
      gReport().InTheGV(staff_.mid(0, count).join(','), "M1", false);
      return db().statementCount() - before;
    };
    statements(20);  // fills the look-ups
    QCOMPARE(statements(20), statements(1));
  }

  void nobodyOutsideTheScopeGetsACard() {
    const QString student = column("select mahs from udeHoSoSV where mahs like '102%'").first();
    const QString teacher = column("select mahs from udeHosoGV where mahs like '102%'").first();
    logInAs("GIAOVU1");
    const Printout ofStudents = gReport().InTheSV(students_[0] + ',' + student, 1, false);
    const Printout ofStaff = gReport().InTheGV(staff_[0] + ',' + teacher, "M1", false);
    for (const auto& [cards, outside] : {std::pair(ofStudents, student), std::pair(ofStaff, teacher)}) {
      QCOMPARE(photosOf(cards.document).size(), 1);
      QVERIFY(!pages::texts(cards.document).join(' ').contains(outside));
      QVERIFY(cards.remarks.value(0).contains(outside));
    }
  }

  void staffCardsInBothTemplates() {
    db().exec("update udeHosoGV set Hoten = ?, Maso = 'x1', MaChucvu = 'DK01' where mahs = ?",
              {kLongName, staff_[0]});
    const QString three = staff_.mid(0, 3).join(',');
    for (const auto& [key, title, position] : {std::tuple("M1", "THẺ GIẢNG VIÊN", "ĐỢT KHẢO SÁT 1"),
                                               std::tuple("M2", "THẺ VIÊN CHỨC", "Đợt khảo sát 1")}) {
      const Document fronts = gReport().InTheGV(three, key, false).document;
      const Document backs = gReport().InTheGV(three, key, true).document;
      pages::grab(fronts, QString("staff") + key);
      QCOMPARE(spoilt(fronts), QStringList());
      QCOMPARE(pages::texts(fronts).count(title), 3);
      QVERIFY(pages::texts(fronts).contains(position));
      QCOMPARE(photosOf(fronts).size(), 3);
      QCOMPARE(frameSides(backs, true), frameSides(fronts, false));
      QVERIFY(boxOf(fronts, "MS: X1").left < 5000 && boxOf(backs, "MS: X1").left > 6000);
    }
  }

  void admissionCardsOfAGraduationExam() {
    const int exam = column("select ID from udeKhoaThi where TotNghiep = 1").first().toInt();
    const QList<exams::Candidate> all = exams::candidatesOf(exam, "1");
    db().exec("update udeKhoaThiCT set phong = 'Z9' where ID = ?", {all[2].id});
    const QString codes = all[0].student + ',' + all[1].student + ',' + all[2].student;
    const auto print = [&](const QString& room) {
      return gReport().TheDuthi(codes, exam, room, "1    Chính trị").document;
    };
    const Document inRoom = print(all[0].room);
    pages::grab(inRoom, "admission");
    QCOMPARE(spoilt(inRoom), QStringList());
    QCOMPARE(inRoom.pageCount(), 1);
    const QStringList texts = pages::texts(inRoom);
    QCOMPARE(texts.count("Giáo dục chính trị"), 2);  // as their major calls it
    QCOMPARE(texts.count("THẺ DỰ THI"), 2);          // set for the other kinds of exam
    QVERIFY(texts.contains(all[1].number) && texts.contains(all[1].name.toUpper()));
    QVERIFY(!texts.contains(all[2].number));
    QCOMPARE(gReport().TheDuthi(codes, exam, all[0].room, "1    Chính trị").remarks,
             QStringList{
                 QString("Không in vì chưa có chỗ thi: %1 (%2)").arg(all[2].name, GetMaSV(all[2].student))});

    exams::savePrintOptions(true, exams::Paper::Card,
                            {{}, {.title = "THẺ TỐT NGHIỆP", .QuanLyKyThi = "TM.|HỘI ĐỒNG"}});
    const QStringList anyRoom = pages::texts(print({}));
    for (const char* text : {"THẺ TỐT NGHIỆP", "TM.\nHỘI ĐỒNG", "Z9"}) QVERIFY2(anyRoom.contains(text), text);

    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {all[0].student});
    db().exec("delete from udeVanBang where mahs = ?", {all[0].student});
    QVERIFY(!pages::texts(print({})).contains(all[0].number));
    QCOMPARE(gReport().TheDuthi(codes, exam, {}, "1    Chính trị").remarks,
             QStringList{"Không dự thi vì hồ sơ đã lưu trữ (Thôi học): " + all[0].name});
  }

  void eachMajorNamesItsSubject() {
    const int exam = column("select ID from udeKhoaThi where TotNghiep = 1").first().toInt();
    const QString nurse = column("select mahs from udeHoSoSV where left(mahs, 5) = '10102'").first();
    const QString chemist = exams::candidatesOf(exam, "1").first().student;
    db().exec("delete from udeKhoaThiCT where maKT = ?", {exam});
    db().exec("delete from udeNganhdiem where MaDiem = '1'");
    for (const auto& [student, name] : {std::pair(chemist, "Dược"), std::pair(nurse, "Điều dưỡng")}) {
      db().exec("insert into udeNganhdiem (manganh, MaDiem, tendiem) values (?, '1', ?)",
                {student.left(5), name});
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, SBD, phong) values (?, ?, '1', '7', 'A1')",
                {exam, student});
    }
    const QString both = chemist + ',' + nurse;
    const QStringList cards = pages::texts(gReport().TheDuthi(both, exam, "A1", "1  Dược").document);
    QVERIFY2(cards.contains("Dược") && cards.contains("Điều dưỡng"), qPrintable(cards.join('|')));
    const auto heading = [&](const QString& codes) {
      return pages::texts(gReport().DoiChieuHinh(codes, exam, "A1", "1  Dược").document).filter("MÔN THI");
    };
    QCOMPARE(heading(nurse), QStringList{"MÔN THI: Điều dưỡng"});
    QCOMPARE(heading(both), QStringList{"MÔN THI: Dược / Điều dưỡng"});
  }

  void photoSheetHasTwelveOnAPage() {
    const int exam = column("select ID from udeKhoaThi where TotNghiep = 1").first().toInt();
    db().exec("update udeKhoaThi set GioThi = null where ID = ?", {exam});
    db().exec("delete from udeKhoaThiCT where maKT = ?", {exam});
    db().exec("delete from udeMienThi");  // nobody is exempt
    for (int i = 0; i < 13; ++i)
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp, SBD, phong) values (?, ?, '1', ?, 'A1')",
                {exam, students_[i], QString("S%1").arg(i + 1)});
    setField(1, "Hoten", kLongName);
    const auto print = [&](int count) {
      return gReport().DoiChieuHinh(students_.mid(0, count).join(','), exam, "A1", "1  Toán").document;
    };
    const Document sheet = print(13);
    pages::grab(sheet, "photosheet");
    QCOMPARE(spoilt(sheet), QStringList());
    QCOMPARE(sheet.pageCount(), 2);
    QCOMPARE(pages::texts(sheet, 0).count("SBD:"), 12);
    const QStringList last = pages::texts(sheet, 1);
    QCOMPARE(last.count("SBD:"), 1);
    for (const char* text : {"S13", "MÔN THI: Giáo dục chính trị", "Trang: 2/A1", "Cán bộ coi thi 1"})
      QVERIFY2(last.contains(text), text);
    QVERIFY(
        last.join('|').contains("90 phút    *Bắt đầu thi lúc: " + QString(21, '.') + "    * Phòng thi: A1"));
    QCOMPARE(pages::texts(print(12), 0).count("SBD:"), 12);
    // Cards are cut out, a list isn't.
    QVERIFY(!sheet.page(1).ownSheet && cardsOf(13, 1).page(1).ownSheet);
  }
};

QTEST_MAIN(TestCards)
#include "tst_cards.moc"
