#include "widgets/halt.h"

#include <QInputMethodEvent>
#include <QKeyEvent>

#include "widgets/composing.h"

namespace ui {
namespace {

enum class Doing : quint8 { Nothing, Typing, Looking };

Doing doingOf(const QKeyEvent& key) {
  const bool plain = !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  switch (key.key()) {
    case Qt::Key_Shift:
    case Qt::Key_Control:
    case Qt::Key_Alt:
    case Qt::Key_AltGr:
    case Qt::Key_Meta:
    case Qt::Key_CapsLock:
    case Qt::Key_NumLock:
      return Doing::Nothing;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
      return plain ? Doing::Typing : Doing::Looking;
    default:
      return plain && !key.text().isEmpty() && key.text().front().isPrint() ? Doing::Typing : Doing::Looking;
  }
}

Doing doingOf(const QEvent& event) {
  if (event.type() == QEvent::KeyPress) return doingOf(static_cast<const QKeyEvent&>(event));
  if (event.type() == QEvent::MouseButtonPress) return Doing::Looking;
  if (event.type() != QEvent::InputMethod) return Doing::Nothing;
  const auto& composed = static_cast<const QInputMethodEvent&>(event);
  return composed.commitString().isEmpty() && composed.preeditString().isEmpty() ? Doing::Nothing
                                                                                 : Doing::Typing;
}

}  // namespace

Halt::Halt(QWidget* view, std::function<QRect()> place) : QLabel(view), place_(std::move(place)) {
  setObjectName("halt");
  setTextFormat(Qt::PlainText);
  setFrameShape(Box);
  setMargin(4);
  setBackgroundRole(QPalette::ToolTipBase);
  setForegroundRole(QPalette::ToolTipText);
  setAutoFillBackground(true);
  setAttribute(Qt::WA_TransparentForMouseEvents);
  hide();
}

void Halt::tell(const QString& word) {
  setText(word);
  repeat();
}

void Halt::tellWhoTypes(const QString& word) {
  hide();
  setText(word);
}

void Halt::end() {
  if (!isOn()) return;
  hide();
  clear();
}

bool Halt::stops(const QEvent& event) {
  const Doing doing = isOn() ? doingOf(event) : Doing::Nothing;
  if (doing == Doing::Looking) end();
  if (doing != Doing::Typing) return false;
  dropComposed();
  repeat();
  return true;
}

void Halt::repeat() {
  const QRect place = place_();
  const QSize view = parentWidget()->size();
  setWordWrap(fontMetrics().size(0, text()).width() > view.width() - 20);
  adjustSize();
  if (width() > view.width()) resize(view.width(), heightForWidth(view.width()));
  const int below = place.bottom() + 1, above = place.top() - height();
  move(std::clamp(place.left(), 0, std::max(0, view.width() - width())),
       below + height() <= view.height() || above < 0 ? below : above);
  show();
  raise();
}

}  // namespace ui
