#include <QTemporaryDir>
#include <QTest>

#include "report/report.h"
#include "reportlib/core/students.h"
#include "rules/admissions/noticelayout.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/texts/amountwords.h"
#include "rules/common/visibility.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"

using namespace admissions;

class TestNotices : public QObject {
  Q_OBJECT

  QString first_, second_;

  static NoticeLayout addNotice(NoticePaper paper, NoticeModel model = NoticeModel::Training) {
    NoticeLayout layout;
    layout.name = "Mẫu thử";
    layout.paper = paper;
    layout.model = model;
    layout.line(NoticePlace::Title) = {"THÔNG BÁO", LineFormat{.size = 15, .bold = true}};
    return loadNoticeLayout(noticeKey(addNoticeTemplate(layout)));
  }
  static void save(const NoticeLayout& now, const NoticeLayout& seen) {
    Edited<NoticeLayout> layout{seen, now};
    saveNoticeLayout(layout);
  }

 private slots:
  void init() {
    useTranscriptSchool();
    const QString code = addTranscriptClass("31");
    first_ = code + "01";
    second_ = code + "02";
  }

  void amountsAreReadAsPeopleReadThem() {
    const std::pair<double, const char*> cases[] = {
        {0, "Không"},
        {11, "Mười một"},
        {15, "Mười lăm"},
        {21, "Hai mươi mốt"},
        {105, "Một trăm lẻ năm"},
        {1'005'021, "Một triệu không trăm lẻ năm nghìn không trăm hai mươi mốt"},
        {5'550'000.4, "Năm triệu năm trăm năm mươi nghìn"},
        {2'000'000'001, "Hai tỷ không trăm lẻ một"},
        {1'025'000'000'000, "Một nghìn không trăm hai mươi lăm tỷ"},
        {-10'000, "Âm mười nghìn"},
    };
    for (const auto& [amount, words] : cases) QCOMPARE(amountInWords(amount), words + QString(" đồng"));
  }

  void savingKeepsWhatAnotherClerkChanged() {
    const NoticeLayout seen = addNotice(NoticePaper::A4);
    NoticeLayout mine = seen, theirs = seen;
    theirs.line(6).text = "Của họ";
    save(theirs, seen);
    mine.name = "Tên mới";
    mine.line(7) = {"Của tôi", LineFormat{.size = 13.5, .italic = true, .align = LineFormat::Align::Right}};
    mine.page.frame = {1, 2, 3, 4};
    mine.page.withFrame = true;
    save(mine, seen);

    mine.line(6) = theirs.line(6);
    QVERIFY(loadNoticeLayout(noticeKey(seen.id)) == mine);
    QString format;
    QCOMPARE(GetConfig(noticeKey(seen.id) + "_7", {}, Scope::School, &format), "Của tôi");
    QCOMPARE(format, "Times New Roman,13.5,0,1,2");
    QCOMPARE(GetConfig(QString("thongbaokhunghinh3%1").arg(seen.id)), "3");
  }

  void layoutsRefuseWhatCannotBeStored() {
    const auto settings = [] { return db().value("select count(*) from udeConfig").integer(); };
    const qint64 before = settings();
    const NoticeLayout seen = addNotice(NoticePaper::A4);
    NoticeLayout changed = seen;
    changed.line(6).text = QString(1000, u'x');
    QVERIFY_THROWS_EXCEPTION(Refusal, save(changed, seen));
    QVERIFY_THROWS_EXCEPTION(Refusal, loadNoticeLayout("thongbao1 or 1=1"));
    logInAs("GV10103");
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteNoticeTemplate(seen.id));
    logInAs("ADMIN");
    const auto printWith = [](const QString& id) {
      db().exec("update udeLop set MauGiayBao = ? where Malop = (select min(Malop) from udeLop)", {id});
    };
    printWith(QString::number(seen.id));
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteNoticeTemplate(seen.id));
    printWith({});
    deleteNoticeTemplate(seen.id);
    QCOMPARE(settings(), before);
    QVERIFY_THROWS_EXCEPTION(Refusal, save(seen, seen));
  }

