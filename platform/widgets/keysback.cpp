#include "widgets/keysback.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <deque>

// Qt's own, by which its tests type: it tries shortcuts first, as for any key.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key,
                                    Qt::KeyboardModifiers modifiers, const QString& text, bool autorepeat,
                                    ushort count);

namespace ui {
namespace {

/// Follows who opened whom. When a window closes, the one that opened it is to have the keyboard; what
/// reaches others before it does waits here.
class KeysBack : public QObject {
 public:
  explicit KeysBack(QObject* parent) : QObject(parent) {
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &KeysBack::follow);
    clock_.setInterval(100);
    connect(&clock_, &QTimer::timeout, this, [this] {
      if (++ticks_ >= kSecond) end();
    });
  }

  bool isMoving() const { return front_ && clock_.isActive(); }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override {
    switch (event->type()) {
      case QEvent::Show:
        if (watched->isWidgetType() && !event->spontaneous()) open(static_cast<QWidget&>(*watched));
        return false;
      case QEvent::Hide:
        if (watched->isWidgetType() && !event->spontaneous())
          close(static_cast<QWidget*>(watched)->windowHandle());
        return false;
      case QEvent::MouseButtonPress:
        if (watched->isWindowType()) choose(static_cast<QWindow*>(watched));
        return false;
      case QEvent::Shortcut:
        isOurs_ = false;
        return false;
      case QEvent::ShortcutOverride:
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        return watched->isWindowType() && keep(static_cast<QWindow*>(watched), *event);
      case QEvent::InputMethod:
        return watched == QGuiApplication::focusObject() && keep(QGuiApplication::focusWindow(), *event);
      default:
        return false;
    }
  }

 private:
  struct Key {
    std::unique_ptr<QEvent> event;
    QPointer<QWindow> reached, meant;  ///< the windows
  };

  void open(const QWidget& widget) {
    if (widget.windowType() != Qt::Window && widget.windowType() != Qt::Dialog) return;
    openers_[widget.windowHandle()] = front_;
    if (!widget.testAttribute(Qt::WA_ShowWithoutActivating)) front_ = widget.windowHandle();
  }

  void close(QWindow* window) {
    if (!openers_.contains(window)) return;
    const QPointer<QWindow> opener = openers_.take(window);
    for (QPointer<QWindow>& other : openers_)
      if (other == window) other = opener;
    for (Key& key : waiting_)
      if (key.meant == window) key.meant = opener;
    if (front_ != window) return;
    front_ = opener;
    ticks_ = 0;
    front_ ? clock_.start() : clock_.stop();
  }

  void follow(QWindow* window) {
    if (window && window == front_) {
      // It has the keyboard now, so the clock runs for only two ticks more: XFCE may take it away once more,
      // and an input method may still hold keys that were typed elsewhere.
      ticks_ = std::max(ticks_, kSecond - 2);
      give();
    } else if (isMoving() && isBehind(window)) {
      front_->requestActivate();
    } else {
      choose(window);
    }
  }

  bool isBehind(QWindow* window) const {
    QWindow* one = front_;
    while (one && one != window) one = openers_.value(one);
    return one;
  }

  /// The user works there now.
  void choose(QWindow* window) {
    if (window == front_ || !openers_.contains(window)) return;
    end();
    front_ = window;
  }

  /// True for a key that waits, or follows others that do.
  bool keep(QWindow* window, QEvent& event) {
    const bool isAnnounced = event.type() == QEvent::ShortcutOverride;  // the key itself comes next
    if (isAnnounced ? isOurs_ : std::exchange(isOurs_, false)) {
      if (!isAnnounced || window == QGuiApplication::focusWindow()) return false;
      event.accept();  // or it would be a shortcut of the window that has the keyboard
      return true;
    }
    // A menu that was opened by a key that had waited takes the next ones.
    if (!openers_.contains(window) || QApplication::activePopupWidget()) return false;
    const bool isAstray = isMoving() && (window != front_ || window != QGuiApplication::focusWindow());
    if (isAstray || receivers_.contains(window) ||
        std::ranges::count(waiting_, QPointer(window), &Key::meant) > 0) {
      event.accept();
      if (isAnnounced) return true;
      waiting_.push_back({std::unique_ptr<QEvent>(event.clone()), window, isAstray ? front_.get() : window});
      if (isAstray && !QGuiApplication::focusWindow()) front_->requestActivate();
      give();
      return true;
    }
    if (event.type() != QEvent::KeyRelease) choose(window);
    return false;
  }

  /// The waiting is over: what the window in front didn't get goes where it was typed.
  void end() {
    clock_.stop();
    if (front_ != QGuiApplication::focusWindow())
      for (Key& key : waiting_)
        if (key.meant == front_) key.meant = key.reached;
    give();
  }

  /// Keys go to the window that they are meant for when it has the keyboard, or when the waiting is over.
  void give() {
    const auto isNext = [this](const Key& key) {
      return !receivers_.contains(key.meant) && !isBlocked(key.meant) &&
             (!clock_.isActive() || key.meant == QGuiApplication::focusWindow());
    };
    for (;;) {
      const auto next = std::ranges::find_if(waiting_, isNext);
      if (next == waiting_.end()) return;
      const Key key = std::move(*next);
      waiting_.erase(next);
      send(*key.event, key.meant);
    }
  }

  /// By a box that has to be answered first: keys would be lost there.
  static bool isBlocked(const QWindow* window) {
    const QWindow* box = QGuiApplication::modalWindow();
    return window && box && box != window && !box->isAncestorOf(window);
  }

  void send(QEvent& event, QWindow* window) {
    if (!window) return;
    receivers_.push_back(window);
    isOurs_ = true;
    if (const auto* key = dynamic_cast<QKeyEvent*>(&event))
      qt_handleKeyEvent(window, key->type(), key->key(), key->modifiers(), key->text(), key->isAutoRepeat(),
                        key->count());
    else if (QObject* box = window->focusObject())
      QCoreApplication::sendEvent(box, &event);
    isOurs_ = false;
    receivers_.pop_back();
  }

  QHash<QWindow*, QPointer<QWindow>> openers_;  ///< of the windows that are shown
  QPointer<QWindow> front_;                     ///< has the keyboard, or is to get it
  std::deque<Key> waiting_;
  QTimer clock_;   ///< runs when a window has closed
  int ticks_ = 0;  ///< of it: none pass while the program is busy and reads no keys
  static constexpr int kSecond = 10;

  /// A key that is given passes through `keep` like any other. Until it has, `isOurs_` says that it isn't to
  /// wait again. What it does may take much longer, as when it opens a box: until that is done, its window
  /// stays in `receivers_`, and the next keys for it wait.
  bool isOurs_ = false;
  QList<QPointer<QWindow>> receivers_;
};

QPointer<KeysBack> one;

}  // namespace

void bringKeysBack() {
  if (!one) one = new KeysBack(qApp);
}

bool keysAreMoving() { return one && one->isMoving(); }

}  // namespace ui
