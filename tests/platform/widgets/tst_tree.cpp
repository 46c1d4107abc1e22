#include <QtTest>
#include <ctime>

#include "widgets/tree.h"

using ui::Node;
using ui::Tree;

class TestTree : public QObject {
  Q_OBJECT
 private slots:
  void readsDeeperLevelsWhenOpened() {
    Tree tree;
    QStringList asked;
    tree.setChildren([&](const Node& parent) {
      asked.append(parent.key);
      QList<Node> nodes;
      for (int i = 1; i <= 3; ++i)
        nodes.append({.key = parent.key + QString::number(i),
                      .caption = "Lớp " + QString::number(i),
                      .hasChildren = parent.key.size() < 4});
      return nodes;
    });
    tree.addNode({.key = "ko", .caption = "Khoa Điện", .hasChildren = true});
    QVERIFY(tree.childKeys("ko").isEmpty());
    tree.expandItem(tree.topLevelItem(0));
    QCOMPARE(tree.childKeys("KO"), QStringList({"ko1", "ko2", "ko3"}));
    tree.collapseAll();
    tree.expandItem(tree.topLevelItem(0));
    QCOMPARE(asked, QStringList("ko"));

    QSignalSpy selected(&tree, &Tree::nodeSelected);
    QVERIFY(tree.selectPath({"ko", "ko2", "ko21"}));
    QCOMPARE(selected.takeFirst().value(0).toString(), QString("ko21"));
    QCOMPARE(asked, QStringList({"ko", "ko2"}));
    QCOMPARE(tree.parentKey("ko21"), QString("ko2"));
    QVERIFY(!tree.selectPath({"ko", "ko9"}));

    tree.removeNode("ko2");
    QVERIFY(!tree.contains("ko21"));
    tree.updateNode({.key = "ko1", .caption = "Lớp đổi tên"});
    QCOMPARE(tree.node("ko1")->caption, QString("Lớp đổi tên"));
  }

  void tipTellsWhatIsOutOfSight() {
    Tree tree;
    tree.addNode({.key = "short", .caption = "Kế toán"});
    tree.addNode({.key = "long", .caption = "Công nghệ kỹ thuật điều khiển và tự động hoá <CLC>"});
    tree.resize(180, 200);
    tree.show();
    QCOMPARE(tree.topLevelItem(0)->toolTip(0), QString());
    QVERIFY(tree.topLevelItem(1)->toolTip(0).endsWith("hoá <CLC>"));
  }

  void typingFindsAccentedNames() {
    Tree tree;
    for (const char* name : {"Kinh tế", "Điện tử", "Kế toán", "Cơ khí", "Ðo lường"})  // the Icelandic letter
      tree.addNode({.key = name, .caption = name});
    tree.select("Kinh tế");
    QTest::keyClick(&tree, 'k');
    QCOMPARE(tree.currentNode()->caption, QString("Kế toán"));
    QTest::keyClick(&tree, 'i');
    QCOMPARE(tree.currentNode()->caption, QString("Kinh tế"));
    QTest::qWait(QApplication::keyboardInputInterval() + 50);
    QTest::keyClicks(&tree, "dien");
    QCOMPARE(tree.currentNode()->caption, QString("Điện tử"));
    // Who does something else on the way begins anew.
    tree.show();
    const QPoint first = tree.visualItemRect(tree.topLevelItem(0)).center();
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, first);
    QTest::keyClicks(&tree, "co");
    QCOMPARE(tree.currentNode()->caption, QString("Cơ khí"));
    QTest::keyClick(&tree, Qt::Key_Up);
    QTest::keyClicks(&tree, "dien");
    QCOMPARE(tree.currentNode()->caption, QString("Điện tử"));
    QTest::keyClick(&tree, Qt::Key_Up);
    QTest::keyClicks(&tree, "do");
    QCOMPARE(tree.currentNode()->caption, QString("Ðo lường"));
  }

  void clicks() {
    Tree tree;
    tree.addNode({.key = "a", .caption = "A"});
    tree.addNode({.key = "b", .caption = "B"});
    QSignalSpy selected(&tree, &Tree::nodeSelected);
    tree.select("a");

    tree.resize(200, 200);
    tree.show();
    selected.clear();
    const auto click = [&](int row) {
      const QPoint caption = tree.visualItemRect(tree.topLevelItem(row)).center();
      QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, caption);
    };
    click(1);
    click(1);  // a click on the current node chooses it again
    QCOMPARE(selected.size(), 2);
  }

  void twentyThousandNodes() {
    Tree tree;
    tree.show();
    const std::clock_t begun = std::clock();  // its own time, whatever else the machine does
    for (int i = 0; i < 200; ++i) {
      const QString parent = "no" + QString::number(i);
      tree.addNode({.key = parent, .caption = parent});
      for (int j = 0; j < 100; ++j)
        tree.addNode({.key = parent + '-' + QString::number(j), .caption = "Lớp"}, parent);
    }
    const std::clock_t filled = std::clock();
    tree.expandAll();
    tree.select("no199-99");
    tree.grab();
    QVERIFY2(filled - begun < 3 * CLOCKS_PER_SEC, "filled");
    QVERIFY2(std::clock() - filled < 3 * CLOCKS_PER_SEC, "opened and drawn");
  }
};

QTEST_MAIN(TestTree)
#include "tst_tree.moc"
