#pragma once

class QWidget;

namespace ui {

/// In a text box, letters whose accents were typed or pasted one by one become whole ones: what is stored and
/// searched for has only these. Does nothing for other widgets.
void composeLetters(QWidget* box);

}  // namespace ui
