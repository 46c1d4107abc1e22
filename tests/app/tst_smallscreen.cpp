#include "tests/support/everywindow.h"
#include "tests/support/grabs.h"

using namespace sweeping;

/// Every window fits a laptop of 1366 x 768 whose screen shows all at 125 %, beside taskbar and title.
/// One window alone: tst_smallscreen fits:sys_option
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
  measure(main);
  main.resize(kRoom);
  grab(main, "small-" + key);
  for (QWidget* window : openWindows(main)) {
    measure(*window);
    const QSize screen = window->screen()->availableSize();
    if (window->isWindow()) QCOMPARE(window->size().boundedTo(screen), window->size());
    window->close();
  }
  QVERIFY2(user.faults.isEmpty(), qPrintable(user.faults.join(QChar(10))));
}

QTEST_MAIN(SmallScreen)
#include "tst_smallscreen.moc"
