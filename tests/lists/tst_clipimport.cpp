#include <QClipboard>
#include <QSignalSpy>
#include <QTest>

#include "rules/common/settings.h"
#include "tests/lists/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/lists/files/importpreview.h"

using namespace lists;

class TestClipImport : public QObject {
  Q_OBJECT

  std::unique_ptr<grid::Grid> list;

 private slots:
  void initTestCase() { useSmallSchool(); }
  void init() {
    list = std::make_unique<grid::Grid>();
    fillMarkList(*list);
  }

  void valuesGoToTheirCodes() {
    // Decimal commas, codes in another order, one that isn't there, a mark that is none, and a last line end.
    QGuiApplication::clipboard()->setText("003\t9,5\tG\r\n999\t1\t\r\n001\tvắng\tTB\r\n");
    tmClipImport window(*list);
    window.readClipboard();
    QCOMPARE(window.cells().rowCount(), 4);
    window.choose(1, "mahs");
    window.choose(2, "diem");
    window.choose(3, "xeploai");
    window.findChildren<QCheckBox*>().last()->setChecked(true);

    QSignalSpy saved(list.get(), &grid::Grid::changesFinished);
    Answers answers;
    answers.give(true);
    window.update();
    QCOMPARE(shownTexts(*list, "diem"), QStringList({"", "7.5", "5", "", "9.5"}));
    QCOMPARE(list->code(5, "xeploai"), "G");
    QCOMPARE(list->text(2, "xeploai"), "Trung bình");
    QCOMPARE(saved.size(), 1);
    QVERIFY(window.cells().cellBack(3, 1) != window.cells().cellBack(2, 1));

    tmClipImport next(*list);
    next.readClipboard();
    next.recallChoices();
    QCOMPARE(next.cells().code(1, 2), "diem");
  }

  void captionsChooseTheirColumns() {
    tmClipImport window(*list);
    window.load({{"Bảng điểm"}, {"TT", "Mã SV", "HỌC PHÍ", "Email"}, {"1", "001", "900000", "a@b.vn"}});
    QCOMPARE(window.cells().rowCount(), 2);
    QCOMPARE(window.cells().code(1, 2), "mahs");
    QCOMPARE(window.cells().code(1, 3), "tien");
    QCOMPARE(window.cells().code(1, 4), "");
    window.load({{"Điểm", "9"}});  // a single one may be data
    QCOMPARE(window.cells().rowCount(), 2);
  }

  void rowsInOrderPassHiddenOnesAndAreAdded() {
    list->setRowVisible(1, false);
    list->setRowVisible(3, false);
    const ImportResult result = importInOrder({{"A", "5/3/95"}, {"B", "không rõ"}, {"C"}, {"D", "1/2/2003"}},
                                              {"hoten", "ngay"}, *list, 1);
    QCOMPARE(shownTexts(*list, "hoten"), QStringList({"A", "B", "C", "D"}));
    QCOMPARE(shownTexts(*list, "ngay"), QStringList({"05/03/1995", "", "", "01/02/2003"}));
    QCOMPARE(result.refused.size(), 1);
    QCOMPARE(result.refused[0].row, 1);
  }

  void lockedCellsStay() {
    list->changeColumn("diem", [](grid::Column& column) { column.locked = true; });
    QCOMPARE(importByCode({{"001", "10"}}, {"mahs", "diem"}, *list).refused.size(), 1);
    QCOMPARE(list->text(2, "diem"), "7.5");
  }
};

QTEST_MAIN(TestClipImport)
#include "tst_clipimport.moc"
