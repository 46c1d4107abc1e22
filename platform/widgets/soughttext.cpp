#include "widgets/soughttext.h"

#include <QApplication>

#include "widgets/composing.h"

namespace ui {

SoughtText::SoughtText() {
  pause_.setSingleShot(true);
  pause_.callOnTimeout([this] {
    text_.clear();
    if (std::exchange(composing_, false)) dropComposed();
  });
}

QString SoughtText::add(const QString& text, bool complete) {
  pause_.start(QApplication::keyboardInputInterval());
  composing_ = !complete;
  const QString all = text_ + text;
  if (complete) text_ = all;
  return all;
}

}  // namespace ui
