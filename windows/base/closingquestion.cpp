#include "windows/base/closingquestion.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QKeyEvent>
#include <QMetaProperty>
#include <QShortcut>

#include "windows/base/guarded.h"

namespace {

class ClosingQuestion : public QObject {
 public:
  ClosingQuestion(QWidget& window, const Entry& entry) : QObject(&window), entry_(entry) {
    window.installEventFilter(this);
    if (entry.saveButton)
      connect(new QShortcut(QKeySequence::Save, &window), &QShortcut::activated, entry.saveButton,
              &QAbstractButton::click);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    auto* window = static_cast<QWidget*>(watched);
    // A dialog would go without being closed.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Cancel))
      return window->close(), true;
    if (event->type() != QEvent::Close || window->isHidden()) return false;
    bool leaves = false;
    const auto save = [this] {
      entry_.save();
      return true;
    };
    guarded(window->metaObject()->className(),
            [&] { leaves = AskSaveChanges(entry_.isChanged(), save, entry_.question); });
    if (!leaves) event->ignore();
    return !leaves;
  }

 private:
  const Entry entry_;
};

}  // namespace

void askBeforeClosing(QWidget& window, const Entry& entry) { new ClosingQuestion(window, entry); }

QVariantList enteredIn(const QWidget& form) {
  QVariantList values;
  for (const QWidget* box : QList<const QWidget*>{&form} + form.findChildren<const QWidget*>())
    if (const QMetaProperty value = box->metaObject()->userProperty();
        value.isValid() && box->window() == form.window() && !qobject_cast<const QAbstractSlider*>(box))
      values += value.read(box);
  return values;
}
