#include <QTest>

#include "reportlib/core/clsreport.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/storedtext.h"
#include "reportlib/core/students.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/settings.h"
#include "tests/support/everystatus.h"
#include "tests/support/smallschool.h"

class TestLetters : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
    students_.clear();
    for (const sql::Row row : db().query("select top 2 MaHS from udeHoSoSV order by MaHS"))
      students_ << row.text(0).trimmed();
  }

  void fillsTagsInOnePass_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("filled");
    // clang-format off
    QTest::newRow("none")            << "Kính gửi"               << "Kính gửi";
    QTest::newRow("twice, any case") << "<<HOTEN>>, <<hoten>>"   << "Lê <<LOP>>, Lê <<LOP>>";
    QTest::newRow("place")           << "<<NOISINH>>"            << "{place}";
    QTest::newRow("tick")            << "[<<GIOITINH>>]"         << "[]";
    QTest::newRow("date")            << "<<NGAYTAO>>"            << "15/08/2023";
    QTest::newRow("raw number")      << "<<SOGIAYBAO>>"          << "15";
    QTest::newRow("unknown")         << "<<ABC>> << >>"          << "<<ABC>> << >>";
    QTest::newRow("not closed")      << "a << b"                 << "a << b";
    QTest::newRow("password")        << "<<MATKHAU>>"            << "<<MATKHAU>>";
    QTest::newRow("statement")       << "<<1 from udeHosoGV-->>" << "<<1 from udeHosoGV-->>";
    // clang-format on
  }
  void fillsTagsInOnePass() {
    QFETCH(QString, text);
    QFETCH(QString, filled);
    db().exec(
        "update udeHoSoSV set Hoten = N'Lê <<LOP>>', SoGiayBao = 15, matkhau = 'secret', Ngaytao = "
        "'2023-08-15' where MaHS = ?",
        {students_[0]});
    const StudentRecords records(students_);
    const sql::Row student = *records.find(students_[0]);
    filled.replace("{place}", GetTenDiaPhuong(student.text("NoiSinh")));
    QCOMPARE(ReplaceStudentTags(text, student), filled);
  }

  void writesAPageForEachStudentWithARecord() {
    const int letter = int(
        db().insert("insert into udeBaoCao (Loai, TieuDe, NoiDung, ten) values (0, N'THÔNG BÁO', N'Mời em "
                    "<<HOTEN>> đến trường.', N'Ký|Trần Ánh')"));
    const QString codes = students_[0] + ",999999999999," + students_[1];
    const Printout printout = gReport().InBaoCao(codes, letter);
    QCOMPARE(printout.document.pageCount(), 2);
    for (int page = 0; page < 2; ++page) {
      const QString name = db().value("select Hoten from udeHoSoSV where MaHS = ?", {students_[page]}).text();
      const QStringList lines = printout.document.pageText(page).split(u'\n');
      QVERIFY(lines.contains(name) && lines.contains("Mời em " + name + " đến trường."));
      QVERIFY(lines.contains("THÔNG BÁO") && lines.contains("Trần Ánh"));
    }
    QVERIFY(printout.remarks.value(0).contains("999999999999"));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, gReport().InBaoCao("999999999999", letter));
    QVERIFY_THROWS_EXCEPTION(std::exception, gReport().InBaoCao(codes, letter + 1));
  }

  /// Whoever has left gets his, too, and the letter says nothing of it.
  void everybodyGetsOne() {
    const int letter = int(db().insert("insert into udeBaoCao (Loai, TieuDe) values (0, N'THÔNG BÁO')"));
    const QMap<QString, QString> people = oneOfEachStatus("1010001");
    const QString moved = people["chuyển ngành"];
    const QString now =
        db().value("select mahs from udeHoSoSV where Hoten = N'SV chuyển ngành' and mahs <> ?", {moved})
            .text();
    const Printout printout =
        gReport().InBaoCao(QStringList{moved, now, people["thôi học"], people["đang học"]}.join(','), letter);
    QCOMPARE(printout.document.pageCount(), 3);
    QVERIFY(!printout.document.pageText(1).contains("lưu trữ"));
    const QString remarks = printout.remarks.join('|');
    QVERIFY2(remarks.contains("Không in vì đã chuyển ngành, nay có mã " + now) &&
                 remarks.contains("Vẫn in, dù hồ sơ đã lưu trữ (Thôi học): SV thôi học"),
             qPrintable(remarks));
    QCOMPARE(printout.remarks.size(), 2);
    const Printout alone = gReport().InBaoCao(moved, letter);
    QCOMPARE(alone.document.pageCount(), 1);
    QCOMPARE(alone.remarks.size(), 1);
  }

  void readsStoredStyles_data() {
    QTest::addColumn<QString>("stored");
    QTest::newRow("plain") << "Kính gửi\nông Đặng";
    QTest::newRow("HTML") << "<p>Kính <b>gửi</b></p><p>ông Đặng</p>";
    QTest::newRow("RTF") << "{\\rtf1\\ansi{\\fonttbl{\\f0 Arial;}}{\\*\\generator x;}\\uc1 K\\'ednh \\b "
                            "g\\u7917?i\\b0\\par\r\n"
                            "\\'f4ng \\'d0\\u7863?ng\\par}";
  }
  void readsStoredStyles() {
    QFETCH(QString, stored);
    QCOMPARE(plainText(stored), "Kính gửi\nông Đặng");
  }

  void marksInBracketsSetTheLetters_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("shown");
    QTest::addColumn<QString>("style");
    // clang-format off
    QTest::newRow("bold")           << "[B]Lớp"       << "Lớp"          << "bold 11";
    QTest::newRow("size and place") << "[14,EIUC]Lớp" << "Lớp"          << "italic underlined centred 14";
    QTest::newRow("none")           << "Lớp [A] 2020" << "Lớp [A] 2020" << "11";
    QTest::newRow("other words")    << "[1] Ghi chú"  << "[1] Ghi chú"  << "11";
    // clang-format on
  }
  void marksInBracketsSetTheLetters() {
    QFETCH(QString, text);
    QFETCH(QString, shown);
    QFETCH(QString, style);
    report::Control control;
    ApplyFontSpec(text, control);
    QStringList found;
    if (control.font.bold) found << "bold";
    if (control.font.italic) found << "italic";
    if (control.font.underline) found << "underlined";
    if (control.align == report::Align::Centre) found << "centred";
    found << QString::number(control.font.size);
    QCOMPARE(control.text, shown);
    QCOMPARE(found.join(u' '), style);
  }

 private:
  QStringList students_;
};

QTEST_MAIN(TestLetters)
#include "tst_letters.moc"
