#include "widgets/halt.h"

#include <QInputMethodEvent>
#include <QKeyEvent>

#include "widgets/composing.h"

namespace ui {
namespace {

enum class Doing : quint8 { Nothing, Typing, EndingLine, Correcting, Writing, TakingBack, Looking, Other };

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
      return Doing::EndingLine;
    case Qt::Key_Backspace:
      return Doing::Correcting;
    case Qt::Key_Delete:
      return Doing::Writing;
    case Qt::Key_Escape:
      return Doing::TakingBack;
    case Qt::Key_F2:
    case Qt::Key_F4:
      return Doing::Looking;
    default:
      if (key.matches(QKeySequence::Paste) || key.matches(QKeySequence::Cut)) return Doing::Writing;
      return plain && !key.text().isEmpty() && key.text().front().isPrint() ? Doing::Typing : Doing::Other;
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

void Halt::tell(const QString& word, const QString& help, About about) {
  tellWhoTypes(word, help, about);
  told_.isFresh = true;
  repeat();
}

void Halt::tellWhoTypes(const QString& word, const QString& help, About about) {
  hide();
  setText(word);
  told_ = {.word = word, .help = help, .about = about};
}

void Halt::tellAgain(const Told& told) {
  if (told.word.isEmpty()) return;
  tellWhoTypes(told.word);
  told_ = told;
  if (told.isShown) repeat();
}

void Halt::end() {
  if (isOn()) tellWhoTypes({});
}

bool Halt::isTyping(const QEvent& event) {
  const Doing doing = doingOf(event);
  return doing == Doing::Typing || doing == Doing::Correcting || doing == Doing::Writing;
}

bool Halt::stops(const QEvent& event) {
  const Doing doing = isOn() ? doingOf(event) : Doing::Nothing;
  if (doing == Doing::Nothing || (doing == Doing::Other && !told_.isShown)) return false;
  // The first key may still mend the value that it tells of.
  const bool goesOn =
      told_.isFresh && (told_.isFree ? doing > Doing::EndingLine : doing == Doing::Correcting);
  if (doing == Doing::Looking || (doing == Doing::TakingBack && !told_.isBegun) || goesOn) {
    end();
    return false;
  }
  told_.isBegun = doing == Doing::Typing || (told_.isBegun && doing == Doing::Correcting);
  told_.isFresh = false;
  dropComposed();
  repeat();
  return true;
}

void Halt::repeat() {
  told_.isShown = true;
  const QString begun = told_.help == elsewhere() ? QStringLiteral("Nhấn Esc hai lần rồi chọn ô khác")
                                                  : QStringLiteral("Nhấn Esc hai lần rồi gõ lại");
  setText(told_.word + u'\n' + (told_.isBegun ? begun : told_.help));
  const QRect place = place_();
  const QSize view = parentWidget()->size();
  setWordWrap(fontMetrics().size(0, text()).width() > view.width() - 20);
  adjustSize();
  const int wide = std::min(width(), view.width());
  resize(wide, heightForWidth(wide));  // one line more than first thought, at times
  const int below = place.bottom() + 1, above = place.top() - height();
  move(std::clamp(place.left(), 0, std::max(0, view.width() - width())),
       below + height() <= view.height() || above < 0 ? below : above);
  show();
  raise();
}

}  // namespace ui
