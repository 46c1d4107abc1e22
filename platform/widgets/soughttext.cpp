#include "widgets/soughttext.h"

#include <QApplication>
#include <QKeyEvent>

#include "widgets/composing.h"

namespace ui {

SoughtText::SoughtText() {
  pause_.setSingleShot(true);
  pause_.callOnTimeout([this] { forget(); });
}

QString SoughtText::add(const QString& text, bool complete) {
  qApp->installEventFilter(this);
  pause_.start(QApplication::keyboardInputInterval());
  composing_ = !complete;
  const QString all = text_ + text;
  if (complete) text_ = all;
  return all;
}

void SoughtText::forget() {
  qApp->removeEventFilter(this);
  pause_.stop();
  text_.clear();
  if (std::exchange(composing_, false)) dropComposed();
}

bool SoughtText::eventFilter(QObject*, QEvent* event) {
  const auto isArrow = [event] {
    const int key = static_cast<QKeyEvent*>(event)->key();
    return key >= Qt::Key_Home && key <= Qt::Key_PageDown;
  };
  if (event->type() == QEvent::MouseButtonPress || (event->type() == QEvent::KeyPress && isArrow())) forget();
  return false;
}

}  // namespace ui
