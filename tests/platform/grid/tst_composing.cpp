#include <xcb/xcb.h>

#include <QAbstractEventDispatcher>
#include <QDialog>
#include <QInputMethod>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>
#include <QWindow>

#include "grid/grid.h"
#include "widgets/combopopup.h"
#include "widgets/composing.h"
#include "widgets/keysback.h"
#include "widgets/passwordbox.h"
#include "widgets/tree.h"

using namespace grid;

namespace {

/// Stands in for the one of a desktop. It composes a word where the keyboard is. The program can ask for the
/// word; then, and when it only tells it to forget the word, the word comes a little later, wherever the
/// keyboard is by then.
struct InputMethod {
  QString word;              ///< being composed
  QString shown;             ///< what the program has seen of it
  bool isElsewhere = false;  ///< somebody has clicked into another program
  bool isOn = false;         ///< as it was told last
  bool isMoved = false;      ///< a box has just closed

  void send(const QString& given) {
    QInputMethodEvent event(word, {});
    event.setCommitString(given);
    if (QObject* box = QGuiApplication::focusObject()) QCoreApplication::sendEvent(box, &event);
    shown = word;
  }
  void give(const QString& more = {}) {
    if (!word.isEmpty()) send(std::exchange(word, {}) + more);
  }
  void forget() {
    shown.clear();
    if (!word.isEmpty()) QTimer::singleShot(0, qApp, [this, late = std::exchange(word, {})] { send(late); });
  }

  static bool isWanted(QObject* box = QGuiApplication::focusObject()) {
    QInputMethodQueryEvent query(Qt::ImEnabled);
    if (box) QCoreApplication::sendEvent(box, &query);
    return query.value(Qt::ImEnabled).toBool();
  }
  static void press(Qt::Key key, const QString& text = {}) {
    QTest::sendKeyEvent(QTest::Click, QGuiApplication::focusWindow(), key, text, {});
  }
  /// "|" is Enter, "!" Esc and "↓" the arrow.
  void type(const QString& keys) {
    static const QHash<QChar, Qt::Key> kNamed = {
        {u'|', Qt::Key_Return}, {u'!', Qt::Key_Escape}, {u'↓', Qt::Key_Down}};
    for (const QChar key : keys) {
      if (kNamed.contains(key)) {
        QMetaObject::invokeMethod(
            qApp, [this] { give(); }, Qt::QueuedConnection);  // comes behind the key
        press(kNamed.value(key));
      } else if (!isWanted()) {
        press(Qt::Key(key.toUpper().unicode()), key);
      } else if (key == u' ' && !word.isEmpty()) {
        give(QString(key));
      } else {
        word += key;
        word.replace("DD", "Đ").replace("aa", "â").replace("aw", "ă");
        send({});
      }
      QCoreApplication::processEvents();
    }
  }
} method;

const Column kColumns[] = {{"ten", "Tên", 120},
                           {"dantoc", "Dân tộc", 100, Cell::List},
                           {"chon", "Chọn", 60, Cell::Check},
                           {"lop", "Lớp", 100, Cell::Text, Locked},
                           {"ghichu", "Ghi chú", 100, Cell::Memo},
                           {"diem", "Điểm", 60, Cell::Number}};

struct Window : QWidget {
  Grid list;
  ui::ComboList people;
  QLineEdit search;
  ui::PasswordBox password;
  QPushButton save;
  QString saved;

  Window() {
    auto* column = new QVBoxLayout(this);
    for (QWidget* part : std::initializer_list<QWidget*>{&list, &people, &search, &password, &save})
      column->addWidget(part);
    list.setColumns(kColumns);
    for (const char* place : {"Yên Bái", "Ý Yên", "Đông Anh", "Đông Hà"}) {
      const int row = list.addRow(place);
      list.setText(row, "lop", place);
    }
    const ui::ComboItems peoples{{"Kinh", "1"}, {"Ba Na", "2"}, {"Dao", "3"}, {"Đan Lai", "4"}, {"Tày", "5"}};
    list.setListItems("dantoc", peoples);
    people.setItems(peoples);
    save.setFocusPolicy(Qt::NoFocus);
    connect(&save, &QPushButton::pressed, this,
            [this] { saved = list.takeTyped() ? values("ten") : "refused"; });
    resize(700, 500);
    show();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
  }

