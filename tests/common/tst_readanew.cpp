#include <QTest>

#include "rules/common/rights.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/base/childwindow.h"

namespace {

/// Results that are read anew whenever their window comes back; the line can break in between.
class Results : public ChildWindow {
 public:
  Results() : ChildWindow("Kết quả", Right::All) {
    const grid::Column columns[] = {{"ten", "Tên", 90, grid::Cell::Text, grid::Locked}, {"diem", "Điểm", 60}};
    list = addGrid({}, columns);
    setContent(list);
    followResults([this] { read(); }, Reading::Elsewhere);
    read();
    show();
  }
  void read() {
    const grid::Grid::Loading loading(*list);
    list->clear();
    for (const char* student : {"An", "Bình", "Chi"}) {
      list->setText(list->addRow(student), "ten", student);
      if (isCut) throw std::runtime_error("Mất kết nối");
    }
    setChanged(false);
  }
  void comeBack() { hide(), show(); }
  QString marks() const {
    QStringList marks;
    for (int row = 1; row <= list->rowCount(); ++row)
      marks += list->text(row, "ten") + ' ' + list->text(row, "diem");
    return marks.join(", ");
  }

  grid::Grid* list;
  bool isCut = false;
};

}  // namespace

class ReadAnew : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { useSmallSchool(); }

  void whatWasTypedIsTakenBackFromTheLast() {
    Results results;
    for (const int row : {3, 1, 2}) results.list->editCell(row, "diem", QString::number(row));
    results.list->editCells({{1, "diem", "7"}, {2, "diem", "7"}});
    results.comeBack();
    QCOMPARE(results.marks(), "An 7, Bình 7, Chi 3");
    QTest::keyClick(results.list, Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(results.marks(), "An , Bình , Chi 3");
  }

  void whatWasTypedStaysWhereTheLineBreaks() {
    Answers answers;
    Results results;
    results.list->editCell(2, "diem", "5");
    results.isCut = true;
    answers.expectError("Mất kết nối");
    results.comeBack();
    QCOMPARE(results.marks(), "An , Bình 5, Chi ");
    QVERIFY(results.hasChanges());
    results.isCut = false;
    results.comeBack();
    QCOMPARE(results.marks(), "An , Bình 5, Chi ");
  }
};

QTEST_MAIN(ReadAnew)
#include "tst_readanew.moc"
