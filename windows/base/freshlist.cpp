#include "windows/base/freshlist.h"

#include <QFocusEvent>

#include "windows/base/guarded.h"

namespace {

class Refill : public QObject {
 public:
  Refill(ui::ComboList& list, std::function<ui::ComboItems()> read)
      : QObject(&list), list_(list), read_(std::move(read)) {
    list.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    // The focus also comes back from the list's own popup, with the choice that is being made.
    if (event->type() == QEvent::FocusIn &&
        static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
      guarded("offerFresh", [this] { refill(); });
    return false;
  }

 private:
  void refill() {
    const ui::ComboItems items = read_();
    const auto isSame = [](const ui::ComboItem& one, const ui::ComboItem& other) {
      return one.key == other.key && one.text == other.text;
    };
    if (std::ranges::equal(items, list_.items(), isSame)) return;
    const bool hadChoice = list_.currentIndex() >= 0;
    const QString chosen = list_.currentKey();
    const QStringList ticked = list_.tickedKeys();
    list_.setItems(items);
    if (hadChoice) list_.selectKey(chosen);
    if (!ticked.isEmpty()) list_.setTickedKeys(ticked);
  }

  ui::ComboList& list_;
  std::function<ui::ComboItems()> read_;
};

}  // namespace

void offerFresh(ui::ComboList& list, std::function<ui::ComboItems()> read) {
  list.setItems(read());
  new Refill(list, std::move(read));
}
