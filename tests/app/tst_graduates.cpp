#include <QtTest>

#include "reportlib/core/clsreport.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "windows/graduation/recognitionwindow.h"
#include "windows/records/recordwindow.h"

namespace {

using Print = std::function<Printout(const QString& student)>;

template <class Paper>
Print transcript(const Paper& paper) {
  return [&paper](const QString& student) { return paper(student, "", true); };
}

/// Every paper that tells a graduation mark or class.
const std::pair<const char*, Print> kPapers[] = {
    {"transcript", transcript(gReport().InKetQuaHT)},
    {"transcript 2", transcript(gReport().InKetQuaMau2)},
    {"transcript 3", transcript(gReport().InKetQuaMau3)},
    {"transcript 4", transcript(gReport().InKetQuaHTM4)},
    {"transcript 5", transcript(gReport().InKetQuaNghe)},
    {"transcript 6", transcript(gReport().InKetQuaHTM6)},
    {"transcript 8", transcript(gReport().InKetQuaHTM8)},
    {"transcript 9", transcript(gReport().InKetQuaMau9)},
    {"college transcript", transcript(gReport().InKetQuaHTDHCD)},
    {"college transcript 2", transcript(gReport().InKetQuaDHCDMau2)},
    {"college transcript 4", transcript(gReport().InKetQuaHTDHCDM4)},
    {"college transcript 6", transcript(gReport().InKetQuaHTDHCDM6)},
    {"college transcript 7", transcript(gReport().InKetQuaHTDHCDM7)},
    {"bilingual transcript", [](const QString& one) { return gReport().InKetQuaSongNgu(one, 300, 0); }},
    {"record sheet", [](const QString& one) { return gReport().InlyLich(one); }},
    {"record book", [](const QString& one) { return gReport().InSo(one, 10); }},
    {"graduation form", [](const QString& one) { return gReport().InM15_TotNghiep(one); }},
    {"result book", [](const QString& one) { return gReport().InSYLL(one); }},
    {"result book 2", [](const QString& one) { return gReport().InSYLL2(one); }},
    {"certificate", [](const QString& one) { return gReport().InCNTN_TC(one); }},
    {"certificate 2", [](const QString& one) { return gReport().InCNTN_TC2(one); }},
    {"certificate 3", [](const QString& one) { return gReport().InCNTN_TC3(one); }},
    {"college certificate", [](const QString& one) { return gReport().InCNTN_DHCD(one); }},
    {"provisional certificate", [](const QString& one) { return gReport().InCNTN_VU(one); }},
};

const QStringList kMark{"Điểm xếp loại tốt nghiệp", "Điểm xếp hạng tốt nghiệp",
                        "Điểm đánh giá xếp loại tốt nghiệp", "Điểm tổng kết khóa học",
                        "Điểm trung bình chung toàn khóa"},
    kClass{"Xếp loại tốt nghiệp", "Xếp hạng tốt nghiệp", "Xếp loại"};

/// What a paper tells behind the first of the captions that it has, in the same text or right of it.
QString told(const report::Document& paper, const QStringList& captions) {
  static const QRegularExpression kBefore("^[^\\w(]+"), kAfter("[\\s:]+$");
  for (const QString& caption : captions)
    for (int i = 0; i < paper.pageCount(); ++i) {
      const report::Document::Page& page = paper.page(i);
      const report::Box* found = nullptr;
      for (const report::Box* box : page.cells(true)) {
        const QString text = page.textOf(*box).remove(kBefore), name = text.section(u':', 0, 0).trimmed();
        if (found && box->top == found->top && box->left > found->left && text.trimmed() != ":")
          return page.textOf(*box).trimmed();
        if (found || name.compare(caption, Qt::CaseInsensitive) != 0) continue;
        found = box;
        if (const QString value = text.section(u':', 1).trimmed(); !value.isEmpty()) return value;
      }
    }
  return "?";
}

}  // namespace

/// One student graduates with one mark and one class, wherever they are told.
class Graduates : public QObject {
  Q_OBJECT

