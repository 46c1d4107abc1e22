#include <QTest>

#include "program/admissions/noticelayout.h"
#include "program/common/lookups/receipts.h"
#include "program/common/messages.h"
#include "program/common/session.h"
#include "program/common/texts/amountwords.h"
#include "program/common/visibility.h"
#include "reportlib/core/students.h"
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
    saveNoticeLayout(theirs, seen);
    mine.name = "Tên mới";
    mine.line(7) = {"Của tôi", LineFormat{.size = 13.5, .italic = true, .align = LineFormat::Align::Right}};
    mine.page.frame = {1, 2, 3, 4};
    mine.page.withFrame = true;
    saveNoticeLayout(mine, seen);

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
    QVERIFY_THROWS_EXCEPTION(Refusal, saveNoticeLayout(changed, seen));
    QVERIFY_THROWS_EXCEPTION(Refusal, loadNoticeLayout("thongbao1 or 1=1"));
    logInAs("GV10103");
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteNoticeTemplate(seen.id));
    logInAs("ADMIN");
    deleteNoticeTemplate(seen.id);
    QCOMPARE(settings(), before);
    QVERIFY_THROWS_EXCEPTION(Refusal, saveNoticeLayout(seen, seen));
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