  QString values(const Grid::Col& column) const {
    QStringList all;
    for (int row = 1; row <= list.rowCount(); ++row) all += list.text(row, column);
    return all.join('/');
  }
  void click(const QWidget& part, QPoint at) {
    QTest::mouseClick(windowHandle(), Qt::LeftButton, {}, part.mapTo(this, at));
    QCoreApplication::processEvents();
  }
  void click(const QWidget& part) { click(part, part.rect().center()); }
  void clickCell(int row, const Grid::Col& column) {
    click(*list.viewport(), list.cellRect(row, column).center());
  }
};

/// A key as the screen tells of it, before the input method answers.
void pressOnScreen(uchar key) {
  xcb_key_press_event_t pressed{.response_type = XCB_KEY_PRESS, .detail = key, .time = 1000};
  QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &pressed, nullptr);
}

/// The same key, with the answer.
void come(const QString& text) {
  const int key = text[0].unicode();
  QKeyEvent event(QEvent::KeyPress, key, {}, quint32(key), 0, 0, text);
  event.setTimestamp(1000);
  QCoreApplication::sendEvent(QGuiApplication::focusWindow(), &event);
}

}  // namespace

// The program's calls arrive here instead of at the system's input method.
void QInputMethod::commit() {
  QObject* box = QGuiApplication::focusObject();
  if (box && !method.shown.isEmpty()) {
    QInputMethodEvent event;
    event.setCommitString(method.shown);
    QCoreApplication::sendEvent(box, &event);
  }
  method.forget();
}
void QInputMethod::reset() { method.forget(); }
void QInputMethod::update(Qt::InputMethodQueries about) {
  if (about & Qt::ImEnabled) method.isOn = InputMethod::isWanted();
}
bool ui::hasKeyboard() { return !method.isElsewhere; }
bool ui::keysAreMoving() { return method.isMoved; }