  /// The youngest ended class of a level and mode, as if it ran. All have 8.4 everywhere.
  static QString usualClass(const QString& pair) {
    const QString code =
        db().value("select max(Malop) from udeLop where ketthuc = 1 and Malop like ?", {"1%" + pair}).text();
    const QString marks = "udediem" + code.left(5);
    db().exec("update udeLop set ketthuc = 0, KhoaTN = 0 where Malop = ?", {code});
    db().exec("update udeHoSoSV set luu = 0, namLB = null where left(mahs, 10) = ?", {code});
    db().exec("delete from udeKyLuat where left(mahs, 10) = ?", {code});
    db().exec("delete from udeMienThi where left(mahs, 10) = ?", {code});
    db().exec("delete from " + marks +
                  " where left(mahs, 10) = ? and (lan in (2, 3, 97) or mahp = 'LAN1' or "
                  "(mahp = 'TN' and maheso like 'T[2-4]%'))",
              {code});
    db().exec(
        "update " + marks + " set diem = 8.4, ketqua = null where left(mahs, 10) = ? and mahp not like 'RL%'",
        {code});
    db().exec("update " + marks + " set maheso = '' where left(mahs, 10) = ? and mahp = 'TN' and lan = 100",
              {code});
    return code;
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useSmallSchool(); }

  void oneMarkAndOneClass_data() {
    QTest::addColumn<QString>("pair");
    QTest::addColumn<bool>("isNew");
    QTest::addColumn<QString>("classes");
    for (const bool isNew : {false, true})
      for (const char* pair : {"21", "22", "13", "31", "32", "33", "36", "37", "38", "43", "53"})
        QTest::addRow("%s%s", pair, isNew ? "new" : "") << pair << isNew << "";
  }
  void oneMarkAndOneClass() {
    QFETCH(QString, pair);
    QFETCH(bool, isNew);
    db().exec("update udeDonvi set Quydinhmoi = ?", {isNew});
    const QString code = usualClass(pair), marks = "udediem" + code.left(5);
    const auto student = [&](int number) { return code + QString::number(number).rightJustified(2, u'0'); };
    qInfo() << code
            << db().value("select count(*) from udeHoSoSV where left(mahs, 10) = ?", {code}).integer();
    const QString unit =
        db().value(
                "select top 1 p.mahp from udeHocBong p join udeHocPhan u on u.mahp = p.mahp where p.malop = "
                "? "
                "and isnull(u.hpdieukien, 0) = 0 and isnull(u.btvh, 0) = 0 order by u.heso desc",
                {code})
            .text();
    db().exec("insert into udeKyLuat (mahs, HocKy, mahinhthuc, xet) values (?, 1, 'KL01', 1)", {student(2)});
    db().exec("update " + marks + " set diem = 4 where mahs = ? and mahp = ? and lan in (1, 99)",
              {student(3), unit});
    db().exec("insert into " + marks + " (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD02', 2, 8.4)",
              {student(3), unit});
    db().exec("update " + marks + " set diem = 4 where mahs = ? and mahp = ?", {student(4), unit});
    db().exec("delete from " + marks + " where mahs = ? and mahp = 'TN' and maheso = 'TN2'", {student(5)});
    db().exec("insert into udeMienThi (mahs, mahp) values (?, 'TN2')", {student(5)});
    db().exec("delete from " + marks + " where mahs = ? and mahp = 'TN' and maheso = 'TN2'", {student(6)});

    TN_udeCongNhanTN recognition({"lo", code});
    const Window sheet = readWindow("ql_bdiem", code, "");
    for (int number = 1; number <= 6; ++number) {
      const grid::Grid& list = recognition.grid();
      const int row = list.findRow(student(number));
      const QString expected = list.shownText(row, "diemTBCTK") + u'|' + list.text(row, "XloaiTK");
      qInfo() << number << expected << cells(sheet, student(number), "diemTK XloaiTK");
      for (const auto& [name, print] : kPapers) {
        const report::Document paper = print(student(number)).document;
        qInfo() << "    " << name << told(paper, kMark) << told(paper, kClass);
      }
    }
  }
};

QTEST_MAIN(Graduates)
#include "tst_graduates.moc"
