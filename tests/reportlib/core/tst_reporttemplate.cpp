#include <QTemporaryDir>
#include <QTest>

#include "reportlib/core/reporttemplate.h"
#include "tests/support/smallschool.h"

namespace {
QByteArray file(const QByteArray& values, const char* kind = "report template") {
  return "{\"kind\":\"" + QByteArray(kind) + "\"," + values + "}";
}
}  // namespace

class TestReportTemplate : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { useSmallSchool(); }

  void comesBackAsItWasKept_data() {
    QTest::addColumn<QString>("layoutName");
    QTest::newRow("file") << "list";
    QTest::newRow("database") << QString(kLayoutInDatabase);
  }
  void comesBackAsItWasKept() {
    QFETCH(QString, layoutName);
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.brt");
    ReportTemplate kept;
    kept.Font_tenBC = {.face = "Arial", .size = 12.5, .italic = true, .underline = true};
    kept.Rep_tenBC = "BẢNG ĐIỂM|\"Kỳ\" 1, 2";
    kept.Rep_NguoiLap.title.clear();
    kept.Rep_Giamdoc = {true, "KT.Hiệu trưởng", "Trần Văn Ánh", 25, 5};
    kept.layRep_VuaTrang = false;
    kept.Rep_GhiChuRong = 0;
    kept.Giay_loai = "81";
    kept.Giay_Trai = 12.5;
    SaveReportLayout(kept, path, layoutName);
    SaveReportLayout(kept, path, layoutName);
    const auto [read, remarks] = LoadReportLayout(path, layoutName);
    QCOMPARE(remarks, QStringList());
    QVERIFY(read.Font_tenBC == kept.Font_tenBC);
    QCOMPARE(read.Rep_tenBC, kept.Rep_tenBC);
    QCOMPARE(read.Rep_NguoiLap.title, QString());
    QCOMPARE(read.Rep_Giamdoc.title, kept.Rep_Giamdoc.title);
    QCOMPARE(read.Rep_Giamdoc.name, kept.Rep_Giamdoc.name);
    QCOMPARE(read.Rep_Giamdoc.gap, 25);
    QCOMPARE(read.Rep_Giamdoc.raised, 5);
    QCOMPARE(read.layRep_VuaTrang, false);
    QCOMPARE(read.Rep_GhiChuRong, 0);
    QCOMPARE(read.Giay_loai, kept.Giay_loai);
    QCOMPARE(read.Giay_Trai, 12.5);
    QCOMPARE(QFile::exists(path), layoutName == "list");
  }

  void answersAnythingElseWithTheUsualLayout_data() {
    QTest::addColumn<QByteArray>("content");
    QTest::addColumn<bool>("isDamaged");
    QTest::newRow("no file") << QByteArray() << false;
    QTest::newRow("older file without some keys") << file("\"Giay_Trai\":\"10\"") << false;
    QTest::newRow("bytes") << QByteArray("\x13\x00\xff\x07", 4) << true;
    QTest::newRow("another kind") << file("\"columns\":[]", "grid layout") << true;
    QTest::newRow("cut") << file("\"Giay_Trai\":\"10\"").chopped(5) << true;
    QTest::newRow("margin") << file("\"Giay_Trai\":\"1e99\"") << true;
    QTest::newRow("font") << file("\"Font_tenBC\":\"Arial\"") << true;
  }
  void answersAnythingElseWithTheUsualLayout() {
    QFETCH(QByteArray, content);
    QFETCH(bool, isDamaged);
    const QTemporaryDir folder;
    QFile file(folder.filePath("list.brt"));
    if (!content.isEmpty()) QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    file.close();
    const auto [read, remarks] = LoadReportLayout(file.fileName(), "list");
    QCOMPARE(remarks.size(), isDamaged ? 1 : 0);
    QCOMPARE(read.Giay_Trai, 10);
    QCOMPARE(read.Font_tenBC.size, 14);
    QCOMPARE(read.Rep_Giamdoc.title, "Hiệu trưởng");
  }

  void tellsWhenItCannotBeKept() {
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, SaveReportLayout({}, "/no such folder/list.brt", "list"));
  }
};

QTEST_MAIN(TestReportTemplate)
#include "tst_reporttemplate.moc"
