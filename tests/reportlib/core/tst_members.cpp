#include <QTest>

#include "reportlib/core/clsreport.h"

/// The table of reports itself: what a caller gets from a member.
class TestMembers : public QObject {
  Q_OBJECT

 private slots:
  void failureReachesTheCallerAndAnEmptyReportIsOne() {
    Member<Printout(int)> member("Phiếu thu");
    member.isMadeBy([](int number) -> Printout {
      if (number == 0) throw std::runtime_error("no receipt");
      return {};
    });
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, member(0));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, member(1));
  }

  void addressMovesTheSchoolUpWhenItHasNoParentBody_data() {
    QTest::addColumn<QString>("parent");
    QTest::addColumn<QStringList>("head");
    QTest::newRow("none") << "" << QStringList{"Trường", "Địa chỉ"};
    QTest::newRow("one") << "Bộ" << QStringList{"Bộ", "Trường"};
  }
  void addressMovesTheSchoolUpWhenItHasNoParentBody() {
    QFETCH(QString, parent);
    QFETCH(QStringList, head);
    clsReport library;
    library.DonViCapTren(parent);
    library.DonVi("Trường");
    library.diaChi("Địa chỉ");
    QCOMPARE((QStringList{library.names().upperLine(), library.names().lowerLine()}), head);
  }
};

QTEST_APPLESS_MAIN(TestMembers)
#include "tst_members.moc"
