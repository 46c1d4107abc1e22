#include "widgets/composing.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QWindow>

namespace ui {
namespace {

class Composing : public QObject {
 public:
  static Composing& instance() {
    static QPointer<Composing> one;
    if (!one) qApp->installEventFilter(one = new Composing(qApp));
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
        return watched == QGuiApplication::focusObject() &&
               isCopy(static_cast<const QInputMethodEvent&>(*event));
      case QEvent::KeyPress:
        // On a busy machine a key may come before the word that it has ended.
        if (watched->isWindowType()) QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
        done_.clear();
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

  /// A word that the program has ended is sent once more by some input methods, to whatever has the keyboard
  /// by then.
  bool isCopy(const QInputMethodEvent& event) {
    const QString word = std::exchange(word_, event.preeditString()), given = event.commitString();
    if (!word_.isEmpty()) done_.clear();
    if (given.isEmpty()) return false;
    if (word.isEmpty()) return given == done_;
    done_ = given;
    return false;
  }

  QString word_;  ///< being composed
  QString done_;  ///< the one before it, as long as nothing else is typed
};

}  // namespace

void followComposing() { Composing::instance(); }
void giveComposed() { Composing::instance().give(); }
void dropComposed() { Composing::instance().drop(); }

QVariant aroundNewWord(Qt::InputMethodQuery query) {
  if (query == Qt::ImEnabled) return true;
  if (query == Qt::ImSurroundingText) return QStringLiteral("");
  return query == Qt::ImCursorPosition || query == Qt::ImAnchorPosition ? QVariant(0) : QVariant();
}

}  // namespace ui
