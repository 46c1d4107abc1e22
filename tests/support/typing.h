#pragma once
#include <QMessageBox>
#include <QtTest>

/// Types as somebody who reads from paper and doesn't look up: each key goes to whatever has the keys by
/// then, also to a box that opened meanwhile. Only at the end does he look, and closes what stands open.
class Typist : public QObject {
 public:
  /// Lists begin a search anew after a pause, and a busy machine is none.
  Typist() { QApplication::setKeyboardInputInterval(60'000); }

  bool answersNo = false;  ///< looks up at the first question, clicks its "Không" and types on
  QStringList shown;       ///< the texts of the boxes that opened

  /// Letters are composed, as Vietnamese ones are, when they come from an input method.
  void type(const QString& text, bool composed = false) {
    for (const QChar letter : text) strokes_ += {letter, composed && letter.isLetter()};
  }
  void press(Qt::Key key) { strokes_ += {{}, false, key}; }
  /// What he does with a key that only the test knows.
  void act(std::function<void()> action) { strokes_ += {.action = std::move(action)}; }

  /// Until all of it is typed and no box is open.
  void run() {
    QEventLoop loop;
    loop_ = &loop;
    later();
    loop.exec();
  }

 private:
  struct Stroke {
    QChar letter;
    bool composed = false;
    Qt::Key key = Qt::Key(0);
    std::function<void()> action = {};
  };

  /// In another turn of whichever loop runs by then, as keys arrive.
  void later() { QTimer::singleShot(1, this, &Typist::next); }

  void next() {
    auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    if (box && box != seen_) shown += box->text();
    if (const QWidget* other = QApplication::activeModalWidget(); other && !box)
      shown += other->windowTitle();
    seen_ = box;
    if (strokes_.isEmpty() && depth_ == 0 && !QApplication::activeModalWidget() && !openPopup())
      return loop_->quit();
    // A box that this stroke opens waits inside it, and gets the next ones.
    later();
    ++depth_;
    if (QAbstractButton* no = box && answersNo ? box->button(QMessageBox::No) : nullptr) {
      answersNo = false;
      no->click();
    } else if (!moveKeys()) {
      strokes_.isEmpty() ? lookUp() : send(strokes_.takeFirst());
    }
    --depth_;
  }

  /// Lists leave the keyboard to their boxes, so that nobody knows them as popups.
  static QWidget* openPopup() {
    for (QWidget* window : QApplication::topLevelWidgets())
      if (window->isVisible() && window->inherits("ui::ComboPopup")) return window;
    return QApplication::activePopupWidget();
  }

  static void lookUp() {
    if (QWidget* popup = openPopup())
      popup->close();
    else if (QWidget* modal = QApplication::activeModalWidget())
      modal->close();
  }

  static void send(const Stroke& stroke) {
    if (stroke.action) return stroke.action();
    QWidget* focus = QApplication::focusWidget();
    if (stroke.composed && focus && focus->testAttribute(Qt::WA_InputMethodEnabled)) {
      QInputMethodEvent event;
      event.setCommitString(stroke.letter);
      QCoreApplication::sendEvent(focus, &event);
      return;
    }
    const Qt::Key key = stroke.key ? stroke.key : Qt::Key(stroke.letter.toUpper().unicode());
    const QString text = stroke.key ? QString() : QString(stroke.letter);
    QTest::sendKeyEvent(QTest::Click, QGuiApplication::focusWindow(), key, text, Qt::NoModifier);
  }

  /// A new box gets the keys, and when it closes, the window that had them before, as window managers see to.
  /// False when they are there.
  bool moveKeys() {
    const QWindow* window = QGuiApplication::focusWindow();
    QWidget* next = QApplication::activeModalWidget();
    if (QApplication::activePopupWidget()) return false;
    if (next ? window == next->windowHandle() : window && window->isVisible()) {
      if (!next) window_ = QApplication::activeWindow();
      return false;
    }
    if (!next) next = window_ && window_->isVisible() ? window_.get() : QApplication::activeWindow();
    for (QWidget* other : QApplication::topLevelWidgets())
      if (!next && other->isVisible()) next = other;
    next->activateWindow();
    return true;
  }

  QList<Stroke> strokes_;
  QEventLoop* loop_ = nullptr;
  QPointer<QMessageBox> seen_;
  QPointer<QWidget> window_;  ///< in which he types
  int depth_ = 0;
};
