#include <QtTest>

#include "classlist.h"
#include "report/growth.h"

using namespace report;

namespace {

/// Sections with a text each that names them; writes down the events and can change sections while running.
class Sample : public Report {
 public:
  /// A word for each record: its group's letter and its text.
  explicit Sample(const QString& records) : records_(records.split(u' ', Qt::SkipEmptyParts)) {
    page.paper = Paper::Custom;
    page.height = 1000 / 56.7;  // ten rows of 100 twips
    page.left = page.right = page.top = page.bottom = 0;
  }
  Section& band(SectionKind kind, const QString& text, int height = 100, int group = 0) {
    Section& band = section(kind, group);
    band.add({.name = text, .width = 2000, .height = height, .text = text, .font = {.size = 4}});
    band.height = height;
    return band;
  }

  QStringList events;
  std::function<void(Section&)> whenFormatted;

 protected:
  void reportStart() override { events << "reportStart"; }
  void pageStart() override { events << "pageStart"; }
  void reportEnd() override { events << "reportEnd"; }
  bool fetch() override {
    if (recordNumber() == records_.size()) return false;
    events << "fetch";
    setField("nhom", records_[recordNumber()].left(1));
    setField("ten", records_[recordNumber()].mid(1));
    return true;
  }
  QString groupValue(int) override { return field("nhom").toString(); }
  void format(Section& section) override {
    events << "format " + name(section);
    if (whenFormatted) whenFormatted(section);
  }
  void beforePrint(Section& section) override { events << "beforePrint " + name(section); }

 private:
  static QString name(const Section& section) {
    constexpr const char* kNames[] = {"ReportHeader", "PageHeader", "GroupHeader", "Detail",
                                      "GroupFooter",  "PageFooter", "ReportFooter"};
    return kNames[int(section.kind)];
  }
  const QStringList records_;
};

/// The texts of each page, a page a text.
QStringList pages(const Document& document) {
  QStringList result;
  for (int page = 0; page < document.pageCount(); ++page)
    result << document.pageText(page).trimmed().replace(u'\n', u' ');
  return result;
}

}  // namespace

class LayoutTest : public QObject {
  Q_OBJECT

 private slots:
  void events() {
    Sample report("A1 B2");
    for (const SectionKind kind : {SectionKind::PageFooter, SectionKind::ReportFooter, SectionKind::Detail,
                                   SectionKind::PageHeader, SectionKind::ReportHeader})
      report.band(kind, "x");
    report.band(SectionKind::GroupHeader, "x", 100, 1);
    report.band(SectionKind::GroupFooter, "x", 100, 1);
    report.run();
    QStringList expected{"reportStart", "pageStart", "fetch"};
    const auto printed = [&](const QStringList& names) {
      for (const QString& name : names) expected << "format " + name << "beforePrint " + name;
    };
    printed({"ReportHeader", "PageHeader", "GroupHeader", "Detail"});
    expected << "fetch";
    printed({"GroupFooter", "GroupHeader", "Detail", "GroupFooter", "ReportFooter", "PageFooter"});
    expected << "reportEnd";
    QCOMPARE(report.events, expected);
  }

  void headingsAndFootersOfPages() {
    Sample report("A1 A2 A3 A4 B5");
    report.band(SectionKind::PageHeader, "trang");
    report.band(SectionKind::GroupHeader, "lớp", 100, 1).onEveryPage = true;
    report.band(SectionKind::Detail, "dòng", 300);
    report.control("dòng").borders = Borders::all();
    report.band(SectionKind::PageFooter, "đến", 100);
    report.whenFormatted = [&](Section& section) {
      if (section.kind == SectionKind::PageFooter)
        report.control("đến").text = "đến " + report.field("ten").toString();
      if (section.kind == SectionKind::GroupHeader)
        report.control("lớp").text = "lớp " + report.field("nhom").toString();
      if (section.kind == SectionKind::Detail) report.control("dòng").text = report.field("ten").toString();
    };
    // The heading of B has room on the second page, but not with its first row.
    QCOMPARE(pages(report.run()),
             (QStringList{"trang lớp A 1 2 đến 2", "trang lớp A 3 4 đến 4", "trang lớp B 5 đến 5"}));
  }

  void headingsStayWithTheirRows() {
    Sample report("A1 A2");
    report.band(SectionKind::ReportHeader, "tựa", 850);
    report.band(SectionKind::GroupHeader, "cột", 100, 1);
    report.band(SectionKind::Detail, "dòng");
    report.control("dòng").borders = report.control("cột").borders = Borders::all();
    QCOMPARE(pages(report.run()), (QStringList{"tựa", "cột dòng dòng"}));
  }

  void signaturesStandUnderARow() {
    Sample report("A1 A2 A3 A4 A5 A6 A7 A8");
    report.band(SectionKind::GroupHeader, "cột", 100, 1).onEveryPage = true;
    report.band(SectionKind::Detail, "dòng");
    report.band(SectionKind::ReportFooter, "ký", 300);
    report.control("ký").borders = Borders::all();
    report.whenFormatted = [&](Section& section) {
      if (section.kind == SectionKind::Detail) report.control("dòng").text = report.field("ten").toString();
    };
    QCOMPARE(pages(report.run()), (QStringList{"cột 1 2 3 4 5 6 7", "cột 8 ký"}));
  }

