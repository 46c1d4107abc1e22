#include "widgets/halt.h"

#include <QInputMethodEvent>
#include <QKeyEvent>

#include "widgets/composing.h"

namespace ui {
namespace {

enum class Doing : quint8 { Nothing, Typing, EndingLine, Correcting, Looking };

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
      return plain ? Doing::EndingLine : Doing::Looking;
    case Qt::Key_Backspace:
      return plain ? Doing::Correcting : Doing::Looking;
    default:
      return plain && !key.text().isEmpty() && key.text().front().isPrint() ? Doing::Typing : Doing::Looking;
  }
}

/// What an event types.
QString lettersOf(const QEvent& event) {
  if (event.type() == QEvent::KeyPress) return static_cast<const QKeyEvent&>(event).text();
  if (event.type() != QEvent::InputMethod) return {};
  const auto& composed = static_cast<const QInputMethodEvent&>(event);
  return composed.commitString() + composed.preeditString();
}

Doing doingOf(const QEvent& event) {
  if (event.type() == QEvent::KeyPress) return doingOf(static_cast<const QKeyEvent&>(event));
  if (event.type() == QEvent::MouseButtonPress) return Doing::Looking;
  return lettersOf(event).isEmpty() ? Doing::Nothing : Doing::Typing;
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

void Halt::tell(const QString& word, const QString& key) {
  tellWhoTypes(word);
  if (isOn() && !key.isEmpty()) setText(word + u'\n' + key);
  repeat();
}

void Halt::tellWhoTypes(const QString& word) {
  hide();
  setText(word_ = word);
  inVain_ = 0;
}

void Halt::end() {
  if (!isOn()) return;
  hide();
  clear();
  word_.clear();
}

bool Halt::stops(const QEvent& event) {
  const Doing doing = isOn() ? doingOf(event) : Doing::Nothing;
  if (doing == Doing::Nothing) return false;
  if (doing == Doing::Looking || (doing == Doing::Correcting && inVain_ == 0)) {
    end();
    return false;
  }
  if (doing == Doing::Typing)
    inVain_ += lettersOf(event).size();
  else
    inVain_ = doing == Doing::Correcting ? inVain_ - 1 : 0;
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
