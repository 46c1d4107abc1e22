#include "tests/support/answers.h"

#include <QtTest>

namespace {

void fail(const QString& why) { QTest::qFail(qPrintable(why), __FILE__, __LINE__); }

}  // namespace

Answers::Answers() { ui::setDialogs(this); }

Answers::~Answers() {
  ui::setDialogs(nullptr);
  if (!answers_.isEmpty() || !uses_.isEmpty()) fail("a prepared answer was never asked for");
  if (!errors_.isEmpty()) fail("no error box showed: " + errors_.head());
}

QVariant Answers::next(const QString& title, const QString& text) {
  lastTitle = title;
  shown.append(text);
  if (!answers_.isEmpty()) return answers_.dequeue();
  fail("unexpected question: " + text);
  return {};
}

void Answers::error(const QString& title, const QString& text) {
  lastTitle = title;
  shown.append(text);
  if (errors_.isEmpty()) {
    fail("unexpected error box: " + text);
  } else if (const QString part = errors_.dequeue(); !text.contains(part)) {
    fail("the error box shows \"" + text + "\" in place of \"" + part + "\"");
  }
}

void Answers::information(const QString& title, const QString& text) {
  lastTitle = title;
  shown.append(text);
}

bool Answers::question(const QString& title, const QString& text) { return next(title, text).toBool(); }

std::optional<bool> Answers::decision(const QString& title, const QString& text) {
  const QVariant answer = next(title, text);
  return answer.isValid() ? std::optional(answer.toBool()) : std::nullopt;
}

std::optional<QString> Answers::input(const QString& title, const QString& prompt, const QString&) {
  const QVariant answer = next(title, prompt);
  return answer.isValid() ? std::optional(answer.toString()) : std::nullopt;
}

QString Answers::openFile(const QString& title, const QString&, const QString&) {
  return next(title, title).toString();
}

QString Answers::saveFile(const QString& title, const QString&, const QString&) {
  return next(title, title).toString();
}

QString Answers::chooseFolder(const QString& title, const QString&) { return next(title, title).toString(); }

std::optional<QFont> Answers::chooseFont(const QFont&) {
  const QVariant answer = next({}, "font");
  return answer.isValid() ? std::optional(answer.value<QFont>()) : std::nullopt;
}

std::optional<QColor> Answers::chooseColour(const QColor&) {
  const QVariant answer = next({}, "colour");
  return answer.isValid() ? std::optional(answer.value<QColor>()) : std::nullopt;
}

bool Answers::run(QDialog& dialog) {
  if (uses_.isEmpty()) return next(dialog.windowTitle(), dialog.windowTitle()).toBool();
  lastTitle = dialog.windowTitle();
  shown.append(lastTitle);
  return uses_.dequeue()(dialog);
}
