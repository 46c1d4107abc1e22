#include "grid/grid.h"
#include "tests/support/everywindow.h"
#include "tests/support/grabs.h"

using namespace sweeping;

namespace {

/// People whose names are cut: "Nguyễn Ngọc Phương Qu…" may be two.
QStringList cutNames(const QWidget& window) {
  static const QStringList people = [] {
    QStringList names;
    for (const char* table : {"udeHoSoSV", "udeHosoGV"})
      for (const sql::Row row : db().query(QString("select Hoten from %1 where len(Hoten) > 23").arg(table)))
        names += row.text(0);
    return names;
  }();
  QStringList cut;
  for (const grid::Grid* list : window.findChildren<grid::Grid*>())
    for (int row = 1; row <= list->rowCount() && list->isVisible(); ++row)
      for (int column = 1; column <= list->columnCount(); ++column) {
        const QString text = list->shownText(row, column);
        const QRect cell = list->cellRect(row, column);
        const QFontMetrics letters(list->cellFont(row, column));
        if (cell.width() > 0 && letters.horizontalAdvance(text) > cell.width() &&
            cell.height() < 2 * letters.lineSpacing() && people.contains(text))
          cut += text;
      }
  return cut;
}

/// Whether the keyboard is in the window, if anything there takes keys.
bool takesKeys(const QWidget& window) {
  const QWidget* focus = QApplication::focusWidget();
  if (focus && window.isAncestorOf(focus)) return focus->focusPolicy() != Qt::NoFocus;
  return std::ranges::none_of(window.findChildren<QWidget*>(), [](const QWidget* part) {
    return part->isVisible() && part->isEnabled() && part->focusPolicy() & Qt::TabFocus;
  });
}

}  // namespace

/// Every window fits a laptop of 1366 x 768 whose screen shows all at 125 %, beside taskbar and title. It
/// takes keys at once, shows people's names whole, and closes with Esc if it floats. One window alone:
/// tst_smallscreen fits:sys_option
class SmallScreen : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { prepareWindows(folder_); }
  void fits_data();
  void fits();

 private:
  QTemporaryDir folder_;
};

void SmallScreen::fits_data() {
  QTest::addColumn<QString>("key");
  for (const Command& command : CommandRegistry::instance().all())
    if (!kLeftOut.contains(command.key)) QTest::newRow(qPrintable(command.key)) << command.key;
}

void SmallScreen::fits() {
  QFETCH(QString, key);
  constexpr QSize kRoom(1093, 550);
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  WillingUser user(folder_.path());
  const auto measure = [&](const QWidget& window) {
    const QSize least = window.minimumSizeHint().expandedTo(window.minimumSize());
    if (least.boundedTo(kRoom) != least)
      user.fault(
          QString("%1 needs %2 x %3").arg(window.windowTitle()).arg(least.width()).arg(least.height()));
  };
  user.useDialog = measure;
  udeMain main;
  main.show();
  main.begin();
  const TreeChoice choice = choiceFor(*CommandRegistry::instance().find(key));
  gClipSV = {choice.code.left(10) + "01"};
  if (choice.kind == "nh") gClipSV.clear();
  runCommand(key, choice);
  QCoreApplication::processEvents();
  const QPointer<QWidget> opened = openWindows(main).value(0);
  if (opened && !takesKeys(*opened)) user.fault("the keyboard is elsewhere");
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(opened))
    if (box) fillIfEmpty(*box);
  measure(main);
  main.resize(kRoom);
  grab(main, "small-" + key);
  for (QWidget* window : openWindows(main)) {
    measure(*window);
    const QSize screen = window->screen()->availableSize();
    if (window->isWindow()) QCOMPARE(window->size().boundedTo(screen), window->size());
    for (const QString& name : cutNames(*window)) user.fault("cut: " + name);
    if (!window->isWindow()) {
      window->close();
      continue;
    }
    window->activateWindow();
    QTest::keyClick(window->focusWidget() ? window->focusWidget() : window, Qt::Key_Escape);
    if (window->isVisible()) user.fault("Esc doesn't close " + window->windowTitle());
  }
  QVERIFY2(user.faults.isEmpty(), qPrintable(user.faults.join(QChar(10))));
}

QTEST_MAIN(SmallScreen)
#include "tst_smallscreen.moc"
