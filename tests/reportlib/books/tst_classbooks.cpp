#include <QTest>

#include "rules/common/messages.h"
#include "rules/timetable/lessonlog.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"

namespace {

QString row(const Printout& printout, const QString& caption, int count = 1) {
  return pages::beside(printout.document, caption, count).join(u'|');
}

struct Page {
  const char* key;  ///< of its print item
  bool listsStudents;
  Printout printout;
};

QList<Page> allPages(const QString& code, const QString& unit) {
  const clsReport& r = gReport();
  return {{"sllBia", false, r.InSLL_Bia(code)},
          {"sllA4Bia", false, r.InSLLA4_Bia(code, "1", "2025-2026")},
          {"HSSV_bia", false, r.HSSV_inbia(code, "1", "2025-2026")},
          {"sllTKB", false, r.InSLL_TKB()},
          {"sllGV", false, r.InSLL_GV(code)},
          {"sllGVA4", false, r.InSLL_GVA4(code, "2025", true)},
          {"sllBaiGiang", false, r.InSLL_NDung(code)},
          {"sllBaiGiangCo", false, r.InSLL_NDungCo(unit, code)},
          {"sllDiemDanh", true, r.InSLL_DiemDanh(code, {})},
          {"sllA4diemdanh", true, r.InSLLA4_DiemDanh(code, {})},
          {"sllDiemHP", true, r.InSLL_DiemHP(code, unit, {})},
          {"sllDiemHPA4", true, r.InSLLA4_DiemHP(code, unit, {})},
          {"sllDiemNam", true, r.InSLL_DiemNam(code, true, {})},
          {"sllDiemKhoa", true, r.InSLL_DiemNam(code, false, {})},
          {"sllDiemRL", true, r.InSLL_RL(code, {}, 1)},
          {"sllDiemRL2", true, r.InSLL_RL(code, {}, 2)},
          {"sllA4renluyen", true, r.InSLLA4_RL23(code, {}, 1)},
          {"sotayBia", false, r.Inbia_SotayGV(code, unit, "1", "2025-2026")},
          {"sotaybaigiang", false, r.InSoTay_BaiGiang(unit, code)},
          {"sotaynhanxet", false, r.InsoTay_NhanXet(code, unit)},
          {"sotaynghithang", true, r.InsoTay_DiemDanh(code, {})},
          {"sotaynghithang23", true, r.InsoTay_DiemDanh23(code, {}, unit)},
          {"sotaynghitong", true, r.InsoTay_DiemDanhThang(code, {})},
          {"sotayketqua", true, r.InsoTay_Diem(code, {})},
          {"sotayketquadiem", true, r.Indiem_SotayGV(code, unit, {})},
          {"sotaydiemTP", true, r.InSoTay_diemTP(code, {}, unit)},
          {"sotaydiemTP1", true, r.InSoTay_diemTP1(code, {}, unit, "sotaydiemTP1")},
          {"sotaydiemTP23", true, r.InSoTay_diemTP1(code, {}, unit, "sotaydiemTP23")}};
}

const QString kAn = "Lê Văn An", kBinh = "Trần Thị Bình";

}  // namespace

class TestClassBooks : public QObject {
  Q_OBJECT

  /// A class of the sample with a course unit that has planned and held lessons.
  static std::pair<QString, QString> taught() {
    const sql::Recordset found = db().query(
        "select top 1 w.Malop, w.mahp from udeTKB w join udeHocPhanCT p on p.Malop = w.Malop and p.mahp = "
        "w.mahp "
        "where w.Tuan is not null and len(w.Malop) = 10 order by w.idcode, w.Malop, w.mahp");
    return {found.first().text(0).trimmed(), found.first().text(1).trimmed()};
  }

  void addStudents(int from, int to) const {
    QList<sql::Params> students;
    for (int i = from; i <= to; ++i)
      students.append({class_ + QString::asprintf("%02d", i), "Phạm Đông Dân", i});
    db().execMany("insert into udeHoSoSV (mahs, Hoten, stt) values (?, ?, ?)", students);
  }

 private slots:
  void init() {
    useTranscriptSchool();
    class_ = addTranscriptClass("31");
  }

  void everyPagePrintsFromTheSample() {
    const auto [code, unit] = taught();
    for (const Page& page : allPages(code, unit)) {
      pages::grab(page.printout.document, page.key, 2);
      QCOMPARE(pages::faults(page.printout.document), QStringList());
    }
  }

