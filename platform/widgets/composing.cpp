#include "widgets/composing.h"

#include <xcb/xcb.h>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QPointer>
#include <QWindow>

#include "widgets/keysback.h"

namespace ui {
namespace {

/// What is selected goes with the next letter. Unikey would take it for the beginning of the word.
void leaveOutSelection(QInputMethodQueryEvent& query) {
  const QVariant text = query.value(Qt::ImSurroundingText), cursor = query.value(Qt::ImCursorPosition),
                 anchor = query.value(Qt::ImAnchorPosition);
  if (!text.isValid() || !cursor.isValid() || !anchor.isValid() || cursor == anchor) return;
  const auto [begin, end] = std::minmax({cursor.toInt(), anchor.toInt()});
  query.setValue(Qt::ImSurroundingText, text.toString().remove(begin, end - begin));
  query.setValue(Qt::ImCursorPosition, begin);
  query.setValue(Qt::ImAnchorPosition, begin);
}

class Composing : public QObject, QAbstractNativeEventFilter {
 public:
  static Composing& instance() {
    static QPointer<Composing> one;
    if (!one) {
      qApp->installEventFilter(one = new Composing(qApp));
      qApp->installNativeEventFilter(one);
      connect(qApp, &QGuiApplication::focusObjectChanged, one, &Composing::askAnew);
    }
    return *one;
  }

  void give() {
    if (word_.isEmpty()) return;
    QInputMethod* method = QGuiApplication::inputMethod();
    method->commit();
    if (!word_.isEmpty()) method->reset();  // some give it only then
    if (!word_.isEmpty()) done_ = std::exchange(word_, {});
  }

  void drop() {
    if (word_.isEmpty()) return;
    done_ = std::exchange(word_, {});
    QGuiApplication::inputMethod()->reset();
  }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override {
    switch (event->type()) {
      case QEvent::InputMethod:
        // Who has the keyboard may hand it on to others.
        if (watched != QGuiApplication::focusObject()) return false;
        keepWord(static_cast<QInputMethodEvent&>(*event));
        goOnWithWord(static_cast<QInputMethodEvent&>(*event));
        return isCopy(static_cast<const QInputMethodEvent&>(*event));
      case QEvent::InputMethodQuery:
        watched->event(event);
        leaveOutSelection(static_cast<QInputMethodQueryEvent&>(*event));
        return true;
      case QEvent::KeyPress:
        if (!watched->isWindowType()) return false;
        if (waitsForOthers(watched, static_cast<const QKeyEvent&>(*event))) return true;
        // On a busy machine a key may come before the word that it has ended. Without a word, only the keys
        // behind this one wait.
        if (!word_.isEmpty()) QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
        done_.clear();
        given_.clear();
        return false;
      case QEvent::Shortcut:
        pressed_.clear();  // its key doesn't come
        return false;
      case QEvent::Close:
        if (watched == QGuiApplication::focusWindow()) give();
        return false;
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::FocusAboutToChange:
        give();
        return false;
      default:
        return false;
    }
  }

 private:
  using QObject::QObject;

  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    const auto* event = static_cast<const xcb_key_press_event_t*>(message);
    if (type != "xcb_generic_event_t" || (event->response_type & 0x7f) != XCB_KEY_PRESS) return false;
    pressed_ += {event->time, event->detail};
    return false;
  }

  /// When a box is deleted that has closed before, Qt reports that nobody has the keyboard any more, and
  /// takes whoever has it for one that needs no composing.
  static void askAnew(const QObject* reported) {
    if (reported != QGuiApplication::focusObject()) QGuiApplication::inputMethod()->update(Qt::ImEnabled);
  }

