#pragma once

namespace ui {

/// When a box closes, some desktops give the keyboard to the main window, past the floating window that had
/// opened the box. From here on that one gets it back, with all that was typed in between.
void bringKeysBack();

/// True for a moment when a box has closed.
bool keysAreMoving();

}  // namespace ui
