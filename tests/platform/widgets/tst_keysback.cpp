#include <QBoxLayout>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QShortcut>
#include <QtTest>

#include "widgets/composing.h"
#include "widgets/keysback.h"

namespace {

struct Window : QWidget {
  QLineEdit line;
  int saved = 0;

  explicit Window(QWidget* owner = nullptr) : QWidget(owner, owner ? Qt::Dialog : Qt::Window) {
    (new QVBoxLayout(this))->addWidget(&line);
    connect(new QShortcut(QKeySequence("Ctrl+S"), this), &QShortcut::activated, this, [this] { ++saved; });
  }
  void open() {
    show();
    activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(this));
  }
};

void showMessage(int duration = 50) {
  QDialog box(QApplication::activeWindow());
  QTimer::singleShot(duration, &box, &QDialog::accept);
  box.exec();
}

/// Faster than any window gets the keyboard.
void press(QWidget& window, int key, Qt::KeyboardModifiers modifiers = {}, const QString& text = {}) {
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
    qt_handleKeyEvent(window.windowHandle(), type, key, modifiers, text);
}

void type(QWidget& window, const QString& text) {
  for (const QChar key : text) press(window, key.unicode(), {}, key);
}

/// What some desktops do when a box has closed; somebody types on at once.
void giveKeysTo(Window& main, const std::function<void()>& typeOn) {
  QObject here;
  QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &here, [&](const QWindow* window) {
    if (window == main.windowHandle()) typeOn();
  });
  main.activateWindow();
  QTest::qWait(20);
}

}  // namespace

class KeysBackTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    ui::followComposing();
    ui::bringKeysBack();
  }

  void whoeverOpenedTheBoxGetsTheKeys_data() {
    QTest::addColumn<int>("floating");
    QTest::addColumn<int>("messages");
    QTest::newRow("one floating window") << 1 << 1;
    QTest::newRow("one above the other") << 2 << 1;
    QTest::newRow("two messages") << 1 << 2;
    QTest::newRow("none floats") << 0 << 1;
  }
  void whoeverOpenedTheBoxGetsTheKeys() {
    QFETCH(int, floating);
    QFETCH(int, messages);
    Window main, first(&main), second(&main);
    const QList<Window*> windows{&main, &first, &second};
    for (Window* window : windows.first(floating + 1)) window->open();
    while (messages-- > 0) showMessage();
    giveKeysTo(main, [&] {
      type(main, "4");
      QInputMethodEvent composed;
      composed.setCommitString("ă");
      QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
      for (const char* word : {"ô", ""}) {
        QInputMethodEvent begunAndDropped(word, {});
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &begunAndDropped);
      }
      press(main, Qt::Key_S, Qt::ControlModifier);
      type(main, "5");
    });
    type(*windows[floating], "6");
    for (const Window* window : windows) {
      QCOMPARE(window->line.text(), window == windows[floating] ? "4ăô56" : "");
      QCOMPARE(window->saved, window == windows[floating] ? 1 : 0);
    }
  }

  /// The message comes before the new window has the keyboard.
  void newWindowsOwnTheirMessages_data() {
    QTest::addColumn<bool>("asksForKeys");
    QTest::addColumn<bool>("typesOn");
    QTest::addColumn<bool>("isOwner");
    QTest::newRow("opened by the user") << true << false << true;
    QTest::newRow("comes by itself") << false << false << false;
    QTest::newRow("somebody types on") << true << true << false;
  }
  void newWindowsOwnTheirMessages() {
    QFETCH(bool, asksForKeys);
    QFETCH(bool, typesOn);
    QFETCH(bool, isOwner);
    Window main, other(&main);
    main.open();
    other.setAttribute(Qt::WA_ShowWithoutActivating, !asksForKeys);
    other.show();
    if (typesOn) type(main, "3");
    showMessage();
    giveKeysTo(main, [&] { type(main, "45"); });
    QCOMPARE(other.line.text(), isOwner ? "45" : "");
    QCOMPARE(main.line.text(), isOwner ? "" : typesOn ? "345" : "45");
  }

  void menusTakeTheirKeys() {
    Window main, other(&main);
    main.open();
    other.open();
    int chosen = 0;
    connect(new QShortcut(QKeySequence("F9"), &other), &QShortcut::activated, this, [&] {
      QMenu menu;
      menu.addAction("Xem", this, [&] { ++chosen; });
      QTimer::singleShot(0, &menu, [&] {
        press(other, Qt::Key_Down);
        press(other, Qt::Key_Return);
        menu.close();
      });
      menu.exec({});
    });
    showMessage();
    giveKeysTo(main, [&] { press(main, Qt::Key_F9); });
    QCOMPARE(chosen, 1);
  }

  /// Each begins with a message, after which somebody types on early.
  void boxesOfWaitingKeysTakeTheirs_data() {
    QTest::addColumn<int>("boxes");
    QTest::addColumn<QString>("typed");
    QTest::newRow("a box") << 1 << "3456/127";
    QTest::newRow("a box of a box") << 2 << "3456/3456/127";
  }
  void boxesOfWaitingKeysTakeTheirs() {
    QFETCH(int, boxes);
    QStringList typed;
    Window main, other(&main);
    main.open();
    other.open();
    const std::function<void(Window*)> openBox = [&](Window* owner) {
      Window box(owner);
      box.setWindowModality(Qt::ApplicationModal);
      connect(new QShortcut(QKeySequence("Ctrl+N"), &box), &QShortcut::activated, &box,
              [&] { openBox(&box); });
      box.open();
      showMessage();
      type(box, "3");
      if (--boxes > 0) press(box, Qt::Key_N, Qt::ControlModifier);
      type(box, "45");
      box.activateWindow();
      QTest::qWait(400);  // until it's over
      type(box, "6");
      typed += box.line.text();
      box.hide();
      owner->activateWindow();
    };
    connect(new QShortcut(QKeySequence("Ctrl+N"), &other), &QShortcut::activated, this,
            [&] { openBox(&other); });
    showMessage();
    giveKeysTo(main, [&] {
      press(main, Qt::Key_N, Qt::ControlModifier);
      type(main, "12");
    });
    QTest::qWait(300);
    type(other, "7");
    typed += other.line.text();
    QTEST(typed.join('/'), "typed");
  }

  /// Keys behind the one that opens it are the old window's, as they had been typed there.
  void newWindowsLeaveOldKeys_data() {
    QTest::addColumn<bool>("hasMessage");
    QTest::newRow("without a message") << false;
    QTest::newRow("it begins with a message") << true;
  }
  void newWindowsLeaveOldKeys() {
    QFETCH(bool, hasMessage);
    Window main, other(&main), opened(&other);
    main.open();
    other.open();
    connect(new QShortcut(QKeySequence("Ctrl+N"), &other), &QShortcut::activated, this, [&] {
      opened.show();
      opened.activateWindow();
      if (hasMessage) showMessage();
    });
    showMessage();
    giveKeysTo(main, [&] {
      press(main, Qt::Key_N, Qt::ControlModifier);
      type(main, "12");
      press(main, Qt::Key_S, Qt::ControlModifier);
    });
    if (hasMessage) giveKeysTo(main, [&] { type(main, "3"); });
    type(opened, "4");
    showMessage(400);  // longer than keys wait; Qt gives none to a window behind it
    QTRY_COMPARE(other.line.text(), "12");
    QCOMPARE(opened.saved, 0);
    QCOMPARE(opened.line.text(), hasMessage ? "34" : "4");
    QCOMPARE(main.line.text(), "");
  }

  void clicksEndIt() {
    Window main, other(&main);
    main.open();
    other.open();
    showMessage();
    giveKeysTo(main, [&] {
      type(main, "4");
      QMouseEvent click(QEvent::MouseButtonPress, {}, {}, Qt::LeftButton, Qt::LeftButton, {});
      QCoreApplication::sendEvent(main.windowHandle(), &click);
      type(main, "5");
    });
    QCOMPARE(main.line.text(), "45");
    QCOMPARE(other.line.text(), "");
  }

  void keysOutliveTheirWindow() {
    Window main;
    main.open();
    auto* other = new Window(&main);
    other->open();
    showMessage();
    giveKeysTo(main, [&] {
      type(main, "45");
      delete other;
    });
    type(main, "6");
    QTRY_COMPARE(main.line.text(), "456");
  }
};

QTEST_MAIN(KeysBackTest)
#include "tst_keysback.moc"