  void aClassOfSixtyIsListedWholeAndAnEmptyOneKeepsItsHeadings() {
    overfillTranscriptClass(class_);
    addStudents(3, 60);
    for (const Page& page : allPages(class_, "9990007")) {
      const report::Document& document = page.printout.document;
      pages::grab(document, QString(page.key) + "-long", 2);
      QCOMPARE(pages::faults(document), QStringList());
      if (!page.listsStudents) continue;
      QCOMPARE(pages::texts(document).filter("Phạm Đông").size(), 58);
      QCOMPARE(pages::texts(document).count("STT"), document.pageCount());
    }
    for (const Page& page : allPages("1010150B31", "0000000"))
      QCOMPARE(pages::faults(page.printout.document), QStringList());
  }

  void eachPrintItemReadsOnlyItsOwnSetting() {
    const auto [code, unit] = taught();
    const auto places = [](const Page& page) {
      QList<QRect> all;
      for (const report::Box* box : page.printout.document.page(0).cells(true)) all << box->rect();
      return all;
    };
    QList<Page> before = allPages(code, unit);
    for (int changed = 0; changed < before.size(); ++changed) {
      SetSettingDb("IN", before[changed].key, "1500", Scope::User);
      const QList<Page> after = allPages(code, unit);
      for (int i = 0; i < after.size(); ++i)
        QVERIFY2((places(after[i]) != places(before[i])) == (i == changed),
                 qPrintable(QString("%1 by %2").arg(after[i].key, after[changed].key)));
      QCOMPARE(pages::faults(after[changed].printout.document), QStringList());
      before = after;
    }
  }

