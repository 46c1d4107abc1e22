#include <QMenu>
#include <QToolButton>
#include <QtTest>

#include "widgets/commandbar.h"

using ui::CommandBar;
using ui::Tool;

namespace {

const QList<Tool> kBand = {
    {.key = "save", .caption = "Lưu", .icon = "save"},
    {.kind = Tool::Kind::Separator},
    {.kind = Tool::Kind::Tick, .key = "all", .caption = "Hiện tất cả"},
    {.kind = Tool::Kind::List, .key = "term", .caption = "Học kỳ", .items = {"HK 1", "HK 2"}},
    {.kind = Tool::Kind::TextBox, .key = "find", .caption = "Tìm"},
    {.kind = Tool::Kind::Menu,
     .key = "more",
     .caption = "In",
     .tools = {{.key = "print", .caption = "A & B"}}}};

QAction* action(const QMenu& menu, const QString& caption) {
  for (QAction* action : menu.actions())
    if (action->text() == caption) return action;
  return nullptr;
}

}  // namespace

class TestCommandBar : public QObject {
  Q_OBJECT
 private slots:
  void toolbarTellsWhatWasDone() {
    QWidget window;
    auto* grid = new QLineEdit(&window);
    CommandBar bar(&window);
    bar.setTools(kBand);
    bar.resize(bar.sizeHint());
    window.show();
    QList<Tool> done;
    connect(&bar, &CommandBar::triggered, this, [&](const Tool& tool) { done.append(tool); });

    grid->setFocus();
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(grid, Qt::Key_S, Qt::ControlModifier);
    QCOMPARE(done.takeLast().key, QString("save"));
    // A menu that was opened and names the keys doesn't take them away.
    bar.resize(1, bar.height());
    emit bar.findChild<QToolButton*>()->menu()->aboutToShow();
    QTest::keyClick(grid, Qt::Key_S, Qt::ControlModifier);
    QCOMPARE(done.takeLast().key, QString("save"));
    bar.resize(bar.sizeHint());
    bar.setEnabled("save", false);
    QTest::keyClick(grid, Qt::Key_S, Qt::ControlModifier);
    QVERIFY(done.isEmpty());

    const auto buttons = bar.findChildren<QToolButton*>();
    const auto tick = std::find_if(buttons.begin(), buttons.end(),
                                   [](QToolButton* b) { return b->text() == "Hiện tất cả"; });
    QTest::mouseClick(*tick, Qt::LeftButton);
    QVERIFY(done.last().key == "all" && done.last().ticked);
    bar.setTicked("all", false);
    QVERIFY(!(*tick)->isChecked());

    bar.setText("term", "HK 2");
    auto* line = bar.findChild<QLineEdit*>();
    QTest::keyClicks(line, "A101\r");
    QCOMPARE(done.last().text, QString("A101"));
    QCOMPARE(bar.text("term") + bar.text("find"), QString("HK 2A101"));
  }

  void whatDoesNotFitStandsInTheMenu() {
    CommandBar bar;
    bar.setTools(kBand);
    bar.setVisible("all", false);
    bar.resize(bar.sizeHint());
    bar.show();
    auto* more = bar.findChild<QToolButton*>();  // made before all tools
    QVERIFY(more->isHidden());
    bar.resize(bar.sizeHint().width() / 2, bar.height());
    QVERIFY(more->isVisible());
    emit more->menu()->aboutToShow();
    QVERIFY(action(*more->menu(), "In") && !action(*more->menu(), "Lưu") &&
            !action(*more->menu(), "Hiện tất cả"));
    QString done;
    connect(&bar, &CommandBar::triggered, this, [&](const Tool& tool) { done = tool.key; });
    action(*action(*more->menu(), "In")->menu(), "A && B")->trigger();
    QCOMPARE(done, QString("print"));
  }

  void toolsMaySetNewTools() {
    CommandBar bar;
    bar.setTools(kBand);
    bar.show();
    connect(&bar, &CommandBar::triggered, this, [&] { bar.setTools({{.key = "other", .caption = "Khác"}}); });
    QTest::mouseClick(bar.findChildren<QToolButton*>().at(1), Qt::LeftButton);
    QCOMPARE(bar.tools().size(), 1);
  }

  void sameBandAsPopup() {
    QStringList done;
    const auto menu = CommandBar::menu(
        kBand, [&](const Tool& tool) { done << tool.key + tool.text + (tool.ticked ? "+" : ""); });
    action(*menu, "Lưu")->trigger();
    action(*menu, "Hiện tất cả")->trigger();
    action(*action(*menu, "Học kỳ")->menu(), "HK 2")->trigger();
    action(*action(*menu, "In")->menu(), "A && B")->trigger();
    QCOMPARE(done, QStringList({"save", "all+", "termHK 2", "print"}));
  }
};

QTEST_MAIN(TestCommandBar)
#include "tst_commandbar.moc"
