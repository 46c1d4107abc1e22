#include "widgets/composedtext.h"

#include <QLineEdit>
#include <QPlainTextEdit>

namespace ui {
namespace {

QString composed(const QString& text) { return text.normalized(QString::NormalizationForm_C); }

void composeLine(QLineEdit& box) {
  const QString text = box.text(), whole = composed(text);
  if (whole == text) return;
  const auto cursor = composed(text.left(box.cursorPosition())).size();
  const bool modified = box.isModified();
  box.setText(whole);
  box.setCursorPosition(int(cursor));
  box.setModified(modified);
}

void composeLines(QPlainTextEdit& box) {
  const QString text = box.toPlainText(), whole = composed(text);
  if (whole == text) return;
  QTextCursor cursor = box.textCursor();
  const auto place = composed(text.left(cursor.position())).size();
  cursor.select(QTextCursor::Document);
  cursor.insertText(whole);
  cursor.setPosition(int(place));
  box.setTextCursor(cursor);
}

}  // namespace

void composeLetters(QWidget* box) {
  constexpr char kComposes[] = "composesLetters";
  auto* line = qobject_cast<QLineEdit*>(box);
  auto* lines = qobject_cast<QPlainTextEdit*>(box);
  if ((!line && !lines) || box->property(kComposes).toBool()) return;
  box->setProperty(kComposes, true);
  if (line) QObject::connect(line, &QLineEdit::textChanged, line, [line] { composeLine(*line); });
  if (lines) QObject::connect(lines, &QPlainTextEdit::textChanged, lines, [lines] { composeLines(*lines); });
}

}  // namespace ui
