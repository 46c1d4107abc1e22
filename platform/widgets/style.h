#pragma once
#include <QColor>

namespace ui {

/// Gives the whole program its look: one light, calm style whose sizes follow the font, and Vietnamese texts
/// in the toolkit's own boxes and menus. `colour` tints it with the user's choice; called again, every open
/// window follows.
void applyStyle(const QColor& colour = {});

/// The colour that marks what is chosen, focused or running.
QColor accentColour();
/// `share` of `over` laid on `under`: what hovers, soft backgrounds and lines are made of.
QColor blend(const QColor& over, const QColor& under, double share);

}  // namespace ui
