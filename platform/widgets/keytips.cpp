#include "widgets/keytips.h"

#include "system/search.h"

namespace ui {

void KeyTips::add(const QString& wanted, QPoint middle, std::function<void()> run) {
  const QString signs = sys::plainLetters(wanted).toUpper() + "ABCDEFGHIJKLMNOPQRSTUVWXYZ1234567890";
  const auto isFree = [this](QChar sign) {
    return sign.isLetterOrNumber() &&
           std::none_of(tips_.begin(), tips_.end(), [sign](const Tip& tip) { return tip.sign == sign; });
  };
  const auto sign = std::find_if(signs.begin(), signs.end(), isFree);
  if (sign == signs.end()) return;

  auto* label = new QLabel(*sign, over_);
  label->setAlignment(Qt::AlignCenter);
  label->setAutoFillBackground(true);
  label->setBackgroundRole(QPalette::ToolTipBase);
  label->setForegroundRole(QPalette::ToolTipText);
  label->setFrameShape(QFrame::Box);
  label->resize(label->fontMetrics().height() + 2, label->fontMetrics().height() + 2);
  label->move(middle - label->rect().center());
  label->show();
  tips_.append({*sign, label, std::move(run)});
}

void KeyTips::clear() {
  for (const Tip& tip : std::exchange(tips_, {})) delete tip.label;
}

bool KeyTips::type(QChar sign) {
  for (const Tip& tip : tips_) {
    if (tip.sign != sign.toUpper()) continue;
    const auto run = tip.run;  // may show other tips
    run();
    return true;
  }
  return false;
}

}  // namespace ui
