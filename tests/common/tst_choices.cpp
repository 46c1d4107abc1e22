#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/choices.h"
#include "rules/graduation/diplomaregister.h"
#include "tests/support/smallschool.h"

namespace {

/// "text=key" of each item, members of a group a step in.
QStringList shown(const ui::ComboItems& items) {
  QStringList lines;
  for (const ui::ComboItem& item : items)
    lines << QString(2 * std::max(item.level, 0), ' ') + item.text + '=' + item.key;
  return lines;
}

}  // namespace

class TestChoices : public QObject {
  Q_OBJECT

 private slots:
  void init() { useSmallSchool(); }

  void majorsThatStillTrain() {
    const QStringList all = shown(FillNganh("1"));
    QVERIFY(all.size() > 3);
    db().exec("update udeNganh set ketthuc = 1 where manganh = '10101'");
    QCOMPARE(shown(FillNganh("1")), all.mid(1));
    QCOMPARE(shown(FillNganhList("10101A")), QStringList());
    QCOMPARE(shown(FillNganhList("10102")).size(), 1);
    QCOMPARE(shown(FillNganhGrid(2)).first(), "Tất cả=00");
    QVERIFY(FillNganhGrid(2).size() > 1);
    QCOMPARE(FillNganhGrid(6).size(), 1);
  }

  /// As a server's columns of fixed width had them.
  void majorsAreFoundWithBlanksBehindTheirCodes() {
    const auto majors = [] {
      return shown(FillNganh() + FillNganhList() + FillNganhGrid(2) + graduation::majorItems());
    };
    const QStringList before = majors();
    db().exec("update udeNganh set manganh = manganh + '  ' where len(manganh) = 5");
    QCOMPARE(majors(), before);
  }

  void placesUnderTheirProvinces() {
    const QStringList communes = shown(FillDiaPhuong());
    const qsizetype at = communes.indexOf("02 - TP. Hồ Chí Minh=02");
    QCOMPARE(communes.mid(at + 1, 2),
             QStringList({"  0201 - Quận 1=0201", "    020101 - Phường Bến Nghé=020101"}));
    const QStringList schools = shown(FillDiaPhuong(Places::Schools));
    QVERIFY(schools.contains("02 - TP. Hồ Chí Minh=02") &&
            schools.contains("  02001 - THPT Nguyễn Du=02001"));
    QVERIFY(!schools.contains("  0201 - Quận 1=0201"));

    QCOMPARE(shown(FillDiaPhuongCon()).size(), shown(SetDiaPhuongText()).size());
    QVERIFY(shown(FillDiaPhuongCon("02")).contains("Quận 1=0201"));
    QVERIFY(shown(FillDiaPhuongCon("0201")).contains("Phường Bến Nghé=020101"));
    QVERIFY(FillDiaPhuongCon("020101").isEmpty());
    QVERIFY(shown(SetDiaPhuongText("0201")).contains("THPT Nguyễn Du, TP. Hồ Chí Minh=02001"));
  }

  void plans() {
    db().exec("delete from udeKehoach");
    db().exec(
        "insert into udeKehoach (idcode, NgayBD, NgayKt, Ghichu) values ('2018211', null, null, null), "
        "('2019111', '2019-09-02', '2020-01-11', 'K19'), ('2019211', null, null, ''), ('2019', null, null, "
        "null)");
    QCOMPARE(shown(FillKeHoach()),
             QStringList({"Học kỳ 2 năm học 2019-2020=2019211", "Học kỳ 1 năm học 2019-2020(K19)=2019111",
                          "Học kỳ 2 năm học 2018-2019=2018211"}));
    QCOMPARE(shown(FillKeHoachNam("2019")),
             QStringList({"Học kỳ 1 (02/09/2019 - 11/01/2020)(K19)=2019111", "Học kỳ 2=2019211"}));
    QCOMPARE(shown(FillHocKy()),
             QStringList({"2019-2020=", "  HK 2 (2019-2020)=2019211", "  HK 1 (2019-2020)=2019111",
                          "2018-2019=", "  HK 2 (2018-2019)=2018211"}));
    QCOMPARE(shown(FillNamKy("1010119A21")), QStringList({"Tất cả=", "1 (19-20)=20191", "2 (19-20)=20192"}));
    QCOMPARE(shown(FillNamKeHoach("2019")), QStringList("2019 - 2020=2019"));

    db().exec("update udeNganh set sohk = 3 where manganh = '10101'");
    db().exec("insert into udeKehoach (idcode) values ('2019311'), ('2020111'), ('2020211')");
    QCOMPARE(shown(FillNamKy("1010119A21")).last(),
             "1 (20-21)=20201");  // the summer's is no term of the course
  }

