#include <QTemporaryDir>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/texts/classtexts.h"
#include "tests/support/smallschool.h"

namespace {

constexpr auto kClass = "1010123A21";

/// Statements that a piece of work sends.
qint64 statementsOf(const auto& work) {
  const qint64 before = db().statementCount();
  work();
  return db().statementCount() - before;
}

}  // namespace

class TestLookups : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
  }

  void listsAskOnceForATable() {
    const sql::Recordset students = db().query("select mahs, Hoten from udeHoSoSV where mahs like '1%'");
    QSet<QString> classes;
    for (const sql::Row row : students) classes << row.text(0).left(10);
    QVERIFY(students.rowCount() > 300);
    const qint64 statements = statementsOf([&] {
      for (const sql::Row row : students) {
        const QString code = row.text(0);
        QCOMPARE(GetHoSoSV(code).name, row.text(1));
        QVERIFY(!GetTenNganh(code).isEmpty() && !GetLopHPInfo(code).isEmpty() &&
                !GetTenDonViMa(code).isEmpty());
        QVERIFY(!GetTenDiaPhuong(GetHoSoSV(code).birthplace).isEmpty());
      }
    });
    QVERIFY2(statements <= classes.size() + 4, qPrintable(QString::number(statements)));
  }

  void changesShowAtOnce() {
    const QString before = GetTenNganh(kClass);
    db().exec("update udeNganh set tennganh = ? where manganh = ?", {"Tin học", "10101"});
    QCOMPARE(GetTenNganh(kClass), "Tin học");
    {
      sql::Transaction givenUp(db());
      db().exec("update udeNganh set tennganh = ?", {"Khác"});
      QCOMPARE(GetTenNganh(kClass), "Khác");
    }
    QCOMPARE(GetTenNganh(kClass), "Tin học");

    sql::Recordset student = db().query("select * from udeHoSoSV where mahs = ?", {QString(kClass) + "01"});
    QCOMPARE(student.rowCount(), 1);
    GetHoSoSV(student.first().text("mahs"));
    student.set(0, "Hoten", "Nguyễn Văn Mới");
    student.update();
    QCOMPARE(GetHoSoSV(student.first().text("mahs")).name, "Nguyễn Văn Mới");

    useSmallSchool();
    QCOMPARE(GetTenNganh(kClass), before);
  }

  void places_data() {
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("name");
    // clang-format off
    QTest::newRow("province") << "02"     << "TP. Hồ Chí Minh";
    QTest::newRow("district") << "0201"   << "Quận 1, TP. Hồ Chí Minh";
    QTest::newRow("commune")  << "020101" << "Phường Bến Nghé, Quận 1, TP. Hồ Chí Minh";
    QTest::newRow("school")   << "02001"  << "THPT Nguyễn Du, TP. Hồ Chí Minh";
    QTest::newRow("padded")   << "02    " << "TP. Hồ Chí Minh";
    QTest::newRow("unknown")  << "99"     << "";
    // clang-format on
  }
  void places() {
    QFETCH(QString, code);
    QTEST(GetTenDiaPhuong(code), "name");
  }

  void fieldValues() {
    QCOMPARE(FormatFieldValue("11", "True") + FormatFieldValue("11", "") + FormatFieldValue("11", "1"),
             "101");
    QCOMPARE(FormatFieldValue("4", "0.0") + FormatFieldValue("4", "7.5") + FormatFieldValue("202", "0"),
             "7.50");
    QCOMPARE(FormatFieldValue("mdp", "02"), "TP. Hồ Chí Minh");
    QCOMPARE(FormatFieldValue("KD", GetMaDiemTong()), GetTieuThuc(GetMaDiemTong()));
  }

  void studentNumbers() {
    const QString code = QString(kClass) + "01", number = GetHoSoSV(code).number;
    QVERIFY(!number.isEmpty());
    QCOMPARE(GetMaSV(code), code);
    QCOMPARE(GetMaHsBySV(code), code);
    SetConfig("ma58", "1");
    LoadOptions();
    QCOMPARE(GetMaSV(code), number);
    QCOMPARE(GetMaHsBySV(number), code);
  }

  void diplomaNumbers() {
    const QString graduate = QString(kClass) + "01", other = QString(kClass) + "02";
    db().exec("insert into udeVanBang (mahs, SoQD, SoVaoSo) values (?, N'77/QĐ', 'B12')", {graduate});
    SetConfig("CNTNM3", "Vào sổ sau");
    QCOMPARE(GetSoQDVanBang(graduate), "77/QĐ");
    QCOMPARE(GetSoVaoSoVanBang(graduate), "Số vào sổ: B12");
    QCOMPARE(GetSoQDVanBang(other), options().SoQD);
    QCOMPARE(GetSoVaoSoVanBang(other), "Vào sổ sau");
  }

  void photos() {
    QTemporaryDir folder;
    const QString code = QString(kClass) + "01", number = GetHoSoSV(code).number;
    const auto put = [&](const QString& name) {
      QDir().mkpath(QFileInfo(folder.filePath(name)).path());
      QFile file(folder.filePath(name));
      return file.open(QIODevice::WriteOnly) ? file.fileName() : QString();
    };
    QCOMPARE(GetHinhPath(code, folder.path()), "");
    const QString byCode = put(code + ".jpg");
    SetConfig("ma58", "1");
    LoadOptions();
    QCOMPARE(GetHinhPath(code, folder.path()), byCode);
    const QString inClass = put(QString(kClass) + '/' + number + ".JPG");
    QCOMPARE(GetHinhPath(code, folder.path()), inClass);
    const QString direct = put(number + ".png");
    QCOMPARE(GetHinhPath(code, folder.path()), direct);
    QCOMPARE(GetHinhPath(code), "");

    // Whatever a class is called, its photos lie in the folder.
    put("private/" + number + ".png");
    const QString below = folder.filePath("photos");
    QVERIFY(QDir().mkpath(below));
    db().exec("update udeLop set tenLop = '../private' where Malop = ?", {kClass});
    QCOMPARE(GetHinhPath(code, below), "");
  }

  void classTexts() {
    const QString major = GetTenNganh(kClass), level = GetTenCapDT(kClass), mode = GetTenHeDT(kClass);
    QVERIFY(!major.isEmpty() && !level.isEmpty() && !mode.isEmpty());
    const QString label = "  Ngành: " + major + ' ';
    QCOMPARE(GetMoTaLop(kClass),
             label + " - Khóa 2023 - Cấp đào tạo: " + level + " - Hình thức đào tạo: " + mode);
    QCOMPARE(GetNganhText(kClass),
             "Lớp: " + GetLopHPInfo(kClass) + label + "\nCấp đào tạo: " + level + " - Hình thức: " + mode);
    QCOMPARE(GetNganhText("10101"), "Ngành/Nghề: " + major);
    QCOMPARE(GetNganhText("101", "Khoa"), "Khoa");
    QCOMPARE(GetMoTaLop("1010123A21001"), "");
    db().exec("update udeNganh set ketthuc = 1");
    QVERIFY(GetMoTaLop(kClass).startsWith(" - Khóa 2023"));
  }

  /// Vocational classes of the old regulation and professional ones say so, in the letter case of the level's
  /// name.
  void levelNames_data() {
    QTest::addColumn<QString>("level");
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("name");
    // clang-format off
    QTest::newRow("vocational")     << "Trung cấp" << "1010114A33" << "Trung cấp nghề";
    QTest::newRow("in capitals")    << "TRUNG CẤP" << "1010114A33" << "TRUNG CẤP NGHỀ";
    QTest::newRow("later cohort")   << "Trung cấp" << "1010116A33" << "Trung cấp";
    QTest::newRow("new regulation") << "Trung cấp" << "1020114A33" << "Trung cấp";
    QTest::newRow("professional")   << "Trung cấp" << "1010116A31" << "Trung cấp chuyên nghiệp";
    // clang-format on
  }
  void levelNames() {
    QFETCH(QString, code);
    QFETCH(QString, level);
    db().exec("update udeTieuthuc set ten = ? where left(ma, 2) = 'CD' and len(ma) > 2 and trongso = 3",
              {level});
    QTEST(GetTenCapDT(code), "name");
  }

  void termTexts() {
    QCOMPARE(GetHocKyText(3, "1010119A21"), "1 (20-21)");
    QCOMPARE(planCodeOf(3, "1010119A21"), "2020111");
    QCOMPARE(GetHocKyFromMaLop(2, "1010105A21"), "Học kỳ 2 Năm học 2005 - 2006");
    QCOMPARE(GetHocKyNamHocText(3, "1010114A21"), "Học kỳ: 1   năm học: 2015 - 2016");
    QCOMPARE(GetNamHocFromMaLop("1010115A21", 3), "2016-2017");
  }

  void regulationTexts() {
    const auto text = [](int level, int mode, bool isNew) {
      return GetQuyCheText({.level = Level(level), .mode = StudyMode(mode), .isNew = isNew});
    };
    QCOMPARE(text(2, 5, true), "QĐ số: 25 BGD-ĐT");
    QCOMPARE(text(1, 6, false), "Chưa có");
    QCOMPARE(text(3, 2, true), "QĐ số: 09/2017 BLĐ-TBXH");
    QCOMPARE(text(5, 3, false), "QĐ số: 43/2015 BLĐ-TBXH");
    QCOMPARE(text(4, 1, true), "Chưa có");
  }

  void locksNameWholeTerms() {
    db().exec("delete from udeLockRL");
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, ',11,TN,')", {kClass});
    QVERIFY(IsLockedRL(kClass, "11") && IsLockedRL(kClass, "TN"));
    QVERIFY(!IsLockedRL(kClass, "1"));
  }

  void categoriesByWeight() {
    QCOMPARE(GetTrongSoTieuThuc(GetMaDiemTong()), "100");
    QCOMPARE(GetTrongSoTieuThuc("KDxx"), "");
    const QString unit = db().value("select top 1 mahp from udeHocPhan where macongthuc <> ''").text();
    const QString component = GetMaDiemTrongSo(unit, 98);
    QCOMPARE(component,
             db().value("select ma from v_diem_trongso where mahp = ? and trongso = 98", {unit}).text());
    QVERIFY(!component.isEmpty());
  }
};

QTEST_GUILESS_MAIN(TestLookups)
#include "tst_lookups.moc"