  void newPages() {
    const auto run = [](NewPage rule, const QString& records) {
      Sample report(records);
      report.band(SectionKind::ReportHeader, "đầu");
      report.band(SectionKind::Detail, "d").newPage = rule;
      report.band(SectionKind::ReportFooter, "").visible = true;  // has height and shows nothing
      return pages(report.run());
    };
    QCOMPARE(run(NewPage::After, "x x x"), (QStringList{"đầu d", "d", "d"}));
    QCOMPARE(run(NewPage::Before, "x x x"), (QStringList{"đầu d", "d", "d"}));
    QCOMPARE(run(NewPage::BeforeAndAfter, "x x"), (QStringList{"đầu d", "d"}));
    QCOMPARE(run(NewPage::None, "x x x"), (QStringList{"đầu d d d"}));
  }

  void reportsWithoutRecords() {
    Report form;  // texts only
    form.detail().add({.text = "Phiếu"});
    form.detail().height = 300;
    QCOMPARE(pages(form.run()), QStringList{"Phiếu"});
    QCOMPARE(pages(form.run()), QStringList{"Phiếu"});

    ClassList list({});
    QCOMPARE(pages(list.run()), QStringList{"DANH SÁCH LỚP TT Họ và tên Điểm"});

    Sample certificates("");  // nobody to certify anything
    certificates.band(SectionKind::Detail, "Giấy chứng nhận");
    QCOMPARE(certificates.run().pageCount(), 0);
  }

  void blankRows() {
    Report sheet;
    sheet.detail().addRow({.kind = Kind::Field, .height = 300}, {{"tt", 500}, {"hoten", 500}});
    sheet.detail().height = 300;
    sheet.setBlankRecords(3);
    QCOMPARE(pages(sheet.run()), QStringList{"1 2 3"});
  }

  void sectionsHigherThanAPage() {
    Sample report("x x");
    report.detail().height = 3500;  // its foot is empty and opens no page
    for (const int top : {0, 900, 1000, 2400})
      report.detail().add(
          {.top = top, .width = 1000, .height = 100, .text = QString::number(top), .font = {.size = 4}});
    const QStringList book{"0 900", "1000", "2400"};
    QCOMPARE(pages(report.run()), book + book);
  }

  void growingRows() {
    ClassList list(
        {{"Ánh", 7.95}, {"Công Tằng Tôn Nữ Nguyễn Thị Phương Thảo Quỳnh Như", 4.94}, {"Bình", 10}});
    const Document document = list.run();
    QCOMPARE(
        document.pageText(0).split('\n').mid(4, 6),
        (QStringList{"1", "Ánh", "8.0", "2", "Công Tằng Tôn Nữ Nguyễn Thị Phương Thảo Quỳnh Như", "4.9"}));
    const auto place = [&](const QString& text) { return document.find(text).at(0).rect; };
    QCOMPARE(place("Ánh").height(), 300);
    QVERIFY(place("tôn nữ").height() > 500);
    QCOMPARE(place("4.9").height(), place("tôn nữ").height());  // every cell as high as the tallest
    QCOMPARE(place("bình").height(), 300);                      // and the next row starts from the design
    QCOMPARE(place("bình").top(), place("tôn nữ").top() + place("tôn nữ").height());
  }

  void controlsMakeWay() {
    Section section(SectionKind::Detail, 0);
    Control& frame =
        section.add({.kind = Kind::Frame, .name = "khung", .top = 100, .height = 300, .canGrow = true});
    section.add({.frame = "KHUNG", .width = 500, .height = 250, .text = "a\nb\nc", .canGrow = true});
    const Control& below = section.add({.top = 450, .height = 200, .text = "dưới"});
    const Control& beside = section.add({.top = 300, .height = 100, .text = "bên"});
    section.height = 700;
    {
      const Growth growth(section);
      const int grown = frame.height - 300;
      QVERIFY(grown > 400);
      QCOMPARE(below.top, 450 + grown);
      QCOMPARE(beside.top, 300);
      QCOMPARE(section.height, 650 + grown);
    }
    QCOMPARE(frame.height, 300);
    QCOMPARE(below.top, 450);
    QCOMPARE(section.height, 700);
  }

  void failuresReachTheCaller() {
    Sample report("A1");
    report.band(SectionKind::Detail, "x");
    report.whenFormatted = [&](Section&) { report.control("không có"); };
    QVERIFY_THROWS_EXCEPTION(std::out_of_range, report.run());
    report.whenFormatted = nullptr;
    report.control("x").kind = Kind::BarCode;
    report.control("x").text = "Nguyễn";  // no such letters in bar codes
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, report.run());
    report.control("x").kind = Kind::Label;
    report.page.top = 5000;  // no room at all
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, report.run());
  }
};

QTEST_MAIN(LayoutTest)
#include "tst_layout.moc"
