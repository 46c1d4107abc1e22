#pragma once
#include <QVariant>

namespace ui {

/// Vietnamese is composed: an input method shows a word underlined in the box that has the keyboard, and
/// gives it there when it is complete. From here on a click, a close and whatever else moves the keyboard
/// first gives the word to its box, once.
void followComposing();

/// Whether what is typed comes here. The screen knows it a tenth of a second before the windows.
bool hasKeyboard();

void giveComposed();  ///< to its box, before somebody reads that
void dropComposed();  ///< what is being typed isn't taken; nothing of it arrives later

/// fcitx mixes up the keys that come while the program is busy, so those that need no composing go past it.
/// Any other input method would lose keys when it is switched on the way.
bool isBesideFcitx();

/// What a closed cell or list, or a tree, tells the input method: it takes words, and each follows no other,
/// from which Unikey would take letters and tone. Invalid for all other questions.
QVariant aroundNewWord(Qt::InputMethodQuery query);

}  // namespace ui