  /// Each key goes to the input method, and comes here with its answer. On a busy machine an answer that is
  /// there at once overtakes those that wait: its key goes behind them. It does so only once, as some never
  /// come.
  bool waitsForOthers(QObject* window, const QKeyEvent& key) {
    const bool hasWaited = std::exchange(hasWaited_, false);
    const qsizetype before = pressed_.indexOf(std::pair(key.timestamp(), key.nativeScanCode()));
    if (before <= 0 || hasWaited || !word_.isEmpty()) {
      pressed_.remove(0, before < 0 ? pressed_.size() : before + 1);
      return false;
    }
    const auto comeAgain = [this, window = QPointer(window), key = std::shared_ptr<QEvent>(key.clone())] {
      if (!window) return;
      hasWaited_ = true;
      QCoreApplication::sendEvent(window, key.get());
    };
    return QMetaObject::invokeMethod(this, comeAgain, Qt::QueuedConnection);
  }

  /// When another program is clicked, or another box has just closed, some input methods drop the word before
  /// its box could be given it.
  void keepWord(QInputMethodEvent& event) {
    if (!word_.isEmpty() && event.preeditString().isEmpty() && event.commitString().isEmpty() &&
        (keysAreMoving() || !hasKeyboard()))
      event.setCommitString(word_);
  }

  /// Where the program stood still as a box closed, some end the word that was begun, and then go on with it,
  /// from its first letter: the longer one takes its place.
  void goOnWithWord(QInputMethodEvent& event) {
    const QString longer = event.commitString() + event.preeditString();
    const int length = int(given_.size());
    if (!keysAreMoving() || !word_.isEmpty() || length == 0 || longer == given_ ||
        !longer.startsWith(given_) || !isBeforeCursor(given_))
      return;
    event.setCommitString(event.commitString(), -length, length);
    word_ = given_;
  }

  /// Not so in another box, nor where the input method has taken the word out itself to go on with it.
  static bool isBeforeCursor(const QString& word) {
    QInputMethodQueryEvent query(Qt::ImSurroundingText | Qt::ImCursorPosition);
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &query);
    const QString text = query.value(Qt::ImSurroundingText).toString();
    return text.left(query.value(Qt::ImCursorPosition).toInt()).endsWith(word);
  }

  /// A word that the program has ended is sent once more by some input methods, to whatever has the keyboard
  /// by then. While that moves, it may come without the space that has ended it.
  bool isCopy(const QInputMethodEvent& event) {
    const QString word = std::exchange(word_, event.preeditString()), given = event.commitString();
    if (!word_.isEmpty() || !given.isEmpty()) pressed_.clear();  // its keys don't come
    if (!word_.isEmpty()) done_.clear();
    if (given.isEmpty()) return false;
    if (word.isEmpty() && (given == done_ || (keysAreMoving() && given + u' ' == done_))) return true;
    if (!word.isEmpty()) done_ = given;
    given_ = given;
    return false;
  }

  QList<std::pair<quint64, quint32>> pressed_;  ///< when, and which: keys that haven't come yet
  bool hasWaited_ = false;                      ///< the key that comes has gone behind others
  QString word_;                                ///< being composed
  QString done_;                                ///< the one before it, as long as nothing else is typed
  QString given_;                               ///< what a box has got last, as long as no key follows
};

}  // namespace

bool hasKeyboard() {
  const auto* screen = qApp->nativeInterface<QNativeInterface::QX11Application>();
  const QWindow* window = QGuiApplication::focusWindow();
  xcb_connection_t* line = screen ? screen->connection() : nullptr;  // tests have no screen
  if (!line || !window) return window != nullptr;
  const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&std::free)> answer(
      xcb_get_input_focus_reply(line, xcb_get_input_focus(line), nullptr), &std::free);
  return !answer || answer->focus == window->winId();
}

void followComposing() { Composing::instance(); }
void giveComposed() { Composing::instance().give(); }
void dropComposed() { Composing::instance().drop(); }

bool isBesideFcitx() {
  return (qEnvironmentVariable("QT_IM_MODULE") + qEnvironmentVariable("QT_IM_MODULES")).contains(u"fcitx");
}

QVariant aroundNewWord(Qt::InputMethodQuery query) {
  if (query == Qt::ImEnabled) return true;
  if (query == Qt::ImSurroundingText) return QStringLiteral("");
  return query == Qt::ImCursorPosition || query == Qt::ImAnchorPosition ? QVariant(0) : QVariant();
}

}  // namespace ui
