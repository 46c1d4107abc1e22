#include <QAbstractButton>
#include <QFile>
#include <QLabel>
#include <QListWidget>
#include <QStandardPaths>
#include <QTabBar>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "grid/grid.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"
#include "windows/shell/menu.h"

using namespace sweeping;

namespace {

/// The numbered lists of the help that lead through windows.
const QStringList kChapters{"Đầu năm học",
                            "Tổ chức thi",
                            "Thi trắc nghiệm, khảo sát",
                            "Tốt nghiệp và cấp bằng",
                            "Lập trường mới",
                            "Nhập số liệu của các khóa trước",
                            "Tài khoản và quyền"};

QString plain(QString caption) { return caption.remove('&').remove(':').simplified().toLower(); }

void addTools(QStringList& captions, const QList<ui::Tool>& tools) {
  for (const ui::Tool& tool : tools) {
    captions += plain(tool.caption);
    addTools(captions, tool.tools);
  }
}

/// What the user can read in the open windows.
QStringList captionsOf(const QList<QWidget*>& windows) {
  QStringList captions;
  for (const QWidget* window : windows) {
    for (const ui::CommandBar* bar : window->findChildren<ui::CommandBar*>())
      addTools(captions, bar->tools());
    for (const QLabel* label : window->findChildren<QLabel*>()) captions += plain(label->text());
    for (const auto* button : window->findChildren<QAbstractButton*>()) captions += plain(button->text());
    for (const auto* tabs : window->findChildren<QTabBar*>())
      for (int tab = 0; tab < tabs->count(); ++tab) captions += plain(tabs->tabText(tab));
    for (const auto* list : window->findChildren<ui::ComboList*>())
      for (const ui::ComboItem& item : list->items()) captions += plain(item.text);
    for (const auto* list : window->findChildren<QListWidget*>())
      for (int row = 0; row < list->count(); ++row) captions += plain(list->item(row)->text());
    for (const auto* list : window->findChildren<grid::Grid*>()) {
      captions += plain(list->title());
      for (int column = 1; column <= list->columnCount(); ++column) {
        captions += plain(list->columnAt(column).caption);
        for (int row = 1; row <= std::min(list->rowCount(), 50); ++row)
          captions += plain(list->text(row, column));
      }
    }
  }
  return captions;
}

/// Runs a tool for the first row of its window.
void give(const QList<QWidget*>& windows, const QString& caption) {
  for (const QWidget* window : windows)
    for (auto* list : window->findChildren<grid::Grid*>()) list->setCurrentCell(1, 1);
  for (const QWidget* window : windows)
    for (ui::CommandBar* bar : window->findChildren<ui::CommandBar*>())
      for (const ui::Tool& tool : flat(bar->tools()))
        if (plain(tool.caption) == plain(caption)) return emit bar->triggered(tool);
}

}  // namespace

class Help : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void listsNameWhatIsOnTheScreen_data();
  void listsNameWhatIsOnTheScreen();

 private:
  QTemporaryDir folder_;
};

void Help::initTestCase() {
  QStandardPaths::setTestModeEnabled(true);
  sys::setAppFolder(folder_.path());
  addAllCommands();
}

void Help::listsNameWhatIsOnTheScreen_data() {
  QTest::addColumn<QString>("chapter");
  for (const QString& chapter : kChapters) QTest::newRow(qPrintable(chapter)) << chapter;
}

/// Opens each command that the list names, and looks for each caption there; one that isn't there yet comes
/// with the tool that was named before it.
void Help::listsNameWhatIsOnTheScreen() {
  QFETCH(QString, chapter);
  const QTemporaryDir sites;
  school::addSurroundings(useSmallSchool(), sites.path());
  WillingUser user(folder_.path());
  user.useDialog = [](QDialog&) {};
  udeMain main;
  main.show();
  QVERIFY(main.begin());
  QHash<QString, QString> commands;
  for (const ui::RibbonTab& tab : shell::ribbonTabs())
    for (const ui::RibbonGroup& group : tab.groups)
      for (const ui::Tool& tool : group.tools) commands[tab.caption + " → " + tool.caption] = tool.key;

  QFile help(":/help.md");
  QVERIFY(help.open(QIODevice::ReadOnly));
  const QString text =
      QString::fromUtf8(help.readAll()).section("## " + chapter + '\n', 1).section("## ", 0, 0);
  const QStringList steps = text.split('\n').filter(QRegularExpression("^\\d"));
  static const QRegularExpression named(R"(\*\*([^*]+)\*\*|\*([^*]+)\*)");
  QString before;
  for (const QRegularExpressionMatch& name : named.globalMatch(steps.join('\n'))) {
    if (const QString command = name.captured(1); !command.isEmpty()) {
      const QString key = commands.value(command);
      QVERIFY2(!key.isEmpty(), qPrintable(command));
      runCommand(key, choiceFor(*CommandRegistry::instance().find(key)));
      continue;
    }
    const QString caption = name.captured(2);
    if (!captionsOf(openWindows(main)).contains(plain(caption))) give(openWindows(main), before);
    QVERIFY2(captionsOf(openWindows(main)).contains(plain(caption)), qPrintable(caption));
    before = caption;
  }
  QVERIFY(!before.isEmpty());
}

QTEST_MAIN(Help)
#include "tst_help.moc"
