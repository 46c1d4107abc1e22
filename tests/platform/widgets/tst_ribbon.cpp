#include <QMenu>
#include <QTabBar>
#include <QToolButton>
#include <QtTest>

#include "widgets/ribbon.h"

using ui::Ribbon;
using ui::Tool;

namespace {

ui::RibbonGroup group(const QString& caption, int count) {
  ui::RibbonGroup group{caption, {}};
  for (int i = 1; i <= count; ++i)
    group.tools.append(
        {.key = caption + QString::number(i), .caption = "Danh sách " + caption + ' ' + QString::number(i)});
  return group;
}

/// The tools that can be clicked without opening a folded group.
QStringList shown(const Ribbon& ribbon) {
  QStringList texts;
  for (const QToolButton* button : ribbon.findChildren<QToolButton*>())
    if (button->isVisible() && !button->text().isEmpty()) texts.append(button->text().simplified());
  return texts;
}

}  // namespace

class TestRibbon : public QObject {
  Q_OBJECT
 private slots:
  void narrowWindowsFoldGroups() {
    Ribbon ribbon;
    ribbon.setTabs({{"Danh mục", {group("ngành", 4), {"trống", {}}, group("lớp", 3)}},
                    {"Trống", {}},
                    {"Thi", {group("thi", 1)}}});
    QCOMPARE(ribbon.tabs().size(), 2);
    ribbon.resize(1600, ribbon.sizeHint().height());
    ribbon.show();
    QCOMPARE(shown(ribbon).size(), 7);
    for (int width = 1600; width > 300; width -= 50) {
      ribbon.resize(width, ribbon.height());
      for (const QToolButton* button : ribbon.findChildren<QToolButton*>())
        if (button->isVisible() && !button->text().isEmpty())
          QVERIFY2(button->mapTo(&ribbon, button->rect().bottomRight()).x() <= width,
                   qPrintable(button->text()));
    }
    ribbon.resize(120, ribbon.height());
    QCOMPARE(shown(ribbon), QStringList({"ngành", "lớp"}));

    QString done;
    connect(&ribbon, &Ribbon::triggered, this, [&](const Tool& tool) { done = tool.key; });
    for (const QToolButton* button : ribbon.findChildren<QToolButton*>())
      if (button->text().simplified() == "lớp") button->menu()->actions().last()->trigger();
    QCOMPARE(done, QString("lớp3"));
  }

  void worksByKeyboard() {
    QWidget window;
    auto* layout = new QVBoxLayout(&window);
    auto* ribbon = new Ribbon;
    auto* grid = new QLineEdit;
    layout->addWidget(ribbon);
    layout->addWidget(grid);
    ribbon->setTabs({{"Danh mục", {group("ngành", 2)}}, {"Thi", {group("thi", 2)}}});
    window.resize(900, 300);
    window.show();
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    grid->setFocus();
    QStringList done;
    connect(ribbon, &Ribbon::triggered, this, [&](const Tool& tool) { done << tool.key; });
    QTest::keyClick(grid, Qt::Key_Alt);
    QVERIFY(ribbon->hasFocus());
    QTest::keyClick(ribbon, '2');
    QTest::keyClick(ribbon, 'd');
    QCOMPARE(done, QStringList("thi1"));
    QVERIFY(grid->hasFocus());

    QTest::keyClick(grid, Qt::Key_Alt);
    QSignalSpy escaped(ribbon, &Ribbon::escaped);
    QTest::keyClick(ribbon, Qt::Key_Escape);
    QCOMPARE(escaped.size(), 1);
    QVERIFY(grid->hasFocus());
  }

  void foldedShowsOnlyCaptions() {
    Ribbon ribbon;
    ribbon.setTabs({{"Thi", {group("thi", 2)}}});
    ribbon.resize(800, ribbon.sizeHint().height());
    ribbon.show();
    const int height = ribbon.sizeHint().height();
    ribbon.setFolded(true);
    QVERIFY(ribbon.sizeHint().height() < height / 2 && shown(ribbon).isEmpty());
    auto* tabs = ribbon.findChild<QTabBar*>();
    QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
    QCOMPARE(shown(ribbon).size(), 2);  // dropped over the window
    QApplication::activePopupWidget()->close();
    ribbon.setFolded(false);
    QCOMPARE(shown(ribbon).size(), 2);

    QTest::mouseDClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
    QCoreApplication::processEvents();
    QVERIFY(shown(ribbon).isEmpty() && !QApplication::activePopupWidget());
  }
};

QTEST_MAIN(TestRibbon)
#include "tst_ribbon.moc"
