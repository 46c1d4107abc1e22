#pragma once
#include <QVariant>
#include <functional>

#include "rules/common/messages.h"

class QAbstractButton;
class QWidget;

/// For windows that store what was entered with a button of their own. Who closes them another way, as with
/// Esc, is asked before anything is lost.
struct Entry {
  QAbstractButton* saveButton = nullptr;  ///< pressed by Ctrl+S
  std::function<bool()> isChanged;
  std::function<void()> save;  ///< throws when it can't be stored
  QString question = kSaveQuestion;
};
void askBeforeClosing(QWidget& window, const Entry& entry);

/// What a box holds, or those of a form or window, to tell later whether somebody changed them.
QVariantList enteredIn(const QWidget& form);