/// Words arrive whole, once, and where they were typed.
class ComposingTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    connect(qApp, &QGuiApplication::focusObjectChanged, this,
            [](QObject* box) { method.isOn = InputMethod::isWanted(box); });
    ui::followComposing();
  }
  void cleanup() { method = {}; }

  void cellsTakeWords_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("values");
    QTest::newRow("names") << "ten"
                           << "DDinh Vawn|Laan|"
                           << "Đinh Văn/Lân//";
    QTest::newRow("items of a list") << "dantoc"
                                     << "DDan|Ba Na|Dao|"
                                     << "Đan Lai/Ba Na/Dao/";
    QTest::newRow("no item") << "dantoc"
                             << "N!↓Dao|"
                             << "/Dao//";
    QTest::newRow("notes") << "ghichu"
                           << "DDinh Vawn|Laan|"
                           << "Đinh Văn/Lân//";
    QTest::newRow("a tick") << "chon"
                            << " |x| |"
                            << "1/1/1/";
  }
  void cellsTakeWords() {
    QFETCH(QString, column);
    QFETCH(QString, typed);
    Window window;
    window.list.setCurrentCell(1, column);
    window.list.setFocus();
    method.type(typed);
    QTEST(window.values(column), "values");
  }

  void clicksEndTheWord() {
    Window window;
    window.clickCell(1, "ten");
    method.type("Traan Vawn Hoa");
    window.click(window.save);
    QCOMPARE(window.saved, "Trân Văn Hoa///");
    window.clickCell(3, "ten");
    method.type("DDinh");
    window.clickCell(2, "ten");
    method.type("Laan|");
    QCOMPARE(window.values("ten"), "Trân Văn Hoa/Lân/Đinh/");
    window.clickCell(1, "dantoc");
    method.type("DDan");
    window.clickCell(2, "ten");
    QCOMPARE(window.values("dantoc"), "Đan Lai///");
    QCOMPARE(window.values("ten"), "Trân Văn Hoa/Lân/Đinh/");
    window.click(window.search);
    method.type("DDinh");
    window.click(window.password);
    QCOMPARE(window.search.text() + '/' + window.password.text(), "Đinh/");
  }

  /// Windows learn of it last.
  void wordsStayWhenAnotherProgramIsClicked() {
    Window window;
    window.clickCell(1, "ten");
    method.type("Laan");
    method.isElsewhere = true;
    method.word.clear();
    method.send({});
    window.click(window.save);
    QCOMPARE(window.saved, "Lân///");
  }

  /// Where the program stood still, ibus ends the word, and then goes on with it.
  void wordsGoOnBehindABox() {
    Window window;
    window.clickCell(1, "diem");
    method.isMoved = true;
    method.type("7");
    method.give();
    method.type("7");  // a word of its own
    method.give();
    method.word = "7";
    method.type(".5|");
    QCOMPARE(window.values("diem"), "77.5///");
    window.clickCell(1, "ten");
    for (const char* again : {"Lân", "Lân ", "Lân"}) method.send(again);
    method.type("Anh|");
    QCOMPARE(window.values("ten"), "Lân Anh///");
    window.search.setFocus();
    method.type("Ba 12 ");
    method.send("1");  // no copy of 12
    QInputMethodEvent takenOut;
    takenOut.setCommitString({}, -1, 1);  // by those that go on with it themselves
    QCoreApplication::sendEvent(&window.search, &takenOut);
    method.send("13");
    QCOMPARE(window.search.text(), "Ba 12 13");
  }

  /// Unikey looks there for the beginning of the next word.
  void whatIsSelectedIsNoPartOfTheText() {
    Window window;
    window.search.setText("Khoa KTX mới");
    window.search.setFocus();
    window.search.setSelection(5, 3);
    QInputMethodQueryEvent query(Qt::ImSurroundingText | Qt::ImCursorPosition | Qt::ImAnchorPosition);
    QCoreApplication::sendEvent(&window.search, &query);
    QCOMPARE(query.value(Qt::ImSurroundingText), "Khoa  mới");
    QCOMPARE(query.value(Qt::ImCursorPosition), 5);
    QCOMPARE(query.value(Qt::ImAnchorPosition), 5);
  }

  /// What looks foreign ends as the keys that were pressed, though "Lắk" has found its line.
  void listsTakeWordsAsTheyWereShown() {
    Window window;
    window.clickCell(1, "dantoc");
    method.type("DDan");
    method.word = "DDan";
    method.type("|");
    QCOMPARE(window.values("dantoc"), "Đan Lai///");
  }

  void whatEndsAWordIsKeptInLists() {
    Window window;
    window.people.setFocus();
    method.type("Kinh");
    method.give("-");
    const QWidget* list = window.people.findChild<ui::ComboPopup*>();
    QVERIFY(list);
    QCOMPARE(list->findChild<QLineEdit*>()->text(), "Kinh-");
  }

  void whatIsRefusedIsGone() {
    Window window;
    window.clickCell(1, "chon");
    method.type("x");
    window.clickCell(1, "ten");
    method.type("Laan|");
    QCOMPARE(window.values("ten"), "Lân///");
  }

  void lockedRowsAreFound() {
    Window window;
    window.clickCell(4, "lop");
    method.type("DDông H");
    QCOMPARE(window.list.currentRow(), 4);
    QTest::qWait(QApplication::keyboardInputInterval() + 50);
    method.type("Ý");
    QCOMPARE(window.list.currentRow(), 2);
  }

  void nodesAreFound() {
    ui::Tree tree;
    for (const char* place : {"Dao", "Đông Anh", "Đông Hà"}) tree.addNode({.key = place, .caption = place});
    tree.show();
    QVERIFY(QTest::qWaitForWindowActive(&tree));
    method.type("DDông H");
    QVERIFY(tree.currentNode());
    QCOMPARE(tree.currentNode()->key, "Đông Hà");
    tree.addNode({.key = "Phường 1", .caption = "Phường 1"}, "Đông Hà");
    method.type(" +");
    QCOMPARE(tree.openKeys(), QStringList("Đông Hà"));
  }

  void closedListsTakeWords() {
    Window window;
    window.people.setFocus();
    method.type("DDan|");
    QCOMPARE(window.people.currentKey(), "4");
    method.type("Dao");
    window.click(window.search);
    QCOMPARE(window.people.currentKey(), "3");
  }

  /// Keys come with the answer of the input method, which may be there at once or wait for its turn.
  void keysKeepTheirOrder_data() {
    QTest::addColumn<QString>("atOnce");
    QTest::addColumn<QString>("waiting");
    QTest::newRow("the first comes before the second has its turn") << "7"
                                                                    << "5";
    QTest::newRow("the second overtakes the first") << "5"
                                                    << "7";
  }
  void keysKeepTheirOrder() {
    QFETCH(QString, atOnce);
    QFETCH(QString, waiting);
    Window window;
    window.clickCell(1, "diem");
    for (const uchar key : {'7', '5'}) pressOnScreen(key);
    QMetaObject::invokeMethod(
        qApp, [&] { come(waiting); }, Qt::QueuedConnection);
    come(atOnce);
    QCoreApplication::processEvents();
    method.press(Qt::Key_Return);
    QCOMPARE(window.values("diem"), "75///");
  }

  /// Or the next shortcut, which saves, would come before them.
  void keysDontWaitForShortcuts() {
    Window window;
    window.clickCell(1, "diem");
    for (const uchar key : {'S', '7'}) pressOnScreen(key);
    QShortcutEvent save(QKeySequence("Ctrl+S"), 1);
    QCoreApplication::sendEvent(&window, &save);
    come("7");
    method.press(Qt::Key_Return);
    QCOMPARE(window.values("diem"), "7///");
  }

  /// It takes keys while either what it was told last or what holds now says so.
  void numbersGoPastFcitx() {
    Window window;
    const auto isComposed = [] { return method.isOn || method.isWanted(); };
    qputenv("QT_IM_MODULE", "ibus");
    window.clickCell(1, "diem");
    QVERIFY(isComposed());
    qputenv("QT_IM_MODULE", "fcitx");
    window.clickCell(2, "diem");
    QVERIFY(!isComposed());
    method.press(Qt::Key_7, "7");
    QVERIFY(!isComposed());
    method.press(Qt::Key_Return);
    QCOMPARE(window.list.currentRow(), 3);
    QVERIFY(!isComposed());
    method.press(Qt::Key_Left);
    QVERIFY(method.isOn);
    method.press(Qt::Key_Right);
    QVERIFY(!isComposed());
    method.press(Qt::Key_Left);
    window.list.changeColumn("ghichu", [](Column& column) { column.kind = Cell::Number; });
    QCoreApplication::processEvents();
    QVERIFY(!isComposed());
    method.press(Qt::Key_Home);
    method.type("Laan|");
    QCOMPARE(window.values("ten"), "//Lân/");
    qunsetenv("QT_IM_MODULE");
  }

  /// Its box is deleted when the list has the keyboard already.
  void wordsAreComposedOnceASearchIsOver() {
    Window window;
    window.clickCell(1, "ten");
    auto* search = new QDialog(&window.list);
    (new QLineEdit(search))->setFocus();
    search->show();
    QTRY_COMPARE(QApplication::activeWindow(), search);
    search->close();
    window.activateWindow();
    QTRY_VERIFY(window.list.hasFocus());
    delete search;
    QVERIFY(method.isOn);
  }

  void passwordsAreNotComposed() {
    Window window;
    window.password.actions().first()->trigger();
    window.password.setFocus();
    method.type("baan");
    QCOMPARE(window.password.text(), "baan");
  }
};

QTEST_MAIN(ComposingTest)
#include "tst_composing.moc"
