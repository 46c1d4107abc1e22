#include "widgets/limitlength.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolTip>

namespace ui {
namespace {

void tell(QWidget& box, QPoint place, int longest) {
  QToolTip::showText(box.mapToGlobal(place), QString("Chỉ ghi được %1 ký tự").arg(longest), &box);
}

}  // namespace

void limitLength(QLineEdit& box, int longest) {
  box.setMaxLength(longest);
  QObject::connect(&box, &QLineEdit::inputRejected, &box,
                   [&box, longest] { tell(box, box.rect().bottomLeft(), longest); });
}

void limitLength(QPlainTextEdit& box, int longest) {
  QObject::connect(&box, &QPlainTextEdit::textChanged, &box, [&box, longest] {
    const int excess = int(box.toPlainText().size()) - longest;
    if (excess <= 0) return;
    QTextCursor added = box.textCursor();
    added.setPosition(std::max(added.position() - excess, 0), QTextCursor::KeepAnchor);
    added.removeSelectedText();
    tell(box, box.cursorRect().bottomLeft(), longest);
  });
}

}  // namespace ui
