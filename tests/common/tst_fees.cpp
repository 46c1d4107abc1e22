#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/settings.h"
#include "tests/support/smallschool.h"

namespace {

constexpr auto kStudent = "1010123A2101";

void level(const char* code, int term, const char* kind, double amount) {
  db().exec(
      "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values (?, '1', 2023, ?, ?, ?)",
      {code, term, kind, amount});
}

struct Line {
  int term = 1;
  sql::Value item = "0";
  double amount = 0;
  double norm = 0;
  bool received = true;
  double reduction = 0;
};
void pay(const Line& line) {
  db().exec(
      "insert into udeChiTietHP (mahs, HocKy, Khoan, sotien, DinhMuc, Thu, miengiam) values (?, ?, ?, ?, ?, "
      "?, ?)",
      {kStudent, line.term, line.item, line.amount, line.norm, line.received, line.reduction});
}

}  // namespace

class TestFees : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
    for (const char* table : {"udeMucHP", "udeChiTietHP", "udemiengiam", "udeKetQua", "udeQuyenThu"})
      db().exec("delete from " + db().table(table));
    level("10101", 1, "0", 5'000);
    level("10101", 2, "0", 5'500);
    level("1010123A21", 1, "0", 4'000);
  }

  void classLevelsBeforeThoseOfTheMajor() {
    QCOMPARE(GetHocPhi(kStudent, 1), 4'000);
    QCOMPARE(GetHocPhi(kStudent, 2), 5'500);
    QCOMPARE(GetHocPhi(kStudent, 0), 9'500);
    QCOMPARE(GetHocPhi("1010123A21", 2), 4'000);
    QCOMPARE(GetHocPhi("1010122A2101", 1), 0);
  }

  /// Who began to pay under an older level owes that one, however many instalments it took.
  void theNormCountsOnceATerm() {
    pay({.amount = 1'000, .norm = 3'600});
    pay({.amount = 1'000, .norm = 3'600});
    pay({.item = "TO01", .amount = 50, .norm = 10});
    QCOMPARE(GetHocPhi(kStudent, 1), 3'600);
    QCOMPARE(GetHocPhi(kStudent, 0), 9'100);
    QCOMPARE(GetHocPhiConLai(kStudent, 1), 1'600);
  }

  void tuitionByClassification() {
    SetConfig("ThuHocPhiTheoKy", "0");
    LoadOptions();
    level("10101", 2, "HA01", 6'000);
    QString note;
    QCOMPARE(GetHocPhi(kStudent, 1, &note), 4'000);
    QCOMPARE(note, "Xếp loại học kỳ 0: Không xác định");
    db().exec(
        "insert into udeKetQua (mahs, HocKy, Loai, xeploai1) values (?, 1, 'NH', 'HA02'), (?, 1, 'HK', "
        "'HA01')",
        {kStudent, kStudent});
    QCOMPARE(GetHocPhi(kStudent, 2, &note), 6'000);
    QVERIFY(note.startsWith("Xếp loại học kỳ 1: "));
  }

  void reductions() {
    level("10101", 1, "DO01", 700);
    level("10101", 2, "DO02", 300);
    db().exec("insert into udemiengiam (mahs, HocKy, Doituong) values (?, 1, 'DO01'), (?, 2, 'DO02')",
              {kStudent, kStudent});
    QString group;
    QCOMPARE(GetMienGiam(kStudent, 1, &group), 700);
    QCOMPARE(group, "DO01");
    QCOMPARE(GetMienGiam(kStudent, 0), 1'000);
  }

  void sumsOfPayments() {
    pay({.amount = 100});
    pay({.term = 2, .item = nullptr, .amount = 200, .reduction = 20});
    pay({.amount = 400, .received = false});
    pay({.item = "10100112", .amount = 50});
    pay({.item = "10100111", .amount = 30});
    QCOMPARE(SumDaNopHocPhi(kStudent, 0), 300);
    QCOMPARE(SumDaNopHocPhi(kStudent, 2), 200);
    QCOMPARE(SumDaNopKhoanKhac(kStudent, 1), 80);
    QCOMPARE(SumDaNopTheoKhoan(kStudent, "0"), 500);
    QVERIFY(DaNopKhoan(kStudent, "1010011", 2));
    QVERIFY(!DaNopKhoan(kStudent, "1010011", 3));
    QCOMPARE(SumDaNopMienGiam(kStudent, 0, "2").received, 50);
    QCOMPARE(SumDaNopMienGiam(kStudent, 0).received, 380);
    QCOMPARE(SumDaNopMienGiam(kStudent, 0).reduction, 20);
  }

  void receiptBooks() {
    db().exec("insert into udeQuyenThu (ma, sobatdau) values ('Q1', 1)");
    const auto receipt = [](int number, const char* collector, const char* day) {
      db().exec(
          "insert into udeChiTietHP (mahs, quyen, So, NhanVien, sotien, ngayct) values (?, 'Q1', ?, ?, 10, "
          "?)",
          {kStudent, number, collector, day});
    };
    QCOMPARE(SumQuyenThu("Q1").count, 0);
    receipt(3, "AN", "2024-03-01 08:00");
    receipt(3, "AN", "2024-03-01 08:00");
    receipt(4, "BA", "2024-03-02 16:30");
    receipt(7, "AN", "2024-03-03 08:00");
    const ReceiptBookUse all = SumQuyenThu("Q1");
    QCOMPARE(all.skipped, "1,2,5,6");
    QCOMPARE(std::tuple(all.first, all.last, all.count, all.total), std::tuple(3, 7, 3, 40.0));
    const ReceiptBookUse some = SumQuyenThu("Q1", {.collector = "BA", .to = QDate(2024, 3, 2)});
    QCOMPARE(std::tuple(some.first, some.last, some.count, some.total), std::tuple(4, 4, 1, 10.0));
    QCOMPARE(some.skipped, "1,2");
  }

  void aListAsksOnceForAClass() {
    const qint64 before = db().statementCount();
    for (int serial = 1; serial <= 30; ++serial)
      GetHocPhiConLai("1010123A21" + QString::number(serial).rightJustified(2, '0'), 0);
    QCOMPARE(db().statementCount() - before, 3);
  }
};

QTEST_GUILESS_MAIN(TestFees)
#include "tst_fees.moc"
