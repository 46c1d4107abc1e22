#pragma once
#include <functional>

#include "widgets/combolist.h"

/// Offers what `read` returns, and reads anew each time the user comes to the list: another window may have
/// added something since. What is chosen stays.
void offerFresh(ui::ComboList& list, std::function<ui::ComboItems()> read);