  void cohorts() {
    db().exec("delete from udeLop");
    db().exec(
        "insert into udeLop (Malop, khoa) values ('1010119A21', 'K12'), ('1010219A21', 'K12'), "
        "('1010119B21', null), ('1010120A21', 'K13')");
    QCOMPARE(shown(FillKhoaTree()),
             QStringList({"Tất cả=All", "Năm 2019=", "  ....=", "  K12=K12", "Năm 2020=", "  K13=K13"}));
    QCOMPARE(shown(FillKhoaNam("2019")), QStringList({"Tất cả=All", "Chưa xác định=", "K12=K12"}));
  }

  void termsOfAMajor() {
    db().exec("update udeNganh set sohk = 3 where manganh = '10101'");
    QCOMPARE(shown(GetMoTaNganh("10101")), QStringList({"Học kỳ 1=HK", "Học kỳ 2=HK", "Học kỳ 3=HK"}));
    QCOMPARE(shown(GetMoTaNganh("10101", true)), QStringList({"Học kỳ 1=HK", "Học kỳ 2=HK", "Năm thứ 1=nam",
                                                              "Học kỳ 3=HK", "Toàn khóa học=KHOA"}));
  }

  void receiptBooks() {
    db().exec("delete from udeQuyenThu");
    db().exec(
        "insert into udeQuyenThu (ma, ten, Nam) values ('A', 'a', 2020), ('B', 'b', 2021), ('C', 'c', 2022), "
        "('D', 'd', 2023), ('E', 'e', 2023)");
    QCOMPARE(shown(FillQuyenThu()), QStringList({"Tất cả=", "2023=2023", "  D=D", "  E=E", "2022=2022",
                                                 "  C=C", "2021=2021", "  B=B"}));
  }

  void comparisons_data() {
    QTest::addColumn<QString>("kind");
    QTest::addColumn<int>("count");
    QTest::addColumn<int>("lastNumber");
    QTest::newRow("date") << "135" << 6 << 7;
    QTest::newRow("yes or no") << "11" << 2 << 0;
    QTest::newRow("decimal") << "4" << 6 << 0;
    QTest::newRow("text") << "202" << 5 << 3;
    QTest::newRow("place") << "mdp" << 3 << 1;
    QTest::newRow("category") << "DT" << 2 << 0;
  }
  void comparisons() {
    QFETCH(QString, kind);
    const ui::ComboItems items = FillDieuKien(kind, 7);
    QTEST(int(items.size()), "count");
    QTEST(items.last().number, "lastNumber");
  }

  /// Every other list at least reads.
  void othersRead() {
    QVERIFY(!FillSVLop("1010123A21").isEmpty());
    QCOMPARE(FillTinhTrangHoSo().size(), 4);
    QVERIFY(shown(FillLoaiHoSo()).contains("Khoản thu khác="));
    QCOMPARE(FillNhanVienThu().size(), 2);  // all, and the one who collects
    QVERIFY(!FillTieuThucT8().isEmpty());
    LoadCboMauIn();
  }
};

QTEST_GUILESS_MAIN(TestChoices)
#include "tst_choices.moc"