  void listsOnlyWhoIsChosenAndInScope() {
    const Printout chosen = gReport().InsoTay_Diem(class_, {"udeHoSoSV.Hoten = ?", {kBinh}});
    QCOMPARE(row(chosen, "1"), kBinh);
    QCOMPARE(row(chosen, "2"), "?");
    logInAs("GV10103");
    QCOMPARE(row(gReport().InsoTay_Diem(class_, {}), "1"), "?");
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InSLL_Bia(class_));
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InSLL_GV(class_));
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InSLL_NDungCo("9990001", class_));
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InSoTay_BaiGiang("9990001", class_));
  }

  void eachTestKeepsItsColumn() {
    QList<sql::Params> marks;
    for (int test = 1; test <= 9; ++test) {
      const QString component = QString("KD5%1%1").arg(test);
      marks.append({class_, "COT" + component, sql::Value(), 50 + test});
      if (test == 2 || test == 9) marks.append({class_ + "01", component, test == 2 ? 10 : 6.5, 50 + test});
    }
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990002', ?, ?, ?)",
                  marks);
    QCOMPARE(row(gReport().InSLLA4_DiemHP(class_, "9990002", {}), kAn, 13), "||10.0|||||||6.5|4.0|6.0|6.0");
    QCOMPARE(row(gReport().Indiem_SotayGV(class_, "9990002", {}), kAn, 4), "10 | 6.5|4.0|6.0|6.0");
    QCOMPARE(row(gReport().Indiem_SotayGV(class_, "9990003", {}), kAn, 4), "|||Miễn");
  }

  void theMeansComeFromTheUnitsFormula() {
    db().execMany("insert into udeCongThuc (mact, MaDiem, stt) values ('KCZZ', ?, ?)",
                  {{"KD92", 1}, {"KD98", 2}});
    db().exec("update udeHocPhan set MaCongThuc = 'KCZZ' where mahp = '9990001'");
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990001', 'KD92', 10, 92)",
        {class_ + "01"});
    const Printout page = gReport().InSoTay_diemTP1(class_, {}, "9990001", "sotaydiemTP23");
    QCOMPARE(row(page, "Lê Văn", 5), "An|01/02/2032||10.0|8.0");
    QVERIFY(!page.document.pageText(0).contains("Trưởng khoa"));
  }

  void conductIsTickedUnderItsRank() {
    for (const auto& [score, cells] :
         {std::pair(90, "|x||||||"), {89, "||x|||||"}, {30, "||||||x|"}, {29, "|||||||x"}, {0, "|||||||"}}) {
      db().exec("update udediem10101 set diem = ? where mahs = ? and mahp = 'RLHK' and lan = 2",
                {score, class_ + "01"});
      const Printout page = gReport().InSLL_RL(class_, {}, 2);
      QCOMPARE(row(page, kAn, 8), cells);
      QCOMPARE(row(page, kBinh, 8), "|||||||");
    }
    QCOMPARE(row(gReport().InSLLA4_RL23(class_, {}, 1), class_ + "01", 3), kAn + "||x");
  }

  /// The new regulation has no "TB Khá" and no "Kém". A warning lowers the rank under both.
  void conductIsTickedAsItIsRankedElsewhere_data() {
    QTest::addColumn<bool>("isNew");
    QTest::addColumn<bool>("warned");
    QTest::addColumn<int>("score");
    QTest::addColumn<QString>("cells");
    QTest::newRow("old, 69") << false << false << 69 << "||||x|||";
    QTest::newRow("old, warned") << false << true << 90 << "|||||x||";
    QTest::newRow("new, 70") << true << false << 70 << "|||x||||";
    QTest::newRow("new, 69") << true << false << 69 << "|||||x||";
    QTest::newRow("new, 49") << true << false << 49 << "||||||x|";
    QTest::newRow("new, 29") << true << false << 29 << "||||||x|";
    QTest::newRow("new, warned") << true << true << 90 << "|||||x||";
  }
  void conductIsTickedAsItIsRankedElsewhere() {
    QFETCH(bool, isNew);
    QFETCH(bool, warned);
    QFETCH(int, score);
    db().exec("update udeDonvi set Quydinhmoi = ?", {isNew});
    db().exec("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, xet) values (?, 2, 'KL93', ?)",
              {class_ + "01", warned});
    db().exec("update udediem10101 set diem = ? where mahs = ? and mahp = 'RLHK' and lan = 2",
              {score, class_ + "01"});
    QTEST(row(gReport().InSLL_RL(class_, {}, 2), kAn, 8), "cells");
  }

  void theChosenYearHoldsOnEveryPage() {
    SetConfig("namsll", "2");
    QVERIFY(gReport().InSLL_Bia(class_).document.pageText(0).contains("Năm học: 2051-2052"));
    QVERIFY(gReport().InSLL_RL(class_, {}, 1).document.pageText(0).contains("HỌC KỲ: 3"));
    const auto naming = [](const QString& code) {
      const clsReport& r = gReport();
      QStringList texts;
      for (const Printout& page :
           {r.InSLL_GV(code), r.InSLL_RL(code, {}, 1), r.InSLL_DiemNam(code, true, {})})
        texts << pages::texts(page.document).filter("NĂM HỌC:");
      return texts;
    };
    QCOMPARE(naming(class_), QStringList(3, "NĂM HỌC: 2051-2052"));
    const QString group = "99900010001";  // whose code tells no year
    QCOMPARE(naming(group), QStringList());
    QVERIFY(pages::texts(gReport().InSLL_Bia(group).document).contains("Năm học:"));
    QCOMPARE(row(gReport().InSLL_DiemNam(class_, true, {}), kAn, 4), "|||7.0");

    SetConfig("namsll", "10");
    QCOMPARE(naming(class_), QStringList());
    QVERIFY(gReport().InSLL_Bia(class_).document.pageText(0).contains("Năm học: 2050-2052"));
    QCOMPARE(row(gReport().InSLL_RL(class_, {}, 2), kAn, 3), "||x");
    QCOMPARE(row(gReport().InSLL_DiemNam(class_, true, {}), kAn, 4), "|||7.2");
    QVERIFY(row(gReport().InSLL_GV(taught().first), "1") != "?");
  }

  void theSchoolYearTakesNobodysRow() {
    addStudents(3, 26);
    QCOMPARE(gReport().InSLL_RL(class_, {}, 1).document.pageCount(), 1);
    addStudents(27, 27);
    QCOMPARE(gReport().InSLL_DiemNam(class_, true, {}).document.pageCount(), 1);
    addStudents(28, 28);  // one more than the whole course's page has ever held
    QCOMPARE(gReport().InSLL_DiemNam(class_, false, {}).document.pageCount(), 2);
  }

  void coversHaveTheSchoolsNameOnItsTwoLines() {
    const QString phones = "028 5550 1234 | 028 5550 1235";
    gReport().DonViCapTren("Ủy ban nhân dân|thành phố");
    gReport().DonVi("Trường Cao đẳng|Sông Xanh");
    SetConfig("qeldienthoai", phones);
    const QStringList texts = pages::texts(gReport().InSLLA4_Bia(class_, "1", "2050-2051").document);
    for (const QString& text :
         {QString("ỦY BAN NHÂN DÂN\nTHÀNH PHỐ"), QString("TRƯỜNG CAO ĐẲNG\nSÔNG XANH"), phones})
      QVERIFY2(texts.contains(text), qPrintable(text));
    // Without a parent body the address isn't told twice.
    const QString address = GetConfig("qeldiachi");
    gReport().DonViCapTren({});
    gReport().diaChi(address);
    const report::Document cover = gReport().Inbia_SotayGV(class_, "9990001", "1", "2050-2051").document;
    QCOMPARE(pages::texts(cover).filter(address, Qt::CaseInsensitive), QStringList{address});
  }

  void theSummaryNamesUnitsToRepeatOrWhyAStudentLeft() {
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp in ('9990001', '9990004')",
              {class_ + "01"});
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'KL91' where mahs = ?", {class_ + "02"});
    const Printout page = gReport().InSLL_DiemNam(class_, false, {});
    QCOMPARE(row(page, kAn, 7), "|||4.7|Tốt|- Toán(4)\n- Sử(4)|");
    QCOMPARE(row(page, kBinh, 7), "||||||Thôi học");
  }

  void aUnitThatNobodyHasFinishedIsNotToBeRepeated() {
    db().exec("delete from udediem10101 where mahp = '9990004' or maheso like '%9990004'");
    const Printout page = gReport().InSLL_DiemNam(class_, false, {});
    QCOMPARE(pages::beside(page.document, kAn, 6).last(), "");
    QCOMPARE(pages::beside(page.document, kBinh, 6).last(), "- Toán(0)\n- Lý(0)");
  }

  void teachersLessonsAndAbsences() {
    const sql::Recordset staff = db().query("select top 1 mahs, Hoten from udeHosoGV where GioiTinh = 1");
    const QString code = staff.first().text(0), name = staff.first().text(1);
    db().exec("insert into udeTKB (idcode, Malop, mahp, MaGV) values ('2050111', ?, '9990001', ?)",
              {class_, code});
    db().exec("insert into udeTKB_GV (MaKH, MaGV, LT, TH) select ID, MaGV, 30, 0 from udeTKB where Malop = ?",
              {class_});
    QCOMPARE(row(gReport().InSLL_GVA4(class_, "2050", true), name, 5), "Nam|Toán|3|30|");
    QCOMPARE(row(gReport().InSLL_GVA4(class_, "2050", false), name, 3), "Toán|30|");
    QCOMPARE(row(gReport().InSLL_GVA4(class_, "2051", false), name), "?");

    db().execMany(
        "insert into udeHocPhanCT (Malop, mahp, stt, TieuDe, NoiDung, SotietLT, SotietTH) "
        "values (?, '9990001', ?, ?, ?, 3, 2)",
        {{class_, 1, "Bài 1", "Số"}, {class_, 2, "", "Hình"}});
    const Printout planned = gReport().InSLL_NDungCo("9990001", class_);
    QCOMPARE(row(planned, "Họ và tên giáo viên:"), name.toUpper());
    QCOMPARE(row(planned, "Tổng cộng", 4), "4|6|0|(LT + TH +KT) = 10");
    QVERIFY(pages::texts(planned.document).contains("Bài 1\nSố") &&
            pages::texts(planned.document).contains("Hình"));

    const auto [held, unit] = taught();
    const QDate day = timetable::LoadBaiGiang(unit, held).first().NgayHoc;
    db().exec("delete from udeDiemdanh");
    db().execMany("insert into udeDiemdanh (mahs, mahp, ngay, SoTietVang) values (?, ?, ?, 2)",
                  {{held + "01", unit, day}, {held + "02", unit, day}});
    QCOMPARE(row(gReport().InSoTay_BaiGiang(unit, held), day.toString("dd/MM/yyyy"), 5).section(u'|', 4),
             "2");
  }

 private:
  QString class_;
};

QTEST_MAIN(TestClassBooks)
#include "tst_classbooks.moc"