  void eachNoticeHasItsOwnPersonsData() {
    const NoticeLayout seen = addNotice(NoticePaper::A4);
    NoticeLayout layout = seen;
    layout.line(NoticePlace::Number).text = "Số <<NGAYSINH>>";
    layout.line(NoticePlace::Addressee).text = "Gửi <<LOP>>";
    layout.line(6) = {"Chào <<HOTEN>>|Dòng hai", LineFormat{.size = 14, .bold = true}};
    layout.line(7).text = "Xem mục [1] dưới đây";
    layout.line(NoticePlace::Note).text = "Lưu <<HOTEN>>";
    layout.line(41).text = "Mặt sau";
    save(layout, seen);

    const Printout notices = gReport().InThongbao(first_ + ",1010150A3199," + second_, noticeKey(seen.id));
    QCOMPARE(notices.remarks, QStringList{"Không in vì chưa có hồ sơ: 1010150A3199"});
    QCOMPARE(notices.document.pageCount(), 2);
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InThongbao("1010150A3199", noticeKey(seen.id)));
    const QStringList second = pages::texts(notices.document, 1);
    for (const char* text : {"Số 03/04/2032", "Gửi Lớp 31", "Chào Trần Thị Bình", "Xem mục [1] dưới đây",
                             "Lưu Trần Thị Bình", "Mặt sau"})
      QVERIFY2(second.contains(text), text);
    QCOMPARE(pages::beside(notices.document, "Mã:"), QStringList{first_});
    const report::Document::Page& page = notices.document.page(0);
    for (const report::Box* box : page.texts())
      if (page.textOf(*box) == "Dòng hai")
        QCOMPARE(page.style(*box).font, (report::Font{.size = 14, .bold = true}));
    QVERIFY(second.contains("Dòng hai"));
  }

  void theFeeTableStandsWhereItsTagIs() {
    db().execMany(
        "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values ('10101', 1, 2050, ?, "
        "'0', ?)",
        {{3, 3'000'000}, {4, 4'000'000}});
    db().exec("insert into udeChiTietHP (mahs, HocKy, Khoan, sotien, Thu) values (?, 3, '0', 1000000, 1)",
              {first_});
    const NoticeLayout seen = addNotice(NoticePaper::A4);
    NoticeLayout layout = seen;
    layout.line(6).text = "Trước";
    layout.line(7).text = "<<HPHK12051.2>>";
    layout.line(8).text = "Sau";
    save(layout, seen);

    const report::Document notice = gReport().InThongbao(first_, noticeKey(seen.id)).document;
    QCOMPARE(pages::beside(notice, "1 : 2051-2052", 5),
             (QStringList{"3 000 000", "", "3 000 000", "1 000 000", "2 000 000"}));
    const QStringList texts = pages::texts(notice);
    QVERIFY(texts.indexOf("Trước") < texts.indexOf("Học kỳ"));
    QCOMPARE(texts.mid(texts.indexOf("2 : 2051-2052") + 3), (QStringList{"4 000 000", "Sau"}));
  }

  void thePaperDecidesHowManyShareAPage() {
    const QString three = QStringList{first_, second_, first_}.join(u',');
    const struct {
      NoticePaper paper;
      int pages;
      QSize size;
    } cases[] = {
        {NoticePaper::A4Landscape, 3, report::PageSetup{.landscape = true}.size()},
        {NoticePaper::TwoOnA4, 2, report::PageSetup{}.size()},
        {NoticePaper::None, 2, report::PageSetup{.paper = report::Paper::A5, .landscape = true}.size()}};
    for (const auto& [paper, count, size] : cases) {
      const report::Document notices = gReport().InThongbao(three, noticeKey(addNotice(paper).id)).document;
      QCOMPARE(notices.pageCount(), count);
      QCOMPARE(notices.pageSize(0), size);
    }
  }

  void theTemplateDecidesOnLogoFrameAndSchool() {
    const QTemporaryDir folder;
    QImage logo(40, 40, QImage::Format_RGB32);
    logo.fill(Qt::blue);
    QVERIFY(logo.save(folder.filePath("logo.png")));
    SetSettingDb("Option", "LogoTruong", folder.filePath("logo.png"), Scope::User);
    SetConfig("inlogo", "0");
    const NoticeLayout seen = addNotice(NoticePaper::TwoOnA4);
    const auto print = [&] {
      return gReport().InGiayBaoTrungTuyen(first_ + u',' + second_, noticeKey(seen.id), false).document;
    };
    const auto pictures = [](const report::Document& letters) {
      return int(std::ranges::count(letters.page(0).boxes, report::Box::Picture, &report::Box::kind));
    };
    const report::Document plain = print();
    QCOMPARE(pictures(plain), 0);
    QVERIFY(plain.pageText(0).contains(gReport().names().DonViCapTren, Qt::CaseInsensitive));

    NoticeLayout layout = seen;
    layout.page.withLogo = layout.page.withFrame = layout.page.withoutSchool = true;
    layout.page.logo = {100, 0, 900, 900};
    layout.page.frame = {9000, 0, 900, 1200};
    save(layout, seen);
    const report::Document letters = print();
    pages::grab(letters, "logo-and-frame");
    QCOMPARE(pages::faults(letters), QStringList());
    QCOMPARE(pictures(letters), 2);
    const auto sides = std::ranges::count(letters.page(0).boxes, QSize(0, layout.page.frame.height()),
                                          [](const report::Box& box) { return box.rect().size(); });
    QCOMPARE(int(sides), 4);  // of two frames
    QVERIFY(!letters.pageText(0).contains(gReport().names().DonViCapTren, Qt::CaseInsensitive));
  }

  void theSamplesTemplatesPrint() {
    const QString students = db().value("select top 1 mahs from udeChiTietHP order by ID desc").text();
    QVERIFY(!noticeTemplates().isEmpty());
    for (const NoticeTemplate& one : noticeTemplates()) {
      const report::Document notices =
          gReport().InThongbao(students + u',' + first_, noticeKey(one.id)).document;
      pages::grab(notices, noticeKey(one.id), 1);
      QCOMPARE(pages::faults(notices), QStringList());
      QVERIFY(!notices.pageText(0).contains("<<"));
    }
  }

  void aReceiptPrintsTwice() {
    constexpr int kId = 70'000;
    const Category item = categories("DO").first();
    db().execMany(
        "insert into udeChiTietHP (IDPhieu, mahs, soCT, ngayct, HocKy, Khoan, sotien) values (?, ?, 'A/7', "
        "?, 2, ?, ?)",
        {{kId, first_, QDate(2025, 3, 5), item.code, 25'000},
         {kId, first_, QDate(2025, 3, 5), sql::Value(), 1'500'000}});
    const report::Document receipt = gReport().InPhieuThu(kId).document;
    pages::grab(receipt, "receipt");
    QCOMPARE(pages::faults(receipt), QStringList());
    QCOMPARE(receipt.pageCount(), 1);
    const QStringList texts = pages::texts(receipt);
    for (const QString& text :
         QStringList{"Lê Văn An", "Học phí HK2, " + item.name, "1 525 000", "Số: A/7",
                     "Một triệu năm trăm hai mươi lăm nghìn đồng", "Ngày 5 tháng 3 năm 2025"})
      QVERIFY2(texts.count(text) == 2, qPrintable(text));
    QVERIFY(texts.indexOf("LIÊN 1") < texts.indexOf("LIÊN 2"));
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InPhieuThu(kId + 1));
    logInAs("GV10103");
    QVERIFY_THROWS_EXCEPTION(Refusal, gReport().InPhieuThu(kId));
  }

  void papersKeepToTheScope() {
    logInAs("GV10103");
    QVERIFY(!maySee(first_));
    db().exec("insert into udeKhoaThiCT (maKT, mahp, mahs, MaGV) values (999, '9990001', ?, ?)",
              {second_, gMaHs});
    const StudentRecords records({first_, second_});
    QVERIFY(!records.find(first_));
    QVERIFY(records.find(second_));
    QCOMPARE(records.missing({first_, second_}),
             QStringList{"Không in vì ngoài phạm vi quản lý của bạn: " + first_});
  }
};

QTEST_MAIN(TestNotices)
#include "tst_notices.moc"
