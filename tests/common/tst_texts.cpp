#include <QTest>

#include "rules/common/persons/webpassword.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"
#include "system/oldfonts.h"
#include "system/search.h"

class TestTexts : public QObject {
  Q_OBJECT

 private slots:
  void typedDates_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("written");
    QTest::addColumn<QString>("normalized");
    QTest::addColumn<QString>("words");
    // clang-format off
    QTest::newRow("dots")          << " 5.3.85\u00A0" << "05/3/1985"  << "05/03/1985" << "05 March 1985";
    QTest::newRow("January")       << "1-1_1985"      << "01/01/1985" << "01/01/1985" << "01 January 1985";
    QTest::newRow("digits only")   << "05031985"      << "05/3/1985"  << "05/03/1985" << "05031985";
    QTest::newRow("short year")    << "151205"        << "15/12/2005" << "15/12/2005" << "151205";
    QTest::newRow("no day")        << "3/85"          << "3/1985"     << "03/1985"    << "March 1985";
    QTest::newRow("new century")   << "15/12/05"      << "15/12/2005" << "15/12/2005" << "15 December 2005";
    QTest::newRow("not ahead")     << "12/3/28"        << "12/3/1928"  << "12/03/1928" << "12 March 1928";
    QTest::newRow("slipped digit") << "1/3/085"       << "01/3/1985"  << "01/03/1985" << "01 March 1985";
    QTest::newRow("year first")    << "1985-03-05"    << "05/3/1985"  << "05/03/1985" << "05 March 1985";
    QTest::newRow("year alone")    << "1985"          << "1985"       << "1985"       << "1985";
    QTest::newRow("unknown day")   << "0/3/1985"      << "00/3/1985"  << "00/03/1985" << "0/3/1985";
    QTest::newRow("no date")       << "a/3/85"        << "a/3/85"     << "a/3/85"     << "a/3/85";
    QTest::newRow("empty")         << ""              << ""           << ""           << "";
    // clang-format on
  }
  void typedDates() {
    sys::setToday(QDate(2026, 1, 1));
    QFETCH(QString, typed);
    QTEST(ParseDateText(typed), "written");
    QTEST(NormalizeDateText(typed), "normalized");
    QTEST(DateToWords(typed), "words");
  }

  void daysOfTheWeek() {
    const QDate thursday(2024, 3, 7), sunday(2024, 3, 10);
    QCOMPARE(GetThuTrongTuan(thursday), 5);
    QCOMPARE(GetThuTrongTuan(sunday), 0);
    QCOMPARE(GetThuText(thursday, "(LT)"), "Thứ 5 (LT)");
    QCOMPARE(GetThuText(sunday), "  CN  ");
    QCOMPARE(GetThuNgay(sunday), QDate(2024, 3, 4));
    QCOMPARE(GetThuNgay(QDate(2024, 3, 4)), QDate(2024, 3, 4));
  }

  void secondsSince1970() {
    QCOMPARE(DateToSeconds(DateFromText("1/1/1970 07:00:00")), 0);
    QCOMPARE(DateToSeconds(DateFromText("07/03/2040 15:30")), 2214721800);
    QCOMPARE(DateToSeconds(QDate(1970, 1, 2)), 86400);
    QVERIFY(!DateFromText("31/2/2024").isValid());
    QVERIFY(!DateFromText("1/2/2024 25:00").isValid());
  }

  void namesOfPeople() {
    const HoTen name = SplitHoTen("  Nguyễn Văn   An ", true);
    QCOMPARE(name.family, "Nguyễn Văn");
    QCOMPARE(name.given, "An");
    QCOMPARE(SplitHoTen("Nguyễn An", false).family, "Nguyễn An");
    QCOMPARE(SplitHoTen("An", true).family, "An");
    QCOMPARE(GetTen("Nguyễn Văn An"), "An Nguyễn Văn");
    QCOMPARE(FormatHoTen("Nguyễn Văn   An"), "Nguyễn Văn An");
    QCOMPARE(NameMatchKey("LÊ  HÒA Bình "), NameMatchKey("Lê Hoà Bình"));
    QVERIFY(NameMatchKey("Lê Hoà") != NameMatchKey("Lê Hoa") &&
            NameMatchKey("Lê Hồa") != NameMatchKey("Lê Hòa"));
    for (const char* written : {"H’ Mơ Niê", "H' Mơ Niê", "H‘Mơ  Niê"}) {
      QCOMPARE(NameMatchKey(written), NameMatchKey("H'Mơ Niê"));
      for (const char* sought : {"H'Mơ", "h’ mo", "H' M"})
        QVERIFY2(sys::Search(sought).finds(written), written);
    }
    QCOMPARE(ProperCase(" nguyễn thị ánh"), "Nguyễn Thị Ánh");
    QCOMPARE(GetInitials(" ba  con mèo "), "BCM");
    QCOMPARE(NormalizeName("ba con mèo"), "BCMeo");
    QCOMPARE(NormalizeName("mèo"), "Meo");
  }

  void accents() {
    QCOMPARE(StripAccents("ĐẶNG thị ánh, Ðà Nẵng"), "DANG thi anh, Da Nang");
    QCOMPARE(StripAccents(QString("Tiếng Việt").normalized(QString::NormalizationForm_D)), "Tieng Viet");
    int height = 0;
    QCOMPARE(SplitLines("a|b|c", &height), "a\nb\nc");
    QCOMPARE(height, 1080);
  }

  /// The keys stand in the records of existing databases.
  void sortKeys_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("key");
    // clang-format off
    QTest::newRow("vowels")                 << "An an"                      << "a0na a1na";
    QTest::newRow("plain letters")          << "Ba ba 1"                    << "baa1 baa1 1";
    QTest::newRow("last of their families") << "ậđệịợựỵ"                    << "aSd3eGi;oSuGy;";
    QTest::newRow("Icelandic letters")      << "Ðð"                         << "d2d3";
    QTest::newRow("combining")              << QString::fromUtf8("a\u0323") << "a;";
    // clang-format on
  }
  void sortKeys() {
    QFETCH(QString, text);
    QTEST(VnSortKey(text), "key");
  }

  void namesSortByGivenName() {
    const QStringList sorted{"Trần Văn An", "Lê Bà",       "Nguyễn Bác", "Bùi Bắc",
                             "Vũ Dũng",     "Cao Văn Đào", "Lê Thị Đào"};
    QStringList names(sorted.crbegin(), sorted.crend());
    std::ranges::sort(names, {}, NameSortKey);
    QCOMPARE(names, sorted);
  }

  void storedWebPasswords() {
    QCOMPARE(ScramblePass("abc"), "a3b2c1");
    QCOMPARE(ScramblePass("0123456789x"), "01112938475665748392x1");
    QCOMPARE(ScramblePass(""), "");
  }

  void legacyFonts() {
    QCOMPARE(sys::Tcvn3ToUnicode(sys::UnicodeToTcvn3("Đặng thị Ánh, ĂN ưỡn")), "Đặng thị ánh, ĂN ưỡn");
    QCOMPARE(sys::UnicodeToTcvn3("Trường Đại học, ẮẮ ắ Ă"), QString::fromLatin1("Tr\xAD\xEAng \xA7\xB9i h\xE4"
                                                                                "c, \xBE\xBE \xBE \xA1"));
    QCOMPARE(sys::UnicodeToVniWin("Trường Đại học Ắ ị"), "Tröôøng Ñaïi hoïc AÉ ò");
    QCOMPARE(sys::UnicodeToVniWin("plain ASCII 1.0"), "plain ASCII 1.0");
    QCOMPARE(sys::UnicodeToVniWin("áà", "x1,x2"), "x1x2");
  }
};

QTEST_GUILESS_MAIN(TestTexts)
#include "tst_texts.moc"
